import { mkdirSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';

import { version } from '../../../package.json';

/** `npm run dev` sets this; everything else runs as an installed copy. */
export const isPackaged = process.env.ZARNFOOD_DEV !== '1';

export const appVersion: string = version;

export { appFolder } from './app-folder';

/** Everything that belongs to this restaurant: database, pictures, logs, backups. */
export const userDataFolder = resolve(process.env.ZARNFOOD_DATA || join(systemAppDataFolder(), 'ZarnFood'));
try {
  mkdirSync(userDataFolder, { recursive: true });
} catch {
  // Whoever needs the folder first says what is wrong with it.
}

export const tempFolder = tmpdir();

/** Where the system keeps every program's data (`%AppData%`). */
export function systemAppDataFolder(): string {
  if (process.platform === 'win32') return process.env.APPDATA || join(homedir(), 'AppData', 'Roaming');
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support');
  return process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
}
