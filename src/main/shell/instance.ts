import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import Database from 'better-sqlite3';

import { userDataFolder } from '../config/paths';
import { readLastAddress } from './address';

let lock: Database.Database | undefined;

/**
 * Two hubs on one database would both poll, print and number orders. The first one holds a lock that the system takes
 * back whichever way its process ends; a second one brings the first one's window forward and answers false.
 */
export async function claimDataFolder(): Promise<boolean> {
  lock = new Database(join(userDataFolder, 'instance.lock'), { timeout: 1500 });
  try {
    lock.pragma('journal_mode = MEMORY'); // it holds nothing, so it needs no file for undoing
    lock.exec('BEGIN EXCLUSIVE');
    return true;
  } catch (error) {
    if ((error as { code?: string }).code !== 'SQLITE_BUSY') throw error;
    lock.close();
  }
  console.log('O ZarnFood já está aberto com estes dados.');
  await bringForward();
  return false;
}

async function bringForward(): Promise<void> {
  for (let attempt = 1; attempt <= 10; attempt++) {
    const address = readLastAddress();
    const answer =
      address &&
      (await fetch(`http://127.0.0.1:${address.port}/shell/activate?chave=${address.key}`, {
        method: 'POST',
        signal: AbortSignal.timeout(2000),
      }).catch(() => undefined));
    if (answer?.ok) return;
    await wait(500); // it may be starting itself
  }
}
