/*
 * Tests the iFood integration from the polled event to the database rows, with a fake `fetch` in
 * place of iFood. A test first sets iFood's side with `knows` or `answers`, then delivers events
 * with `poll` or calls a service, and finally reads the tables, the recorded requests or the
 * announcements. `answers`, `asked` and `events` are shared by the tests and emptied before each
 * one, together with a fresh database. Tests of pure conversion skip all this and call
 * `readIfoodOrder` directly.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { db } from '@main/db';
import { writeSetting } from '@main/db/settings';
import {
  cashMovements,
  categories,
  customers,
  financialRecordItems,
  financialRecords,
  orderDisputes,
  orderItemExtras,
  orderItems,
  orders,
  outbox,
  products,
} from '@shared/db/schema';
import type { OrderStatus } from '@shared/types/values';
import { dayOf } from '@shared/utils/dates';
import { recordAnnouncements } from '@tests/support/announcements';
import { freshDatabase } from '@tests/support/database';
import { eq } from 'drizzle-orm';
import { beforeEach, expect, test, vi } from 'vitest';

import { cashierService } from '../cashier.service';
import { financialService } from '../financial.service';
import { logsFolder } from '../logging/log-files';
import { ifoodClock } from '../marketplaces/deadlines';
import { encryptTokens } from '../marketplaces/integration';
import { orderService } from '../order.service';
import { reportsService } from '../reports.service';
import { ifood } from './access';
import { IFOOD_BASE_URL } from './api';
import { catchUpAfterRestore } from './catch-up';
import { ifoodService } from './ifood.service';
import { readIfoodOrder } from './order-reader';
import { ordersPolling } from './polling';

type Answer = { status: number; body?: unknown };

/** iFood's responses by request, such as "GET /order/v1.0/orders/a". */
const answers = new Map<string, Answer>();
/**
 * `poll` empties `asked` before it runs, so its result covers that one poll. `events` stays as it
 * is until the next `poll` replaces it.
 */
let asked: { request: string; body: unknown }[] = [];
let events: object[] = [];

// A prepared answer wins over the polled events, and a request that has neither gets an empty 202.
// Actions such as "confirm" therefore succeed unless a test prepares a refusal.
vi.stubGlobal('fetch', async (url: string, { method = 'GET', body }: RequestInit = {}) => {
  const request = `${method} ${url.replace(IFOOD_BASE_URL, '')}`;
  asked.push({ request, body: typeof body === 'string' ? JSON.parse(body) : undefined });
  const polled = request.endsWith('events:polling') ? { status: 200, body: events } : undefined;
  const { status, body: answer } = answers.get(request) ?? polled ?? { status: 202 };
  // `Response.json` throws on undefined, so an answer without a body needs a plain `Response`.
  return answer === undefined ? new Response(null, { status }) : Response.json(answer, { status });
});

// The integration is made active with a token that expires only in 2100, so an expired token can't
// be the reason for a failing test.
beforeEach(async () => {
  await freshDatabase();
  answers.clear();
  asked = [];
  events = [];
  ifood.replace({
    status: 'active',
    merchantId: 'loja',
    ...encryptTokens({ accessToken: 'token', expiresAt: '2100-01-01T00:00:00Z' }),
  });
});

/**
 * The amounts fit together: 2 × 26 = 52 for the items, plus 5 for delivery, makes 57, and all of
 * it is still to be paid in cash. Tests override parts with a shallow spread, so a new `payments`
 * or `delivery` replaces the whole object and not just the keys it names.
 */
const DETAILS = {
  displayId: '1234',
  orderType: 'DELIVERY',
  customer: { name: 'Bia', phone: { number: '+55 11 98888-7777' } },
  delivery: { deliveryAddress: { streetName: 'Rua A' }, pickupCode: '77' },
  total: { subTotal: 52, orderAmount: 57, deliveryFee: 5 },
  payments: { pending: 57, methods: [{ method: 'CASH', cash: { changeFor: 100 } }] },
  notes: 'Sem cebola',
  items: [
    {
      externalCode: '17',
      name: 'Pizza',
      unitPrice: 26,
      quantity: 2,
      totalPrice: 52,
      options: [
        { name: 'Borda', price: 3, customizations: [{ name: 'Cheddar', quantity: 2 }] },
        { name: 'Bacon', quantity: 2, unitPrice: 3, price: 6 },
      ],
    },
  ],
};
/**
 * A second call for the same id replaces the first, which is how a test changes an order at iFood
 * between two polls.
 */
const knows = (id: string, details: object = DETAILS) =>
  answers.set(`GET /order/v1.0/orders/${id}`, { status: 200, body: details });
