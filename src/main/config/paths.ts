import { mkdirSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

import { version } from '../../../package.json';

/** `npm run dev` sets this; everything else runs as an installed copy. */
export const isPackaged = process.env.ZARNFOOD_DEV !== '1';

export const appVersion: string = version;

/** The folder that holds package.json, whether this runs from src or from dist. */
export const appFolder = findAppFolder();

/** Everything that belongs to this restaurant: database, pictures, logs, backups. */
export const userDataFolder = resolve(process.env.ZARNFOOD_DATA || join(systemAppDataFolder(), 'ZarnFood'));
mkdirSync(userDataFolder, { recursive: true });

export const tempFolder = tmpdir();

/** Where the system keeps every program's data (`%AppData%`). */
export function systemAppDataFolder(): string {
  if (process.platform === 'win32') return process.env.APPDATA || join(homedir(), 'AppData', 'Roaming');
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support');
  return process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
}

function findAppFolder(): string {
  const here = dirname(fileURLToPath(import.meta.url));
  return here.includes(`${join('dist', 'main')}`)
    ? resolve(here.slice(0, here.lastIndexOf(join('dist', 'main'))))
    : resolve(here, '../../..');
}
