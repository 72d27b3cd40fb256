import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';

import { userDataFolder } from '@main/config/paths';

export const logsFolder = join(userDataFolder, 'logs');

/** One file per run, named after the UTC day on which it started; it keeps its name past midnight. */
const day = new Date().toISOString().slice(0, 10);

export const dayLogFile = join(logsFolder, `${day}.log`);
export const readableLogFile = join(logsFolder, `${day}-legivel.log`);

export const aiLogFile = join(logsFolder, 'ai-interactions.log');
export const ifoodLogFile = join(logsFolder, 'ifood-interactions.log');

/** Two of each are kept. With every dish in every question to the attendant, some years of them would fill a disk. */
const LARGEST_LOG = 50 * 1024 * 1024;

const olderPartOf = (file: string): string => file.replace(/\.log$/, '-anterior.log');

/** They are written to every day: none is ever old enough to expire. */
export const ENDLESS_LOGS = [aiLogFile, ifoodLogFile].flatMap((file) => [file, olderPartOf(file)]);

export function appendToLog(file: string, text: string): void {
  mkdirSync(logsFolder, { recursive: true });
  if ((statSync(file, { throwIfNoEntry: false })?.size ?? 0) > LARGEST_LOG) renameSync(file, olderPartOf(file));
  appendFileSync(file, text);
}