const event = (id: string, code: string, orderId: string, metadata?: object) => ({ id, code, orderId, metadata });
/**
 * Runs one poll and returns the ids that were acknowledged, or an empty list if no acknowledgment
 * was sent. The ids come from the request itself, so they are returned even if iFood answers the
 * acknowledgment with an error. An id that is missing here means that iFood will send the event
 * again.
 */
const poll = async (...sent: object[]) => {
  events = sent;
  asked = [];
  ordersPolling.start();
  await ordersPolling.poll();
  const acknowledged = asked.find(({ request }) => request.endsWith('acknowledgment'))?.body as { id: string }[];
  return (acknowledged ?? []).map(({ id }) => id);
};
const stored = () => db.select().from(orders).all();

test('a new iFood order is stored with its customer, its items and their options', async () => {
  const categoryId = db.insert(categories).values({ name: 'Pizzas' }).returning().get().id;
  // The id equals the `externalCode` "17" of the item in `DETAILS`, which links the order item to
  // this product although the names differ.
  db.insert(products).values({ id: 17, categoryId, name: 'Pizza grande', price: 26 }).run();
  // The number is the one in `DETAILS` without the country code and punctuation, so the order must
  // find this customer despite the different spelling.
  const bia = db.insert(customers).values({ phone: '11988887777', name: 'Beatriz' }).returning().get();
  const announced = recordAnnouncements();
  knows('a');
  expect(await poll(event('1', 'PLC', 'a'))).toEqual(['1']);

  expect(stored()).toMatchObject([
    {
      source: 'ifood',
      externalId: 'a',
      status: 'new',
      customerId: bia.id,
      total: 57,
      paymentMethod: 'dinheiro',
      paymentStatus: 'pending',
      changeFor: 100,
      pickupCode: '77',
      notes: '[IFOOD #1234] Sem cebola',
    },
  ]);
  expect(db.select().from(orderItems).all()).toMatchObject([{ productId: 17, subtotal: 52 }]);
  // The nested options arrive as three rows in reading order. Borda has no quantity and gets 1,
  // Cheddar has no price and gets 0, and Bacon keeps the price of one piece, 3, instead of the 6
  // for both.
  expect(db.select().from(orderItemExtras).all()).toMatchObject([
    { extraName: 'Borda', extraPrice: 3, quantity: 1 },
    { extraName: '↳ Cheddar', extraPrice: 0, quantity: 2 },
    { extraName: 'Bacon', extraPrice: 3, quantity: 2 },
  ]);
  expect(announced).toContainEqual({
    event: 'order:new',
    payload: expect.objectContaining({
      orderId: 1,
      displayId: '1234',
      items: [expect.objectContaining({ quantity: 2 })],
    }),
  });
  // The whole row is compared: no second customer was added, and the stored name "Beatriz" wasn't
  // replaced by the "Bia" that iFood sent.
  expect(db.select().from(customers).all()).toEqual([bia]);
});

test.each([
  [[], 'ifood_online'],
  [
    [{ method: 'CREDIT', card: { brand: 'VISA' }, type: 'ONLINE' }, { method: 'CASH' }],
    'crédito visa online + dinheiro',
  ],
  [[{ method: 'BITCOIN' }], 'outros'],
])('an iFood order’s payment methods are stored as one text: %j becomes "%s"', (methods, text) => {
  const details = { ...DETAILS, payments: { pending: 0, methods } };
  // With `pending` at 0 the order is paid whatever the methods are, even if the list is empty.
  expect(readIfoodOrder('a', details).fields).toMatchObject({ paymentMethod: text, paymentStatus: 'paid' });
});

test('if R$ 40 of an iFood order of R$ 100 are still unpaid, ZarnFood stores R$ 60 as paid online', () => {
  const payments = { pending: 40, methods: [{ method: 'VOUCHER', type: 'ONLINE' }, { method: 'CASH' }] };
  const total = { ...DETAILS.total, orderAmount: 100 };
  expect(readIfoodOrder('a', { ...DETAILS, total, payments }).fields).toMatchObject({ total: 100, paidOnline: 60 });
  // Here the 57 pending equal the order's total, so nothing is left that was paid online.
  expect(readIfoodOrder('a', DETAILS).fields).toMatchObject({ paymentStatus: 'pending', paidOnline: 0 });
  // A fully paid order also gives 0, so `paidOnline` has to be read together with `paymentStatus`.
  const paid = { ...DETAILS, payments: { pending: 0 } };
  expect(readIfoodOrder('a', paid).fields).toMatchObject({ paymentStatus: 'paid', paidOnline: 0 });
});

