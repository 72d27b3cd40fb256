import { readFileSync } from 'node:fs';
import { join } from 'node:path';

import { writeFileSync } from 'atomically';

import { userDataFolder } from '../config/paths';

/**
 * The port at which this computer's windows reach the running program, and the secret key that they must send. Both are
 * stored in the file `shell.json`, which stays after the program has ended, so that the next start uses the same port.
 */
export interface Address {
  port: number;
  key: string;
}

const addressFile = join(userDataFolder, 'shell.json');

/**
 * Returns the port that the hub used last, so that it can use the same one again. If the program has restarted itself,
 * also returns the key, so that pages which are still open in a browser can reconnect.
 */
export function addressToReclaim(): { preferredPort?: number; key?: string } {
  const last = readLastAddress();
  return { preferredPort: last?.port, key: process.env.ZARNFOOD_KEEP_KEY ? last?.key : undefined };
}

export function readLastAddress(): Address | undefined {
  try {
    return JSON.parse(readFileSync(addressFile, 'utf8')) as Address;
  } catch {
    return undefined; // the file is missing, as at the first start, or damaged
  }
}

export function publishAddress({ port, key }: Address): void {
  try {
    writeFileSync(addressFile, JSON.stringify({ port, key }), { mode: 0o600 });
  } catch (error) {
    // Not fatal, because the window opens without this file. If the disk is full, the window must open to tell staff
    // about it.
    console.warn('[Main] O endereço da janela não pôde ser guardado:', error);
  }
}
