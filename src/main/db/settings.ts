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

/** What is stored, or the default while nothing is, or nothing that fits. */
export function readSetting<Key extends SettingKey>(key: Key): Settings[Key] {
  const raw = readRawSetting(key);
  const { schema, byDefault, isPlainText } = SETTINGS[key];
  if (raw === undefined) return byDefault as Settings[Key];
  const read = schema.safeParse(isPlainText ? raw : parseStored(raw));
  return (read.success ? read.data : byDefault) as Settings[Key];
}

/** All whose names begin with the word. */
export function readSettings<Prefix extends string>(prefix: Prefix): SettingsNamed<Prefix> {
  const keys = Object.keys(SETTINGS).filter((key) => key.startsWith(`${prefix}_`)) as SettingKey[];
  return Object.fromEntries(keys.map((key) => [key, readSetting(key)])) as SettingsNamed<Prefix>;
}

/** As it is stored: for whoever must tell a damaged record from none. */
export function readRawSetting(key: SettingKey): string | undefined {
  // Every sale reads a handful of settings: compiled once, they cost next to nothing.
  selectValue ??= sqlite.prepare<[string], string>('SELECT value FROM settings WHERE key = ?').pluck();
  return selectValue.get(key);
}

export function writeSetting<Key extends SettingKey>(key: Key, value: SettingInput<Key>): void {
  writeRawSetting(key, SETTINGS[key].isPlainText ? String(value) : JSON.stringify(value));
}

/** For what a request names: neither its key nor its value is known to fit. */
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

/** Earlier versions stored some texts without JSON's quotes. */
export function parseStored(raw: string): unknown {
  try {
    return JSON.parse(raw);
  } catch {
    return raw;
  }
}
