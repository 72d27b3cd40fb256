import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { appFolder } from '../config/paths';
import { messageOf } from '../utils/errors';
import { sqlite } from './connection';
import { migrateAbsolutePathsToRelative } from './image-paths';

interface Journal {
  entries: { tag: string; when: number }[];
}

const BREAKPOINT = '--> statement-breakpoint';

/** Brings the database up to date: each migration is applied once in the life of the file. */
export async function runMigrations(folder: string = join(appFolder, 'migrations')): Promise<void> {
  console.log('[DB] Aplicando migrações...');
  console.log('[DB] Caminho da pasta de migrações:', folder);
  if (!existsSync(folder)) {
    console.error('[DB] ERRO CRÍTICO: Pasta de migrações NÃO ENCONTRADA!');
    console.error('[DB] Tentamos os caminhos:', folder);
    throw new Error('Pasta de migrações não encontrada. O banco de dados não pôde ser inicializado.');
  }

  try {
    const applied = readApplied();
    for (const { tag, when } of readJournal(folder)) {
      if (!applied.has(tag)) apply(tag, when, readFileSync(join(folder, `${tag}.sql`), 'utf8'));
    }
  } catch (error) {
    console.error('[DB] ERRO FATAL nas migrações:', messageOf(error));
    console.error(error);
    throw error;
  }
  console.log('[DB] SUCESSO: Migrações aplicadas corretamente.');
  migrateAbsolutePathsToRelative();
}

function readJournal(folder: string): Journal['entries'] {
  const file = join(folder, 'meta', '_journal.json');
  if (!existsSync(file)) console.warn('[DB] AVISO: Arquivo de controle (_journal.json) não encontrado em:', file);
  return (JSON.parse(readFileSync(file, 'utf8')) as Journal).entries;
}

function readApplied(): Set<unknown> {
  sqlite.exec(
    'CREATE TABLE IF NOT EXISTS applied_migrations (tag TEXT PRIMARY KEY NOT NULL, created_at INTEGER NOT NULL)',
  );
  return new Set(sqlite.prepare('SELECT tag FROM applied_migrations').pluck().all());
}

/** The statements and their record are one transaction: a start that is killed half-way begins this migration anew. */
function apply(tag: string, when: number, statements: string): void {
  sqlite.transaction(() => {
    for (const statement of statements.split(BREAKPOINT)) runStatement(statement);
    sqlite.prepare('INSERT INTO applied_migrations (tag, created_at) VALUES (?, ?)').run(tag, when);
  })();
}

/** A column that is there already is all that its statement wanted; the rest of the migration still runs. */
function runStatement(statement: string): void {
  try {
    sqlite.exec(statement);
  } catch (error) {
    if (!messageOf(error).includes('duplicate column name')) throw error;
    console.warn('[DB] AVISO: Alguma coluna desta migração já existe no banco de dados SQLite.');
    console.warn('[DB] Ignorando conflito de coluna duplicada e continuando a inicialização de forma segura.');
  }
}
