/*
 * Adds the program's routes to the server from startLocalServer(), whose check of host, origin and
 * key runs before them because it was registered first. A browser loads `/`, receives the page
 * with the bridge script inserted, and connects to `/shell/socket`, where each connection gets its
 * own Page. Other page files come from a folder if the program is packaged, and otherwise from a
 * development server.
 */
import { statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

import { upgradeWebSocket } from '@hono/node-server';
import { serveStatic } from '@hono/node-server/serve-static';
import { resolvePhysicalPath } from '@main/utils/media';
import type { Context, MiddlewareHandler } from 'hono';
import { proxy } from 'hono/proxy';
import type { WSEvents } from 'hono/ws';

import { appFolder, isPackaged } from '../config/paths';
import { PICTURE_POLICY } from '../config/picture-policy';
import { placeBridge } from './bridge';
import { type ServerOptions, type ShellServer, startLocalServer } from './local-server';
import { Page } from './pages';

const DEVELOPMENT_PAGES = 'http://127.0.0.1:5183';

interface Options extends ServerOptions {
  pagesFolder?: string;
}

/** Serves the program's pages, their WebSocket to the back end, and media files such as pictures. */
export async function startShellServer({
  pagesFolder = join(appFolder, 'dist', 'renderer'),
  ...options
}: Options): Promise<ShellServer> {
  const { app, ...server } = await startLocalServer(options);

  app.get('/shell/socket', upgradeWebSocket(connectPage));
  app.get('/shell/bridge.js', (c) =>
    c.body(`(${placeBridge.toString()})();`, 200, { 'Content-Type': 'text/javascript' }),
  );
  app.get('/media/*', serveMedia);
  // Has its own route because the catch-all below would deliver the page without the bridge
  // script.
  app.get('/', async (c) => {
    c.header('Cache-Control', 'no-cache');
    c.header('Content-Security-Policy', PICTURE_POLICY);
    return c.html(withBridge(await readInterface(pagesFolder)));
  });
  // Must stay last: `*` matches every path, and Hono tries routes in the order of their
  // registration.
  if (isPackaged) app.get('*', serveStatic({ root: pagesFolder }));
  else app.get('*', (c) => proxy(DEVELOPMENT_PAGES + pathOf(c)));

  return server;
}

/**
 * Runs for each connection, so `page` belongs to one socket. It is created on opening, because a
 * Page receives events from then on.
 */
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

const readInterface = (folder: string): Promise<string> =>
  isPackaged ? readFile(join(folder, 'index.html'), 'utf8') : readDevelopmentPage();

async function readDevelopmentPage(): Promise<string> {
  const html = await (await fetch(DEVELOPMENT_PAGES)).text();
  // Adds Vite's address to the page's security policy, so that live reload works.
  return html.replace("connect-src 'self'", `$& ${DEVELOPMENT_PAGES.replace('http', 'ws')}`);
}

const withBridge = (html: string): string => html.replace('<head>', '<head><script src="/shell/bridge.js"></script>');

/** Serves pictures and the files of WhatsApp chats. */
const serveMedia: MiddlewareHandler = async (c, next) => {
  try {
    const path = resolvePhysicalPath(decodeURIComponent(new URL(c.req.url).pathname.slice('/media/'.length)));
    // A missing path gives undefined instead of an exception, and a folder is not a file, so both
    // end in 404.
    if (!statSync(path, { throwIfNoEntry: false })?.isFile()) {
      console.warn(`[Protocol] File not found: ${path} (Original URL: ${c.req.url})`);
      return c.text('File not found', 404);
    }
    // Customers may send files that contain scripts. This policy stops the scripts when staff open such a file.
    c.header('Content-Security-Policy', "default-src 'none'; style-src 'unsafe-inline'; sandbox");
    // Without `await`, a rejected promise would bypass the catch block below.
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
