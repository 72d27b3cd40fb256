import type { OrderListEntry } from '@shared/channels/orders';
import { expect, test } from 'vitest';

import { boardColumns } from './board-columns';
import { cardCustomerName, formatElapsedMinutes, minutesSinceCreation, urgencyOf } from './order-card';
import { filterOrders, type HistoryFilters, localDay } from './todays-orders';

const order = (fields: object) => ({ source: 'counter', orderType: 'pickup', ...fields }) as OrderListEntry;

test.each([
  ['2026-12-25 18:29:20', '< 1', 'calm'],
  ['2026-12-25T18:15:00.000Z', '15', 'due'],
  ['2026-12-25 18:00:01', '29', 'due'],
  ['2026-12-25 18:00:00', '30', 'late'],
  ['2026-12-25 19:00:00', '< 1', 'calm'], // created in the future, because the clock was set back
])('at 18:30 UTC, an order that was created at %s has waited %s min and is "%s"', (createdAt, shown, urgency) => {
  const minutes = minutesSinceCreation(createdAt, new Date('2026-12-25T18:30:00Z'));
  expect([formatElapsedMinutes(minutes), urgencyOf(minutes)]).toEqual([shown, urgency]);
});

test('the order board hides the column "Novo" if its only new order is already being confirmed automatically', () => {
  const showsNew = (fields: object) => boardColumns([order({ status: 'new', ...fields })], true).includes('new');
  expect(showsNew({})).toBe(true);
  expect(showsNew({ isBeingConfirmed: true })).toBe(false);
});

const customer = { name: 'Ana Lima' };

test.each([
  [
    'an iFood order shows the name that iFood sent, not the stored customer’s name',
    { source: 'ifood', customer, externalCustomerName: 'Ana L.' },
    'ANA L.',
  ],
  ['an iFood order without a name shows "CLIENTE"', { source: 'ifood', customer }, 'CLIENTE'],
  ['a counter order shows the stored customer’s name', { customer }, 'ANA LIMA'],
  ['a table’s order shows the waiter’s name', { orderType: 'table', externalCustomerName: 'Garçom: Zé' }, 'Garçom: Zé'],
  ['a table’s order without a name shows "MESA"', { orderType: 'table' }, 'MESA'],
])(
  'an order’s card shows the customer’s name, but the card of a table’s order shows the waiter’s name: %s',
  (_case, fields, name) => expect(cardCustomerName(order(fields))).toBe(name),
);

test.each<[Partial<HistoryFilters>, string, number[]]>([
  [{}, "all of today's orders", [120, 112, 13, 12]],
  [{ search: '12' }, 'the orders with 12 in their own number or in the one at iFood', [120, 112, 13, 12]],
  [{ search: 'mesa' }, 'the orders of tables', [112]],
  [{ search: 'ANA' }, "Ana's orders", [12]],
  [{ channel: 'counter' }, 'the orders made at the counter', [120, 12]],
  [{ channel: 'table' }, 'the orders of tables', [112]],
  [{ status: 'active' }, 'the orders that are neither delivered nor cancelled', [13, 12]],
  [{ status: 'cancelled' }, 'the cancelled orders', [112]],
])('staff can search and filter today’s orders: %o shows %s', (filters, _, ids) => {
  const orders = [
    order({ id: 12, status: 'delivering', customer }),
    order({ id: 112, status: 'cancelled', orderType: 'table', tableNumber: 4 }),
    order({ id: 13, status: 'new', source: 'ifood', externalId: 'AB12' }),
    order({ id: 120, status: 'delivered' }),
  ];
  const shown = filterOrders(orders, { search: '', status: 'all', channel: 'all', ...filters });
  expect(shown.map(({ id }) => id)).toEqual(ids);
});

test("the list of today's orders covers the local day, not the day in UTC", () => {
  const { start, end } = localDay(new Date(2026, 11, 25, 23, 50));
  expect(new Date(start)).toEqual(new Date(2026, 11, 25));
  expect(new Date(end)).toEqual(new Date(2026, 11, 25, 23, 59, 59, 999));
});
