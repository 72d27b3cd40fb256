import { once } from 'node:events';
import { Worker } from 'node:worker_threads';

import Database from 'better-sqlite3';

/** Runs by itself in a thread, where nothing of this program exists. */
const QUICK_CHECK = `
  const { parentPort, workerData } = require('node:worker_threads');
  const Database = require('node:module').createRequire(workerData.program)('better-sqlite3');
  let answer;
  try {
    const database = new Database(workerData.file, { fileMustExist: true });
    try {
      database.pragma('journal_mode = DELETE');
      answer = { found: database.pragma('quick_check(1)', { simple: true }) };
    } finally {
      database.close();
    }
  } catch ({ message, code }) {
    answer = { found: message, code };
  }
  parentPort.postMessage(answer);
`;

/**
 * Fails as SQLite does when a database file isn't whole. Reading all of it takes seconds on a slow disk: it is done
 * beside the main thread, which goes on selling. What passes needs no journal beside it.
 */
export async function checkIntegrity(file: string): Promise<void> {
  const worker = new Worker(QUICK_CHECK, { eval: true, workerData: { file, program: import.meta.url } });
  const [{ found, code = 'SQLITE_CORRUPT' }] = (await once(worker, 'message')) as [{ found: string; code?: string }];
  if (found !== 'ok') throw new Database.SqliteError(found, code);
}
