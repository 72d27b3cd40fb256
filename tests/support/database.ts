import { db, runMigrations, sqlite } from '@main/db';
import { runSeed } from '@main/db/seed';

/** Empties the database, except for what a new installation has after its first start. */
export async function freshDatabase(): Promise<typeof db> {
  await runMigrations();
  const tables = sqlite
    .prepare(
      "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%' AND name <> 'applied_migrations'",
    )
    .pluck()
    .all() as string[];
  sqlite.pragma('foreign_keys = OFF');
  sqlite.transaction(() => {
    for (const table of tables) sqlite.exec(`DELETE FROM "${table}"`);
    sqlite.exec('DELETE FROM sqlite_sequence');
  })();
  sqlite.pragma('foreign_keys = ON');
  await runSeed();
  return db;
}
