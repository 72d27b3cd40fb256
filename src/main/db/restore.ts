import { closeSync, copyFileSync, existsSync, fsyncSync, openSync, renameSync, rmSync, statSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { dirname } from 'node:path';

import { isDamage, isStorageFailure, Refusal } from '@main/utils/errors';
import * as schema from '@shared/db/schema';
import Database from 'better-sqlite3';
import { is } from 'drizzle-orm';
import { drizzle } from 'drizzle-orm/better-sqlite3';
import { SQLiteTable } from 'drizzle-orm/sqlite-core';

import { whenFree } from '../utils/files';
import { databaseFile, incomingFile } from './database-file';
import { checkIntegrity } from './integrity';
import { applyMigrations } from './migrations';
import { dropFinishedTasks, noteRestoreForNextStart } from './since-backup';

const previousFile = (file: string): string => `${file}.old`;

const WRITE_AHEAD_LOG = '-wal';
const JOURNALS = [WRITE_AHEAD_LOG, '-shm', '-journal'];

export async function prepareIncoming(file: string): Promise<void> {
  try {
    await checkIntegrity(file);
    const database = new Database(file, { fileMustExist: true });
    try {
      // Throws if the file isn't a database of ZarnFood. This comes before the migrations, because they would create
      // ZarnFood's tables in any SQLite file.
      database.prepare('SELECT id FROM restaurants').get();
      applyMigrations(database);
      readEveryTable(database);
      dropFinishedTasks(database);
      noteRestoreForNextStart(database);
    } finally {
      database.close();
    }
  } catch (cause) {
    const isTheFiles = cause instanceof Database.SqliteError && (isDamage(cause) || !isStorageFailure(cause));
    if (!isTheFiles) throw cause;
    throw new Refusal('Este arquivo não é um backup do ZarnFood ou está danificado. Escolha outro.', { cause });
  }
}

/** Throws if a table or a column is missing. */
function readEveryTable(database: Database.Database): void {
  const reader = drizzle({ client: database });
  for (const table of Object.values(schema)) {
    if (is(table, SQLiteTable)) reader.select().from(table).limit(1).all();
  }
}

/** Writes a setting into an unpacked backup. If `value` is undefined, the setting is deleted there. */
export function writeSettingToFile(file: string, key: string, value: string | undefined): void {
  const database = new Database(file, { fileMustExist: true });
  try {
    database.prepare('DELETE FROM settings WHERE key = ?').run(key);
    if (value !== undefined) database.prepare('INSERT INTO settings (key, value) VALUES (?, ?)').run(key, value);
  } finally {
    database.close();
  }
}

/** Moves all data from the write-ahead log into the database file, and closes the database. */
export function closeIntoOneFile(database: Database.Database): void {
  const [checkpoint] = database.pragma('wal_checkpoint(TRUNCATE)') as [{ busy: number }];
  if (checkpoint.busy) throw new Refusal('O banco de dados está em uso por outro programa. Feche-o e tente de novo.');
  database.close();
}

/** A specialist may be able to recover data from the damaged database. */
export function keepDamagedCopy(file: string): void {
  const lastChange = statSync(file).mtime.toISOString().slice(0, 19).replaceAll(':', '-');
  const copy = `${file}.danificado-${lastChange}`;
  copyFileSync(file, copy);
  if (existsSync(file + WRITE_AHEAD_LOG)) copyFileSync(file + WRITE_AHEAD_LOG, copy + WRITE_AHEAD_LOG);
}

/**
 * Replaces the database file by the prepared backup. If the power fails before the backup is in place,
 * `finishInterruptedRestore` puts the old database back at the next start.
 */
export async function replaceDatabase(file: string): Promise<void> {
  await whenFree(() => removeJournals(file)); // SQLite would apply the old journals to the new file
  await whenFree(() => renameSync(file, previousFile(file)));
  try {
    await whenFree(() => renameSync(incomingFile(file), file));
  } catch (error) {
    await whenFree(() => renameSync(previousFile(file), file));
    throw error;
  }
  syncFolder(dirname(file));
  await discardDatabase(previousFile(file));
}

export async function finishInterruptedRestore(file: string = databaseFile): Promise<void> {
  if (!existsSync(file) && existsSync(previousFile(file))) {
    await whenFree(() => renameSync(previousFile(file), file));
  }
  await discardDatabase(previousFile(file));
  await discardDatabase(incomingFile(file));
}

/**
 * Deletes a database file with its journals. If that fails, it is only logged: the next restore or start tries again.
 */
export async function discardDatabase(file: string): Promise<void> {
  try {
    removeJournals(file);
    await rm(file, { force: true }); // asynchronous, because deleting a large file takes a while
  } catch (error) {
    console.warn('[DB] Não foi possível remover:', file, error);
  }
}

function removeJournals(file: string): void {
  for (const journal of JOURNALS) rmSync(file + journal, { force: true });
}

/**
 * Writes the folder's file names to the disk at once, so that a power cut can't undo a rename. Windows doesn't need
 * this.
 */
function syncFolder(folder: string): void {
  if (process.platform === 'win32') return;
  const descriptor = openSync(folder, 'r');
  try {
    fsyncSync(descriptor);
  } finally {
    closeSync(descriptor);
  }
}
