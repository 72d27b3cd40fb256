import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';

import { createAdaptorServer } from '@hono/node-server';
import { Hono } from 'hono';
import { getCookie, setCookie } from 'hono/cookie';
import { WebSocketServer } from 'ws';

import type { Address } from './address';

export interface ShellServer extends Address {
  /** The program's address with the secret key. Any browser on this computer can open it. */
  url: string;
}

export interface ServerOptions {
  preferredPort?: number;
  /** The secret that every window must send. By default a new random one. */
  key?: string;
  /** Called when a user starts the program while it is already running. It should then show the program's window. */
  onActivate: () => void;
}

/** Serves the program's own windows. Any web page can call a loopback port, so a secret key is needed. */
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
  // Browsers share cookies between all ports of a host. With the port in the name, two running ZarnFoods don't
  // overwrite each other's cookie.
  const cookie = `zarnfood_${port}`;

  app.use(async (c, next) => {
    const origin = c.req.header('origin');
    if (c.req.header('host') !== host || (origin !== undefined && origin !== `http://${host}`)) {
      return c.text('Origem recusada', 403);
    }
    if (c.req.query('chave') === key) setCookie(c, cookie, key, { httpOnly: true, sameSite: 'Strict' });
    else if (getCookie(c, cookie) !== key) return c.text('Abra o ZarnFood pelo ícone dele neste computador', 403);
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

/** Listens on the preferred port, or on any free one if another program or Windows itself has taken it. */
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