test.each(['delivery', 'takeout'])(
  'a scheduled iFood order is due at the time that iFood gives in the field "%s"',
  (kind) => {
    const dueAt = '2027-01-02T22:00:00Z';
    // The order of the keys matters: `delivery: undefined` removes the base delivery first, and
    // the computed key then adds either a new delivery or a takeout. The takeout case therefore
    // has no delivery that could supply the time.
    const details = {
      ...DETAILS,
      delivery: undefined,
      orderTiming: 'SCHEDULED',
      [kind]: { [`${kind}DateTime`]: dueAt },
    };
    expect(readIfoodOrder('a', details).fields).toMatchObject({ orderTiming: 'SCHEDULED', deliveryDateTime: dueAt });
  },
);

test('if iFood can’t send the details of one order, the other orders are still stored', async () => {
  knows('b');
  answers.set('GET /order/v1.0/orders/a', { status: 500 });
  // The four events cover a failing order with two events, a working order, and a code that the
  // integration doesn't act on.
  const sent = [event('1', 'PLC', 'a'), event('2', 'CFM', 'a'), event('3', 'PLC', 'b'), event('4', 'XYZ', 'c')];
  // Both events of order "a" are held back, because confirming it makes no sense before it is
  // stored. The unknown code is acknowledged, or it would come back with each poll.
  expect(await poll(...sent)).toEqual(['3', '4']);
  expect(stored().map(({ externalId }) => externalId)).toEqual(['b']);
  expect(ifoodService.getStatus().lastPollSuccess).toBe(false);

  knows('a');
  // Once the details are available, the repeated events are worked through in order: the first
  // stores the order and the second confirms it. It comes after "b" in the table because it was
  // stored later.
  expect(await poll(...sent.slice(0, 2))).toEqual(['1', '2']);
  expect(stored()).toMatchObject([{ externalId: 'b' }, { externalId: 'a', status: 'confirmed' }]);
  expect(ifoodService.getStatus().lastPollSuccess).toBe(true);

  // A 403 holds the event back just as the 500 did, but it doesn't count as a failed poll.
  answers.set('GET /order/v1.0/orders/d', { status: 403 });
  expect(await poll(event('5', 'PLC', 'd'))).toEqual([]);
  expect(ifoodService.getStatus().lastPollSuccess).toBe(true); // iFood has answered, so the connection works
});

test('if iFood sends the same events twice, no payment is booked twice', async () => {
  ifood.update({ settings: { autoLaunchReceivables: true } });
  knows('a', { ...DETAILS, payments: { pending: 0 } });
  // Because the acknowledgment fails, iFood would deliver the same events again, and the second
  // poll below plays that part.
  answers.set('POST /order/v1.0/events/acknowledgment', { status: 500 });
  // The value is in cents: "1050" is booked as the 10.5 expected at the end.
  const refund = { type: 'REFUND', metadata: { amount: { value: '1050' } } };
  const settled = { disputeId: 'd', status: 'ACCEPTED', selectedAlternative: refund };
  // The refund is expected as a cash movement, so a cashier session is opened before the events
  // arrive.
  cashierService.openSession({ initialFloat: 0, openedBy: 'Ana' });
  const sent = [event('1', 'PLC', 'a'), event('2', 'CON', 'a'), event('3', 'HSS', 'a', settled)];
  await poll(...sent);
  // Recording starts after the first poll, so the list holds only what the repetition causes,
  // which must be nothing.
  const announced = recordAnnouncements();
  await poll(...sent);
  expect(announced).toEqual([]);
  // The same delivery and refund, reported again by events with new ids, must not be booked a second time either.
  await poll(event('4', 'CON', 'a'), event('5', 'HSS', 'a', settled));
  expect(db.select().from(financialRecordItems).all()).toHaveLength(1);
  expect(
    db
      .select()
      .from(cashMovements)
      .all()
      .filter(({ type }) => type === 'cashout'),
  ).toMatchObject([{ amount: 10.5 }]);
});

/**
 * Lists the amount of each financial record. Several orders can add up in one record, so the
 * length of the list isn't the number of orders.
 */
const owed = () =>
  db
    .select()
    .from(financialRecords)
    .all()
    .map(({ amount }) => amount);

