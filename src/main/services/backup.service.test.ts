/*
 * Runs `BackupService` on a real SQLite database and real files. Each test starts with a fresh
 * database and its own backup folder, which is named after the test's id and stored in the
 * settings, where the service looks it up. The service and the counter `restarts` are shared by
 * the whole file, so the order of the tests matters: the last one expects that no earlier test has
 * caused a restart.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, utimesSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { setImmediate as breathe } from 'node:timers/promises';
import { gunzipSync, gzipSync } from 'node:zlib';

import { userDataFolder } from '@main/config/paths';
import { sqlite } from '@main/db';
import { writeRawSetting, writeSetting } from '@main/db/settings';
import { textFor } from '@main/utils/errors';
import { freshDatabase } from '@tests/support/database';
import Database from 'better-sqlite3';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { BackupService } from './backup.service';
import { packDatabase } from './backups/backup-files';

/**
 * Counts the calls that would otherwise relaunch the program.
 */
let restarts = 0;
const backups = new BackupService(() => restarts++);
let folder: string;

beforeEach(async (context) => {
  await freshDatabase();
  folder = join(userDataFolder, 'copies', context.task.id);
  writeSetting('backup_folder', folder);
});

afterEach(() => void vi.useRealTimers());

const rename = (name: string) => sqlite.prepare('UPDATE restaurants SET name = ?').run(name);
const currentName = () => sqlite.prepare('SELECT name FROM restaurants').pluck().get();
/**
 * Also finds files whose names only begin like the database's, such as `restaurante.db.snapshot`,
 * so that leftovers are noticed.
 */
const databaseFiles = () => readdirSync(userDataFolder).filter((name) => name.startsWith('restaurante.db'));
const filenames = async () => (await backups.listBackups()).map(({ filename }) => filename);

function read(database: Buffer, query: string): unknown {
  const file = join(userDataFolder, 'copy.db');
  writeFileSync(file, database);
  const copy = new Database(file);
  try {
    return copy.prepare(query).pluck().get();
  } finally {
    copy.close();
  }
}

/**
 * By default the file is empty, which is enough for tests that only look at names and dates. A
 * negative `daysOld` gives a date in the future.
 */
function keepFile(filename: string, daysOld: number, content: string | Buffer = ''): string {
  mkdirSync(folder, { recursive: true });
  const path = join(folder, filename);
  writeFileSync(path, content);
  age(path, daysOld);
  return path;
}

function age(path: string, days: number): void {
  const time = new Date(Date.now() - days * 24 * 60 * 60 * 1000);
  utimesSync(path, time, time);
}

test('two backups in the same minute get different names, and both are complete', async () => {
  // Only `Date` is faked. Timers stay real, so that they still fire while the backups are written.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-25T02:30:10Z') });
  rename('Cantina');
  const paths = await Promise.all([backups.createBackup(), backups.createBackup()]);
  expect(paths).toEqual([
    join(folder, 'torvane_backup_2026-12-25_02-30.db.gz'),
    join(folder, 'torvane_backup_2026-12-25_02-30_2.db.gz'),
  ]);
  for (const path of paths) {
    expect(read(gunzipSync(readFileSync(path)), 'SELECT name FROM restaurants')).toBe('Cantina');
  }
  expect(readdirSync(folder)).toHaveLength(2);
  expect(databaseFiles().filter((name) => name.includes('snapshot'))).toEqual([]);
});

test("a backup that fails reports its error, isn't listed, and doesn't block the next one", async () => {
  // A file stands where the backup folder should be, so the folder can't be created.
  const inTheWay = keepFile('not-a-folder', 0);
  writeSetting('backup_folder', inTheWay);
  const failing = backups.createBackup();
  // Wait for the failure before changing the setting, because the service reads the folder only
  // while the backup runs.
  await expect(failing).rejects.toThrow('EEXIST');
  writeSetting('backup_folder', folder);
  await backups.createBackup();
  expect(await filenames()).toHaveLength(1);
});

