/*
 * Checks when a store's access token is renewed, kept or dropped, with the marketplace's answers
 * settled by the tests themselves. Each renewal request puts its resolver into `answers`, so a
 * test can act while the request is pending and then choose the outcome. The tests share one
 * `store`, so a request left unanswered would still be pending in the next test.
 */
import { freshDatabase } from '@tests/support/database';
import { beforeEach, expect, test, vi } from 'vitest';

import { Integration, type Renewal, encryptTokens } from './integration';

let answers: ((renewal: Renewal) => void)[] = [];
const refused = vi.fn<(reason: string) => void>();
const store = new Integration({
  provider: 'ifood',
  renew: () => new Promise((answer) => answers.push(answer)),
  onChange: () => {},
  onRefused: refused,
});

const minutesAhead = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString();
const pair = (accessToken: string, minutesLeft: number) =>
  store.replace({
    status: 'active',
    settings: { payoutPlan: '1_week' },
    ...encryptTokens({ accessToken, refreshToken: `${accessToken}-refresh`, expiresAt: minutesAhead(minutesLeft) }),
  });

beforeEach(async () => {
  await freshDatabase();
  answers = [];
  refused.mockClear();
});

test('if several requests need a new access token at the same time, the token is renewed only once', async () => {
  pair('old', 4);
  const waiting = Promise.all([store.ensureValidToken(), store.ensureValidToken(), store.ensureValidToken()]);
  // The first call requests the renewal before it awaits anything; the other two get the same
  // pending promise.
  expect(answers).toHaveLength(1);
  answers[0]!({ kind: 'renewed', accessToken: 'new', expiresAt: minutesAhead(60) });
  expect(await waiting).toEqual(['new', 'new', 'new']);
  expect(await store.ensureValidToken()).toBe('new');
  expect(store.getSettings()).toEqual({ payoutPlan: '1_week' });
});

test('a store is disconnected if the marketplace refuses to renew its token, unless staff have just paired the store again', async () => {
  pair('old', 4);
  const late = store.ensureValidToken();
  // The stored token now differs from the one the request began with, so the refusal below is
  // ignored.
  pair('paired again', 60);
  answers[0]!({ kind: 'refused', reason: '401' });
  expect(await late).toBe('paired again');
  expect(store.isActive()).toBe(true);

  pair('old', -1);
  const ended = store.ensureValidToken();
  answers[1]!({ kind: 'refused', reason: '401' });
  expect(await ended).toBeNull();
  expect(store.get()).toBeUndefined();
  expect(refused).toHaveBeenCalledOnce();
});

test.each([
  ['it expires in 4 minutes', 4, 'old'],
  ['it expired a minute ago', -1, null],
])(
  'if renewing the access token fails, iFood stays connected and the old token is used until it expires: %s',
  async (_case, left, usable) => {
    pair('old', left);
    const token = store.ensureValidToken();
    answers[0]!({ kind: 'failed' });
    // With 4 minutes left, under the 5-minute limit, a renewal is tried but the old token still
    // works; at -1 nothing usable is left.
    expect(await token).toBe(usable);
    expect(store.isActive()).toBe(true);
  },
);

/** Pairs the store with a token that the marketplace refuses, and resolves to the renewed token. */
async function renewRefusedToken(): Promise<string | null> {
  pair('old', 60);
  // With 60 minutes left, no renewal would be due. This clears the stored expiry, which then
  // counts as long past.
  store.markAsExpired('old');
  const renewed = store.ensureValidToken();
  answers[0]!({ kind: 'renewed', accessToken: 'new', expiresAt: minutesAhead(60) });
  return renewed;
}

test('if the marketplace refuses a token that hasn’t expired yet, the token is renewed', async () => {
  expect(await renewRefusedToken()).toBe('new');
});

test('if the marketplace refuses a token that is no longer used, the current token isn’t renewed', async () => {
  pair('old', 60);
  store.markAsExpired('another');
  expect(await store.ensureValidToken()).toBe('old');
});

test('if the marketplace also refuses a token that was just renewed, the token isn’t renewed again', async () => {
  await renewRefusedToken();
  // Within five minutes of the last refusal, this changes nothing. Calling `pair` first would
  // reset that limit.
  store.markAsExpired('new');
  expect(await store.ensureValidToken()).toBe('new');
});
