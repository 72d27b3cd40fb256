import { readFileSync } from 'node:fs';
import { join } from 'node:path';

import { writeFileSync } from 'atomically';

import { userDataFolder } from '../config/paths';

/** Stores this computer's own values, such as who is signed in, in a file that restoring a backup doesn't replace. */
export class KeyValueStore {
  private readonly file: string;
  private readonly values: Record<string, unknown>;

  constructor(file: string) {
    this.file = file;
    this.values = readValues(file);
  }

  get<T = unknown>(key: string, fallback?: T): T | undefined {
    return Object.hasOwn(this.values, key) ? (this.values[key] as T) : fallback;
  }

  set(key: string, value: unknown): void {
    this.values[key] = value;
    this.save();
  }

  delete(key: string): void {
    delete this.values[key];
    this.save();
  }

  private save(): void {
    // Only the user who runs ZarnFood can read the file, because it may hold a session token.
    writeFileSync(this.file, JSON.stringify(this.values, null, 2), { mode: 0o600 });
  }
}

/** Reads the file. If it is missing or damaged, the store is empty, so that the program can still start. */
function readValues(file: string): Record<string, unknown> {
  try {
    const values: unknown = JSON.parse(readFileSync(file, 'utf8'));
    return Object.assign(Object.create(null), values) as Record<string, unknown>;
  } catch {
    return Object.create(null) as Record<string, unknown>;
  }
}

export const store = new KeyValueStore(join(userDataFolder, 'store.json'));
