import { once } from 'node:events';
import { Worker } from 'node:worker_threads';

import Database from 'better-sqlite3';

/**
 * The code of a worker thread that checks a database file. If `source` is given, the thread first copies that database
 * to the file. All pages are copied in one step, because SQLite would start again if a sale were stored between two
 * steps.
 */
const COPY_AND_CHECK = `
  const { parentPort, workerData: { program, file, source } } = require('node:worker_threads');
  const Database = require('node:module').createRequire(program)('better-sqlite3');
  async function copy() {
    const database = new Database(source, { readonly: true, fileMustExist: true });
    try {
      await database.backup(file, { progress: () => Infinity });
    } finally {
      database.close();
    }
  }
  function check() {
    const database = new Database(file, { fileMustExist: true });
    try {
      database.pragma('journal_mode = DELETE');
      return database.pragma('quick_check(1)', { simple: true });
    } finally {
      database.close();
    }
  }
  Promise.resolve(source && copy()).then(check).then(
    (found) => parentPort.postMessage({ found }),
    ({ message, code }) => parentPort.postMessage({ found: message, code }),
  );
`;

/**
 * Throws an SQLite error if the database file is damaged. Reading the whole file takes seconds on a slow disk, so a
 * worker thread does it while sales go on. The check also moves all data from the write-ahead log into the file.
 */
export const checkIntegrity = (file: string): Promise<void> => runInWorker({ file });

/** Copies a database while the program is using it. Throws if the copy is damaged. */
export const copyDatabase = (source: string, file: string): Promise<void> => runInWorker({ source, file });

async function runInWorker(files: { file: string; source?: string }): Promise<void> {
  // The build joins all modules to one file, so the thread has no module to start from. Its code is a string instead,
  // which finds the package `better-sqlite3` by the program's URL (`program`).
  const worker = new Worker(COPY_AND_CHECK, { eval: true, workerData: { ...files, program: import.meta.url } });
  const [{ found, code = 'SQLITE_CORRUPT' }] = (await once(worker, 'message')) as [{ found: string; code?: string }];
  if (found !== 'ok') throw new Database.SqliteError(found, code);
}