test('a backup of a damaged database fails, and no older backup is deleted', async () => {
  for (let day = 40; day < 52; day++) keepFile(`torvane_backup_2026-01-01_06-${day}.db.gz`, day);
  const known = await filenames();
  // Points the table `astray` at another root page. Once it shares the page of `restaurants`, two
  // tables claim the same page, which SQLite's integrity check reports as damage.
  const tableAt = (page: string) => `UPDATE sqlite_schema SET rootpage = ${page} WHERE name = 'astray'`;
  sqlite.unsafeMode();
  sqlite.exec('CREATE TABLE astray (x)');
  const page = sqlite.prepare("SELECT rootpage FROM sqlite_schema WHERE name = 'astray'").pluck().get();
  sqlite.pragma('writable_schema = ON');
  sqlite.exec(tableAt("(SELECT rootpage FROM sqlite_schema WHERE name = 'restaurants')"));

  const failure = await backups.createBackup().catch((error: unknown) => error);
  expect(textFor(failure)).toContain('O banco de dados está danificado');
  expect(await filenames()).toEqual(known);

  // Give `astray` its own page back before it is dropped. Otherwise, `DROP TABLE` would free the
  // page that holds the restaurants.
  sqlite.exec(tableAt(String(page)));
  // `RESET` also makes SQLite read the schema again, so that the next statement uses the corrected
  // page.
  sqlite.pragma('writable_schema = RESET');
  sqlite.exec('DROP TABLE astray');
  sqlite.unsafeMode(false);
  await backups.createBackup();
});

test("cleaning up deletes only this computer's old backups, and always keeps the newest ten", async () => {
  const another = keepFile('torvane_backup_2024-12-01_06-00.db.gz', 500);
  const made: string[] = [];
  for (let month = 1; month <= 12; month++) {
    // `packDatabase` marks these files as made on this computer, unlike `another`. `unshift` puts
    // the newest first: `made[0]` ends up 388 days old, and the last one 399.
    made.unshift(await packDatabase(another, folder));
    age(made[0]!, 400 - month);
  }
  // This isn't a number, so the comparison `>= 0` fails and cleaning up stops before it deletes
  // anything: 12 + 1 files remain.
  writeRawSetting('backup_keep_days', 'trinta');
  await expect(backups.cleanOldBackups()).rejects.toThrow('dias');
  expect(await filenames()).toHaveLength(13);

  writeSetting('backup_keep_days', 30);
  await backups.cleanOldBackups();
  // All twelve are older than 30 days, but the newest ten are kept, so only those of 398 and 399
  // days are gone. The other computer's backup stays although it is the oldest.
  expect(await filenames()).toEqual([...made.slice(0, 10), another].map((path) => basename(path)));
});

test('only files in the list of backups can be deleted', async () => {
  const kept = keepFile('notes.txt', 0);
  const backup = keepFile('torvane_backup_2026-01-01_06-00.db.gz', 0);
  // The name must equal a listed filename exactly. Even the full path of a listed backup is
  // refused.
  for (const name of ['notes.txt', '..', '../x.gz', backup, 'missing.gz']) {
    expect(await backups.deleteBackup(name)).toBe(false);
  }
  expect(await backups.deleteBackup('torvane_backup_2026-01-01_06-00.db.gz')).toBe(true);
  expect([kept, backup].map((path) => existsSync(path))).toEqual([true, false]);
});

test('if the last scheduled backup was missed, it is made when the program starts', async () => {
  writeSetting('backup_schedule', '0 0 * * *');
  // This backup's date is in the future, because the computer's clock was wrong. So it doesn't count as the scheduled
  // one.
  keepFile('torvane_backup_2027-01-01_06-00.db.gz', -300);
  writeSetting('backup_auto', false);
  await backups.scheduleAutomaticBackup();
  expect(await filenames()).toHaveLength(1);

  writeSetting('backup_auto', true);
  await backups.scheduleAutomaticBackup();
  // `scheduleAutomaticBackup` starts a missed backup without waiting for it, so the test has to
  // poll.
  await vi.waitFor(async () => expect(await filenames()).toHaveLength(2));
  await backups.scheduleAutomaticBackup();
  // This backup goes through the same queue as scheduled ones. If the call above had wrongly
  // started another, there would be four files instead of three.
  await backups.createBackup();
  expect(await filenames()).toHaveLength(3);
  expect((await filenames()).at(-1)).toContain('2027'); // the backup with a date in the future comes last in the list

  writeSetting('backup_schedule', 'at night');
  await expect(backups.scheduleAutomaticBackup()).rejects.toThrow('CronPattern');
});

