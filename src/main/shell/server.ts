import { randomBytes } from 'node:crypto';
import { statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';

import { createAdaptorServer, upgradeWebSocket } from '@hono/node-server';
import { serveStatic } from '@hono/node-server/serve-static';
import { resolvePhysicalPath } from '@main/utils/media';
import { type Context, Hono, type MiddlewareHandler } from 'hono';
import { getCookie, setCookie } from 'hono/cookie';
import { proxy } from 'hono/proxy';
import type { WSEvents } from 'hono/ws';
import { WebSocketServer } from 'ws';

import { APP_CONFIG } from '../config/app.config';
import { appFolder, isPackaged } from '../config/paths';
import { placeBridge } from './bridge';
import { Page } from './pages';

const DEVELOPMENT_PAGES = 'http://127.0.0.1:5183';

/** A menu that came back from the cloud refers to its pictures there. */
const PICTURE_HOSTS = [APP_CONFIG.LICENSE_SERVER_URL, APP_CONFIG.CARDAPIO_URL].map((url) => new URL(url).origin);

export interface ShellServer {
  port: number;
  key: string;
  /** Admits whoever opens it; a route of the interface may follow as its hash. */
  url: string;
}

interface Options {
  /** Taken when it is free: a page's local storage belongs to its address, the port included. */
  preferredPort?: number;
  /** Left out, it is a new one. */
  key?: string;
  /** Where the built pages lie. */
  pagesFolder?: string;
  /** A second start of the program asks for the window. */
  onActivate: () => void;
}

/**
 * Serves the windows, and nobody else: it listens on this computer only and asks for a key that is new at each start,
 * because any web page and any program on this computer can call a loopback port.
 */
export async function startShellServer({
  preferredPort = 0,
  key = randomBytes(24).toString('base64url'),
  pagesFolder = join(appFolder, 'dist', 'renderer'),
  onActivate,
}: Options): Promise<ShellServer> {
  const app = new Hono();
  const server = createAdaptorServer({
    fetch: app.fetch,
    websocket: { server: new WebSocketServer({ noServer: true }) },
  });
  const port = await listen(server, preferredPort);
  const host = `127.0.0.1:${port}`;
  // Cookies are shared by all ports of a host; the name keeps two hubs apart.
  const cookie = `zarnfood_${port}`;

  app.use(async (c, next) => {
    const origin = c.req.header('origin');
    if (c.req.header('host') !== host || (origin !== undefined && origin !== `http://${host}`)) {
      return c.text('Origem recusada', 403);
    }
    if (c.req.query('chave') === key) setCookie(c, cookie, key, { httpOnly: true, sameSite: 'Strict' });
    else if (getCookie(c, cookie) !== key) return c.text('Abra o ZarnFood pelo programa', 403);
    c.header('X-Content-Type-Options', 'nosniff');
    c.header('X-Frame-Options', 'SAMEORIGIN');
    return next();
  });

  app.get('/shell/socket', upgradeWebSocket(connectPage));
  app.get('/shell/bridge.js', (c) =>
    c.body(`(${placeBridge.toString()})();`, 200, { 'Content-Type': 'text/javascript' }),
  );
  app.post('/shell/activate', (c) => {
    onActivate();
    return c.body(null, 204);
  });
  app.get('/media/*', serveMedia);
  app.get('/', async (c) => c.html(withBridge(await readInterface(pagesFolder)), 200, { 'Cache-Control': 'no-cache' }));
  if (isPackaged) app.get('*', serveStatic({ root: pagesFolder }));
  else app.get('*', (c) => proxy(DEVELOPMENT_PAGES + pathOf(c)));

  return { port, key, url: `http://${host}/?chave=${key}` };
}

function connectPage(): WSEvents {
  let page: Page | undefined;
  return {
    onOpen: (_event, socket) => {
      page = new Page((text) => socket.send(text));
    },
    onMessage: ({ data }) => page?.receive(data as string | ArrayBufferLike),
    onClose: () => page?.forget(),
  };
}

async function readInterface(folder: string): Promise<string> {
  const html = isPackaged ? await readFile(join(folder, 'index.html'), 'utf8') : await readDevelopmentPage();
  return html.replace("img-src 'self'", `$& ${PICTURE_HOSTS.join(' ')}`);
}

async function readDevelopmentPage(): Promise<string> {
  const html = await (await fetch(DEVELOPMENT_PAGES)).text();
  // The live reload has a connection of its own.
  return html.replace("connect-src 'self'", `$& ${DEVELOPMENT_PAGES.replace('http', 'ws')}`);
}

const withBridge = (html: string): string => html.replace('<head>', '<head><script src="/shell/bridge.js"></script>');

/** The pictures that the database refers to as "media://...". */
const serveMedia: MiddlewareHandler = async (c, next) => {
  try {
    const path = resolvePhysicalPath(decodeURIComponent(new URL(c.req.url).pathname.slice('/media/'.length)));
    if (!statSync(path, { throwIfNoEntry: false })?.isFile()) {
      console.warn(`[Protocol] File not found: ${path} (Original URL: ${c.req.url})`);
      return c.text('File not found', 404);
    }
    // Customers send files too: opened by itself, one of theirs must not run as a page of ours.
    c.header('Content-Security-Policy', "default-src 'none'; style-src 'unsafe-inline'; sandbox");
    return await serveStatic({ path })(c, next);
  } catch (error) {
    console.error('[Protocol] Media handler error:', error);
    return c.text('Invalid Request', 400);
  }
};

function pathOf(c: Context): string {
  const { pathname, search } = new URL(c.req.url);
  return pathname + search;
}

function listen(server: ReturnType<typeof createAdaptorServer>, preferredPort: number): Promise<number> {
  return new Promise((resolve, reject) => {
    server.once('listening', () => resolve((server.address() as AddressInfo).port));
    server.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE' && preferredPort !== 0) server.listen(0, '127.0.0.1');
      else reject(error);
    });
    server.listen(preferredPort, '127.0.0.1');
  });
}