test('if iFood cancels a delivered order, its total is subtracted from what iFood owes and from what the customer has spent', async () => {
  ifood.update({ settings: { autoLaunchReceivables: true } });
  const paidOnline = { ...DETAILS, payments: { pending: 0 } };
  for (const id of ['a', 'b']) knows(id, paidOnline);
  await poll(event('1', 'PLC', 'a'), event('2', 'PLC', 'b'));
  await poll(event('3', 'CON', 'a'), event('4', 'CON', 'b'));
  // Two delivered orders of 57 each share one record of 114.
  expect(owed()).toEqual([114]);
  // The late "CON" for the cancelled order must not bring it back or book it again. Only the 57 of
  // order "b" remain.
  await poll(event('5', 'CAN', 'a'), event('6', 'CON', 'a'));
  expect(stored()).toMatchObject([{ status: 'cancelled' }, { status: 'delivered' }]);
  expect(owed()).toEqual([57]);
  // Both orders carry the same phone number and so belong to one customer, who had spent 114
  // before the cancellation.
  expect(db.select().from(customers).get()).toMatchObject({ totalSpent: 57 });
});

test('ZarnFood records the total of a delivered order as owed by iFood, even if iFood sent no payment details', async () => {
  ifood.update({ settings: { autoLaunchReceivables: true } });
  // Without payments the reader gives the method "ifood_online" with the status "pending". Such an
  // order still becomes delivered and is booked in full, unlike the unpaid cash order in a later
  // test, which stays on the board.
  knows('a', { ...DETAILS, payments: undefined });
  await poll(event('1', 'PLC', 'a'));
  expect(stored()).toMatchObject([{ paymentStatus: 'pending' }]);
  await poll(event('2', 'CON', 'a'));
  expect(stored()).toMatchObject([{ status: 'delivered' }]);
  expect(owed()).toEqual([57]);
});

test('if a customer pays R$ 60 of an order online and R$ 40 in cash, iFood owes the restaurant only the R$ 60', async () => {
  ifood.update({ settings: { autoLaunchReceivables: true } });
  const payments = { pending: 40, methods: [{ method: 'VOUCHER', type: 'ONLINE' }, { method: 'CASH' }] };
  knows('a', { ...DETAILS, total: { subTotal: 100, orderAmount: 100 }, payments });
  await poll(event('1', 'PLC', 'a'), event('2', 'CON', 'a'));
  cashierService.openSession({ initialFloat: 0, openedBy: 'Ana' });
  // The order has the id 1 because the database is fresh. With 60 of the 100 already paid online,
  // this payment covers the remaining 40.
  orderService.payOrder({ id: 1, paymentMethod: 'cash' });
  const today = { startDate: dayOf(new Date()), endDate: dayOf(new Date()) };
  // The entries count only the 40 taken by the restaurant itself; the 60 from iFood are in the
  // financial record that `owed` reads.
  const sold = async () => (await financialService.getEntries(today)).totals.totalReceivables;
  expect([owed(), await sold()]).toEqual([[60], 40]);
  // One order appears under two methods, each with its own part of the amount, so the counts add
  // up to 2 although only one order was sold.
  const byMethod = [
    { method: 'cash', total: 40, count: 1 },
    { method: 'ifood_online', total: 60, count: 1 },
  ];
  expect(await reportsService.salesByPayment(today)).toEqual(byMethod);
  expect(await reportsService.cashierCheck(today)).toMatchObject({ payments: byMethod });
  // The cancellation takes back both parts. The financial record itself stays, with the amount 0.
  await poll(event('3', 'CAN', 'a'));
  expect([owed(), await sold()]).toEqual([[0], 0]);
});

