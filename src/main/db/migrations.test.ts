/*
 * Runs the migrations and the seed on the program's own database connection and checks the
 * resulting tables and rows. To test a single migration, a test deletes its tag from
 * `applied_migrations` and prepares the rows that it should change, so that `runMigrations`
 * applies it again. Some tests use tables before they call `runMigrations`, so the tables must
 * exist by then.
 */
import * as schema from '@shared/db/schema';
import { getTableColumns, is } from 'drizzle-orm';
import { SQLiteTable, getTableConfig } from 'drizzle-orm/sqlite-core';
import { expect, test } from 'vitest';

import { runMigrations, sqlite } from '.';
import { runSeed } from './seed';
import { readSetting, writeSetting } from './settings';

// Compares only names and NOT NULL, not types or defaults. A table that exists only in the
// database isn't noticed.
test('the migrations create every table with the columns that the schema declares', async () => {
  await runMigrations();
  for (const table of Object.values(schema).filter((entry) => is(entry, SQLiteTable))) {
    const stored = sqlite.pragma(`table_info(${getTableConfig(table).name})`) as { name: string; notnull: number }[];
    const declared = Object.values(getTableColumns(table)).map(({ name, notNull }) => ({
      name,
      notnull: notNull ? 1 : 0,
    }));
    // The order is ignored, because ALTER TABLE adds a column at the end, wherever the schema
    // declares it.
    const byName = (a: { name: string }, b: { name: string }) => a.name.localeCompare(b.name);
    expect(stored.map(({ name, notnull }) => ({ name, notnull })).toSorted(byName)).toEqual(declared.toSorted(byName));
  }
  expect(sqlite.pragma('foreign_key_check')).toEqual([]);
});

test('each database migration runs only once, even if ZarnFood starts again', async () => {
  await runMigrations();
  const read = () => sqlite.prepare('SELECT * FROM applied_migrations').all();
  const applied = read();
  // A migration that ran again would fail at the latest when its tag is inserted, because the tag
  // is the primary key.
  await runMigrations();
  expect(read()).toEqual(applied);
});

test('every foreign key to a table with deletable rows has an index', async () => {
  await runMigrations();
  // Returns each reference without a suitable index as `table.column`, so a failure names it. Only
  // the first column of an index counts (`seqno` 0), and partial indexes don't. Without such an
  // index, SQLite reads the whole referring table whenever a referenced row is deleted.
  const unindexed = sqlite.prepare(`SELECT owner.name || '.' || reference."from"
    FROM sqlite_master AS owner, pragma_foreign_key_list(owner.name) AS reference
    WHERE reference."table" NOT IN ('suppliers', 'purchase_orders') -- these are never deleted
      AND NOT EXISTS (SELECT 1 FROM pragma_index_list(owner.name) AS found, pragma_index_info(found.name) AS part
        WHERE part.seqno = 0 AND part.name = reference."from" AND NOT found.partial)`);
  expect(unindexed.pluck().all()).toEqual([]);
});

test('if a column already exists, the migration that adds it counts as applied, and the later migrations still run', async () => {
  const countApplied = () => sqlite.prepare('SELECT count(*) FROM applied_migrations').pluck().get();
  const all = countApplied();
  // Two migrations now count as missing, although only one column is.
  sqlite.exec(`DELETE FROM applied_migrations WHERE tag IN ('0020_goofy_sunspot', '0024_dear_cloak');
    ALTER TABLE categories DROP COLUMN ifood_category_id`);
  await runMigrations();
  // The SELECT would throw if the column were still missing. The empty list only means that there
  // are no categories.
  expect(sqlite.prepare('SELECT ifood_category_id FROM categories').all()).toEqual([]);
  expect(countApplied()).toBe(all);
});

test('the database migrations fail with a clear error if their folder is missing', async () => {
  await expect(runMigrations('/nowhere')).rejects.toThrow('Pasta de migrações não encontrada');
});

test('if the program’s first start failed halfway, the next start creates no second restaurant and keeps the stored settings', async () => {
  writeSetting('ai_provider', 'outro'); // stored by a first start that failed halfway
  await runSeed();
  await runSeed();
  expect(sqlite.prepare('SELECT count(*) FROM restaurants').pluck().get()).toBe(1);
  // Includes `ai_provider`, so the number changes if the seed stores another setting.
  expect(sqlite.prepare('SELECT count(*) FROM settings').pluck().get()).toBe(8);
  expect(readSetting('ai_provider')).toBe('outro');
});

// In `joined`, both numbers of each pair are equal, so its record becomes empty. In `renumbered`,
// the messages have 0 and 4, so its record must not be emptied. The mark without numbers must keep
// its NULL.
test('migration 0055 corrects the record of a backup that claims changed ids although none have changed', async () => {
  sqlite.exec(`DELETE FROM applied_migrations WHERE tag = '0055_joined_backups'; DELETE FROM backup_marks;
    INSERT INTO backup_marks (mark, numbers) VALUES
      ('untouched', NULL), ('joined', '{"orders":[7,7],"messages":[0,0]}'), ('renumbered', '{"orders":[7,7],"messages":[0,4]}')`);
  await runMigrations();
  expect(sqlite.prepare("SELECT mark FROM backup_marks WHERE numbers = '{}'").pluck().all()).toEqual(['joined']);
  expect(sqlite.prepare('SELECT mark FROM backup_marks WHERE numbers IS NULL').pluck().all()).toEqual(['untouched']);
});

/**
 * Gives each queue entry as platform and type, such as `ifood listing`, in alphabetical order.
 */
const queuedMenus = () =>
  sqlite.prepare("SELECT platform || ' ' || entity_type FROM menu_sync_queue ORDER BY 1").pluck().all();

test('migration 0054 deletes picture paths that are valid only at iFood, and queues an upload of the web menu', async () => {
  const ours = [
    'media://images/products/a.jpg',
    'https://example.com/a.jpg',
    'C:\\dados\\products\\a.jpg',
    '/dados/products/a.jpg',
    '%APPDATA%/ZarnFood/products/a.jpg',
    'images/products/a.jpg',
    'products/a.jpg',
  ];
  // Unlike the paths above, this one has no scheme, drive, leading slash or known folder at its
  // start.
  const theirs = '2245a961-849d-443c-a434-0197a7b8116c/202309201054_160d.png';
  sqlite.exec(`DELETE FROM applied_migrations WHERE tag = '0054_ifood_leftovers';
    INSERT INTO categories (id, name) VALUES (1, 'Pizzas');`);
  const add = sqlite.prepare("INSERT INTO products (category_id, name, price, image_path) VALUES (1, 'Pizza', 1, ?)");
  for (const path of [...ours, theirs]) add.run(path);
  await runMigrations();
  expect(sqlite.prepare('SELECT image_path FROM products ORDER BY id').pluck().all()).toEqual([...ours, null]);
  expect(queuedMenus()).toEqual(['digital_menu all']);
});

test('migration 0054 makes ZarnFood compare its menu with iFood’s if a dish has options that exist only at iFood', async () => {
  // Empties the queue, so that only entries from this run are compared.
  sqlite.exec(`DELETE FROM applied_migrations WHERE tag = '0054_ifood_leftovers'; DELETE FROM menu_sync_queue;
    INSERT INTO settings (key, value) VALUES ('incomplete_dishes', '[1]')`);
  await runMigrations();
  expect(queuedMenus()).toEqual(['ifood listing']);
});
