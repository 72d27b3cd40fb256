import * as schema from '@shared/db/schema';
import Database from 'better-sqlite3';
import { type BetterSQLite3Database, drizzle } from 'drizzle-orm/better-sqlite3';

import { APP_CONFIG } from '../config/app.config';
import { databaseFile } from './database-file';

console.log('[DB] Starting database initialization...');
console.log('[DB] Database name:', APP_CONFIG.DATABASE_NAME);
console.log('[DB] Using database at:', databaseFile);

/** The SQLite connection that `db` uses. Use it directly for the database's path, pragmas, backups and raw SQL. */
export const sqlite = openDatabase();
console.log('[DB] SQLite connection established.');

/**
 * The query builder that all services use. Its calls are synchronous, so nothing else runs in the middle of a
 * transaction.
 */
export const db: BetterSQLite3Database<typeof schema> = drizzle({ client: sqlite, schema });

process.once('exit', closeDatabase);

function openDatabase(): Database.Database {
  const database = new Database(databaseFile);
  try {
    database.pragma('journal_mode = WAL');
    // Every commit is flushed to the disk: a sale that was confirmed to the cashier survives even a power cut.
    database.pragma('synchronous = FULL');
    database.pragma('foreign_keys = ON');
    return database;
  } catch (error) {
    database.close(); // Windows can't replace a damaged database file while it is open
    throw error;
  }
}

/** Closes the database and empties its write-ahead log, so that a copy of the database file is complete. */
export function closeDatabase(): void {
  try {
    // If a backup was just restored, the database is closed already.
    if (sqlite.open) sqlite.pragma('wal_checkpoint(TRUNCATE)');
    sqlite.close();
  } catch (error) {
    // Nothing is lost: the next start reads the write-ahead log.
    console.warn('[Main] O banco de dados não pôde ser fechado:', error);
  }
}