test('an order that staff have cancelled becomes active again if iFood refuses the cancellation', async () => {
  ifood.update({ settings: { autoLaunchReceivables: true } });
  writeSetting('global_auto_print_kitchen', true);
  const categoryId = db.insert(categories).values({ name: 'Pizzas' }).returning().get().id;
  const pizza = { id: 17, categoryId, name: 'Pizza', price: 26, manageStock: true, stockQuantity: 10 };
  db.insert(products).values(pizza).run();
  // Shows status and stock together, because a refused cancellation has to restore both: the order
  // contains two pizzas, so the stock is 8 while they are taken and 10 while they aren't.
  const stands = () => [stored()[0]!.status, db.select().from(products).get()!.stockQuantity];
  const callOff = () => ifoodService.requestCancellation({ externalOrderId: 'a', reasonCode: '503' });
  const details = { ...DETAILS, payments: { pending: 0 } };
  knows('a', details);
  await poll(event('1', 'PLC', 'a'));
  orderService.updateStatus(1, 'preparing');
  await callOff();
  // The order is cancelled at once, before iFood has decided, and its two pizzas are back in
  // stock.
  expect(stands()).toEqual(['cancelled', 10]);

  const announced = recordAnnouncements();
  answers.set('GET /order/v1.0/orders/a', { status: 500 });
  // iFood doesn't send the order's status, so the event isn't acknowledged and comes again.
  expect(await poll(event('2', 'CARF', 'a'))).toEqual([]);
  knows('a', { ...details, orderStatus: 'CONFIRMED' });
  await poll(event('2', 'CARF', 'a'));
  // The status comes from iFood's "CONFIRMED" and not from the earlier "preparing", and the two
  // pizzas are taken from the stock again.
  expect(stands()).toEqual(['confirmed', 8]);
  expect(orderService.listOrders({ toPrepare: true })).toHaveLength(1);
  // Automatic printing is on, yet the order's return leaves no kitchen ticket in the queue, so the
  // kitchen doesn't get it as a new order. Staff learn of it through the error message checked
  // below.
  expect(db.select().from(outbox).where(eq(outbox.kind, 'kitchen')).all()).toEqual([]);
  expect(announced.map(({ payload }) => payload)).toContainEqual(
    expect.objectContaining({ type: 'error', message: expect.stringContaining('O pedido #1 continua valendo') }),
  );

  knows('a', { ...details, orderStatus: 'CONCLUDED' });
  // Each round needs its own event id, or the second would be a mere repetition of the first. The
  // 57 must stand in the books once after both rounds: cancelling the delivered order takes them
  // out, and the refusal puts them back.
  for (const id of ['3', '4']) {
    await callOff(); // the second time, the order is already delivered when it is cancelled
    await poll(event(id, 'CARF', 'a'));
    expect([stands(), owed()]).toEqual([['delivered', 8], [57]]);
  }
});

test.each([
  ['new', 'new', 10],
  ['preparing', 'confirmed', 8],
  ['delivering', 'delivering', 8],
  ['delivered', 'delivered', 8],
] as const)(
  'if iFood refuses a cancellation by staff, the order is no longer cancelled: status "%s" before the cancellation, "%s" after the refusal',
  async (before, after, stock) => {
    const categoryId = db.insert(categories).values({ name: 'Pizzas' }).returning().get().id;
    const pizza = { id: 17, categoryId, name: 'Pizza', price: 26, manageStock: true, stockQuantity: 10 };
    db.insert(products).values(pizza).run();
    // All four rows get the same status from iFood, so the different results can only come from
    // the status that the order had before the cancellation.
    knows('a', { ...DETAILS, payments: { pending: 0 }, orderStatus: 'HANDED_ON' });
    await poll(event('1', 'PLC', 'a'));
    orderService.updateStatus(1, before, { skipExternalSync: true });
    await ifoodService.requestCancellation({ externalOrderId: 'a', reasonCode: '503' });
    expect(stored()).toMatchObject([{ status: 'cancelled' }]);
    await poll(event('2', 'CARF', 'a'));
    expect(stored()).toMatchObject([{ status: after }]);
    // A new order has taken no stock yet, so 10 remain after the refusal. In the other rows the
    // two pizzas are taken again, which leaves 8.
    expect(db.select().from(products).get()!.stockQuantity).toBe(stock);
  },
);

test('an unpaid order stays on the order board even after iFood has marked the order as completed', async () => {
  knows('a');
  await poll(event('1', 'PLC', 'a'));
  // The 57 in cash are still pending, so "CON" doesn't make the order delivered. It does end the
  // wait for the code that "DDCR" asked for, which is why `handshakeValidationType` is null again.
  await poll(event('2', 'DDCR', 'a', { handshakeValidationType: 'CODE' }), event('3', 'CON', 'a'));
  expect(stored()).toMatchObject([{ status: 'delivering', paymentStatus: 'pending', handshakeValidationType: null }]);
});

test('after a backup is restored, orders that are completed or cancelled at iFood get the same status in ZarnFood', async () => {
  const settled = { ...DETAILS, payments: { pending: 0 } };
  for (const id of ['a', 'b', 'c']) knows(id, settled);
  await poll(...['a', 'b', 'c'].map((id) => event(id, 'PLC', id)));
  // The orders change at iFood without an event, so only a direct look at their details can reveal
  // it. "CONFIRMED" is the control case: the order is still open and keeps its local status "new".
  knows('a', { ...settled, orderStatus: 'CONCLUDED' });
  knows('b', { ...settled, orderStatus: 'CANCELLED' });
  knows('c', { ...settled, orderStatus: 'CONFIRMED' });
  await catchUpAfterRestore();
  // Nothing changes yet, because no backup was restored.
  expect(stored().map(({ status }) => status)).toEqual(['new', 'new', 'new']);
  // One second ahead, so that the restore lies after the moment when the orders above were stored.
  writeSetting('backup_restored_at', Date.now() + 1000);
  await catchUpAfterRestore();
  expect(stored().map(({ status }) => status)).toEqual(['delivered', 'cancelled', 'new']);
});

