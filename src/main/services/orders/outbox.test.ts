/*
 * Checks how order statuses travel from `orderService` through the outbox table to a marketplace
 * that is down, refuses, answers too late or was told already. A fake outlet replaces the
 * marketplace and notes in `told` what it accepted, while `waiting` shows what is still queued.
 * Most tests start the outbox, change an order's status and then move the fake clock, which
 * triggers the regular passes and retries. The fresh database, the empty list and the reachable
 * outlet from `beforeEach` must be in place first.
 */
import { db } from '@main/db';
import { orderService } from '@main/services/order.service';
import { connectOutlet, type StatusAnswer } from '@main/services/outlets';
import { orders, outbox } from '@shared/db/schema';
import { recordAnnouncements } from '@tests/support/announcements';
import { freshDatabase } from '@tests/support/database';
import { beforeEach, expect, test, vi } from 'vitest';

import { noteReachable } from '../outages';
import { startOutbox } from './outbox';

const told: string[] = [];
let isReachable = true;

beforeEach(async () => {
  // `queueMicrotask` stays real, so a new entry is processed as soon as a test awaits something,
  // without the clock having to move.
  vi.useFakeTimers({ toFake: ['Date', 'performance', 'setInterval', 'clearInterval'] });
  await freshDatabase();
  told.length = 0;
  isReachable = true;
  connectOutlet('ifood', {
    async pushStatus({ externalId }, status) {
      if (!isReachable) throw new Error('fora do ar');
      told.push(`${externalId} ${status}`);
      return 'accepted';
    },
  });
});

/**
 * Inserts the order directly, so nothing is queued for it until a test changes its status.
 */
const order = (fields = {}) =>
  db
    .insert(orders)
    .values({ source: 'ifood', externalId: 'a', ...fields })
    .returning()
    .get().id;
const waiting = () => db.select().from(outbox).all().length;

test('after an outage, the marketplace gets all missed statuses of an order in the right sequence', async () => {
  const announced = recordAnnouncements();
  isReachable = false;
  noteReachable('ifood', false);
  const [a, b] = [order(), order({ externalId: 'b' })];
  startOutbox();
  orderService.updateStatus(a, 'confirmed');
  orderService.updateStatus(a, 'ready');
  orderService.updateStatus(b, 'confirmed');
  await vi.advanceTimersByTimeAsync(5 * 60_000);
  expect(told).toEqual([]);
  // Two notices for three statuses: "ready" of order a waits behind the failed "confirmed" and
  // isn't tried itself. Repeated failures of the same entry add no further notices.
  expect(announced.filter(({ payload }) => (payload as { type?: string }).type === 'status_unsent')).toHaveLength(2);

  orderService.cancelOrder(b, 'Cliente desistiu');
  isReachable = true;
  noteReachable('ifood', true);
  // No time passes, so the regular pass can't be what sends these. The end of the outage must
  // trigger the retry, and each sent entry must start the next one in its queue.
  await vi.advanceTimersByTimeAsync(0);
  // Sorted, because the two orders don't wait for each other. Order b's "confirmed" must be
  // missing, since the cancellation made it pointless.
  expect(told.toSorted()).toEqual(['a confirmed', 'a ready', 'b cancelled']);
  expect(told.indexOf('a confirmed')).toBeLessThan(told.indexOf('a ready'));
  expect(waiting()).toBe(0);
});

