/*
 * Asks Windows for a file's Authenticode status; other platforms and every status except `Valid`
 * give false.
 */
import { runProgram, runScript } from '@main/utils/powershell';

const SCRIPT = 'param([string]$file) (Get-AuthenticodeSignature -LiteralPath $file).Status';

export async function hasValidSignature(file: string): Promise<boolean> {
  if (process.platform !== 'win32') return false;
  return (await runScript(runProgram, SCRIPT, { file })).trim() === 'Valid';
}
