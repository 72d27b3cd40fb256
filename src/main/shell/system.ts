import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import { Refusal } from '@main/utils/errors';

import { appFolder } from '../config/paths';
import { runProgram, runScript } from '../utils/powershell';

/** Shows a web address in the system's default browser. Fails when the system can't. */
export async function openExternal(url: string): Promise<void> {
  if (!/^https?:$/.test(new URL(url).protocol)) throw new Refusal('URL inválida');
  await openWithSystem(url);
}

/** Opens a file or a folder as a double click would. Fails when the system can't. */
export async function openPath(path: string): Promise<void> {
  if (!existsSync(path)) throw new Refusal(`Arquivo não encontrado: ${path}`);
  await openWithSystem(path);
}

/** Opens the file's folder, the file chosen where the system can. */
export async function showInFolder(file: string): Promise<void> {
  if (process.platform === 'win32') await runScript(runProgram, WINDOWS_SHOWER, { target: file });
  else if (process.platform === 'darwin') await runProgram('open', ['-R', file]);
  else await openPath(dirname(file));
}

/** It may have been moved to another disk or into a cloud's folder. */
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

/** `xdg-open` may stay until the program that it opened ends; a failure shows at once. */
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

const farewells: (() => Promise<void>)[] = [];
let ending = false;

/** What must happen before the program ends. A step that hangs or fails doesn't keep it from ending. */
export function beforeQuit(farewell: () => Promise<void>): void {
  farewells.push(farewell);
}

/** Ends the program, its windows closed. The database closes itself at the very end. */
export async function quit(): Promise<void> {
  if (ending) return;
  ending = true;
  await Promise.race([Promise.allSettled(farewells.map((farewell) => farewell())), wait(5000)]);
  process.exit();
}

/** Ends the program and starts it anew, as the same command. */
async function relaunch(): Promise<void> {
  process.once('exit', () => {
    const args = [...process.execArgv, ...process.argv.slice(1)];
    const env = { ...process.env, ZARNFOOD_KEEP_KEY: '1' };
    spawn(process.execPath, args, { env, detached: true, stdio: 'ignore', windowsHide: true }).unref();
  });
  await quit();
}

/** The delay lets the answer reach the window first. */
const RELAUNCH_DELAY_MS = 500;

/** For requests whose answer the window still waits for. */
export const relaunchSoon = (): void => void setTimeout(() => void relaunch(), RELAUNCH_DELAY_MS);

const AUTO_START_ARGUMENT = '--autostart';
const startCommand = [process.execPath, join(appFolder, 'scripts', 'start.mjs'), AUTO_START_ARGUMENT];

/** Whether the system opens the program when its user signs in. */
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
