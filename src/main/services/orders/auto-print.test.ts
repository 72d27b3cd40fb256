/*
 * Tests automatic printing from the confirmation of an order to the paper, with a fake in place of
 * the printer. Each test sets the state of the printers, starts the outbox and confirms orders,
 * which queues their papers. It then moves the fake clock forward and checks what was printed,
 * what staff were told and what still waits.
 */
import { db } from '@main/db';
import { writeRawSetting, writeSetting } from '@main/db/settings';
import { orderService } from '@main/services/order.service';
import { printerService } from '@main/services/printer.service';
import { NOT_PRINTED } from '@main/services/printing/printer';
import { Refusal } from '@main/utils/errors';
import { orders, outbox } from '@shared/db/schema';
import { recordAnnouncements } from '@tests/support/announcements';
import { freshDatabase } from '@tests/support/database';
import { beforeEach, expect, test, vi } from 'vitest';

import { printOrder } from './auto-print';
import { startOutbox } from './outbox';

/** The state of each printer: 'ready', 'away' (not connected) or 'jammed' (it stops in the middle of a paper). */
const printers = { main: 'ready', kitchen: 'ready' };
let printed: string[];
let notices: () => (string | undefined)[];

beforeEach(async () => {
  // `setTimeout` stays real. The outbox's passes and the ages of orders follow the faked clock.
  vi.useFakeTimers({ toFake: ['Date', 'performance', 'setInterval', 'clearInterval'] });
  await freshDatabase();
  writeRawSetting('printer_mode', 'dual');
  writeSetting('global_auto_print', 'all');
  writeSetting('global_auto_print_kitchen', true);
  // Tests change this shared object, so each one has to start with both printers working.
  Object.assign(printers, { main: 'ready', kitchen: 'ready' });
  printed = [];
  // Keeps the order of events that the outbox relies on: 'away' fails with `NOT_PRINTED` before
  // `beforePrint` runs, so a retry is allowed. 'jammed' fails after the paper was recorded and
  // without that code, so the paper may be partly printed.
  vi.spyOn(printerService, 'printOnce').mockImplementation(async (order, type, beforePrint) => {
    const state = printers[printerService.printerOf(type)];
    if (state === 'away') throw new Refusal('Sem impressora.', { code: NOT_PRINTED });
    if (beforePrint?.() === false) return;
    printed.push(`${type} #${order.id}`);
    if (state === 'jammed') throw new Refusal('Parou no meio.');
  });
  const announced = recordAnnouncements();
  // `Object(payload)` lets `in` work even if an announcement has no payload.
  notices = () =>
    announced.flatMap(({ payload }) =>
      'message' in Object(payload) ? [(payload as { message?: string }).message] : [],
    );
});

/**
 * The database is new for each test, so ids start at 1 and the expected papers can name them.
 */
function confirmOrder(times?: Pick<typeof orders.$inferInsert, 'createdAt' | 'deliveryDateTime'>): number {
  const { id } = db
    .insert(orders)
    .values({ source: 'counter', orderType: 'pickup', ...times })
    .returning()
    .get();
  orderService.updateStatus(id, 'confirmed');
  return id;
}
/**
 * A minute is four times the handler's `longestWaitMs`, which leaves room for retries.
 */
const somePasses = () => vi.advanceTimersByTimeAsync(60_000);
const waiting = () => db.select().from(outbox).all().length;

test('while the kitchen’s printer isn’t connected, the main printer goes on printing', async () => {
  printers.kitchen = 'away';
  startOutbox();
  for (let count = 0; count < 3; count++) confirmOrder();
  await somePasses();
  expect(printed).toEqual(['full #1', 'full #2', 'full #3']);
});

test('if staff print a receipt that is already waiting for the printer, the receipt prints only once', async () => {
  const printOnce = vi.spyOn(printerService, 'printOnce');
  const print = printOnce.getMockImplementation()!;
  // Staff's print slips in just before the queued one. It deletes the waiting entry, so
  // `beforePrint` then returns false and the queued copy stays unprinted.
  printOnce.mockImplementationOnce(async (order, type, beforePrint) => {
    await printOrder(order.id, type);
    await print(order, type, beforePrint);
  });
  startOutbox();
  confirmOrder();
  await somePasses();
  // Sorted, because the two printers have separate queues and either paper may come first.
  expect(printed.toSorted()).toEqual(['full #1', 'kitchen #1']);
});

