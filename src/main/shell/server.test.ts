/*
 * Tests the shell server with real browser pages, plain HTTP requests and WebSocket connections.
 * Most tests share one server, which starts beforehand with a small page and script from a
 * temporary folder, and channels named `test:` stand for the back end. The page's script collects
 * events and chosen files in `received`, which the tests read with page.evaluate(). Tests that
 * announce something first wait for the answer to a request, because only connected pages receive
 * events.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { userDataFolder } from '@main/config/paths';
import { announce } from '@main/events';
import type { Caller } from '@main/ipc/caller';
import { handle } from '@main/ipc/register';
import { Refusal } from '@main/utils/errors';
import type { ChannelName, EventName } from '@shared/channels';
import { openPage } from '@tests/support/hub';
import type { Page } from 'puppeteer-core';
import { beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';

import type { ShellServer } from './local-server';
import { showNotification } from './pages';
import { startShellServer } from './server';

// These two let the tests use channels and events that the program doesn't declare.
const answer = (channel: string, handler: (caller: Caller, ...args: unknown[]) => unknown) =>
  handle(channel as ChannelName, handler as never);
const tell = (event: string, payload: unknown) => announce(event as EventName, payload as never);

/**
 * This policy blocks inline scripts, so the bridge has to work as a script file of its own. The
 * server inserts it after `<head>`, so `desktop` exists before own.js uses it.
 */
const PAGE = `<!doctype html><html><head>
  <meta http-equiv="Content-Security-Policy" content="default-src 'self'"><script src="/own.js"></script>
  </head><body><button>Escolher</button></body></html>`;

/**
 * A top-level `const` of a classic script is visible to page.evaluate(), so the tests can read
 * `received` directly. The file request hangs on a click because browsers open a file dialog only
 * after a user's action.
 */
const SCRIPT = `const received = [];
  desktop.on('test:event', (payload) => received.push(payload));
  document.addEventListener('click', () => desktop.invoke('test:choose').then((file) => received.push(file)));`;

let shell: ShellServer;

beforeAll(async () => {
  const pagesFolder = mkdtempSync(join(tmpdir(), 'zarnfood-pages-'));
  writeFileSync(join(pagesFolder, 'index.html'), PAGE);
  writeFileSync(join(pagesFolder, 'own.js'), SCRIPT);
  shell = await startShellServer({ pagesFolder, onActivate: () => {} });

  answer('test:echo', (_caller, ...args) => args);
  answer('test:nothing', () => undefined);
  // This promise never settles, so a request is certain to be waiting when a test cuts the
  // connection.
  answer('test:never', () => new Promise(() => {}));
  answer('test:fails', () => {
    throw new Refusal('Senha incorreta');
  });
  answer('test:breaks', () => {
    throw new TypeError('x is undefined');
  });
  answer('test:choose', async ({ window }) => {
    const file = await window!.chooseFile({ accept: ['.png'] });
    return file && `${file.name}: ${file.bytes.toString()}`;
  });
});

/**
 * The arguments become source text: ('test:echo', 1) runs desktop.invoke(...["test:echo",1]). A
 * failed request returns its message as a normal value, so tests can compare it.
 */
const invoke = (page: Page, ...call: unknown[]) =>
  page.evaluate(`desktop.invoke(...${JSON.stringify(call)}).catch((error) => error.message)`);

test('after a page of the program is reloaded, its new requests still get the back end’s answers and errors', async () => {
  const page = await openPage(shell.url);
  // The address no longer contains the key, so the reload below is only admitted through the
  // cookie that the first request set.
  expect(page.url()).not.toContain(shell.key);
  for (const visit of ['first', 'reloaded']) {
    expect(await invoke(page, 'test:echo', visit, { items: [1, null] })).toEqual([visit, { items: [1, null] }]);
    // The answer's JSON has no `result` in this case, and the page must read that as undefined,
    // not null.
    expect(await invoke(page, 'test:nothing')).toBeUndefined();
    expect(await invoke(page, 'test:fails')).toBe("Error invoking remote method 'test:fails': Error: Senha incorreta");
    expect(await invoke(page, 'test:unknown')).toContain('Nenhum handler registrado para o canal: test:unknown');
    await page.reload();
  }
});

async function failureOf(channel: string) {
  const page = await openPage(shell.url);
  return page.evaluate(`desktop.invoke('${channel}').catch(({ message, code }) => [message, code])`);
}

