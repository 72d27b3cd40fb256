/*
 * Checks which kind of answer `CentralServer` makes of a response, and when its timeout strikes.
 * The tests share one peer server, and `behave` must set its reaction before a test signs in.
 */
import { startCentralServer } from '@tests/peers/central-server';
import type { Behaviour } from '@tests/peers/stand-in';
import { afterAll, expect, test } from 'vitest';

import { CentralServer } from './central-server';

const peer = await startCentralServer({ accounts: [{ email: 'benta@exemplo.com', password: 'segredo' }] });
afterAll(() => peer.close());

// Each row holds a description, the expected kind and the peer's behaviour. The first two fill the
// test's title.
test.each<[string, string, Behaviour]>([
  ['a confirmation', 'accepted', 'ok'],
  ['a confirmation that arrives twice', 'accepted', 'twice'],
  ['an error page with status 502', 'unanswered', 'fail'],
  ['no response', 'unanswered', 'hang'],
  ['incomplete JSON', 'unanswered', 'rubbish'],
  // An error 500 says nothing about the password.
  ['JSON with status 500', 'unanswered', { status: 500, body: { error: 'Senha incorreta' } }],
  ['a Wi-Fi hotspot’s page', 'unanswered', { status: 403, body: '<h1>Entre na rede do shopping</h1>' }],
  ['JSON with status 401', 'refused', { status: 401, body: { error: 'Senha incorreta' } }],
  ['an error with status 200', 'unconfirmed', { status: 200, body: { success: false, error: 'Em manutenção' } }],
  ['null with status 200', 'unconfirmed', { status: 200, body: 'null' }],
  ['a confirmation without account data', 'unconfirmed', { status: 200, body: { success: true } }],
])(
  'a cloud sign-in counts as refused only if the response is JSON with a 4xx status: %s counts as "%s"',
  async (_, kind, behaviour) => {
    peer.behave('/auth/register-or-verify', behaviour);
    // Sign-in waits 10 seconds by default. A patience of 0.01 cuts that to 100 ms for the peer
    // that never responds.
    const central = new CentralServer({ baseUrl: peer.url, patience: behaviour === 'hang' ? 0.01 : 1 });
    expect(await central.signIn({ email: 'benta@exemplo.com', password: 'segredo' })).toMatchObject({ kind });
  },
);

/**
 * The default of 10,000 ms times 0.05 gives 500 ms.
 */
const signInWithin500Ms = () =>
  new CentralServer({ baseUrl: peer.url, patience: 0.05 }).signIn({ email: 'benta@exemplo.com', password: 'segredo' });

test('a slow response from the central server is accepted as long as parts of it keep arriving', async () => {
  // The whole response takes about 640 ms, more than the timeout, but no gap exceeds 80 ms. It
  // passes only because each part restarts the timer.
  peer.behave('/auth/register-or-verify', { trickle: 80 }); // eight parts, one every 80 ms
  expect(await signInWithin500Ms()).toMatchObject({ kind: 'accepted' });
});

test("if the central server's response stops halfway, the sign-in fails with a timeout error", async () => {
  // The pause of 2000 ms outlasts the timeout of 500 ms.
  peer.behave('/auth/register-or-verify', { trickle: 2000 });
  expect(await signInWithin500Ms()).toEqual({
    kind: 'unanswered',
    error: 'A nuvem demorou demais a responder. Tente de novo em instantes.',
  });
});

test("if the central server can't be reached, the error message says that there is no connection", async () => {
  // The request fails before any response, so the empty fields don't matter.
  const nowhere = new CentralServer({ baseUrl: 'http://127.0.0.1:9' });
  const answer = await nowhere.scheduleSupport({ email: '', phone: '', subject: '' });
  expect(answer).toEqual({ kind: 'unanswered', error: expect.stringContaining('Sem conexão') });
});
