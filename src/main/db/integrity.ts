import { once } from 'node:events';
import { Worker } from 'node:worker_threads';

import Database from 'better-sqlite3';

/**
 * Worker code that copies and checks the database. It copies everything in one step, because a write between steps
 * would restart the copy.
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
      // Moves all data from the write-ahead log into the file, so that the file is complete without the log.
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

/** Throws if the database file is damaged. Runs in a worker thread, because checking takes seconds on a slow disk. */
export const checkIntegrity = (file: string): Promise<void> => runInWorker({ file });

/** Copies a database while the program is using it. Throws if the copy is damaged. */
export const copyDatabase = (source: string, file: string): Promise<void> => runInWorker({ source, file });

async function runInWorker(files: { file: string; source?: string }): Promise<void> {
  const worker = new Worker(COPY_AND_CHECK, { eval: true, workerData: { ...files, program: import.meta.url } });
  const [{ found, code = 'SQLITE_CORRUPT' }] = (await once(worker, 'message')) as [{ found: string; code?: string }];
  if (found !== 'ok') throw new Database.SqliteError(found, code);
}
