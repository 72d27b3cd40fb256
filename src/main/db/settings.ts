import { Refusal } from '@main/utils/errors';
import { settings } from '@shared/db/schema';
import {
  isSettingKey,
  type SettingInput,
  type SettingKey,
  SETTINGS,
  type Settings,
  type SettingsNamed,
} from '@shared/settings';
import type { Statement } from 'better-sqlite3';
import { inArray } from 'drizzle-orm';

import { db, sqlite } from './connection';

let selectValue: Statement<[string], string> | undefined;

export function readSetting<Key extends SettingKey>(key: Key): Settings[Key] {
  const raw = readRawSetting(key);
  const { schema, byDefault, isPlainText } = SETTINGS[key];
  if (raw === undefined) return byDefault as Settings[Key];
  const read = schema.safeParse(isPlainText ? raw : parseStored(raw));
  return (read.success ? read.data : byDefault) as Settings[Key];
}

export function readSettings<Prefix extends string>(prefix: Prefix): SettingsNamed<Prefix> {
  const keys = Object.keys(SETTINGS).filter((key) => key.startsWith(`${prefix}_`)) as SettingKey[];
  return Object.fromEntries(keys.map((key) => [key, readSetting(key)])) as SettingsNamed<Prefix>;
}

/**
 * Returns the stored text, unparsed. Use it to tell a damaged setting from a missing one, because `readSetting` returns
 * the default for both.
 */
export function readRawSetting(key: SettingKey): string | undefined {
  // Prepared only once, because every sale reads several settings.
  selectValue ??= sqlite.prepare<[string], string>('SELECT value FROM settings WHERE key = ?').pluck();
  return selectValue.get(key);
}

export function writeSetting<Key extends SettingKey>(key: Key, value: SettingInput<Key>): void {
  writeRawSetting(key, SETTINGS[key].isPlainText ? String(value) : JSON.stringify(value));
}

/** Writes a setting whose key comes from a request. Throws if the key is unknown or the value invalid. */
export function writeRequestedSetting(key: string, value: unknown): void {
  if (!isSettingKey(key) || !SETTINGS[key].schema.safeParse(value).success) {
    throw new Refusal(`Configuração inválida: ${key}`);
  }
  writeSetting(key, value as SettingInput<typeof key>);
}

export function writeRawSetting(key: SettingKey, value: string): void {
  const updatedAt = new Date().toISOString();
  db.insert(settings)
    .values({ key, value, updatedAt })
    .onConflictDoUpdate({ target: settings.key, set: { value, updatedAt } })
    .run();
}

export function deleteSettings(keys: SettingKey[]): void {
  db.delete(settings).where(inArray(settings.key, keys)).run();
}

/** Parses a stored value. Earlier versions stored some texts without JSON's quotes: they are returned as they are. */
export function parseStored(raw: string): unknown {
  try {
    return JSON.parse(raw);
  } catch {
    return raw;
  }
}
