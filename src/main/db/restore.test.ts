/*
 * Checks that a restore ends with one usable database, whatever interrupts it, and that unsuitable
 * backup files are refused. The mock of `node:fs` lets a chosen number of file operations succeed
 * and fails the later ones, and the first test raises that number until a restore gets through.
 * The other tests leave it at Infinity and work on real files in the user data folder.
 */
import * as fs from 'node:fs';
import { join } from 'node:path';

import { userDataFolder } from '@main/config/paths';
import Database from 'better-sqlite3';
import { beforeEach, expect, test, vi } from 'vitest';

import { incomingFile } from './database-file';
import { applyMigrations, MIGRATIONS_FOLDER } from './migrations';
import { closeIntoOneFile, finishInterruptedRestore, prepareIncoming, replaceDatabase } from './restore';

/** `stepsToLive` is how many more file operations succeed. All later ones fail, as if the process had been killed. */
const life = vi.hoisted(() => ({ stepsToLive: Infinity }));
// Only the synchronous rename, delete and sync calls count as steps. The test's own `fs.rmSync` is
// wrapped as well, so `stepsToLive` must be Infinity again before the test cleans up.
vi.mock('node:fs', async (original) => {
  const real = await original<typeof fs>();
  const step =
    <Args extends unknown[], Result>(run: (...args: Args) => Result) =>
    (...args: Args): Result => {
      if (life.stepsToLive-- <= 0) throw new Error('killed');
      return run(...args);
    };
  return { ...real, renameSync: step(real.renameSync), rmSync: step(real.rmSync), fsyncSync: step(real.fsyncSync) };
});

const file = join(userDataFolder, 'restore.db');

function openDatabase(path: string, name: string): Database.Database {
  const database = new Database(path);
  database.pragma('journal_mode = WAL');
  database.exec('CREATE TABLE restaurants (name TEXT)');
  database.prepare('INSERT INTO restaurants VALUES (?)').run(name);
  return database;
}

function readName(): unknown {
  const database = new Database(file, { fileMustExist: true });
  try {
    expect(database.pragma('integrity_check', { simple: true })).toBe('ok');
    return database.prepare('SELECT name FROM restaurants').pluck().get();
  } finally {
    database.close();
  }
}

const remains = () => fs.readdirSync(userDataFolder).filter((name) => name.startsWith('restore.db'));

beforeEach(() => {
  life.stepsToLive = Infinity;
  for (const name of remains()) fs.rmSync(join(userDataFolder, name));
});

test('if the program is killed at any step of a restore, the next start finds either the old or the new database, undamaged', async () => {
  const found: unknown[] = [];
  for (let steps = 0, died = true; died; steps++) {
    const current = openDatabase(file, 'old');
    openDatabase(incomingFile(file), 'new').close();
    closeIntoOneFile(current);
    // Written after the database is closed, so that this journal is still there when
    // `replaceDatabase` starts and has to be removed.
    fs.writeFileSync(`${file}-wal`, 'left by somebody else');

    life.stepsToLive = steps;
    try {
      await replaceDatabase(file);
    } catch {
      // A file operation has failed, as if the process had been killed.
    }
    // The counter is below 0 only if an operation was refused. The `catch` can't tell this,
    // because `discardDatabase` swallows its errors. With exactly enough steps the counter ends at
    // 0, and the loop stops.
    died = life.stepsToLive < 0;
    life.stepsToLive = Infinity;

    await finishInterruptedRestore(file);
    found.push(readName());
    expect(remains()).toEqual(['restore.db']);
    fs.rmSync(file);
  }
  // With 0 to 4 steps the new file isn't in place yet: three journals are deleted, the old file is
  // renamed, and the fifth step renames the backup. After 4 steps the old database exists only as
  // `.old`, and the next start must rename it back.
  expect(found.slice(0, 5)).toEqual(Array(5).fill('old'));
  expect(found.at(-1)).toBe('new');
  expect(found.length).toBeGreaterThan(6);
});

test('if the backup file is missing, the restore fails and the old database is kept', async () => {
  closeIntoOneFile(openDatabase(file, 'old'));
  // The second rename fails here, after the old database has been moved away, so this also covers
  // moving it back.
  await expect(replaceDatabase(file)).rejects.toThrow('ENOENT');
  expect(readName()).toBe('old');
});

test.each([
  ['an empty file', () => fs.writeFileSync(incomingFile(file), '')],
  ['a file of another kind', () => fs.writeFileSync(incomingFile(file), 'a text '.repeat(1000))],
  ['a database of another program', () => new Database(incomingFile(file)).exec('CREATE TABLE songs (name)').close()],
  [
    'another program’s database with restaurants in it',
    () => new Database(incomingFile(file)).exec('CREATE TABLE restaurants (id, stars)').close(),
  ],
  [
    'a database with a damaged page',
    () => {
      const database = new Database(incomingFile(file));
      applyMigrations(database);
      // The migrations have made this a complete database, so only the damage can cause the
      // refusal. The filling takes up far more than 20 pages, so the page overwritten below
      // belongs to it and not to ZarnFood's tables.
      database.exec(`CREATE TABLE filling AS WITH RECURSIVE n(x) AS (SELECT 1 UNION ALL SELECT x + 1 FROM n LIMIT 9999)
        SELECT hex(randomblob(20)) AS text FROM n`);
      const pages = database.pragma('page_count', { simple: true }) as number;
      database.close();
      const handle = fs.openSync(incomingFile(file), 'r+');
      fs.writeSync(handle, Buffer.alloc(4096, 7), 0, 4096, 4096 * (pages - 20));
      fs.closeSync(handle);
    },
  ],
])('a restore accepts only undamaged ZarnFood backups, and refuses %s', async (_what, make) => {
  make();
  await expect(prepareIncoming(incomingFile(file))).rejects.toThrow('não é um backup do ZarnFood');
});

test('a backup of an older version is migrated before it is restored', async () => {
  const folder = join(userDataFolder, 'old-migrations');
  fs.cpSync(MIGRATIONS_FOLDER, folder, { recursive: true });
  const journalFile = join(folder, 'meta/_journal.json');
  const journal = JSON.parse(fs.readFileSync(journalFile, 'utf8')) as { entries: unknown[] };
  // With only the first 20 entries in the journal, the copied folder produces a database as an
  // older version left it.
  fs.writeFileSync(journalFile, JSON.stringify({ entries: journal.entries.slice(0, 20) }));
  const database = new Database(incomingFile(file));
  applyMigrations(database, folder);
  database.close();
  await prepareIncoming(incomingFile(file));
  const updated = new Database(incomingFile(file));
  expect(updated.prepare('SELECT count(*) FROM applied_migrations').pluck().get()).toBe(journal.entries.length);
  updated.close();
});
