import { spawn } from 'node:child_process';
import { accessSync, constants, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

import { Refusal } from '@main/utils/errors';
import type { Browser, Page } from 'puppeteer-core';

import { appFolder, isPackaged, tempFolder, userDataFolder } from '../config/paths';
import { store } from '../services/store.service';
import { withoutHiddenPosition, type WindowBounds } from './bounds';
import { findBrowser, isSameFile, sandboxArguments, WITHOUT_SUGGESTIONS } from './browser';
import type { ShellServer } from './local-server';
import { beforeQuit, openExternal, quit } from './system';
import { prepareWindowPage } from './window-page';

const SPLASH_PAGE = pathToFileURL(join(appFolder, isPackaged ? 'dist/renderer' : 'src/renderer/public', 'splash.html'));
const SPLASH_SIZE = { width: 400, height: 500 };
const KITCHEN_BOUNDS = 'kitchenWindowState';
const KITCHEN_SIZE = { width: 1280, height: 800 };

/**
 * If the browser crashes within this time after its start, it isn't started again, because it could crash in a loop.
 */
const SHORTEST_LIFE_MS = 30_000;

let server: ShellServer | undefined;
let browser: Promise<Browser> | undefined;
let splash: Promise<Page> | undefined;
let mainWindow: ShellWindow | undefined;
let kitchenWindow: ShellWindow | undefined;

export const getMainWindow = (): ShellWindow | undefined => mainWindow;
export const getKitchenWindow = (): ShellWindow | undefined => kitchenWindow;

/** A window of the program. Its page may still be opening. */
export class ShellWindow {
  private readonly page: Promise<Page>;

  constructor(page: Promise<Page>, onClosed: () => void) {
    this.page = page;
    page.then((opened) => opened.once('close', onClosed), onClosed);
  }

  async focus(): Promise<void> {
    await (await this.page).bringToFront();
  }

  async close(): Promise<void> {
    await (await this.page).close({ runBeforeUnload: true });
  }

  async shown(): Promise<void> {
    await this.page;
  }
}

/** Shows the splash page while the program starts. Its window later becomes the main window. */
export function openSplash(): void {
  if (splash || !canOpenWindows()) return;
  splash = openBlankWindow().then(centre);
  // `openMainWindow` awaits this promise only later. Without this `catch`, Node would report an unhandled rejection.
  splash.catch((error) => console.error('[Main] Erro ao abrir a janela:', error));
}

/** Opens the main window or brings it to the front. If that isn't possible, prints the address for a browser. */
export async function openMainWindow(shell: ShellServer): Promise<void> {
  server = shell;
  try {
    if (mainWindow) return await mainWindow.focus();
    if (canOpenWindows()) {
      const blank = splash ?? openBlankWindow();
      splash = undefined;
      mainWindow = new ShellWindow(showMainPage(blank), () => (mainWindow = undefined));
      return await mainWindow.shown();
    }
  } catch (error) {
    console.error('[Main] Erro ao abrir a janela:', error);
  }
  // Don't use `console.log` here: it would also write the address, which contains the secret key, to the log file.
  process.stdout.write(`Janela: ${shell.url}\n`);
}

export async function createKitchenWindow(): Promise<void> {
  if (kitchenWindow) return kitchenWindow.focus();
  if (!canOpenWindows())
    throw new Refusal('Instale o Google Chrome ou o Microsoft Edge neste computador para abrir a janela');
  kitchenWindow = new ShellWindow(showKitchenPage(), () => (kitchenWindow = undefined));
  await kitchenWindow.shown();
}

async function showMainPage(blank: Promise<Page>): Promise<Page> {
  const page = await blank;
  await preparePage(page, () => {});
  await page.browser().setWindowBounds(await page.windowId(), { windowState: 'maximized' });
  await showRoute(page, '');
  return page;
}

async function showKitchenPage(): Promise<Page> {
  const page = await openBlankWindow();
  await preparePage(page, (bounds) => store.set(KITCHEN_BOUNDS, bounds));
  const bounds = store.get<WindowBounds>(KITCHEN_BOUNDS) ?? KITCHEN_SIZE;
  await placeWindow(page, withoutHiddenPosition(bounds, await page.browser().screens()));
  await showRoute(page, '#/kitchen');
  return page;
}

async function preparePage(page: Page, keepBounds: (bounds: WindowBounds) => void): Promise<void> {
  await page.exposeFunction('zarnfoodKeepBounds', keepBounds);
  await page.exposeFunction('zarnfoodOpenOutside', openExternal);
  await page.evaluateOnNewDocument(prepareWindowPage);
  page.on('error', () => void page.reload()); // the page's process has crashed
}

async function showRoute(page: Page, route: string): Promise<void> {
  if (!server) throw new Refusal('O ZarnFood ainda está abrindo. Aguarde um momento.');
  await page.browser().setPermission(new URL(server.url).origin, {
    permission: { name: 'notifications' },
    state: 'granted',
  });
  await page.goto(server.url + route, { waitUntil: 'domcontentloaded' });
}

async function centre(page: Page): Promise<Page> {
  const [screen] = await page.browser().screens();
  const { width, height } = SPLASH_SIZE;
  if (screen) {
    const x = Math.round(screen.availLeft + (screen.availWidth - width) / 2);
    const y = Math.round(screen.availTop + (screen.availHeight - height) / 2);
    await placeWindow(page, { x, y, width, height });
  }
  return page;
}

async function placeWindow(page: Page, { x, y, width, height }: WindowBounds): Promise<void> {
  await page.browser().setWindowBounds(await page.windowId(), { left: x, top: y, width, height });
}

/**
 * True if the program can open its own windows. They are windows of an installed browser, without tabs and address bar.
 */
const canOpenWindows = (): boolean =>
  process.env.ZARNFOOD_WINDOW !== 'off' &&
  (process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)) &&
  findBrowser() !== undefined;

