import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';

import { findBrowser, sandboxArguments, WITHOUT_SUGGESTIONS } from '@main/shell/browser';
import puppeteer, { type Browser, type Page } from 'puppeteer-core';
import { afterAll } from 'vitest';

const appFolder = resolve(import.meta.dirname, '../..');

export interface Hub {
  /** Opens the program with all rights of its own windows. A route can be appended: `${hub.url}#/kitchen`. */
  url: string;
  dataFolder: string;
  process: ChildProcess;
  /** Everything that the program has printed so far. */
  output(): string;
  /** Ends the program normally, and deletes its data folder unless the test has set one. */
  stop(): Promise<void>;
  /** Kills the program at once, as a power cut would. */
  kill(): Promise<void>;
}

export interface HubOptions {
  env?: Record<string, string>;
  /** By default a new, empty folder. */
  dataFolder?: string;
}

/** Builds and starts the real program without a window. It is stopped after the test file. */
export async function startHub({ env = {}, dataFolder }: HubOptions = {}): Promise<Hub> {
  await promisify(execFile)(process.execPath, [join(appFolder, 'scripts/build.mjs')]);
  const folder = dataFolder ?? mkdtempSync(join(tmpdir(), 'zarnfood-hub-'));
  const hub = spawn(process.execPath, [join(appFolder, 'dist/main/index.js')], {
    cwd: folder,
    env: { ...process.env, ZARNFOOD_DATA: folder, ZARNFOOD_WINDOW: 'off', ...env },
  });
  const ended = once(hub, 'exit');
  const end = async (signal: NodeJS.Signals) => {
    hub.kill(signal);
    await ended;
    if (!dataFolder) rmSync(folder, { recursive: true, force: true });
  };

  let output = '';
  const url = await new Promise<string>((found, fail) => {
    const read = (data: Buffer) => {
      output += data.toString();
      const address = /^Janela: (\S+)\n/m.exec(output)?.[1];
      if (address) found(address);
    };
    hub.stdout.on('data', read);
    hub.stderr.on('data', read);
    hub.once('exit', (code) => fail(new Error(`O programa terminou ao iniciar (${code}):\n${output}`)));
  });

  const started: Hub = {
    url,
    dataFolder: folder,
    process: hub,
    output: () => output,
    stop: () => end('SIGTERM'),
    kill: () => end('SIGKILL'),
  };
  hubs.push(started);
  return started;
}

const hubs: Hub[] = [];
let browser: Promise<Browser> | undefined;

/** Opens an address in a headless browser, without cookies or storage of earlier pages. Closed after the test file. */
export async function openPage(url: string): Promise<Page> {
  browser ??= puppeteer.launch({
    executablePath: findBrowser(),
    pipe: true,
    args: [...sandboxArguments(), WITHOUT_SUGGESTIONS],
  });
  const context = await (await browser).createBrowserContext();
  const page = await context.newPage();
  // Shorter than a test's own timeout, so that the error names the line that has waited in vain.
  page.setDefaultTimeout(12_000);
  await page.setViewport({ width: 1280, height: 800 });
  await page.emulateMediaFeatures([{ name: 'prefers-reduced-motion', value: 'reduce' }]);
  await page.goto(url);
  return page;
}

afterAll(async () => {
  await (await browser)?.close();
  await Promise.all(hubs.map((hub) => hub.stop()));
});
