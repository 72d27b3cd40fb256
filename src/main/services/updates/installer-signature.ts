import { runProgram, runScript } from '@main/utils/powershell';

const SCRIPT = 'param([string]$file) (Get-AuthenticodeSignature -LiteralPath $file).Status';

/** Whether Windows vouches for who made the file, and that nobody has changed it since. */
export async function hasValidSignature(file: string): Promise<boolean> {
  if (process.platform !== 'win32') return false;
  return (await runScript(runProgram, SCRIPT, { file })).trim() === 'Valid';
}
