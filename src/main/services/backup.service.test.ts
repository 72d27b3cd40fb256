import { existsSync, mkdirSync, readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { gunzipSync, gzipSync } from 'node:zlib';

import { userDataFolder } from '@main/config/paths';
import { sqlite } from '@main/db';
import { writeRawSetting, writeSetting } from '@main/db/settings';
import { freshDatabase } from '@tests/support/database';
import Database from 'better-sqlite3';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { BackupService } from './backup.service';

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
const databaseFiles = () => readdirSync(userDataFolder).filter((name) => name.startsWith('restaurante.db'));
const filenames = async () => (await backups.listBackups()).map(({ filename }) => filename);

function nameIn(database: Buffer): unknown {
  const file = join(userDataFolder, 'copy.db');
  writeFileSync(file, database);
  const copy = new Database(file);
  try {
    return copy.prepare('SELECT name FROM restaurants').pluck().get();
  } finally {
    copy.close();
  }
}

function keepFile(filename: string, daysOld: number, content: string | Buffer = ''): string {
  mkdirSync(folder, { recursive: true });
  const path = join(folder, filename);
  writeFileSync(path, content);
  const time = new Date(Date.now() - daysOld * 24 * 60 * 60 * 1000);
  utimesSync(path, time, time);
  return path;
}

test('backups of one minute stand side by side, each a whole database of its moment', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-25T02:30:10Z') });
  rename('Cantina');
  const paths = await Promise.all([backups.createBackup(), backups.createBackup()]);
  expect(paths).toEqual([
    join(folder, 'torvane_backup_2026-12-25_02-30.db.gz'),
    join(folder, 'torvane_backup_2026-12-25_02-30_2.db.gz'),
  ]);
  for (const path of paths) {
    expect(nameIn(gunzipSync(readFileSync(path)))).toBe('Cantina');
  }
  expect(readdirSync(folder)).toHaveLength(2);
  expect(databaseFiles().filter((name) => name.includes('snapshot'))).toEqual([]);
});

test('a backup that fails says so, leaves nothing in the list and does not hold up the next', async () => {
  const inTheWay = keepFile('not-a-folder', 0);
  writeSetting('backup_folder', inTheWay);
  const failing = backups.createBackup();
  await expect(failing).rejects.toThrow('EEXIST');
  writeSetting('backup_folder', folder);
  await backups.createBackup();
  expect(await filenames()).toHaveLength(1);
});

test('only the hub’s own old backups are cleared away, and never the newest', async () => {
  writeRawSetting('backup_keep_days', 'trinta');
  keepFile('torvane_backup_2026-01-01_06-00.db.gz', 90);
  keepFile('torvane_backup_2026-02-01_06-00_2.db.gz', 60);
  keepFile('photos.gz', 90);
  await expect(backups.cleanOldBackups()).rejects.toThrow('dias');
  expect(await filenames()).toHaveLength(3);

  writeSetting('backup_keep_days', 30);
  await backups.cleanOldBackups();
  expect(await filenames()).toEqual(['torvane_backup_2026-02-01_06-00_2.db.gz', 'photos.gz']);
  keepFile('torvane_backup_2026-03-01_06-00.db.gz', 29);
  await backups.cleanOldBackups();
  expect(await filenames()).toEqual(['torvane_backup_2026-03-01_06-00.db.gz', 'photos.gz']);
});

test('nothing but a listed backup can be deleted', async () => {
  const kept = keepFile('notes.txt', 0);
  const backup = keepFile('torvane_backup_2026-01-01_06-00.db.gz', 0);
  for (const name of ['notes.txt', '..', '../x.gz', backup, 'missing.gz']) {
    expect(await backups.deleteBackup(name)).toBe(false);
  }
  expect(await backups.deleteBackup('torvane_backup_2026-01-01_06-00.db.gz')).toBe(true);
  expect([kept, backup].map((path) => existsSync(path))).toEqual([true, false]);
});

test('a backup that was missed while the computer was off is made up for at the start', async () => {
  writeSetting('backup_schedule', '0 0 * * *');
  keepFile('torvane_backup_2026-01-01_06-00.db.gz', 2);
  writeSetting('backup_auto', false);
  await backups.scheduleAutomaticBackup();
  expect(await filenames()).toHaveLength(1);

  writeSetting('backup_auto', true);
  await backups.scheduleAutomaticBackup();
  await vi.waitFor(async () => expect(await filenames()).toHaveLength(2));
  await backups.scheduleAutomaticBackup();
  await backups.createBackup();
  expect(await filenames()).toHaveLength(3);

  writeSetting('backup_schedule', 'at night');
  await expect(backups.scheduleAutomaticBackup()).rejects.toThrow('CronPattern');
});

test('what is not a whole backup is refused while the database stays in use', async () => {
  rename('Cantina');
  const whole = readFileSync(await backups.createBackup());
  const outside = join(userDataFolder, 'outside.gz');
  writeFileSync(outside, whole);
  const before = databaseFiles();
  for (const [path, reason] of [
    [outside, 'Backup file not found'],
    [join(folder, 'missing.gz'), 'Backup file not found'],
    [keepFile('plain.gz', 0, 'no gzip'), 'incorrect header check'],
    [keepFile('torn.gz', 0, whole.subarray(0, whole.length / 2)), 'unexpected end of file'],
    [keepFile('photos.gz', 0, gzipSync('a picture')), 'não contém um banco de dados íntegro'],
  ] as const) {
    await expect(backups.restoreBackup(path)).rejects.toThrow(reason);
  }
  expect(currentName()).toBe('Cantina');
  expect(databaseFiles()).toEqual(before);
  expect(restarts).toBe(0);
});

// Last: it closes this file's database.
test('a restore brings back the day of the backup and restarts the hub', async () => {
  rename('Cantina');
  const path = await backups.createBackup();
  rename('Pizzaria');
  const known = await filenames();
  const [restored, again] = await Promise.allSettled([backups.restoreBackup(path), backups.restoreBackup(path)]);
  expect(restored).toEqual({ status: 'fulfilled', value: true });
  expect(again.status).toBe('rejected');
  expect(restarts).toBe(1);
  expect(databaseFiles()).toEqual(['restaurante.db']);

  expect(nameIn(readFileSync(sqlite.name))).toBe('Cantina');

  // Whoever chose the wrong one can go back.
  const [kept] = readdirSync(folder).filter((filename) => !known.includes(filename));
  expect(nameIn(gunzipSync(readFileSync(join(folder, kept!))))).toBe('Pizzaria');
});