test('ZarnFood refuses to restore an incomplete backup or one outside the backup folder, and keeps its current database', async () => {
  rename('Cantina');
  // The copy outside the folder is complete, so only its place can be the reason for the refusal.
  const whole = readFileSync(await backups.createBackup());
  const outside = join(userDataFolder, 'outside.gz');
  writeFileSync(outside, whole);
  const before = databaseFiles();
  for (const [path, reason] of [
    [outside, 'Backup file not found'],
    [join(folder, 'missing.gz'), 'Backup file not found'],
    [keepFile('plain.gz', 0, 'no gzip'), 'incorrect header check'],
    [keepFile('torn.gz', 0, whole.subarray(0, whole.length / 2)), 'unexpected end of file'],
    [keepFile('photos.gz', 0, gzipSync('a picture')), 'não é um backup do ZarnFood'],
  ] as const) {
    await expect(backups.restoreBackup(path)).rejects.toThrow(reason);
  }
  expect(currentName()).toBe('Cantina');
  expect(databaseFiles()).toEqual(before);
  // A restart is due only once the service has begun to replace the database. These attempts all
  // fail earlier.
  expect(restarts).toBe(0);
});

// This test must be the last one, because it closes the database.
test("a restore brings back the backup's data, and makes a backup of the present data first", async () => {
  rename('Cantina');
  // The backup will contain this other folder as its setting. It is then moved to the present
  // folder, because only listed backups can be restored.
  writeSetting('backup_folder', join(folder, 'of-another-computer'));
  const made = await backups.createBackup();
  writeSetting('backup_folder', folder);
  const path = join(folder, basename(made));
  renameSync(made, path);
  const known = await filenames();

  // Both are requested at once. The second gets its turn after the first has closed the database,
  // and is refused for that reason.
  const attempts = Promise.allSettled([backups.restoreBackup(path), backups.restoreBackup(path)]);
  let sales = 0;
  const sellOn = async () => {
    for (;;) {
      rename(`Pizzaria ${sales + 1}`);
      // Counted only after the change has succeeded, so `sales` is the number of the last stored
      // sale when the refusal ends the loop.
      sales++;
      // Lets the restore go on between two sales. Without this pause, the loop would block it
      // forever.
      await breathe();
    }
  };
  const refusal = await sellOn().catch((error: unknown) => error);
  expect(textFor(refusal)).toContain('Um backup está sendo restaurado');
  const [restored, again] = await attempts;
  expect(restored).toEqual({ status: 'fulfilled', value: true });
  expect(again.status).toBe('rejected');
  expect(restarts).toBe(1);
  expect(databaseFiles()).toEqual(['restaurante.db']);

  const present = readFileSync(sqlite.name);
  expect(read(present, 'SELECT name FROM restaurants')).toBe('Cantina');
  // The setting with the backup folder isn't restored. So staff still see the backup that was made just before the
  // restore, and that holds all sales until then.
  expect(read(present, "SELECT value FROM settings WHERE key = 'backup_folder'")).toBe(JSON.stringify(folder));
  const [kept] = readdirSync(folder).filter((filename) => filename.endsWith('.gz') && !known.includes(filename));
  // The backup must hold the very last sale: after 3 stored sales, the name is `Pizzaria 3`. An
  // older name would mean that sales were still accepted after the snapshot was taken.
  expect(read(gunzipSync(readFileSync(join(folder, kept!))), 'SELECT name FROM restaurants')).toBe(`Pizzaria ${sales}`);
});
