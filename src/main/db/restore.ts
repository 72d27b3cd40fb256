import { closeSync, existsSync, fsyncSync, openSync, renameSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';

import { Refusal } from '@main/utils/errors';
import Database from 'better-sqlite3';

/** Where a database waits, beside the one in use, to take its place. */
export const incomingFile = (databaseFile: string): string => `${databaseFile}.tmp`;
const previousFile = (databaseFile: string): string => `${databaseFile}.old`;

const JOURNALS = ['-wal', '-shm', '-journal'];

/** Refuses a file that isn't a whole database of this hub. What passes needs no journal beside it. */
export function checkDatabase(file: string): void {
  const database = new Database(file, { fileMustExist: true });
  try {
    database.pragma('journal_mode = DELETE');
    const check = database.pragma('quick_check(1)', { simple: true });
    if (check !== 'ok') throw new Error(String(check));
    database.prepare('SELECT count(*) FROM restaurants').get();
  } catch (cause) {
    throw new Refusal('O arquivo não contém um banco de dados íntegro do ZarnFood', { cause });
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
 * Puts the incoming database in the place of one that `closeIntoOneFile` has closed, or leaves that one there.
 * Killed between any two steps, it leaves what `finishInterruptedRestore` needs to go on with one of the two, whole.
 */
export function replaceDatabase(file: string): void {
  removeJournals(file); // SQLite would apply them to the new file
  renameSync(file, previousFile(file));
  try {
    renameSync(incomingFile(file), file);
  } catch (error) {
    renameSync(previousFile(file), file);
    throw error;
  }
  syncFolder(dirname(file));
  discardDatabase(previousFile(file));
}

/** To be called before the database is opened: opening creates an empty one where the file is missing. */
export function finishInterruptedRestore(file: string): void {
  if (!existsSync(file) && existsSync(previousFile(file))) renameSync(previousFile(file), file);
  discardDatabase(previousFile(file));
  discardDatabase(incomingFile(file));
}

/** Removes a file that is only in the way; what can't be removed now goes another time. */
export function discardDatabase(file: string): void {
  try {
    removeJournals(file);
    rmSync(file, { force: true });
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
