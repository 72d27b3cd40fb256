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

/** Kept outside the database, which may be another computer's since a restore. */
const MADE_HERE = 'backups_made_here';

/** Where backups lie when nobody has set another folder. */
export const DEFAULT_FOLDER = join(userDataFolder, 'backups');

const HUB_BACKUP = /^torvane_backup_\d{4}-\d\d-\d\d_\d\d-\d\d(_\d+)?\.db\.gz$/;

/** A person may have put files of their own beside them. */
export const isOfHub = ({ filename }: BackupFile): boolean => HUB_BACKUP.test(filename);

const madeHere = (): string[] => store.get<string[]>(MADE_HERE) ?? [];

/** Another computer may keep its backups in the same folder, or have left them there. */
export const isMadeHere = ({ path }: BackupFile): boolean => madeHere().includes(path);

/** Deletes it for good. */
export async function removeBackup({ path }: BackupFile): Promise<void> {
  await whenFree(() => unlink(path));
  const others = madeHere().filter((made) => made !== path);
  if (others.length < madeHere().length) store.set(MADE_HERE, others);
}

/** Made while the computer's clock was ahead: nobody knows when. */
export const isAhead = (date: string): boolean => Date.parse(date) > Date.now();

/** The newest first, and those from the future after all others. */
export async function listBackupFiles(folder: string): Promise<BackupFile[]> {
  if (!existsSync(folder)) return [];
  const backups: BackupFile[] = [];
  for (const filename of await readdir(folder)) {
    if (!filename.endsWith('.gz')) continue;
    const path = join(folder, filename);
    const file = await stat(path).catch(() => undefined); // deleted a moment ago
    if (file?.isFile()) backups.push({ filename, date: file.mtime.toISOString(), size: file.size, path });
  }
  return backups.toSorted((a, b) => Number(isAhead(a.date)) - Number(isAhead(b.date)) || b.date.localeCompare(a.date));
}

/** Packs a database file into a new backup and answers its path. It gets its name in the list when it is whole. */
export async function packDatabase(file: string, folder: string): Promise<string> {
  await mkdir(folder, { recursive: true });
  const draft = join(folder, 'torvane_backup.part');
  try {
    await pipeline(createReadStream(file), createGzip(), createWriteStream(draft, { flush: true }));
    const path = freePath(folder, new Date());
    store.set(MADE_HERE, [...madeHere(), path]);
    await whenFree(() => rename(draft, path));
    return path;
  } finally {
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

/** Lays a backup ready to take the database's place. One that isn't whole is refused and leaves nothing behind. */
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
