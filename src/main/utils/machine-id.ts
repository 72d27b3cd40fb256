import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';

import machineId from 'node-machine-id';

const REGISTRY_KEY = 'HKLM\\SOFTWARE\\Microsoft\\Cryptography';

/** Returns an id of this computer. It stays the same until the operating system is installed again. */
export function readMachineId(): string {
  if (process.platform !== 'win32') return machineId.machineIdSync();
  // `node-machine-id` would run the same query, but a console window would appear for a moment.
  const query = ['query', REGISTRY_KEY, '/v', 'MachineGuid'];
  return idFromRegistry(execFileSync('reg.exe', query, { encoding: 'utf8', windowsHide: true }));
}

/**
 * Computes the id exactly as `node-machine-id` does, because earlier versions encrypted stored passwords with that id.
 */
export function idFromRegistry(answer: string): string {
  const guid = /REG_SZ\s+(\S+)/.exec(answer)?.[1];
  if (!guid) throw new Error('O Windows não informou o identificador do computador');
  return createHash('sha256').update(guid.toLowerCase()).digest('hex');
}
