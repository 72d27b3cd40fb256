import * as schema from '@shared/db/schema';
import Database from 'better-sqlite3';
import { type BetterSQLite3Database, drizzle } from 'drizzle-orm/better-sqlite3';

import { APP_CONFIG } from '../config/app.config';
import { databaseFile } from './database-file';

console.log('[DB] Starting database initialization...');
console.log('[DB] Database name:', APP_CONFIG.DATABASE_NAME);
console.log('[DB] Using database at:', databaseFile);

/** The connection under `db`, for its path, its pragmas, backups and raw SQL. */
export const sqlite = openDatabase();
console.log('[DB] SQLite connection established.');

/** The one query handle. Every call is synchronous: nothing else runs inside a transaction. */
export const db: BetterSQLite3Database<typeof schema> = drizzle({ client: sqlite, schema });

process.once('exit', closeDatabase);

function openDatabase(): Database.Database {
  const database = new Database(databaseFile);
  try {
    database.pragma('journal_mode = WAL');
    // A sale that was answered as done survives a power cut, not only a crash.
    database.pragma('synchronous = FULL');
    database.pragma('foreign_keys = ON');
    return database;
  } catch (error) {
    database.close(); // Windows lets no backup take the place of an open file
    throw error;
  }
}

/** Leaves the database whole in its one file. */
export function closeDatabase(): void {
  try {
    // A restore has closed it already.
    if (sqlite.open) sqlite.pragma('wal_checkpoint(TRUNCATE)');
    sqlite.close();
  } catch (error) {
    // Nothing is lost: the next start reads the write-ahead log.
    console.warn('[Main] O banco de dados não pôde ser fechado:', error);
  }
}
