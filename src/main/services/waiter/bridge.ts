import { ipcDispatcher } from '@main/ipc/dispatcher';
import { accessTo } from '@main/ipc/register';
import { renewShift } from '@main/services/auth/session-token';
import type { SessionUser } from '@shared/channels/auth';
import { NEXT_TOKEN } from '@shared/waiter-api';
import { Hono } from 'hono';

import { type Env, limitBody, readBody, signedIn } from './requests';

/**
 * The largest request in bytes. It leaves room for photos of a printed menu, which a remote counter can send for
 * import.
 */
const LARGEST_REQUEST = 32 * 1024 * 1024;

/** Answers requests from browsers on the restaurant's network, such as remote counters and kitchen screens. */
export const bridge = new Hono<Env>().post('/kitchen-ipc', signedIn, limitBody(LARGEST_REQUEST), async (c) => {
  const user = c.get('user');
  const { channel, args } = await readBody<{ channel: string; args: unknown[] }>(c, 'Invalid JSON');
  const name = typeof channel === 'string' ? channel : '';
  if (!ipcDispatcher.getHandler(name)) {
    return c.json({ error: `Nenhum handler registrado para o canal: ${name}` }, 500);
  }
  if (!mayAsk(user, name)) {
    const isForWindows = accessTo(name) === 'window';
    const error = isForWindows
      ? 'Isto só pode ser feito no computador principal do restaurante'
      : 'Você não tem permissão para isto. Chame o gerente.';
    return c.json({ error }, 403);
  }
  // Renews the session before it expires, so that no screen asks for a PIN in the middle of a sale.
  const renewed = await renewShift(c.get('token'), user);
  if (renewed) c.header(NEXT_TOKEN, renewed);
  const result = await ipcDispatcher.dispatchFor(
    { user: async () => user },
    name,
    ...(Array.isArray(args) ? args : []),
  );
  // `stringify` returns undefined if the handler returned nothing.
  return c.body(JSON.stringify(result) ?? '', 200, { 'Content-Type': 'application/json' });
});

function mayAsk({ role }: SessionUser, channel: string): boolean {
  const access = accessTo(channel);
  return access === 'staff' || (access === 'managers' && role === 'admin');
}