test('an order that is already completed or cancelled at iFood is stored in ZarnFood without a kitchen ticket or a notification', async () => {
  writeSetting('global_auto_confirm', true);
  writeSetting('global_auto_print_kitchen', true);
  const announced = recordAnnouncements();
  for (const id of ['a', 'b']) knows(id, { ...DETAILS, payments: { pending: 0 } });
  // Delivers an order's whole life in one poll, as after a long time offline. The event ids, such
  // as "aPLC", differ between the orders.
  const ended = (id: string, end: string) => ['PLC', 'CFM', end].map((code) => event(id + code, code, id));
  await poll(...ended('a', 'CAN'), ...ended('b', 'CON'));
  expect(stored()).toMatchObject([{ status: 'cancelled' }, { status: 'delivered' }]);
  // Both automatic settings are on, so an empty queue means that neither a confirmation nor a
  // kitchen ticket was requested for the finished orders.
  expect(db.select().from(outbox).all()).toEqual([]);
  expect(announced.map(({ event: name }) => name)).not.toContain('order:new');
});

test('no kitchen ticket is printed for a newly received iFood order that is already dispatched and over ten minutes old', async () => {
  writeSetting('global_auto_confirm', true);
  writeSetting('global_auto_print_kitchen', true);
  for (const id of ['old', 'new']) knows(id);
  // The ages 11 and 9 lie on either side of the ten-minute limit. Apart from age and id, both
  // orders get the same events.
  const sentOut = (id: string, minutes: number) =>
    ['PLC', 'CFM', 'DSP'].map((code) => ({
      ...event(id + code, code, id),
      createdAt: new Date(Date.now() - minutes * 60_000).toISOString(),
    }));
  await poll(...sentOut('old', 11), ...sentOut('new', 9));
  expect(stored()).toMatchObject([{ status: 'delivering' }, { status: 'delivering' }]);
  const papers = db.select().from(outbox).where(eq(outbox.kind, 'kitchen')).all();
  // "old" is stored first and gets the id 1, so the only ticket, for order 2, belongs to "new".
  expect(papers.map(({ orderId }) => orderId)).toEqual([2]);
});

test('an order is stored only once if its "confirmed" event arrives before its "placed" event', async () => {
  knows('a');
  // The long code "CONFIRMED" works like the short "CFM" used elsewhere. An order that isn't known
  // yet is fetched and stored on this event too, instead of waiting for "PLACED".
  await poll(event('2', 'CONFIRMED', 'a'));
  expect(stored()).toMatchObject([{ externalId: 'a', status: 'confirmed' }]);
  expect(await poll(event('1', 'PLACED', 'a'))).toEqual(['1']);
  expect(stored()).toHaveLength(1);
});

test('ZarnFood acknowledges an event about an order that iFood no longer has, but stores no order', async () => {
  // Unlike a 500, a 404 is final: trying again wouldn't bring the details, so the event is
  // acknowledged.
  answers.set('GET /order/v1.0/orders/b', { status: 404 });
  expect(await poll(event('3', 'CANCELLED', 'b'))).toEqual(['3']);
  expect(stored()).toEqual([]);
});

