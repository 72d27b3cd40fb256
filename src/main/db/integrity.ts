import { once } from 'node:events';
import { Worker } from 'node:worker_threads';

import Database from 'better-sqlite3';

/**
 * Runs by itself in a thread, where nothing of this program exists. A copy is made in one go: in steps, it would begin
 * anew at each sale.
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
 * Fails as SQLite does when a database file isn't whole. Reading all of it takes seconds on a slow disk: it is done
 * beside the main thread, which goes on selling. What passes needs no journal beside it.
 */
export const checkIntegrity = (file: string): Promise<void> => runBeside({ file });

/** Copies a database that is in use, as it is at one moment, and fails when the copy isn't whole. */
export const copyDatabase = (source: string, file: string): Promise<void> => runBeside({ source, file });

async function runBeside(files: { file: string; source?: string }): Promise<void> {
  const worker = new Worker(COPY_AND_CHECK, { eval: true, workerData: { ...files, program: import.meta.url } });
  const [{ found, code = 'SQLITE_CORRUPT' }] = (await once(worker, 'message')) as [{ found: string; code?: string }];
  if (found !== 'ok') throw new Database.SqliteError(found, code);
}
