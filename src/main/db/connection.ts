import { join } from 'node:path';

import * as schema from '@shared/db/schema';
import Database from 'better-sqlite3';
import { type BetterSQLite3Database, drizzle } from 'drizzle-orm/better-sqlite3';

import { APP_CONFIG } from '../config/app.config';
import { isPackaged, userDataFolder } from '../config/paths';
import { finishInterruptedRestore } from './restore';

console.log('[DB] Starting database initialization...');
console.log('[DB] Database name:', APP_CONFIG.DATABASE_NAME);

// A development run keeps its data beside the code, unless it is told where.
const folder = isPackaged || process.env.ZARNFOOD_DATA ? userDataFolder : process.cwd();
const path = join(folder, APP_CONFIG.DATABASE_NAME);
console.log('[DB] Using database at:', path);

finishInterruptedRestore(path);

/** The connection under `db`, for its path, its pragmas, backups and raw SQL. */
export const sqlite = new Database(path);
sqlite.pragma('journal_mode = WAL');
// A sale that was answered as done survives a power cut, not only a crash.
sqlite.pragma('synchronous = FULL');
sqlite.pragma('foreign_keys = ON');
console.log('[DB] SQLite connection established.');

/** The one query handle. Every call is synchronous: nothing else runs inside a transaction. */
export const db: BetterSQLite3Database<typeof schema> = drizzle({ client: sqlite, schema });
