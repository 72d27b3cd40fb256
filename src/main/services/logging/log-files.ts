import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';

import { userDataFolder } from '@main/config/paths';

export const logsFolder = join(userDataFolder, 'logs');

/** The UTC day on which the program was started. It is in the log file's name, and doesn't change at midnight. */
const day = new Date().toISOString().slice(0, 10);

export const dayLogFile = join(logsFolder, `${day}.log`);
export const readableLogFile = join(logsFolder, `${day}-legivel.log`);

export const aiLogFile = join(logsFolder, 'ai-interactions.log');
export const ifoodLogFile = join(logsFolder, 'ifood-interactions.log');

const LARGEST_LOG_BYTES = 50 * 1024 * 1024;

const olderPartOf = (file: string): string => file.replace(/\.log$/, '-anterior.log');

/**
 * Log files that may keep customers' chats and orders for years. All of them are deleted when staff delete the data of
 * one customer.
 */
export const CUSTOMER_DATA_LOGS = [aiLogFile, ifoodLogFile].flatMap((file) => [file, olderPartOf(file)]);

export function appendToLog(file: string, text: string): void {
  mkdirSync(logsFolder, { recursive: true });
  if ((statSync(file, { throwIfNoEntry: false })?.size ?? 0) > LARGEST_LOG_BYTES) renameSync(file, olderPartOf(file));
  appendFileSync(file, text);
}
