import { readFileSync } from 'node:fs';
import { join } from 'node:path';

import { writeFileSync } from 'atomically';

import { userDataFolder } from '../config/paths';

/** Where the running hub answers; kept after its end, so that the next one comes back on the same port. */
export interface Address {
  port: number;
  key: string;
}

const addressFile = join(userDataFolder, 'shell.json');

/** Where to answer again. A page that is open in a browser outlives a restart that the program itself asked for. */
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
    // The window opens without it, and may be what tells of the full disk.
    console.warn('[Main] O endereço da janela não pôde ser guardado:', error);
  }
}
