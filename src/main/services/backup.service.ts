import { createReadStream, createWriteStream, existsSync } from 'node:fs';
import { mkdir, readdir, rename, rm, stat, unlink } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { createGunzip, createGzip } from 'node:zlib';

import { Refusal } from '@main/utils/errors';
import type { BackupFile } from '@shared/channels/backup';
import { Cron } from 'croner';

import { userDataFolder } from '../config/paths';
import { sqlite } from '../db/connection';
import { checkDatabase, closeIntoOneFile, discardDatabase, incomingFile, replaceDatabase } from '../db/restore';
import { readSetting } from '../db/settings';
import { relaunch } from '../shell/system';
import { loggerService } from './logger.service';

const OWN_BACKUP = /^torvane_backup_\d{4}-\d\d-\d\d_\d\d-\d\d(_\d+)?\.db\.gz$/;
const DAY_MS = 24 * 60 * 60 * 1000;

/** Takes, lists, restores and clears away compressed copies of the database. */
export class BackupService {
  private cronJob: Cron | undefined;
  private lastRun: Promise<unknown> = Promise.resolve();
  private readonly restart: () => void;

  /** A restore ends in a restart: the database that the hub had open is no longer there. */
  constructor(restart: () => void) {
    this.restart = restart;
  }

  getBackupFolder(): Promise<string> {
    return Promise.resolve(readSetting('backup_folder') || join(userDataFolder, 'backups'));
  }

  /** Resolves with the new backup's path. */
  createBackup(): Promise<string> {
    return this.oneAtATime(async () => {
      try {
        const path = await writeBackup(await this.getBackupFolder());
        loggerService.info('Backup', `Backup created successfully: ${basename(path)}`);
        this.cleanOldBackups().catch((error: unknown) =>
          loggerService.error('Backup', 'Failed to clean old backups', error),
        );
        return path;
      } catch (error) {
        loggerService.error('Backup', 'Backup failed', error);
        throw error;
      }
    });
  }

  async scheduleAutomaticBackup(): Promise<void> {
    this.cronJob?.stop();
    this.cronJob = undefined;
    if (!readSetting('backup_auto')) return;

    const schedule = readSetting('backup_schedule');
    this.cronJob = new Cron(schedule, { unref: true }, () => this.runScheduledBackup());
    loggerService.info('Backup', `Automatic backup scheduled: ${schedule}`);
    if (await this.hasMissedBackup(this.cronJob)) this.runScheduledBackup();
  }

  /** Deletes the hub's own backups that are too old, but never the newest: it may be the only one left. */
  async cleanOldBackups(): Promise<void> {
    const daysToKeep = readSetting('backup_keep_days');
    if (!(daysToKeep >= 0)) throw new Refusal('Número de dias de backups inválido');
    const [, ...older] = (await this.listBackups()).filter(({ filename }) => OWN_BACKUP.test(filename));
    for (const { filename, path, date } of older) {
      if ((Date.now() - Date.parse(date)) / DAY_MS <= daysToKeep) continue;
      try {
        await unlink(path);
        loggerService.info('Backup', `Old backup removed: ${filename}`);
      } catch (error) {
        loggerService.warn('Backup', `Could not remove old backup: ${filename}`, error);
      }
    }
  }

  /** The newest first. */
  async listBackups(): Promise<BackupFile[]> {
    const folder = await this.getBackupFolder();
    if (!existsSync(folder)) return [];
    const backups: BackupFile[] = [];
    for (const filename of await readdir(folder)) {
      if (!filename.endsWith('.gz')) continue;
      const path = join(folder, filename);
      const file = await stat(path).catch(() => undefined); // deleted a moment ago
      if (file?.isFile()) backups.push({ filename, date: file.mtime.toISOString(), size: file.size, path });
    }
    return backups.toSorted((a, b) => b.date.localeCompare(a.date));
  }

