import { settings } from '@shared/db/schema';
import type { Statement } from 'better-sqlite3';
import { inArray } from 'drizzle-orm';

import { db, sqlite } from './connection';

let selectValue: Statement<[string], string> | undefined;

/** A setting's value, or undefined when it was never set. Values are JSON; what doesn't parse is raw text. */
export function readSetting<T = unknown>(key: string): T | undefined {
  const raw = readRawSetting(key);
  return raw === undefined ? undefined : (parseSetting(raw) as T);
}

export function readRawSetting(key: string): string | undefined {
  // Every sale reads a handful of settings: compiled once, they cost next to nothing.
  selectValue ??= sqlite.prepare<[string], string>('SELECT value FROM settings WHERE key = ?').pluck();
  return selectValue.get(key);
}

export function writeSetting(key: string, value: unknown): void {
  writeRawSetting(key, JSON.stringify(value));
}

/** For the few keys that hold plain text. */
export function writeRawSetting(key: string, value: string): void {
  const updatedAt = new Date().toISOString();
  db.insert(settings)
    .values({ key, value, updatedAt })
    .onConflictDoUpdate({ target: settings.key, set: { value, updatedAt } })
    .run();
}

export function deleteSettings(keys: string[]): void {
  db.delete(settings).where(inArray(settings.key, keys)).run();
}

export function parseSetting(raw: string): unknown {
  try {
    return JSON.parse(raw);
  } catch {
    return raw;
  }
}
