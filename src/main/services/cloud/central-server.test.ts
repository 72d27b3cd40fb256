import { startCentralServer } from '@tests/peers/central-server';
import type { Behaviour } from '@tests/peers/stand-in';
import { afterAll, expect, test } from 'vitest';

import { CentralServer } from './central-server';

const peer = await startCentralServer({ accounts: [{ email: 'benta@exemplo.com', password: 'segredo' }] });
afterAll(() => peer.close());

test.each<[Behaviour, string]>([
  ['ok', 'accepted'],
  ['twice', 'accepted'],
  ['fail', 'unanswered'],
  ['hang', 'unanswered'],
  ['rubbish', 'unanswered'],
  [{ status: 500, body: { error: 'Senha incorreta' } }, 'unanswered'], // an error 500 says nothing about the password
  [{ status: 403, body: '<h1>Entre na rede do shopping</h1>' }, 'unanswered'], // a hotspot's page
  [{ status: 401, body: { error: 'Senha incorreta' } }, 'refused'],
  [{ status: 200, body: { success: false, error: 'Em manutenção' } }, 'unconfirmed'],
  [{ status: 200, body: 'null' }, 'unconfirmed'],
  [{ status: 200, body: { success: true } }, 'unconfirmed'],
])(
  'only a JSON response with a status from 400 to 499 means that the cloud refuses a sign-in: %j counts as "%s"',
  async (behaviour, kind) => {
    peer.behave('/auth/register-or-verify', behaviour);
    const central = new CentralServer({ baseUrl: peer.url, patience: behaviour === 'hang' ? 0.01 : 1 });
    expect(await central.signIn({ email: 'benta@exemplo.com', password: 'segredo' })).toMatchObject({ kind });
  },
);

const signInWithin500Ms = () =>
  new CentralServer({ baseUrl: peer.url, patience: 0.05 }).signIn({ email: 'benta@exemplo.com', password: 'segredo' });

test('a slow response from the central server is accepted as long as parts of it keep arriving', async () => {
  peer.behave('/auth/register-or-verify', { trickle: 80 }); // eight parts, one every 80 ms
  expect(await signInWithin500Ms()).toMatchObject({ kind: 'accepted' });
});

test("if the central server's response stops halfway, the sign-in fails with a timeout error", async () => {
  peer.behave('/auth/register-or-verify', { trickle: 2000 });
  expect(await signInWithin500Ms()).toEqual({
    kind: 'unanswered',
    error: 'A nuvem demorou demais a responder. Tente de novo em instantes.',
  });
});

test("if the central server can't be reached, the error message says that there is no connection", async () => {
  const nowhere = new CentralServer({ baseUrl: 'http://127.0.0.1:9' });
  const answer = await nowhere.scheduleSupport({ email: '', phone: '', subject: '' });
  expect(answer).toEqual({ kind: 'unanswered', error: expect.stringContaining('Sem conexão') });
});
