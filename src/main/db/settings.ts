import { settings } from '@shared/db/schema';
import { eq, inArray } from 'drizzle-orm';

import { db } from './connection';

/** A setting's value, or undefined when it was never set. Values are JSON; what doesn't parse is raw text. */
export function readSetting<T = unknown>(key: string): T | undefined {
  const raw = readRawSetting(key);
  return raw === undefined ? undefined : (parseSetting(raw) as T);
}

export function readRawSetting(key: string): string | undefined {
  return db.select({ value: settings.value }).from(settings).where(eq(settings.key, key)).get()?.value;
}

export function writeSetting(key: string, value: unknown): void {
  writeRawSetting(key, JSON.stringify(value));
}

/** For the few keys that hold plain text. */
export function writeRawSetting(key: string, value: string): void {
  db.insert(settings).values({ key, value }).onConflictDoUpdate({ target: settings.key, set: { value } }).run();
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
