/*
 * Checks whose name a handler sees when a request arrives through a window or over the network.
 * One test channel answers with the result of `nameOf`, and every request offers the name Zé, so
 * any other answer must come from the session token.
 */
import { db } from '@main/db';
import { signToken } from '@main/services/auth/session-token';
import { waiterService } from '@main/services/waiter.service';
import { Page } from '@main/shell/pages';
import type { ChannelName } from '@shared/channels';
import { users, waiters } from '@shared/db/schema';
import { freshDatabase } from '@tests/support/database';
import { expect, test } from 'vitest';

import { nameOf } from './caller';
import { handle } from './register';

/**
 * This channel exists only in the test, so the cast is needed to get it past the type of known
 * names.
 */
const CHANNEL = 'test:who' as ChannelName;

/**
 * Sends the request as page text and resolves with the `result` of the reply.
 */
const askInWindow = (session?: string) =>
  new Promise<unknown>((resolve) => {
    const page = new Page((text) => resolve((JSON.parse(text) as { result: unknown }).result));
    page.receive(JSON.stringify({ call: 1, channel: CHANNEL, args: ['Zé'], session }));
    page.forget();
  });

/**
 * Works only while the waiters' server is running, since it sends a real HTTP request to its port.
 */
async function askOnNetwork(session: string): Promise<unknown> {
  const response = await fetch(`http://127.0.0.1:${waiterService.getPort()}/api/kitchen-ipc`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${session}` },
    body: JSON.stringify({ channel: CHANNEL, args: ['Zé'] }),
  });
  return response.json();
}

test('a change is stored under the signed-in user’s name, not under the name in the request', async () => {
  await freshDatabase();
  handle(CHANNEL, (async (caller: never, given: string) => nameOf(caller, given)) as never, 'staff');
  const ana = db.insert(users).values({ name: 'Ana', email: 'ana@exemplo.com', passwordHash: 'x' }).returning().get();
  const rui = db.insert(waiters).values({ name: 'Rui', pin: 'y' }).returning().get();
  const [anas, ruis] = [await signToken(ana), await signToken({ id: rui.id, name: rui.name, role: rui.role })];

  expect(await askInWindow(anas)).toBe('Ana');
  expect(await askInWindow(await signToken(ana, '-1d'))).toBe('Ana'); // an expired session still counts in a window
  // Without a session, or with a token that can't be verified, the name from the request is used.
  expect(await askInWindow()).toBe('Zé');
  expect(await askInWindow('invented')).toBe('Zé');

  await waiterService.start();
  expect(await askOnNetwork(ruis)).toBe('Rui');
  // Over the network, an expired session is refused before the handler can answer.
  expect(await askOnNetwork(await signToken(rui, '-1d'))).toEqual({ error: 'Não autorizado' });
  await waiterService.stop();
});
