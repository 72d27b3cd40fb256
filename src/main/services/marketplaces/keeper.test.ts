/*
 * Follows one store from registration to its takeover by another computer, on fake timers. The
 * local `keeper` stands for what the central server has stored, and `hasArrived` for whether it is
 * up to date. The steps build on each other, so their order matters.
 */
import { freshDatabase } from '@tests/support/database';
import { expect, test, vi } from 'vitest';

import { CloudCopy } from './cloud-copy';
import { Integration, encryptTokens } from './integration';
import { isServedElsewhere, identifyThisComputer, watchKeeper } from './keeper';
import { Polling } from './polling';

test('after another computer has taken over a store, this computer stops fetching the store’s orders', async () => {
  vi.useFakeTimers();
  await freshDatabase();
  const integration = new Integration({ provider: 'ifood', renew: () => undefined, onChange() {}, onRefused() {} });
  const expiresAt = '2100-01-01T00:00:00Z';
  integration.replace({ status: 'active', merchantId: 'loja', ...encryptTokens({ accessToken: 'token', expiresAt }) });
  const pass = vi.fn<() => Promise<boolean>>(async () => true);
  const polling = new Polling({ what: 'pedidos', everyMs: 10_000, pass, channel: 'ifood', getStatus: () => ({}) });
  polling.start();
  let keeper: string | null = null;
  const cloudCopy = new CloudCopy('/copia');
  const registerThisComputer = vi.fn<() => Promise<void>>(async () => {
    keeper = identifyThisComputer();
    cloudCopy.hasArrived = true;
  });
  const store = { name: 'iFood', integration, cloudCopy, readCopy: async () => ({ keeper }), registerThisComputer };
  const stop = watchKeeper(store, polling, async () => {});

  await vi.advanceTimersByTimeAsync(30_000);
  expect(keeper).toBeTruthy();
  keeper = null; // the server can't store which computer fetches the orders
  // No keeper is named, but the data has arrived, so registering again would not help and the
  // count stays at one.
  expect(await isServedElsewhere(store)).toBe(false);
  expect(registerThisComputer).toHaveBeenCalledTimes(1);

  keeper = 'de outro';
  cloudCopy.hasArrived = false; // the server still names the computer that fetched the orders before
  // The outdated answer makes the watcher register this computer again, which overwrites `keeper`
  // and sets `hasArrived`. That is why `keeper` is set once more below.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(integration.isActive()).toBe(true);

  keeper = 'de outro';
  expect(await isServedElsewhere(store)).toBe(true);
  // `isServedElsewhere` only reports the takeover. The watcher's next check stops the polling and
  // disconnects the store.
  await vi.advanceTimersByTimeAsync(30_000);
  expect([integration.isActive(), integration.isElsewhere]).toEqual([false, true]);
  pass.mockClear();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(pass).not.toHaveBeenCalled();
  stop();
  vi.useRealTimers();
});