// After the wording for the title, a row gives the expected status, the number of kitchen tickets,
// iFood's HTTP status for the confirmation, the order's status at iFood and, optionally, the code
// of the second event. In the fifth row iFood refuses with 409, but the "CFM" event still leads to
// a confirmed order with one ticket.
test.each([
  ['accepts', 'confirmed', 1, 202, 'PLACED'],
  ['refuses', 'new', 0, 409, 'PLACED'],
  ['refuses because the order was cancelled', 'new', 0, 409, 'CANCELLED'], // so staff aren't asked to confirm it
  ['refuses because the order was accepted on iFood’s tablet', 'new', 0, 409, 'PREPARATION_STARTED'],
  ['refuses because an event has already confirmed the order', 'confirmed', 1, 409, 'PLACED', 'CFM'],
  ['doesn’t answer', 'new', 0, 503, 'PLACED'],
])(
  'if ZarnFood confirms an order automatically and iFood %s, the order is "%s" in ZarnFood and gets %d kitchen tickets',
  async (_answer, stands, tickets, status, orderStatus, next = 'ADR') => {
    ifood.update({ settings: { autoConfirm: true } });
    writeSetting('global_auto_print_kitchen', true);
    knows('a', { ...DETAILS, orderStatus });
    answers.set('POST /order/v1.0/orders/a/confirm', { status });
    const announced = recordAnnouncements();
    await poll(event('1', 'PLC', 'a'), event('2', next, 'a'));
    // If iFood refuses, staff must decide. If it doesn't answer, the confirmation is retried.
    const tries = () => db.select().from(outbox).where(eq(outbox.kind, 'confirmation')).all();
    // The confirmation can finish after `poll` has returned, so the test waits for the queue. An
    // accepted or refused confirmation leaves it; after a 503 the entry stays with one attempt
    // counted.
    await vi.waitFor(() => expect(tries().map(({ attempts }) => attempts)).toEqual(status === 503 ? [1] : []));
    expect(stored()).toMatchObject([{ status: stands }]);
    expect(db.select().from(outbox).where(eq(outbox.kind, 'kitchen')).all()).toHaveLength(tickets);
    // True only for the plain refusal in the second row. In the other 409 rows the order has moved
    // on at iFood or is confirmed here, so there is nothing left for staff to decide.
    const isAsked = status === 409 && orderStatus === 'PLACED' && stands === 'new';
    expect(JSON.stringify(announced).includes('Confirme o pedido #1')).toBe(isAsked);
    expect(orderService.listOrders()).toMatchObject([{ isBeingConfirmed: false }]);
  },
);

test('an order whose confirmation has failed is no longer shown as "being confirmed" on the order board', () => {
  db.insert(orders)
    .values([{ source: 'ifood' }, { source: 'ifood' }])
    .run();
  const asking = { kind: 'confirmation', status: 'new', notedAt: Date.now() } as const;
  // Order 1 has one untried confirmation. Order 2 has a failed and an untried one, and the failure
  // decides, so the later entry doesn't bring back the "being confirmed" display.
  db.insert(outbox)
    .values([
      { ...asking, orderId: 1 },
      { ...asking, orderId: 2, attempts: 1 },
      { ...asking, orderId: 2 }, // queued again by a second event, and not tried yet
    ])
    .run();
  // Turned into an object by id, so the check doesn't depend on the order of the list.
  const shown = orderService.listOrders().map(({ id, isBeingConfirmed }) => [id, isBeingConfirmed]);
  expect(Object.fromEntries(shown)).toEqual({ 1: true, 2: false });
});

/**
 * The slashes and dots in the id check that it is encoded in the address. Unencoded, "x/../y"
 * would lead to a different path.
 */
const ofType = (orderType: 'delivery' | 'pickup') =>
  db.insert(orders).values({ source: 'ifood', externalId: 'x/../y', orderType }).run();

test.each([
  ['delivery', 'confirmed', 'confirm'],
  ['delivery', 'preparing', 'startPreparation'],
  ['pickup', 'ready', 'readyToPickup'],
  ['delivery', 'delivering', 'dispatch'],
  ['delivery', 'cancelled', 'requestCancellation'],
] as const)('when a %s order becomes "%s", iFood gets the request "%s"', async (orderType, status, action) => {
  ofType(orderType);
  await ifoodService.updateOrderStatus('x/../y', status);
  // The whole list is compared, so a second request would fail the test as well.
  expect(asked.map(({ request }) => request)).toEqual([`POST /order/v1.0/orders/x%2F..%2Fy/${action}`]);
});

// "readyToPickup" goes out for pickup orders, so "ready" has no counterpart for a delivery, and
// the restaurant doesn't report "delivered" to iFood either.
test.each(['ready', 'delivered'] as const)(
  'when a delivery order becomes "%s", iFood gets no request',
  async (status) => {
    ofType('delivery');
    await ifoodService.updateOrderStatus('x/../y', status);
    expect(asked).toEqual([]);
  },
);

/** Sends a new status that iFood refuses. `orderStatus` is the status that the order has at iFood. */
function sendRefusedStatus(orderStatus: string | undefined, status: OrderStatus) {
  ofType('delivery');
  // Refuses the three actions that the tables below need. After a 409, the order's status at iFood
  // decides between "accepted" and "refused".
  for (const action of ['confirm', 'dispatch', 'requestCancellation']) {
    answers.set(`POST /order/v1.0/orders/x%2F..%2Fy/${action}`, { status: 409 });
  }
  // The id is written in its encoded form, because `answers` is searched by the address exactly as
  // it was requested.
  knows('x%2F..%2Fy', { ...DETAILS, orderStatus });
  return ifoodService.updateOrderStatus('x/../y', status);
}

