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
import { dropFinishedTasks, noteRestore } from './since-backup';

const previousFile = (file: string): string => `${file}.old`;

const WRITE_AHEAD_LOG = '-wal';
const JOURNALS = [WRITE_AHEAD_LOG, '-shm', '-journal'];

/** Refuses a file that isn't a whole database of this hub, and brings one of an older version up to date. */
export async function prepareIncoming(file: string): Promise<void> {
  try {
    await checkIntegrity(file);
    const database = new Database(file, { fileMustExist: true });
    try {
      // Any file would get our tables by the migrations.
      database.prepare('SELECT id FROM restaurants').get();
      applyMigrations(database);
      readEveryTable(database);
      dropFinishedTasks(database);
      noteRestore(database);
    } finally {
      database.close();
    }
  } catch (cause) {
    const isTheFiles = cause instanceof Database.SqliteError && (isDamage(cause) || !isStorageFailure(cause));
    if (!isTheFiles) throw cause;
    throw new Refusal('O arquivo não contém um banco de dados íntegro do ZarnFood', { cause });
  }
}

/** Fails where a table or a column is missing. */
function readEveryTable(database: Database.Database): void {
  const reader = drizzle({ client: database });
  for (const table of Object.values(schema)) {
    if (is(table, SQLiteTable)) reader.select().from(table).limit(1).all();
  }
}

/** Gives a database that waits a setting of the one in use, or its absence. */
export function takeOverSetting(file: string, key: string, value: string | undefined): void {
  const database = new Database(file, { fileMustExist: true });
  try {
    database.prepare('DELETE FROM settings WHERE key = ?').run(key);
    if (value !== undefined) database.prepare('INSERT INTO settings (key, value) VALUES (?, ?)').run(key, value);
  } finally {
    database.close();
  }
}

/** Closes a database so that its file alone holds everything. Where that fails, it stays open and as it was. */
export function closeIntoOneFile(database: Database.Database): void {
  const [checkpoint] = database.pragma('wal_checkpoint(TRUNCATE)') as [{ busy: number }];
  if (checkpoint.busy) throw new Refusal('O banco de dados está em uso por outro programa');
  database.close();
}

/**
 * Whoever can read more of a damaged database than we can finds it beside the one that takes its place: one copy, named
 * after the last change, however often somebody tries.
 */
export function keepDamagedCopy(file: string): void {
  const copy = `${file}.danificado-${statSync(file).mtime.toISOString().slice(0, 19).replaceAll(':', '-')}`;
  copyFileSync(file, copy);
  if (existsSync(file + WRITE_AHEAD_LOG)) copyFileSync(file + WRITE_AHEAD_LOG, copy + WRITE_AHEAD_LOG);
}

/**
 * Puts the incoming database in the place of one that is closed, or leaves that one there. Killed between any two
 * steps, it leaves what `finishInterruptedRestore` needs to go on with one of the two, whole.
 */
export async function replaceDatabase(file: string): Promise<void> {
  await whenFree(() => removeJournals(file)); // SQLite would apply them to the new file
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

/** To be called before the database is opened: opening creates an empty one where the file is missing. */
export async function finishInterruptedRestore(file: string = databaseFile): Promise<void> {
  if (!existsSync(file) && existsSync(previousFile(file))) {
    await whenFree(() => renameSync(previousFile(file), file));
  }
  await discardDatabase(previousFile(file));
  await discardDatabase(incomingFile(file));
}

/** Removes a file that is only in the way; what can't be removed now goes another time. */
export async function discardDatabase(file: string): Promise<void> {
  try {
    removeJournals(file);
    await rm(file, { force: true }); // a large file takes its time
  } catch (error) {
    console.warn('[DB] Não foi possível remover:', file, error);
  }
}

function removeJournals(file: string): void {
  for (const journal of JOURNALS) rmSync(file + journal, { force: true });
}

/** Makes the new names last through a power cut. Windows can't, and needn't. */
function syncFolder(folder: string): void {
  if (process.platform === 'win32') return;
  const descriptor = openSync(folder, 'r');
  try {
    fsyncSync(descriptor);
  } finally {
    closeSync(descriptor);
  }
}
