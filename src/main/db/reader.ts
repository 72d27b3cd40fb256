import { Worker } from 'node:worker_threads';

import * as schema from '@shared/db/schema';
import Database from 'better-sqlite3';
import { drizzle } from 'drizzle-orm/sqlite-proxy';

import { databaseFile } from './database-file';

/**
 * Source code of the worker thread that runs read-only queries. It reopens the database each time, because a restore
 * may replace the file.
 */
const READ = `
  const { parentPort, workerData } = require('node:worker_threads');
  const Database = require('node:module').createRequire(workerData.program)('better-sqlite3');
  parentPort.on('message', ({ id, query, params, method }) => {
    let database;
    try {
      database = new Database(workerData.file, { readonly: true, fileMustExist: true });
      const statement = database.prepare(query).raw();
      parentPort.postMessage({ id, rows: method === 'get' ? statement.get(params) : statement.all(params) });
    } catch ({ message, code }) {
      parentPort.postMessage({ id, failure: { message, code } });
    } finally {
      database?.close();
    }
  });
`;

interface Answer {
  id: number;
  rows: unknown[];
  /** `code` is only set for errors of SQLite itself, not if the database's folder is missing, for example. */
  failure?: { message: string; code?: string };
}

interface PendingQuery {
  resolve: (answer: { rows: unknown[] }) => void;
  reject: (error: unknown) => void;
}

let thread: Worker | undefined;
let lastId = 0;
const pendingQueries = new Map<number, PendingQuery>();

/** Runs queries in a worker thread, so that long reports don't hold up sales. For short queries, `db` is faster. */
export const reader = drizzle(
  (query, params, method) =>
    new Promise((resolve, reject) => {
      thread ??= startThread();
      const id = ++lastId;
      pendingQueries.set(id, { resolve, reject });
      thread.ref();
      thread.postMessage({ id, query, params, method });
    }),
  { schema },
);

function startThread(): Worker {
  // The thread's code is a string instead of a file, because the build merges the source files into a few large ones.
  const worker = new Worker(READ, { eval: true, workerData: { file: databaseFile, program: import.meta.url } });
  worker.on('message', ({ id, rows, failure }: Answer) => {
    const query = pendingQueries.get(id);
    pendingQueries.delete(id);
    // Without `unref`, the idle thread would keep the program running when it should end.
    if (pendingQueries.size === 0) worker.unref();
    if (failure) query?.reject(toError(failure));
    else query?.resolve({ rows });
  });
  worker.on('error', (error) => {
    thread = undefined;
    for (const { reject } of pendingQueries.values()) reject(error);
    pendingQueries.clear();
  });
  return worker;
}

const toError = ({ message, code }: NonNullable<Answer['failure']>): Error =>
  code ? new Database.SqliteError(message, code) : new Error(message);