// "DISPATCHED" comes after confirmation, and "CANCELLED" ends the order, so in these rows the
// request has nothing left to achieve and its refusal does no harm.
test.each([
  ['confirming a confirmed order', 'CONFIRMED', 'confirmed'],
  ['confirming an order that is on its way', 'DISPATCHED', 'confirmed'],
  ['sending out a cancelled order', 'CANCELLED', 'delivering'],
] as const)(
  'a status that iFood refuses counts as accepted if the order at iFood already has it or a later one: %s',
  async (_, there, status) => {
    expect(await sendRefusedStatus(there, status)).toBe('accepted');
  },
);

// A missing status can't prove that iFood already has the new one, so it counts as a refusal, as
// "PLACED" does. "CONCLUDED" is an end too, but not the cancellation that staff wanted.
test.each([
  ['confirming a new order', 'PLACED', 'confirmed'], // the refused status is skipped, and iFood gets the next one
  ['confirming an order without a status', undefined, 'confirmed'],
  ['cancelling a delivered order', 'CONCLUDED', 'cancelled'], // staff must solve this on iFood's own page
] as const)(
  'updateOrderStatus() returns "refused" if iFood rejects the new status and the order there has neither it nor a later one: %s',
  async (_, there, status) => {
    expect(await sendRefusedStatus(there, status)).toBe('refused');
  },
);

// iFood's own message is shown whether it stands at the top level or inside `error`. If there is
// none, as with a bare code or an HTML page, staff get a general text with the HTTP status.
test.each([
  [{ message: 'Código expirado' }, 'Código expirado'],
  [{ error: { code: 'X', message: 'Código incorreto' } }, 'Código incorreto'],
  [
    { error: { code: 'X' } },
    'O iFood não aceitou (código 400). Atualize a tela; se continuar, faça isto no painel do iFood.',
  ],
  [
    '<html>Bad Request</html>',
    'O iFood não aceitou (código 400). Atualize a tela; se continuar, faça isto no painel do iFood.',
  ],
])(
  'if iFood refuses a delivery code, staff see a matching error message: iFood’s response %j, message "%s"',
  async (body, shown) => {
    answers.set('POST /order/v1.0/orders/a/validateDeliveryCode', { status: 400, body });
    const handOver = ifoodService.validateOrderCode({ externalOrderId: 'a', code: '1234', type: 'delivery' });
    await expect(handOver).rejects.toMatchObject({ message: shown });
  },
);

test('a dispute’s deadline shows the right time left, even if this computer’s clock is wrong', () => {
  const [hour, minute] = [3_600_000, 60_000];
  // Puts iFood's clock one hour ahead of this computer. The deadline is nine minutes away by
  // iFood's clock, but 69 minutes away if it were compared with the local one.
  ifoodClock.set(new Date(Date.now() + hour));
  const expiresAt = new Date(Date.now() + hour + 9 * minute).toISOString();
  db.insert(orderDisputes)
    .values({ externalDisputeId: 'd', orderId: 'a', action: 'CANCELLATION', status: 'PENDING', expiresAt })
    .run();
  const [dispute] = ifoodService.listDisputes();
  // The listed deadline has been shifted to local time, so subtracting the local clock gives 9.
  // The tolerance of 0.05 minutes leaves three seconds for the test to run.
  expect((Date.parse(dispute!.expiresAt!) - Date.now()) / minute).toBeCloseTo(9, 1);
  // Sets the shared clock back, so that the hour's difference doesn't carry over into later tests.
  ifoodClock.set(new Date());
});

test('an order’s pickup code is stored with the order, but never written to a log file', async () => {
  knows('a', { ...DETAILS, delivery: { pickupCode: '987001' } });
  // Three different codes come in by three routes: the order's details, an event's metadata and
  // the input of staff. The event's code replaces the one from the details.
  const code = { code: '987002', handshakeValidationType: 'SHOW' };
  await poll(event('1', 'PLC', 'a'), event('2', 'DDCR', 'a', code));
  expect(stored()).toMatchObject([{ pickupCode: '987002' }]);
  await ifoodService.validateOrderCode({ externalOrderId: 'a', code: '987003', type: 'pickup' });

  const logs = readdirSync(logsFolder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  // Without this check the test would also pass if no logs were written, because the loop below
  // would have nothing to read.
  expect(logs.length).toBeGreaterThan(1);
  // The pattern matches all three codes, so a leak by one of the routes is enough to fail the
  // test.
  for (const { name, parentPath } of logs) expect(readFileSync(join(parentPath, name), 'utf8')).not.toMatch(/98700\d/);
});
