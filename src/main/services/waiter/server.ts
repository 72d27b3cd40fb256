import type { IncomingMessage, Server } from 'node:http';
import { hostname } from 'node:os';

import { createAdaptorServer, type HttpBindings } from '@hono/node-server';
import { Hono, type MiddlewareHandler } from 'hono';
import { compress } from 'hono/compress';

import { waiterApi } from './api';
import type { EventStream } from './event-stream';
import { pages, sendImage } from './pages';
import type { TableCalls } from './table-calls';

/** Options of Node's HTTP server, in milliseconds. */
const LIMITS = {
  headersTimeout: 10_000,
  requestTimeout: 60_000,
  connectionsCheckingInterval: 5000,
  // Longer than the 10 seconds between two requests of the waiters' app, so that the app can use the same connection
  // again.
  keepAliveTimeout: 30_000,
};
const IDLE_TIMEOUT_MS = 120_000;

/** The `Origin` headers of installed phone apps. Their pages come from the phone itself, so the host is "localhost". */
const PHONE_APPS = ['http://localhost', 'https://localhost', 'capacitor://localhost'];
const PREFLIGHT_HEADERS = {
  'Access-Control-Allow-Methods': 'GET, POST, PUT, DELETE, OPTIONS',
  'Access-Control-Allow-Headers': 'Content-Type, Authorization',
};

/** Creates the server that sends ZarnFood's pages to devices on the restaurant's network and answers their requests. */
export function createServer(live: { events: EventStream; calls: TableCalls }): Server {
  const app = new Hono<{ Bindings: HttpBindings }>();
  const api = waiterApi(live);
  app.use(onlyOurPages);
  app.use(compress());
  app.options('*', (c) => c.body(null, 204, PREFLIGHT_HEADERS));
  app.all('/api/images/products/:name', sendImage);
  app.route('/api', api);
  app.route('/comanda/api', api);
  app.all('/status', (c, next) => {
    const isPageAddress = c.req.url.includes('?');
    return isPageAddress ? next() : c.json({ ok: true, server: 'ZarnComanda-Web' });
  });
  app.route('/', pages());

  const server = createAdaptorServer({ fetch: app.fetch, serverOptions: LIMITS }) as Server;
  server.setTimeout(IDLE_TIMEOUT_MS);
  return server;
}

/** Refuses requests from other websites, so that they can't try PINs. */
const onlyOurPages: MiddlewareHandler<{ Bindings: HttpBindings }> = async (c, next) => {
  const { host, hostname: name } = new URL(c.req.url);
  const origin = c.req.header('Origin');
  const isPhoneApp = origin !== undefined && PHONE_APPS.includes(origin);
  const isOurPage = origin === undefined || origin === `http://${host}`;
  // The host name is checked because a website's domain name may point to this computer (DNS rebinding).
  if (!isOurName(name, c.env.incoming) || !(isOurPage || isPhoneApp)) return c.text('Origem recusada', 403);
  if (isPhoneApp) c.header('Access-Control-Allow-Origin', origin);
  c.header('X-Content-Type-Options', 'nosniff');
  c.header('X-Frame-Options', 'SAMEORIGIN');
  return next();
};

function isOurName(name: string, { socket }: IncomingMessage): boolean {
  const computer = hostname().toLowerCase();
  return [socket.localAddress, 'localhost', computer, `${computer}.local`].includes(name);
}
