/*
 * Checks how `GuessGuard` slows down guessing, both for a phone on the network and for this
 * computer's window. An attempt inside `runForAddress` counts for that address, and one outside it
 * counts for the window. The mocked clock `now` moves only when a test moves it. It isn't reset
 * between tests, but each test gets a new guard without mistakes.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Refusal } from '../../utils/errors';
import { GuessGuard, runForAddress } from './guess-guard';

const PHONE = '192.168.0.30';
let now = 0;
let guard: GuessGuard;

beforeEach(() => {
  guard = new GuessGuard();
  vi.spyOn(performance, 'now').mockImplementation(() => now);
});
afterEach(() => vi.restoreAllMocks());

/**
 * The guard counts only a `Refusal` as a mistake. The error becomes its text here, so the tests
 * can tell a checked PIN from an attempt that had to wait.
 */
const wrong = () =>
  guard.attempt(() => Promise.reject(new Refusal('PIN inválido'))).catch((error: Error) => error.message);
const right = () => guard.attempt(() => Promise.resolve('Ana')).catch((error: Error) => error.message);

test('after five wrong PINs, each further wrong PIN doubles the waiting time, even if a right PIN was entered in between', async () => {
  await runForAddress(PHONE, async () => {
    for (let guess = 1; guess <= 5; guess++) expect(await wrong()).toBe('PIN inválido');
    for (const seconds of [1, 2, 4, 8, 16, 32]) {
      expect(await right()).toBe(`Muitas tentativas erradas. Aguarde ${seconds} s e tente de novo.`);
      now += seconds * 1000;
      // A right PIN doesn't reset the count. The sixth mistake therefore sets a wait of 2 s, the
      // seventh 4 s, and the eleventh 64 s, which is shown as 2 min.
      expect([await right(), await wrong()]).toEqual(['Ana', 'PIN inválido']);
    }
    expect(await right()).toContain('Aguarde 2 min');
    now += 60 * 60_000 + 1;
    for (let guess = 1; guess <= 5; guess++) expect(await wrong()).toBe('PIN inválido');
  });
});

test('a waiter who enters two wrong PINs and then the right one every 12 minutes is never locked out', async () => {
  await runForAddress(PHONE, async () => {
    for (let minute = 0; minute < 360; minute += 12) {
      expect([await wrong(), await wrong(), await right()]).toEqual(['PIN inválido', 'PIN inválido', 'Ana']);
      // Two mistakes take 10 minutes to be forgotten, so 12 minutes later the count starts from
      // zero.
      now += 12 * 60_000;
    }
  });
});

test('if a script tries a wrong PIN every second for an hour, fewer than 28 of them are checked', async () => {
  let guesses = 0;
  await runForAddress(PHONE, async () => {
    for (const start = now; now < start + 60 * 60_000; now += 1000) if ((await wrong()) === 'PIN inválido') guesses++;
  });
  expect(guesses).toBeLessThan(28);
});

test('of 100 wrong PINs that are sent at once, three are checked and the others are refused', async () => {
  // The first three checks are still running when the fourth attempt arrives. Three mistakes are
  // too few to cause a wait.
  const answers = await runForAddress(PHONE, () => Promise.all(Array.from({ length: 100 }, wrong)));
  expect(answers.filter((answer) => answer === 'PIN inválido')).toHaveLength(3);
});

test('a PIN typed on this computer is checked at once, even during a sign-in or a phone’s PIN check', async () => {
  let release = () => {};
  const busy = runForAddress(PHONE, () => guard.attempt(() => new Promise<void>((resolve) => (release = resolve))));
  expect(await right()).toBe('Ana');
  release();
  await busy;
  // This check never ends, but it skips the queue and takes up just one of the window's three
  // places.
  void guard.attempt(() => new Promise(() => {}), { waitsForServer: true });
  expect(await right()).toBe('Ana');
});

test('after five wrong PINs on this computer, the right PIN is still accepted, but only after about a second', async () => {
  for (let guess = 1; guess <= 5; guess++) await wrong();
  const start = Date.now();
  expect(await right()).toBe('Ana');
  // The guard sleeps in real time, so `Date.now()` shows the wait of 1000 ms although `now` stands
  // still.
  expect(Date.now() - start).toBeGreaterThan(900);
});
