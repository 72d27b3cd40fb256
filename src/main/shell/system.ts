import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import { Refusal } from '@main/utils/errors';

import { appFolder } from '../config/paths';
import { runProgram, runScript } from '../utils/powershell';

/** Opens a web page in the system's default browser. Only http and https addresses are allowed. */
export async function openExternal(url: string): Promise<void> {
  if (!/^https?:$/.test(new URL(url).protocol)) throw new Refusal('URL inválida');
  await openWithSystem(url);
}

/** Opens a file or a folder as a double click would. */
export async function openPath(path: string): Promise<void> {
  if (!existsSync(path)) throw new Refusal(`Arquivo não encontrado: ${path}`);
  await openWithSystem(path);
}

/** Opens the folder that contains the file. On Windows and macOS, the file is also selected. */
export async function showInFolder(file: string): Promise<void> {
  if (process.platform === 'win32') await runScript(runProgram, WINDOWS_SHOWER, { target: file });
  else if (process.platform === 'darwin') await runProgram('open', ['-R', file]);
  else await openPath(dirname(file));
}

/**
 * The user's documents folder. Windows is asked for it, because users may have moved it to another disk or to a cloud.
 */
export async function documentsFolder(): Promise<string> {
  if (process.platform !== 'win32') return join(homedir(), 'Documents');
  return (await runScript(runProgram, WINDOWS_DOCUMENTS, {})).trim();
}

const WINDOWS_SHOWER =
  "param([string]$target) Start-Process -FilePath explorer.exe -ArgumentList ('/select,\"' + $target + '\"')";
const WINDOWS_DOCUMENTS =
  "[Console]::OutputEncoding = [Text.Encoding]::UTF8; [Environment]::GetFolderPath('MyDocuments')";
const WINDOWS_OPENER = "param([string]$target) $ErrorActionPreference = 'Stop'; Start-Process -FilePath $target";

async function openWithSystem(target: string): Promise<void> {
  if (process.platform === 'win32') {
    await runScript(runProgram, WINDOWS_OPENER, { target });
  } else if (process.platform === 'darwin') {
    await runProgram('open', [target]);
  } else {
    await startLinuxOpener(target);
  }
}

/** Waits at most two seconds for `xdg-open`, because it may keep running until the user closes the opened program. */
function startLinuxOpener(target: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const opener = spawn('xdg-open', [target], { detached: true, stdio: 'ignore' });
    opener.once('error', reject);
    opener.once('exit', (code) =>
      code === 0 ? resolve() : reject(new Refusal('O sistema não tem um programa para abrir isto')),
    );
    setTimeout(resolve, 2000).unref();
    opener.unref();
  });
}

const quitSteps: (() => Promise<void>)[] = [];
let ending = false;

/** Registers a step that runs before the program ends. The program waits at most 5 seconds for all steps together. */
export function beforeQuit(step: () => Promise<void>): void {
  quitSteps.push(step);
}

/** Runs the steps of beforeQuit(), such as closing the windows, and ends the program. */
export async function quit(): Promise<void> {
  if (ending) return;
  ending = true;
  await Promise.race([Promise.allSettled(quitSteps.map((step) => step())), wait(5000)]);
  process.exit();
}

/**
 * Ends the program and starts it again with the same arguments. The new one starts only when this one exits, because
 * two can't run at once.
 */
async function relaunch(): Promise<void> {
  process.once('exit', () => {
    const args = [...process.execArgv, ...process.argv.slice(1)];
    const env = { ...process.env, ZARNFOOD_KEEP_KEY: '1' };
    spawn(process.execPath, args, { env, detached: true, stdio: 'ignore', windowsHide: true }).unref();
  });
  await quit();
}

const RELAUNCH_DELAY_MS = 500;

/** Restarts the program after half a second, so that the request that asked for it still gets its response. */
export const relaunchSoon = (): void => void setTimeout(() => void relaunch(), RELAUNCH_DELAY_MS);

const AUTO_START_ARGUMENT = '--autostart';
const startCommand = [process.execPath, join(appFolder, 'scripts', 'start.mjs'), AUTO_START_ARGUMENT];

/** True if the operating system opens the program when its user signs in. */
export async function isAutoStartEnabled(): Promise<boolean> {
  if (process.platform !== 'win32') return existsSync(autoStartFile());
  return runProgram('reg.exe', ['query', RUN_KEY, '/v', 'ZarnFood']).then(
    () => true,
    () => false,
  );
}

export async function setAutoStart(enabled: boolean): Promise<void> {
  if (process.platform === 'win32') return setWindowsAutoStart(enabled);
  const file = autoStartFile();
  if (!enabled) return rmSync(file, { force: true });
  mkdirSync(join(file, '..'), { recursive: true });
  writeFileSync(file, process.platform === 'darwin' ? launchAgent() : desktopEntry());
}

const RUN_KEY = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Run';

async function setWindowsAutoStart(enabled: boolean): Promise<void> {
  const command = startCommand.map((part) => `"${part}"`).join(' ');
  if (enabled) await runProgram('reg.exe', ['add', RUN_KEY, '/v', 'ZarnFood', '/t', 'REG_SZ', '/d', command, '/f']);
  else if (await isAutoStartEnabled()) await runProgram('reg.exe', ['delete', RUN_KEY, '/v', 'ZarnFood', '/f']);
}

function autoStartFile(): string {
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'LaunchAgents', 'br.zarnfood.plist');
  return join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'autostart', 'zarnfood.desktop');
}

function desktopEntry(): string {
  const quoted = startCommand.map((part) => `"${part.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`);
  return `[Desktop Entry]\nType=Application\nName=ZarnFood\nExec=${quoted.join(' ')}\n`;
}

function launchAgent(): string {
  const escape = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
  const parts = startCommand.map((part) => `<string>${escape(part)}</string>`).join('');
  return `<?xml version="1.0" encoding="UTF-8"?>
<plist version="1.0"><dict>
<key>Label</key><string>br.zarnfood</string>
<key>ProgramArguments</key><array>${parts}</array>
<key>RunAtLoad</key><true/>
</dict></plist>
`;
}
