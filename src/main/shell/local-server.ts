import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';

import { createAdaptorServer } from '@hono/node-server';
import { Hono } from 'hono';
import { getCookie, setCookie } from 'hono/cookie';
import { WebSocketServer } from 'ws';

import type { Address } from './address';

export interface ShellServer extends Address {
  /** Admits whoever opens it; a route of the interface may follow as its hash. */
  url: string;
}

export interface ServerOptions {
  /** Taken when it can be had: a page's local storage belongs to its address, the port included. */
  preferredPort?: number;
  /** Left out, it is a new one. */
  key?: string;
  /** A second start of the program asks for the window. */
  onActivate: () => void;
}

/**
 * Serves the windows, and nobody else: it listens on this computer only and asks for a key that is new at each start,
 * because any web page and any program on this computer can call a loopback port.
 */
export async function startLocalServer({
  preferredPort = 0,
  key = randomBytes(24).toString('base64url'),
  onActivate,
}: ServerOptions): Promise<ShellServer & { app: Hono }> {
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
  app.post('/shell/activate', (c) => {
    onActivate();
    return c.body(null, 204);
  });

  return { app, port, key, url: `http://${host}/?chave=${key}` };
}

type Server = ReturnType<typeof createAdaptorServer>;

/** Another program may have taken the port since, or Windows have reserved it for itself. */
async function listen(server: Server, preferredPort: number): Promise<number> {
  try {
    return await listenOn(server, preferredPort);
  } catch (error) {
    if (preferredPort === 0) throw error;
    return listenOn(server, 0);
  }
}

async function listenOn(server: Server, port: number): Promise<number> {
  server.listen(port, '127.0.0.1');
  await once(server, 'listening');
  return (server.address() as AddressInfo).port;
}
