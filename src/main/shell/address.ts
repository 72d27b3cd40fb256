import { readFileSync } from 'node:fs';
import { join } from 'node:path';

import { writeFileSync } from 'atomically';

import { userDataFolder } from '../config/paths';

/**
 * The running hub's port, and the key that its windows send. They are stored in the file `shell.json`, which stays
 * after the program has ended, so that the next start uses the same port.
 */
export interface Address {
  port: number;
  key: string;
}

const addressFile = join(userDataFolder, 'shell.json');

/**
 * The last start's port, and its key if the program has restarted itself: pages that are still open in a browser then
 * reconnect.
 */
export function addressToReclaim(): { preferredPort?: number; key?: string } {
  const last = readLastAddress();
  return { preferredPort: last?.port, key: process.env.ZARNFOOD_KEEP_KEY ? last?.key : undefined };
}

export function readLastAddress(): Address | undefined {
  try {
    return JSON.parse(readFileSync(addressFile, 'utf8')) as Address;
  } catch {
    return undefined; // first start
  }
}

export function publishAddress({ port, key }: Address): void {
  try {
    writeFileSync(addressFile, JSON.stringify({ port, key }), { mode: 0o600 });
  } catch (error) {
    // Not fatal: the window opens without this file, and may be about to tell staff that the disk is full.
    console.warn('[Main] O endereço da janela não pôde ser guardado:', error);
  }
}
