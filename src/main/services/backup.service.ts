import { stat } from 'node:fs/promises';
import { basename, resolve } from 'node:path';

import { isDamage, Refusal } from '@main/utils/errors';
import { TaskQueue } from '@main/utils/task-queue';
import type { BackupFile } from '@shared/channels/backup';
import { Cron } from 'croner';

import { addBackupMark } from '../db/backup-marks';
import { sqlite } from '../db/connection';
import { incomingFile } from '../db/database-file';
import { copyDatabase } from '../db/integrity';
import { closeIntoOneFile, discardDatabase, keepDamagedCopy, replaceDatabase, writeSettingToFile } from '../db/restore';
import { readRawSetting, readSetting } from '../db/settings';
import { keepAcrossRestore } from '../db/since-backup';
import { relaunchSoon } from '../shell/system';
import {
  DEFAULT_FOLDER,
  isInFuture,
  isMadeOnThisComputer,
  hasBackupName,
  listBackupFiles,
  packDatabase,
  removeBackup,
  unpackBackup,
} from './backups/backup-files';
import { loggerService } from './logger.service';
import { notificationsService } from './notification.service';

const DAY_MS = 24 * 60 * 60 * 1000;
/**
 * This many of the newest backups are never deleted automatically, because all backups may look years old while the
 * computer's clock is wrong.
 */
const ALWAYS_KEPT = 10;
const RETRY_MS = 60 * 60 * 1000;

/** Makes, lists, restores and deletes backups: compressed copies of the database. */
export class BackupService {
  private cronJob: Cron | undefined;
  private retry: NodeJS.Timeout | undefined;
  private readonly runs = new TaskQueue();
  private readonly restart: () => void;

  /** `restart` is called after each restore, because the program opens its database only when it starts. */
  constructor(restart: () => void) {
    this.restart = restart;
  }

  getBackupFolder(): Promise<string> {
    return Promise.resolve(readSetting('backup_folder') || DEFAULT_FOLDER);
  }

  createBackup(): Promise<string> {
    return this.runs.run(async () => {
      try {
        addBackupMark(sqlite);
        const path = await this.writeBackup();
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

  /** Deletes old backups, but only those that this computer has made. */
  async cleanOldBackups(): Promise<void> {
    const daysToKeep = readSetting('backup_keep_days');
    if (!(daysToKeep >= 0)) throw new Refusal('Número de dias de backups inválido');
    const own = (await this.listBackups()).filter(isMadeOnThisComputer);
    for (const backup of own.slice(ALWAYS_KEPT)) {
      const { filename, date } = backup;
      if ((Date.now() - Date.parse(date)) / DAY_MS <= daysToKeep) continue;
      try {
        await removeBackup(backup);
        loggerService.info('Backup', `Old backup removed: ${filename}`);
      } catch (error) {
        loggerService.warn('Backup', `Could not remove old backup: ${filename}`, error);
      }
    }
  }

  /** Returns the newest backup first. */
  async listBackups(): Promise<BackupFile[]> {
    return listBackupFiles(await this.getBackupFolder());
  }

  /** Replaces the database by a backup. The present database isn't touched until the backup has been checked. */
  restoreBackup(path: string): Promise<true> {
    return this.runs.run<true>(async () => {
      if (!sqlite.open) throw new Refusal('O ZarnFood já está reiniciando. Aguarde um momento.');
      const backup = (await this.listBackups()).find((listed) => resolve(listed.path) === resolve(String(path)));
      if (!backup) throw new Refusal('Backup file not found');

      await this.prepareBackup(backup);
      try {
        await this.backUpPresentData();
      } catch (error) {
        sqlite.pragma('query_only = OFF');
        await discardDatabase(incomingFile(sqlite.name));
        throw error;
      }
      try {
        keepAcrossRestore(sqlite.name);
        await replaceDatabase(sqlite.name);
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

  async deleteBackup(filename: string): Promise<boolean> {
    const backup = (await this.listBackups()).find((listed) => listed.filename === filename);
    if (!backup) return false;
    await removeBackup(backup);
    return true;
  }

  private async prepareBackup(backup: BackupFile): Promise<void> {
    try {
      await unpackBackup(backup, sqlite.name);
    } catch (error) {
      loggerService.error('Backup', 'Decompression failed', error);
      throw error;
    }
    // Keep the present `backup_folder`. The backup may name another folder, and staff would then miss the newest
    // backups in the list.
    writeSettingToFile(incomingFile(sqlite.name), 'backup_folder', readRawSetting('backup_folder'));
  }

  /**
   * Called before a backup is restored. Makes a backup of the present data, so that staff can undo the restore, and
   * closes the database.
   */
  private async backUpPresentData(): Promise<void> {
    try {
      addBackupMark(sqlite);
      // Refuses all changes from here on: a sale that is stored after this backup would be lost when the database is
      // replaced.
      sqlite.pragma('query_only = ON');
      await this.writeBackup();
      closeIntoOneFile(sqlite);
    } catch (error) {
      if (!isDamage(error)) throw error;
      loggerService.warn('Backup', 'The present data are damaged and are kept as they are', error);
      keepDamagedCopy(sqlite.name);
      sqlite.close();
    }
  }

  private async writeBackup(): Promise<string> {
    const snapshot = `${sqlite.name}.snapshot`;
    await discardDatabase(snapshot);
    try {
      await copyDatabase(sqlite.name, snapshot);
      return await packDatabase(snapshot, await this.getBackupFolder());
    } finally {
      await discardDatabase(snapshot);
    }
  }

  /** Makes the nightly backup. If it fails, staff get a notice, and it is tried again every hour. */
  private runScheduledBackup(): void {
    clearTimeout(this.retry);
    loggerService.info('Backup', 'Running scheduled backup');
    this.createBackup().catch((error: unknown) => {
      loggerService.error('Backup', 'Scheduled backup failed', error);
      notificationsService.notifyBackupFailure(error);
      this.retry = setTimeout(() => this.runScheduledBackup(), RETRY_MS).unref();
    });
  }

  /**
   * True if the last scheduled backup wasn't made, for example because the computer was switched off.
   */
  private async hasMissedBackup(job: Cron): Promise<boolean> {
    const lastHour = job.previousRuns(1)[0];
    if (!lastHour) return false;
    const [newest] = (await this.listBackups()).filter(hasBackupName);
    const covered = newest?.date ?? (await stat(sqlite.name)).birthtime.toISOString();
    return isInFuture(covered) || new Date(covered) < lastHour;
  }
}

export const backupService = new BackupService(relaunchSoon);
