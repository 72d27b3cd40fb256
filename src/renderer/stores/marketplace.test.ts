/*
 * Tests the iFood store together with the shared marketplace code, replacing only the bridge to
 * the back end. The stubbed `invoke` records each request in `sent` and replies from `answers`, so
 * a test sets its answers, calls store actions and then checks the state or the requests. Both
 * variables and the store are reset before each test.
 */
import type { Dispute } from '@shared/channels/disputes';
import { beforeEach, expect, test, vi } from 'vitest';

import { useIfoodStore } from './ifood-store';

/**
 * Maps a channel to the function that answers it. The function may return a promise, which lets a
 * test hold back a response.
 */
let answers: Record<string, (request?: unknown) => unknown>;
let sent: [channel: string, request: unknown][];

const store = () => useIfoodStore.getState();
const operations = (available: boolean) => ({
  success: true,
  status: [{ operation: 'DELIVERY', available, state: available ? 'OK' : 'CLOSED' }],
});

beforeEach(() => {
  // Also fakes `Date.now()`, from which the store measures the minute after a manual change.
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockReturnValue();
  sent = [];
  answers = {};
  const invoke = async (channel: string, request: unknown) => {
    sent.push([channel, request]);
    // A channel without an answer succeeds with no data, so tests needn't list requests whose
    // result they ignore.
    return answers[channel]?.(request) ?? { success: true };
  };
  vi.stubGlobal('window', { desktop: { invoke } });
  // The store is shared by all tests here. Passing `true` replaces the state instead of merging,
  // so a `lastManualChangeAt` from an earlier test can't suppress a fetch.
  useIfoodStore.setState(useIfoodStore.getInitialState(), true);
  return () => vi.useRealTimers();
});

test('after staff close the iFood store, the screen shows it as closed for a minute, even if iFood still reports it as open', async () => {
  let answer!: (status: unknown) => void;
  answers['ifood:getMerchantStatus'] = () => new Promise((resolve) => (answer = resolve));
  // Not awaited: this request must still be open when the store is closed, so that its outdated
  // "open" arrives afterwards.
  const early = store().fetchMerchantStatus();
  expect(await store().setMerchantStatus('close')).toBe(true);
  answer(operations(true));
  await early;
  expect(store().merchantStatus).toBe('closed');

  answers['ifood:getMerchantStatus'] = () => operations(true);
  // 59,000 ms is still below the limit of 60,000, so the fetch returns early. The next 2,000 ms
  // make it 61,000, and iFood's answer counts again.
  vi.advanceTimersByTime(59_000);
  await store().fetchMerchantStatus();
  expect(store().merchantStatus).toBe('closed');
  vi.advanceTimersByTime(2000);
  await store().fetchMerchantStatus();
  expect(store().merchantStatus).toBe('open');
});

test('if iFood refuses to close the store, the screen shows the store as open again, with the reason', async () => {
  // The initial status is null, and a failed change restores whatever was there before.
  useIfoodStore.setState({ merchantStatus: 'open' });
  answers['ifood:setMerchantStatus'] = () => ({ success: false, error: 'Loja bloqueada' });
  expect(await store().setMerchantStatus('close')).toBe(false);
  expect(store()).toMatchObject({ merchantStatus: 'open', error: 'Loja bloqueada', loading: false });
});

test('when staff change one iFood setting, the screen sends only this setting to the program’s back end', async () => {
  useIfoodStore.setState({ settings: { autoConfirm: false, widgetEnabled: false } });
  await store().setWidgetEnabled(true);
  // Compares the whole list, so an extra request, such as a reload of the settings, would fail the
  // test too.
  expect(sent).toEqual([['ifood:updateSettings', { settings: { widgetEnabled: true } }]]);
  expect(store().settings).toEqual({ autoConfirm: false, widgetEnabled: true });
});

/** Loads one dispute of iFood, with the id 1, and two of 99Food. */
async function loadDisputes(): Promise<void> {
  const dispute = (id: number, externalDisputeId: string, createdAt: string) =>
    ({ id, externalDisputeId, createdAt }) as Dispute;
  answers = {
    'ifood:listDisputes': () => [dispute(1, 'a1', '2026-12-25 18:00:00')],
    '99food:listDisputes': () => [
      dispute(2, '99food-7', '2026-12-25T18:05:00.000Z'),
      dispute(3, '99food-6', '2026-12-25T18:00:00.000Z'),
    ],
    'ifood:countPendingDisputes': () => ({ pending: 1, resolvedUnread: 0 }),
    '99food:countPendingDisputes': () => ({ pending: 1, resolvedUnread: 1 }),
  };
  await store().fetchDisputes();
}

test('the disputes of iFood and 99Food are merged into one list, and their counts are added up', async () => {
  await loadDisputes();
  // Dispute 2 is from 18:05. The other two are both from 18:00 UTC, so they keep the order in
  // which the lists were joined: iFood's 1 before 99Food's 3.
  expect(store().disputes.map(({ id }) => id)).toEqual([2, 1, 3]);
  expect(store()).toMatchObject({ pendingDisputesCount: 2, resolvedUnreadCount: 1 });
});

test('a dispute is marked as read at the marketplace that it came from', async () => {
  await loadDisputes();
  await store().acknowledgeDispute(2);
  await store().acknowledgeDispute(1);
  // Loading and counting also send requests, so only the acknowledgements are compared, in the
  // order of the calls.
  expect(sent.filter(([channel]) => channel.endsWith('acknowledgeDispute')).map(([channel]) => channel)).toEqual([
    '99food:acknowledgeDispute',
    'ifood:acknowledgeDispute',
  ]);
});