test('if the back end refuses a request, the page gets the reason and the code "refused"', async () => {
  expect(await failureOf('test:fails')).toEqual([expect.stringContaining('Senha incorreta'), 'refused']);
});

test('after an internal error in the back end, the page gets only a general error text', async () => {
  // The code is missing in the page's error. It arrives here as null because arrays from the
  // browser pass through JSON, which has no undefined.
  expect(await failureOf('test:breaks')).toEqual([expect.stringContaining('Algo deu errado'), null]);
});

test('the program’s server listens on a free port if its preferred port is taken or invalid', async () => {
  // The shared server already occupies the first port. The second is above 65535, the highest
  // valid port, so listening fails at once instead of with an event.
  for (const preferredPort of [shell.port, 70_000]) {
    const { port } = await startShellServer({ preferredPort, onActivate: () => {} });
    // The request has no key, so 403 is the expected answer. It proves that the server is
    // reachable on the port it reports.
    expect((await fetch(`http://127.0.0.1:${port}/`)).status).toBe(403);
    expect(port).not.toBe(preferredPort);
  }
});

test('if a page loses its connection to the back end, its waiting requests fail and it reconnects', async () => {
  // Starts with a blank page because evaluateOnNewDocument() only affects later navigations. The
  // replaced WebSocket class must be there before the page opens its connection, or `sockets`
  // would miss it.
  const page = await openPage('about:blank');
  await page.evaluateOnNewDocument(`
    const sockets = [];
    window.WebSocket = class extends WebSocket { constructor(url) { super(url); sockets.push(this); } };`);
  await page.goto(shell.url);
  await page.evaluate(`desktop.on('system:reconnected', () => received.push('back'))`);
  // The answer shows that sockets[0] exists and is connected before the test closes it.
  await invoke(page, 'test:nothing');
  // Not awaited yet, because the request can only end when the connection closes.
  const waiting = invoke(page, 'test:never');
  await page.evaluate('sockets[0].close()');
  expect(await waiting).toBe("Error invoking remote method 'test:never': Error: A conexão com o ZarnFood caiu");
  expect(await invoke(page, 'test:echo', 1)).toEqual([1]);
  // Announced only after the echo has come back over the new connection. Events aren't stored for
  // pages that are disconnected at that moment.
  tell('test:event', 'again');
  await page.waitForFunction('received.includes("again")');
  expect(await page.evaluate('received')).toEqual(['back', 'again']);
});

test('the program’s server sends each event to every browser page that is connected to it', async () => {
  const pages = [await openPage(shell.url), await openPage(shell.url)];
  for (const page of pages) await invoke(page, 'test:nothing'); // waits until the page is connected
  tell('test:event', { order: 1 });
  for (const page of pages) {
    await page.waitForFunction('received.length > 0');
    expect(await page.evaluate('received')).toEqual([{ order: 1 }]);
  }
});

test('if one of a page’s two event listeners unsubscribes, only the other one still receives events', async () => {
  const page = await openPage(shell.url);
  await invoke(page, 'test:nothing'); // waits until the page is connected
  // `stop` stays defined in the page between two calls of evaluate(), so it can be called further
  // down.
  await page.evaluate(`const stop = desktop.on('test:event', () => received.push('also'))`);
  tell('test:event', { order: 1 });
  await page.waitForFunction('received.length === 2');
  await page.evaluate('stop()');
  tell('test:event', { order: 2 });
  await invoke(page, 'test:nothing'); // its answer comes after all earlier events
  // Order 1 reached both listeners, in the sequence in which they were added. Order 2 reached only
  // the one from the page's script.
  expect(await page.evaluate('received')).toEqual([{ order: 1 }, 'also', { order: 2 }]);
});

/** Clicks the page's button, which opens a file dialog. */
const openFileDialog = async (page: Page) => (await Promise.all([page.waitForFileChooser(), page.click('button')]))[0];

test('a file that the user chooses in ZarnFood’s file dialog reaches the back end with its name and content', async () => {
  const page = await openPage(shell.url);
  const file = join(userDataFolder, 'prato do dia.png');
  writeFileSync(file, 'bytes');
  await (await openFileDialog(page)).accept([file]);
  await page.waitForFunction('received.length === 1');
  expect(await page.evaluate('received')).toEqual(['prato do dia.png: bytes']);
});

