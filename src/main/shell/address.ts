import { readFileSync } from 'node:fs';
import { join } from 'node:path';

import { writeFileSync } from 'atomically';

import { userDataFolder } from '../config/paths';

/** The port and the secret key with which windows on this computer reach the running program. */
export interface Address {
  port: number;
  key: string;
}

const addressFile = join(userDataFolder, 'shell.json');

/**
 * Returns the port of the last start. If the program has restarted itself, also returns the last key, so that open
 * pages can reconnect.
 */
export function addressToReclaim(): { preferredPort?: number; key?: string } {
  const last = readLastAddress();
  // `relaunch` sets ZARNFOOD_KEEP_KEY when the program restarts itself.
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
    // The program can run without this file. If the disk is full, the window must still open to tell staff about it.
    console.warn('[Main] O endereço da janela não pôde ser guardado:', error);
  }
}