function findProfileFolder(): string {
  const folder = join(userDataFolder, 'browser');
  try {
    mkdirSync(folder, { recursive: true });
    accessSync(folder, constants.W_OK);
    return folder;
  } catch {
    // A window must still open, to show staff that the data folder can't be written to.
    return join(tempFolder, 'zarnfood-browser');
  }
}

const windowArguments = (): string[] => [
  `--app=${SPLASH_PAGE.href}`,
  `--user-data-dir=${findProfileFolder()}`,
  // Without this, a browser started with administrator rights restarts itself without them, and ZarnFood loses its
  // connection to it.
  '--do-not-de-elevate',
  // Hides the browser's own error dialogs, for example about a full disk. ZarnFood shows such errors in Portuguese.
  '--noerrdialogs',
  ...sandboxArguments(),
];

async function openBlankWindow(): Promise<Page> {
  const isFirst = browser === undefined;
  browser ??= launchBrowser();
  const running = await browser;
  const known = new Set(isFirst ? [] : running.targets());
  const arrival = running.waitForTarget((target) => isSameFile(target.url(), SPLASH_PAGE.href) && !known.has(target));
  // Starting the browser again with the same profile makes the running browser open another window.
  if (!isFirst) spawn(findBrowser()!, windowArguments(), { stdio: 'ignore' }).on('error', () => {});
  const page = await (await arrival).page();
  if (!page) throw new Refusal('O navegador não abriu a janela. Tente de novo.');
  // Wait until the splash page has loaded. Otherwise it could still replace the page that the program opens next in
  // this window.
  await page.waitForFunction(() => document.readyState === 'complete');
  return page;
}

async function launchBrowser(): Promise<Browser> {
  const { default: puppeteer } = await import('puppeteer-core');
  const launching = puppeteer.launch({
    executablePath: findBrowser(),
    pipe: true,
    headless: false,
    defaultViewport: null,
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
    ignoreDefaultArgs: ['--enable-automation'],
    args: [
      ...windowArguments(),
      `--window-size=${SPLASH_SIZE.width},${SPLASH_SIZE.height}`,
      '--no-first-run',
      WITHOUT_SUGGESTIONS,
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
      // Browsers normally play no sound before the first click, but a new order must always ring.
      '--autoplay-policy=no-user-gesture-required',
    ],
  });
  launching.then(followBrowser, () => (browser = undefined));
  return launching;
}

function followBrowser(launched: Browser): void {
  const start = Date.now();
  const endWithLastWindow = async () => {
    if ((await launched.pages()).length === 0) await quit();
  };
  launched.on('targetdestroyed', () => void endWithLastWindow().catch(() => {}));
  launched.process()?.once('exit', (code) => {
    browser = mainWindow = kitchenWindow = undefined;
    if (code === 0 || !server) return void quit();
    console.error('[Main] O navegador da janela caiu; código:', code);
    // A browser that crashed right after its start would probably crash again. Then only the address is printed.
    if (Date.now() - start > SHORTEST_LIFE_MS) void openMainWindow(server);
    else process.stdout.write(`Janela: ${server.url}\n`);
  });
}

beforeQuit(async () => {
  await (await browser)?.close();
});