  /** Puts a backup in the place of the database. Until it has proved to be whole, nothing is touched. */
  restoreBackup(path: string): Promise<true> {
    return this.oneAtATime<true>(async () => {
      if (!sqlite.open) throw new Refusal('O sistema já está reiniciando');
      const backup = (await this.listBackups()).find((listed) => resolve(listed.path) === resolve(String(path)));
      if (!backup) throw new Refusal('Backup file not found');

      try {
        await unpack(backup.path, incomingFile(sqlite.name));
        await this.keepPresentData();
        closeIntoOneFile(sqlite);
      } catch (error) {
        discardDatabase(incomingFile(sqlite.name));
        throw error;
      }
      try {
        replaceDatabase(sqlite.name);
        loggerService.info('Backup', `Database restored from: ${backup.filename}`);
      } catch (error) {
        loggerService.error('Backup', 'Failed to replace database file', error);
        throw error;
      } finally {
        this.restart();
      }
      return true;
    });
  }

  /** Deletes a file of the list. Answers false where there is none of that name. */
  async deleteBackup(filename: string): Promise<boolean> {
    const backup = (await this.listBackups()).find((listed) => listed.filename === filename);
    if (!backup) return false;
    await unlink(backup.path);
    return true;
  }

  /** Whoever chose the wrong backup finds this evening's orders in the list. */
  private async keepPresentData(): Promise<void> {
    try {
      await writeBackup(await this.getBackupFolder());
    } catch (error) {
      loggerService.warn('Backup', 'Could not back up the present data before the restore', error);
    }
  }

  private runScheduledBackup(): void {
    loggerService.info('Backup', 'Running scheduled backup');
    this.createBackup().catch((error: unknown) => loggerService.error('Backup', 'Scheduled backup failed', error));
  }

  /** A computer that is switched off every night at the hour of the backup would never have one. */
  private async hasMissedBackup(job: Cron): Promise<boolean> {
    const lastHour = job.previousRuns(1)[0];
    if (!lastHour) return false;
    const [newest] = (await this.listBackups()).filter(({ filename }) => OWN_BACKUP.test(filename));
    const coveredSince = newest ? new Date(newest.date) : (await stat(sqlite.name)).birthtime;
    return coveredSince < lastHour;
  }

  private oneAtATime<Result>(run: () => Promise<Result>): Promise<Result> {
    const result = this.lastRun.then(run);
    this.lastRun = result.catch(() => {});
    return result;
  }
}

/** A file gets its name in the list when it is whole. */
async function writeBackup(folder: string): Promise<string> {
  await mkdir(folder, { recursive: true });
  const snapshot = `${sqlite.name}.snapshot`;
  const draft = join(folder, 'torvane_backup.part');
  discardDatabase(snapshot);
  try {
    await sqlite.backup(snapshot);
    await pipeline(createReadStream(snapshot), createGzip(), createWriteStream(draft, { flush: true }));
    const path = freePath(folder, new Date());
    await rename(draft, path);
    return path;
  } finally {
    discardDatabase(snapshot);
    await rm(draft, { force: true });
  }
}

function freePath(folder: string, now: Date): string {
  const stamp = now.toISOString().slice(0, 16).replace('T', '_').replace(':', '-');
  const path = join(folder, `torvane_backup_${stamp}`);
  let ending = '.db.gz';
  for (let count = 2; existsSync(path + ending); count++) ending = `_${count}.db.gz`;
  return path + ending;
}

async function unpack(backup: string, target: string): Promise<void> {
  discardDatabase(target);
  try {
    await pipeline(createReadStream(backup), createGunzip(), createWriteStream(target, { flush: true }));
  } catch (error) {
    loggerService.error('Backup', 'Decompression failed', error);
    throw error;
  }
  checkDatabase(target);
}

/** The delay lets the answer reach the window first. */
const RESTART_DELAY_MS = 500;

export const backupService = new BackupService(() => setTimeout(() => void relaunch(), RESTART_DELAY_MS));
