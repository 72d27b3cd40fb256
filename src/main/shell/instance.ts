import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import Database from 'better-sqlite3';

import { userDataFolder } from '../config/paths';
import { readLastAddress } from './address';

let lock: Database.Database | undefined;

/**
 * Returns false if ZarnFood already runs with this data folder. Two running copies would both print and number the
 * orders.
 */
export async function claimDataFolder(): Promise<boolean> {
  lock = new Database(join(userDataFolder, 'instance.lock'), { timeout: 1500 });
  try {
    lock.pragma('journal_mode = MEMORY'); // the lock's database stays empty, so it needs no journal file
    lock.exec('BEGIN EXCLUSIVE'); // the system ends this lock when the program ends, even after a crash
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
    await wait(500); // the program that is already running may still be starting
  }
}
