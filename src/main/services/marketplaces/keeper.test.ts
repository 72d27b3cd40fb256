import { freshDatabase } from '@tests/support/database';
import { expect, test, vi } from 'vitest';

import { Integration, storedForm } from './integration';
import { makeMark, watchKeeper } from './keeper';
import { Polling } from './polling';

test('a computer whose store another one has taken over stops asking for orders, but not for a mark that is on its way', async () => {
  vi.useFakeTimers();
  await freshDatabase();
  const integration = new Integration({ provider: 'ifood', renew: () => undefined, onChange() {}, onRefused() {} });
  const expiresAt = '2100-01-01T00:00:00Z';
  integration.replace({ status: 'active', merchantId: 'loja', ...storedForm({ accessToken: 'token', expiresAt }) });
  const pass = vi.fn<() => Promise<boolean>>(async () => true);
  const polling = new Polling({ what: 'pedidos', everyMs: 10_000, pass, channel: 'ifood', getStatus: () => ({}) });
  polling.start();
  let keeper: string | null = null;
  const sign = async () => void (keeper = makeMark());
  const stop = watchKeeper({ name: 'iFood', integration, polling, readCopy: async () => ({ keeper }), sign });

  await vi.advanceTimersByTimeAsync(30_000);
  expect(keeper).toBeTruthy();
  keeper = 'de outro';
  await vi.advanceTimersByTimeAsync(30_000);
  keeper = makeMark();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(integration.isActive()).toBe(true);

  keeper = 'de outro';
  await vi.advanceTimersByTimeAsync(60_000);
  expect([integration.isActive(), integration.isElsewhere]).toEqual([false, true]);
  pass.mockClear();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(pass).not.toHaveBeenCalled();
  stop();
  vi.useRealTimers();
});
