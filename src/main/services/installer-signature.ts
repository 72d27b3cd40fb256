import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** Whether Windows vouches for who made the file, and that nobody has changed it since. */
export async function hasValidSignature(file: string): Promise<boolean> {
  if (process.platform !== 'win32') return false;
  // The path travels as a variable: PowerShell would read an argument as code.
  const command = '(Get-AuthenticodeSignature -LiteralPath $env:ZARNFOOD_INSTALLER).Status';
  const { stdout } = await run('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', command], {
    env: { ...process.env, ZARNFOOD_INSTALLER: file },
    windowsHide: true,
  });
  return stdout.trim() === 'Valid';
}