test('if the marketplace keeps refusing an order’s status, ZarnFood gives up after a minute and sends the order’s next status', async () => {
  // The first attempt mustn't time out: after a timeout, `refusedOrAlreadySet` would mean that the marketplace has the
  // status already.
  const answers: StatusAnswer[] = ['tryAgain'];
  connectOutlet('ifood', {
    async pushStatus({ externalId }, status) {
      // The first attempt gets "tryAgain", and each later one is refused.
      if (status === 'confirmed') return answers.pop() ?? 'refusedOrAlreadySet';
      told.push(`${externalId} ${status}`);
      return 'accepted';
    },
  });
  const announced = recordAnnouncements();
  startOutbox();
  const id = order();
  orderService.updateStatus(id, 'confirmed');
  orderService.updateStatus(id, 'ready');
  await vi.advanceTimersByTimeAsync(40_000);
  // When an outage ends, statuses that failed because of it are retried early. This one was refused, so it must wait.
  noteReachable('ifood', false);
  noteReachable('ifood', true);
  // The waits triple from 5 s, so unless the handler limits them, attempts come after about 0, 5,
  // 20 and 65 s. At 50 s the status must still be held back, and at 90 s the minute is over.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(told).toEqual([]);
  await vi.advanceTimersByTimeAsync(40_000);
  expect(told).toEqual(['a ready']);
  expect(announced.filter(({ payload }) => (payload as { type?: string }).type === 'status_unsent')).toHaveLength(1);
});

test('if a marketplace refuses a status update because the order already has that status, the update counts as sent', async () => {
  connectOutlet('ifood', {
    async pushStatus({ externalId }, status) {
      const isKnown = told.includes(`${externalId} ${status}`);
      if (isKnown) return 'refusedOrAlreadySet';
      told.push(`${externalId} ${status}`);
      // The status is noted before the error, as if the marketplace had received it and only its
      // answer was lost. The retry is then refused as already known.
      if (status === 'confirmed') throw new DOMException('Sem resposta', 'TimeoutError');
      return 'accepted';
    },
  });
  const announced = recordAnnouncements();
  startOutbox();
  const id = order();
  orderService.updateStatus(id, 'confirmed');
  orderService.updateStatus(id, 'ready');
  // Enough for the retry after 5 s. "ready" follows as soon as that one is done.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(told).toEqual(['a confirmed', 'a ready']);
  expect(waiting()).toBe(0);
  expect(announced.filter(({ event }) => event === 'notification:new')).toEqual([]);
});

test('after a restart, the marketplace gets all unsent order statuses, except those that are more than a day old', async () => {
  const [recent, old] = [order({ status: 'confirmed' }), order({ externalId: 'old', status: 'confirmed' })];
  const yesterday = Date.now() - 25 * 60 * 60_000;
  db.insert(outbox).values({ orderId: recent, kind: 'status', status: 'confirmed', notedAt: Date.now() }).run();
  // Written straight to the table, because `addToOutbox` would note the current time. The old
  // entry must disappear as well, but without reaching `told`.
  db.insert(outbox).values({ orderId: old, kind: 'status', status: 'confirmed', notedAt: yesterday }).run();
  startOutbox();
  await vi.advanceTimersByTimeAsync(0);
  expect(told).toEqual(['a confirmed']);
  expect(waiting()).toBe(0);
});

test('if staff try to set a ready order back to confirmed, no new status is sent to the marketplace', () => {
  orderService.updateStatus(order({ status: 'ready' }), 'confirmed');
  // Needs no waiting: an entry would be written during the call and couldn't be processed before
  // this line.
  expect(waiting()).toBe(0);
});

// Keep this test last: the clock stays wrong for the tests after it.
test('changing the computer’s clock neither discards nor delays an order status that waits to be sent', async () => {
  isReachable = false;
  startOutbox();
  orderService.updateStatus(order(), 'confirmed');
  await vi.advanceTimersByTimeAsync(1000);
  vi.setSystemTime(Date.now() + 3 * 24 * 60 * 60_000);
  await vi.advanceTimersByTimeAsync(5000);
  // The clock ends up two days behind its start (3 - 5). A retry time taken from it would now lie
  // days ahead, while the 20 s below cover the 15 s wait after the second failure.
  vi.setSystemTime(Date.now() - 5 * 24 * 60 * 60_000);
  isReachable = true;
  await vi.advanceTimersByTimeAsync(20_000);
  expect(told).toEqual(['a confirmed']);
});
