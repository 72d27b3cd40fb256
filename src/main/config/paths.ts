import { mkdirSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';

import { version } from '../../../package.json';

/** False only in `npm run dev`, which sets `ZARNFOOD_DEV`. */
export const isPackaged = process.env.ZARNFOOD_DEV !== '1';

export const appVersion: string = version;

export { appFolder } from './app-folder';

/** The folder for all of this restaurant's data: database, pictures, logs, backups. */
export const userDataFolder = resolve(process.env.ZARNFOOD_DATA || join(systemAppDataFolder(), 'ZarnFood'));
try {
  mkdirSync(userDataFolder, { recursive: true });
} catch {
  // Not an error yet: the first code that writes to the folder reports the problem.
}

export const tempFolder = tmpdir();

/** The folder in which the system keeps the data of all programs, `%AppData%` on Windows. */
export function systemAppDataFolder(): string {
  if (process.platform === 'win32') return process.env.APPDATA || join(homedir(), 'AppData', 'Roaming');
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support');
  return process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
}
