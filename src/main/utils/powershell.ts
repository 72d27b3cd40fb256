import { execFile } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { unlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';

/** Starts a program without a command shell, and resolves with its output. */
export type RunProgram = (program: string, args: string[]) => Promise<string>;

/** A program that runs longer than this is ended, so that its caller doesn't wait forever. */
const LIMIT_MS = 60_000;

export const runProgram: RunProgram = async (program, args) =>
  (await promisify(execFile)(program, args, { timeout: LIMIT_MS, windowsHide: true })).stdout;

/**
 * Pass values in `parameters`, never inside the script's text, where PowerShell could run parts of them as commands.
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

export async function withFile<Result>(
  file: string,
  content: string | Uint8Array,
  work: () => Promise<Result>,
): Promise<Result> {
  try {
    // Only the user who runs ZarnFood may read the file: it may contain a customer's address.
    await writeFile(file, content, { mode: 0o600 });
    return await work();
  } finally {
    await unlink(file).catch(() => {});
  }
}