test('staff get a single notice for all tickets that wait for a printer', async () => {
  printers.kitchen = 'away';
  startOutbox();
  // Six tickets exceed `MOST_NAMED`, so the notice names four and counts the other 2. The first
  // failure marks the waiting tickets as attempted, and later failures find nobody left to tell
  // about.
  for (let count = 0; count < 6; count++) confirmOrder();
  await somePasses();
  expect(notices()).toEqual([
    'Cozinha #1, cozinha #2, cozinha #3, cozinha #4 e mais 2: Sem impressora. ' +
      'A impressão sai automaticamente quando a impressora voltar.',
  ]);
});

test('when the kitchen’s printer is connected again, it prints only tickets of orders that still have to be cooked', async () => {
  printers.kitchen = 'away';
  startOutbox();
  // The ids are 1 to 6, so `taken` is 2, `cancelled` is 3 and `cooked` is 4. Orders 1, 5 and 6
  // still have to be cooked.
  const [, taken, cancelled, cooked] = [1, 2, 3, 4, 5, 6].map(() => confirmOrder());
  await somePasses();
  // Drops the receipts, which the main printer has already printed.
  printed = [];
  orderService.updateStatus(taken!, 'delivered');
  orderService.cancelOrder(cancelled!, 'Desistiu');
  orderService.updateStatus(cooked!, 'ready'); // cooked without a ticket, from the kitchen's screen
  // Staff print ticket 5 themselves as soon as the printer works again, so it must not print a second time.
  printers.kitchen = 'ready';
  await orderService.printOrder(5, 'kitchen');
  await somePasses();
  expect(printed).toEqual(['kitchen #5', 'kitchen #1', 'kitchen #6']);
  expect(waiting()).toBe(0);
});

test('if printing stops halfway, the receipt or kitchen ticket isn’t reprinted automatically, but staff are notified', async () => {
  printers.main = 'jammed';
  startOutbox();
  const id = confirmOrder();
  await somePasses();
  // The jammed receipt appears once even after a minute, so it wasn't retried.
  expect(printed).toEqual(['full #1', 'kitchen #1']);

  // An entry with `startedAt` stands for a paper that was being printed when the program was killed.
  db.insert(outbox).values({ orderId: id, kind: 'kitchen', status: 'confirmed', notedAt: 0, startedAt: 1 }).run();
  await somePasses();
  expect(printed).toHaveLength(2);
  expect(notices()).toEqual([
    'Cupom #1: Parou no meio.',
    'Cozinha #1: O ZarnFood fechou durante a impressão. Se o papel não saiu inteiro, imprima de novo.',
  ]);
  expect(waiting()).toBe(0);
});

test('receipts and kitchen tickets of orders that were due days ago don’t print automatically', async () => {
  startOutbox();
  const inHours = (hours: number) => new Date(Date.now() + hours * 3_600_000).toISOString();
  const old = confirmOrder({ createdAt: inHours(-72) });
  confirmOrder({ createdAt: inHours(-72), deliveryDateTime: inHours(2) });
  // Ages the queued papers too. An order counts as long overdue only if its creation, its due time
  // and the queueing are each over 12 hours ago, so order 1 is dropped, while order 2 is kept by
  // its delivery in 2 hours.
  db.update(outbox)
    .set({ notedAt: Date.now() - 72 * 3_600_000 })
    .run();
  confirmOrder({ createdAt: inHours(-13) }); // ordered 13 hours ago, but confirmed only now
  await somePasses();
  expect(printed).toEqual(['full #2', 'kitchen #2', 'full #3', 'kitchen #3']);
  expect([waiting(), notices()]).toEqual([0, []]);
  // The age limit is for automatic printing: staff still get the old receipt, the fifth paper.
  await orderService.printOrder(old, 'full');
  expect(printed).toHaveLength(5);
});
