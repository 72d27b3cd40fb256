import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';

import machineId from 'node-machine-id';

const REGISTRY_KEY = 'HKLM\\SOFTWARE\\Microsoft\\Cryptography';

/** The same id for as long as the system isn't installed anew. */
export function readMachineId(): string {
  if (process.platform !== 'win32') return machineId.machineIdSync();
  // The package's own query would flash a console window.
  const query = ['query', REGISTRY_KEY, '/v', 'MachineGuid'];
  return idFromRegistry(execFileSync('reg.exe', query, { encoding: 'utf8', windowsHide: true }));
}

/** What the package makes of the same answer: stored passwords depend on it. */
export function idFromRegistry(answer: string): string {
  const guid = /REG_SZ\s+(\S+)/.exec(answer)?.[1];
  if (!guid) throw new Error('O Windows não informou o identificador do computador');
  return createHash('sha256').update(guid.toLowerCase()).digest('hex');
}
