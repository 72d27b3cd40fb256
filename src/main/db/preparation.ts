import { existsSync } from 'node:fs';

import { restaurants, settings, users, waiters } from '@shared/db/schema';

import { messageOf } from '../utils/errors';
import { db, sqlite } from './connection';
import { migrateAbsolutePathsToRelative } from './image-paths';
import { applyMigrations, MIGRATIONS_FOLDER } from './migrations';

/**
 * Applies the missing migrations to the restaurant's database, then makes the absolute picture paths in it relative.
 */
export async function runMigrations(folder: string = MIGRATIONS_FOLDER): Promise<void> {
  console.log('[DB] Aplicando migrações...');
  console.log('[DB] Caminho da pasta de migrações:', folder);
  if (!existsSync(folder)) {
    console.error('[DB] ERRO CRÍTICO: Pasta de migrações NÃO ENCONTRADA!');
    console.error('[DB] Tentamos os caminhos:', folder);
    throw new Error('Pasta de migrações não encontrada. O banco de dados não pôde ser inicializado.');
  }

  try {
    applyMigrations(sqlite, folder);
  } catch (error) {
    console.error('[DB] ERRO FATAL nas migrações:', messageOf(error));
    console.error(error);
    throw error;
  }
  console.log('[DB] SUCESSO: Migrações aplicadas corretamente.');
  migrateAbsolutePathsToRelative();
}

/** Checks that the tables needed to sign in and to restore a backup can be read. Throws if one is damaged. */
export function readEssentials(): void {
  for (const table of [restaurants, settings, users, waiters]) db.select().from(table).all();
}
