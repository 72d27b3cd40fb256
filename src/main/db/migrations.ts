/*
 * Brings a database up to date by running the SQL files that its `applied_migrations` table
 * doesn't list, in the order of the journal. Each file is committed together with its tag, so
 * after a failure the earlier ones stay applied and the next call continues with the one that
 * failed.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import type { Database } from 'better-sqlite3';

import { appFolder } from '../config/paths';
import { messageOf } from '../utils/errors';

/**
 * `tag` is both the SQL file's name and the key in `applied_migrations`, so renaming one makes it
 * run again. `when` is only stored.
 */
interface Journal {
  entries: { tag: string; when: number }[];
}

export const MIGRATIONS_FOLDER = join(appFolder, 'migrations');

/**
 * `exec` stops at the first error. Running the parts separately means that an existing column
 * skips only its own part.
 */
const BREAKPOINT = '--> statement-breakpoint';

export function applyMigrations(database: Database, folder: string = MIGRATIONS_FOLDER): void {
  const applied = readApplied(database);
  for (const { tag, when } of readJournal(folder)) {
    if (!applied.has(tag)) apply(database, { tag, when }, readFileSync(join(folder, `${tag}.sql`), 'utf8'));
  }
}

function readJournal(folder: string): Journal['entries'] {
  const file = join(folder, 'meta', '_journal.json');
  // This only logs the path. The read below then throws.
  if (!existsSync(file)) console.warn('[DB] AVISO: Arquivo de controle (_journal.json) não encontrado em:', file);
  return (JSON.parse(readFileSync(file, 'utf8')) as Journal).entries;
}

function readApplied(database: Database): Set<unknown> {
  database.exec(
    'CREATE TABLE IF NOT EXISTS applied_migrations (tag TEXT PRIMARY KEY NOT NULL, created_at INTEGER NOT NULL)',
  );
  return new Set(database.prepare('SELECT tag FROM applied_migrations').pluck().all());
}

/** Uses one transaction: if the program is killed, the next start runs the whole migration again. */
function apply(database: Database, { tag, when }: Journal['entries'][number], statements: string): void {
  database.transaction(() => {
    for (const statement of statements.split(BREAKPOINT)) runStatement(database, statement);
    database.prepare('INSERT INTO applied_migrations (tag, created_at) VALUES (?, ?)').run(tag, when);
  })();
}

/**
 * Runs a statement, but ignores columns that already exist: an older version of the program may have been stopped
 * halfway through the migration.
 */
function runStatement(database: Database, statement: string): void {
  try {
    database.exec(statement);
  } catch (error) {
    if (!messageOf(error).includes('duplicate column name')) throw error;
    console.warn('[DB] AVISO: Alguma coluna desta migração já existe no banco de dados SQLite.');
    console.warn('[DB] Ignorando conflito de coluna duplicada e continuando a inicialização de forma segura.');
  }
}
