import { databaseFile } from '@main/db/database-file';
import { keepDamagedCopy, replaceDatabase } from '@main/db/restore';
import { keepAcrossRestore } from '@main/db/since-backup';
import { codeOf, Refusal } from '@main/utils/errors';
import type { BackupFile } from '@shared/channels/backup';
import { parseJson } from '@shared/utils/json';
import Database from 'better-sqlite3';

import { DEFAULT_FOLDER, hasBackupName, listBackupFiles, unpackBackup } from './backup-files';

/* This file must not import `db/connection`, not even indirectly: that module opens the database, which is damaged. */

/**
 * Unpacks the newest undamaged backup next to the database, and returns that backup. Returns undefined if there is
 * none.
 */
export async function findWholeBackup(): Promise<BackupFile | undefined> {
  for (const backup of (await listBackupFiles(readBackupFolder())).filter(hasBackupName)) {
    try {
      await unpackBackup(backup, databaseFile);
      return backup;
    } catch (error) {
      const isBad = error instanceof Refusal || codeOf(error).startsWith('Z_');
      if (!isBad) throw error;
      console.warn('[Main] Backup danificado:', backup.filename, error);
    }
  }
  return undefined;
}

/** Replaces the damaged database by the backup that `findWholeBackup` has unpacked. */
export async function replaceDamagedDatabase(): Promise<void> {
  keepDamagedCopy(databaseFile);
  keepAcrossRestore(databaseFile);
  await replaceDatabase(databaseFile);
}

/**
 * Reads the setting with the backup folder from the damaged database: the part of the file with the settings may still
 * be readable.
 */
function readBackupFolder(): string {
  try {
    const database = new Database(databaseFile, { fileMustExist: true, readonly: true });
    try {
      const value = database
        .prepare<[], string>("SELECT value FROM settings WHERE key = 'backup_folder'")
        .pluck()
        .get();
      const folder = parseJson(value) ?? value;
      return folder && typeof folder === 'string' ? folder : DEFAULT_FOLDER;
    } finally {
      database.close();
    }
  } catch {
    return DEFAULT_FOLDER;
  }
}
