import { createReadStream, createWriteStream, existsSync } from 'node:fs';
import { mkdir, readdir, rename, rm, stat, unlink } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { createGunzip, createGzip } from 'node:zlib';

import { userDataFolder } from '@main/config/paths';
import { incomingFile } from '@main/db/database-file';
import { discardDatabase, prepareIncoming } from '@main/db/restore';
import { whenFree } from '@main/utils/files';
import type { BackupFile } from '@shared/channels/backup';

import { store } from '../store.service';

const OWN_BACKUPS = 'backups_made_here';

export const DEFAULT_FOLDER = join(userDataFolder, 'backups');

/** The beginning of each backup's file name. Never change it: ZarnFood recognises older backups by it. */
const PREFIX = 'torvane_backup';
const BACKUP_NAME = new RegExp(`^${PREFIX}_\\d{4}-\\d\\d-\\d\\d_\\d\\d-\\d\\d(_\\d+)?\\.db\\.gz$`);

/** True if the file is named like a backup. Staff may have put other files into the folder. */
export const hasBackupName = ({ filename }: BackupFile): boolean => BACKUP_NAME.test(filename);

const ownBackupPaths = (): string[] => store.get<string[]>(OWN_BACKUPS) ?? [];

/** True if this computer has made the backup. Other computers may use the same folder. */
export const isMadeOnThisComputer = ({ path }: BackupFile): boolean => ownBackupPaths().includes(path);

export async function removeBackup({ path }: BackupFile): Promise<void> {
  await whenFree(() => unlink(path));
  const others = ownBackupPaths().filter((made) => made !== path);
  if (others.length < ownBackupPaths().length) store.set(OWN_BACKUPS, others);
}

/**
 * True if a backup's date is in the future. It was made while the computer's clock was wrong, so its real date is
 * unknown.
 */
export const isInFuture = (date: string): boolean => Date.parse(date) > Date.now();

/** Lists the backups in a folder, the newest first. Those with a date in the future come last. */
export async function listBackupFiles(folder: string): Promise<BackupFile[]> {
  if (!existsSync(folder)) return [];
  const backups: BackupFile[] = [];
  for (const filename of await readdir(folder)) {
    if (!filename.endsWith('.gz')) continue;
    const path = join(folder, filename);
    const file = await stat(path).catch(() => undefined); // the file may have been deleted a moment ago
    if (file?.isFile()) backups.push({ filename, date: file.mtime.toISOString(), size: file.size, path });
  }
  return backups.toSorted(
    (a, b) => Number(isInFuture(a.date)) - Number(isInFuture(b.date)) || b.date.localeCompare(a.date),
  );
}

export async function packDatabase(file: string, folder: string): Promise<string> {
  await mkdir(folder, { recursive: true });
  const draft = join(folder, `${PREFIX}.part`);
  try {
    await pipeline(createReadStream(file), createGzip(), createWriteStream(draft, { flush: true }));
    const path = freePath(folder, new Date());
    store.set(OWN_BACKUPS, [...ownBackupPaths(), path]);
    // The file gets its final name when it is complete, so that no half backup is ever listed.
    await whenFree(() => rename(draft, path));
    return path;
  } finally {
    await rm(draft, { force: true });
  }
}

function freePath(folder: string, now: Date): string {
  const stamp = now.toISOString().slice(0, 16).replace('T', '_').replace(':', '-');
  const path = join(folder, `${PREFIX}_${stamp}`);
  let ending = '.db.gz';
  for (let count = 2; existsSync(path + ending); count++) ending = `_${count}.db.gz`;
  return path + ending;
}

/**
 * Unpacks a backup beside the database, ready to replace it. A damaged backup is refused, and its unpacked file
 * deleted.
 */
export async function unpackBackup({ path }: BackupFile, databaseFile: string): Promise<void> {
  const target = incomingFile(databaseFile);
  await discardDatabase(target);
  try {
    await pipeline(createReadStream(path), createGunzip(), createWriteStream(target, { flush: true }));
    await prepareIncoming(target);
  } catch (error) {
    await discardDatabase(target);
    throw error;
  }
}
