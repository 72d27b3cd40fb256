import { execFile } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { unlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';

/** Starts a program without a command shell and answers what it printed. */
export type RunProgram = (program: string, args: string[]) => Promise<string>;

/** A PowerShell that hangs must not hold the printer's queue, nor print an hour later. */
const LIMIT_MS = 60_000;

export const runProgram: RunProgram = async (program, args) =>
  (await promisify(execFile)(program, args, { timeout: LIMIT_MS, windowsHide: true })).stdout;

/**
 * Runs a script whose text is always the same. What it works on comes as arguments: a printer called "'; Remove-Item *"
 * is a name like any other.
 */
export async function runScript(run: RunProgram, script: string, parameters: Record<string, string>): Promise<string> {
  const file = temporaryFile('.ps1');
  const args = Object.entries(parameters).flatMap(([name, value]) => [`-${name}`, value]);
  return withFile(file, script, () =>
    run('powershell', ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-File', file, ...args]),
  );
}

export const temporaryFile = (ending: string): string =>
  join(tmpdir(), `zarnprint_${Date.now()}_${randomBytes(6).toString('hex')}${ending}`);

/** The file is there while the work lasts. It may hold a customer's address: nobody else reads it. */
export async function withFile<Result>(
  file: string,
  content: string | Uint8Array,
  work: () => Promise<Result>,
): Promise<Result> {
  try {
    await writeFile(file, content, { mode: 0o600 });
    return await work();
  } finally {
    await unlink(file).catch(() => {});
  }
}
