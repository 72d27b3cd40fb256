import { join } from 'node:path';

import { userDataFolder } from '@main/config/paths';

export const logsFolder = join(userDataFolder, 'logs');

/** One file per run, named after the UTC day on which it started; it keeps its name past midnight. */
const day = new Date().toISOString().slice(0, 10);

export const dayLogFile = join(logsFolder, `${day}.log`);
export const readableLogFile = join(logsFolder, `${day}-legivel.log`);