test('when the user cancels ZarnFood’s file dialog, the back end receives null instead of a file', async () => {
  const page = await openPage(shell.url);
  await (await openFileDialog(page)).cancel();
  await page.waitForFunction('received.length === 1');
  // The choice ends with an empty list, chooseFile() makes it null, and the handler passes that
  // null on as its answer.
  expect(await page.evaluate('received')).toEqual([null]);
});

test('if the browser doesn’t open the file dialog, an error message asks the user to click again', async () => {
  // Puppeteer's own evaluate() counts as a user's action, which would allow the dialog. A direct
  // Runtime.evaluate doesn't, unless it is asked to.
  const untouched = await (await openPage(shell.url)).createCDPSession();
  const expression = `desktop.invoke('test:choose').catch((error) => error.message)`;
  const { result } = await untouched.send('Runtime.evaluate', { expression, awaitPromise: true });
  expect(result.value).toContain('Clique de novo');
});

test('an open page of ZarnFood shows the desktop notifications that the back end sends', async () => {
  const page = await openPage('about:blank');
  await page.evaluateOnNewDocument(`
    const shown = [];
    window.Notification = class extends EventTarget {
      static permission = 'granted';
      constructor(title, { body }) { super(); shown.push([title, body]); }
    };`);
  await page.goto(shell.url);
  await invoke(page, 'test:nothing');
  showNotification({ title: 'Novo pedido', body: 'Mesa 4' });
  // Messages on one WebSocket keep their order, so this answer arrives after the notification.
  await invoke(page, 'test:nothing');
  expect(await page.evaluate('shown')).toEqual([['Novo pedido', 'Mesa 4']]);
});

test.each([
  ['without the key', {}, 403],
  ['with a wrong key', { key: 'x' }, 403],
  ['from another website', { origin: 'http://evil.example' }, 403],
  ['from a page on another port', { origin: 'http://127.0.0.1:1' }, 403],
  ['for another host name', { host: 'evil.example' }, 403], // DNS rebinding: the name resolves to this computer
  ['with the key and from our own page', {}, 101],
])(
  'ZarnFood’s shell server accepts a WebSocket only from its own page with the right key: %s',
  async (_case, { key, origin, host }: { key?: string; origin?: string; host?: string }, status) => {
    // The cases with a foreign origin or host send the right key, so their 403 can only come from
    // the check of those headers.
    const admitted = status === 101 || origin || host;
    const address = `127.0.0.1:${shell.port}`;
    const query = admitted ? `?chave=${shell.key}` : key ? `?chave=${key}` : '';
    const socket = new WebSocket(`ws://${address}/shell/socket${query}`, {
      headers: { Origin: origin ?? `http://${address}`, Host: host ?? address },
    });
    // Only the handshake's status matters here: `upgrade` reports 101, and `unexpected-response`
    // reports a refusal.
    const seen = await new Promise((resolve) => {
      socket.on('upgrade', (response) => resolve(response.statusCode));
      socket.on('unexpected-response', (_request, response) => resolve(response.statusCode));
    });
    // Ending a socket before it is fully open emits an error, which would be thrown if nothing
    // listened for it.
    socket.on('error', () => {});
    socket.terminate();
    expect(seen).toBe(status);
  },
);

// The first path decodes to "images/products/açaí 100% #1.png". In the paths with `..`, the
// slashes are encoded, because fetch() would otherwise resolve the dots before sending. `%E7`
// alone is not valid UTF-8, so decoding throws and the status is 400 instead of 404.
test.each([
  ['images/products/a%C3%A7a%C3%AD%20100%25%20%231.png', 200, 'picture'],
  ['images/products/missing.png', 404, 'File not found'],
  ['images', 404, 'File not found'],
  ['secrets.json', 404, 'File not found'],
  ['images/..%2F..%2F..%2Fetc%2Fhostname', 404, 'File not found'],
  ['%2Fetc%2Fhostname', 404, 'File not found'],
  ['images/%E7.png', 400, 'Invalid Request'],
])(
  'pictures in the data folder can be requested, but no other files: media/%s gets the status %i',
  async (path, status, body) => {
    mkdirSync(join(userDataFolder, 'images/products'), { recursive: true });
    writeFileSync(join(userDataFolder, 'images/products/açaí 100% #1.png'), 'picture');
    const response = await fetch(`http://127.0.0.1:${shell.port}/media/${path}?chave=${shell.key}`);
    expect([response.status, await response.text()]).toEqual([status, body]);
  },
);
