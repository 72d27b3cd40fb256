import type { IncomingMessage, Server } from 'node:http';
import { hostname } from 'node:os';

import { createAdaptorServer, type HttpBindings } from '@hono/node-server';
import { Hono, type MiddlewareHandler } from 'hono';
import { compress } from 'hono/compress';

import { waiterApi } from './api';
import type { EventStream } from './event-stream';
import { pages, sendImage } from './pages';
import type { TableCalls } from './table-calls';

/** Phones on a weak network get this long to send a request, or to take an answer on. */
const LIMITS = {
  headersTimeout: 10_000,
  requestTimeout: 60_000,
  connectionsCheckingInterval: 5000,
  // Longer than between two looks at the tables: where a way there takes a second, a new connection takes one more.
  keepAliveTimeout: 30_000,
};
const SILENCE_MS = 120_000;

/** Where the pages of a phone's own app say that they come from: no website can. */
const PHONE_APPS = ['http://localhost', 'https://localhost', 'capacitor://localhost'];
const MAY_SEND = {
  'Access-Control-Allow-Methods': 'GET, POST, PUT, DELETE, OPTIONS',
  'Access-Control-Allow-Headers': 'Content-Type, Authorization',
};

/** Our pages come from this one address, and apps bring theirs along: no website has any business here. */
export function createServer(live: { events: EventStream; calls: TableCalls }): Server {
  const app = new Hono<{ Bindings: HttpBindings }>();
  const api = waiterApi(live);
  app.use(onlyOurPages);
  app.use(compress());
  app.options('*', (c) => c.body(null, 204, MAY_SEND));
  app.all('/api/images/products/:name', sendImage);
  app.route('/api', api);
  app.route('/comanda/api', api);
  // With a query it is a page like any other.
  app.all('/status', (c, next) => (c.req.url.includes('?') ? next() : c.json({ ok: true, server: 'ZarnComanda-Web' })));
  app.route('/', pages());

  const server = createAdaptorServer({ fetch: app.fetch, serverOptions: LIMITS }) as Server;
  server.setTimeout(SILENCE_MS);
  return server;
}

/**
 * A site that is open on a phone here could make its own name lead to this computer, or send PINs from its page. It
 * can neither call us by our name nor hide where it comes from.
 */
const onlyOurPages: MiddlewareHandler<{ Bindings: HttpBindings }> = async (c, next) => {
  const { host, hostname: name } = new URL(c.req.url);
  const origin = c.req.header('Origin');
  const isPhoneApp = origin !== undefined && PHONE_APPS.includes(origin);
  const isOurPage = origin === undefined || origin === `http://${host}`;
  if (!isOurName(name, c.env.incoming) || !(isOurPage || isPhoneApp)) return c.text('Origem recusada', 403);
  if (isPhoneApp) c.header('Access-Control-Allow-Origin', origin);
  c.header('X-Content-Type-Options', 'nosniff');
  c.header('X-Frame-Options', 'SAMEORIGIN');
  return next();
};

/** The address that a request has reached is ours, whichever networks there are. */
function isOurName(name: string, { socket }: IncomingMessage): boolean {
  const computer = hostname().toLowerCase();
  return [socket.localAddress, 'localhost', computer, `${computer}.local`].includes(name);
}
