/*
 * Checks how stored order data becomes what staff see: timeline progress, addresses, line prices,
 * subsidies and external numbers, plus the amounts that `billOf` passes on for payment. The orders
 * are partial objects cast to the full types, so a helper that starts to read another field may
 * need it added here.
 */
import { billOf } from '@renderer/pages/Orders/bill';
import type { Order } from '@shared/types/records';
import { expect, test } from 'vitest';

import {
  externalNumber,
  formatAddress,
  lineAmount,
  progressOf,
  type ShownLine,
  type ShownOrder,
  subsidiesOf,
  timelineOf,
} from './order-details';

const at = '2026-12-25 18:30:00';

// The numbers are the expected count of steps and the progress. For the pickup, the last step done
// has index 2 of 0 to 3, hence 2/3. The delivered order has no delivery time, so its status alone
// completes the last step. Without any step done, the index -1 is raised to 0.
test.each<[string, Partial<Order>, number, number]>([
  ['a confirmed delivery', { orderType: 'delivery', createdAt: at, confirmedAt: at }, 5, 1 / 4],
  ['a pickup that skipped its confirmation', { orderType: 'pickup', createdAt: at, readyAt: at }, 4, 2 / 3],
  ['a delivered order without all its times', { orderType: 'delivery', createdAt: at, status: 'delivered' }, 5, 1],
  ['an order without any step done', { orderType: 'table' }, 4, 0],
])(
  'an order’s progress bar ends at the last step that the order has completed: %s',
  (_case, order, steps, progress) => {
    const timeline = timelineOf(order as Order);
    expect(timeline).toHaveLength(steps);
    expect(progressOf(timeline)).toBeCloseTo(progress);
  },
);

// The 100-character limit applies only to text that isn't JSON, so the quoted string of 150
// characters stays whole. The text "null" is valid JSON but holds no address, unlike a real null,
// which means that none was stored.
test.each([
  [null, 'Retirada ou Balcão'],
  ['Rua das Flores, 10', 'Rua das Flores, 10'],
  ['x'.repeat(150), 'x'.repeat(100)],
  [JSON.stringify('y'.repeat(150)), 'y'.repeat(150)],
  ['{"streetName":"Rua A","streetNumber":"5","complement":"","city":"Curitiba"}', 'Rua A, 5, Curitiba'],
  ['null', 'Endereço não identificado'],
  ['{}', 'Endereço não identificado'],
])(
  'an order’s address is shown as readable text, even if it is missing or incomplete: %s becomes "%s"',
  (stored, shown) => expect(formatAddress(stored)).toBe(shown),
);

/**
 * One unit with its extras costs 20 + 2 × 5 = 30, so three cost 90. The `subtotal` of 60 leaves
 * the extras out.
 */
const lineWithExtras = {
  unitPrice: 20,
  quantity: 3,
  subtotal: 60,
  extras: [{ extraName: 'Bacon', extraPrice: 5, quantity: 2 }],
} as ShownLine;

test('if a customer orders three of a dish with extras, the price includes the extras three times', () => {
  expect(lineAmount(lineWithExtras, 'counter')).toBe(90);
});

test('for a dish that was ordered at iFood, the order shows the price that iFood has calculated', () => {
  expect(lineAmount({ ...lineWithExtras, subtotal: 88 }, 'ifood')).toBe(88);
});

// A subtotal of 0 counts as missing, so the marketplace line is calculated like one from the
// counter.
test('if iFood hasn’t sent the total for an ordered dish, the total is calculated from quantity, unit price and extras', () => {
  expect(lineAmount({ ...lineWithExtras, subtotal: 0 }, 'ifood')).toBe(90);
});

// The share of 0 and the benefit without shares both disappear. EXTERNAL has no translation and
// keeps its name.
test('each discount of an iFood order is shown with the party that pays for it', () => {
  const sponsorshipValues = [
    { name: 'MERCHANT', value: 3 },
    { name: 'IFOOD', value: 0 },
    { name: 'EXTERNAL', value: 1 },
  ];
  expect(subsidiesOf(JSON.stringify([{ sponsorshipValues }, {}]))).toEqual([
    [
      { party: 'LOJA', value: 3 },
      { party: 'EXTERNAL', value: 1 },
    ],
  ]);
});

test('an order with missing or invalid discount data shows no discounts', () => {
  for (const stored of [null, 'x', '{}', '[]', '[1]']) expect(subsidiesOf(stored)).toEqual([]);
});

const ifoodOrder = { source: 'ifood', externalId: 'abc-123456' } as Order;

test('an iFood order is shown with the short order number that stands in its notes', () => {
  expect(externalNumber({ ...ifoodOrder, notes: '[IFOOD #1234] sem cebola' })).toBe('1234');
});

test('an iFood order whose notes contain no order number is shown with the last six characters of its iFood id', () => {
  expect(externalNumber(ifoodOrder)).toBe('123456');
});

/**
 * The total deliberately differs from 50 + 5, so that a bill based on the total can be told from
 * one based on the subtotal.
 */
const charges = { subtotal: 50, deliveryFee: 5, serviceFee: 0, discount: 0, total: 45.99 };

test("the amount on a marketplace order's bill is the order's total without the delivery fee", () => {
  const order = { source: 'ifood', orderType: 'delivery', ...charges } as ShownOrder;
  expect(billOf(order).totalAmount + order.deliveryFee).toBeCloseTo(45.99);
});

test('the bill of a delivery order taken at the counter contains only the dishes, not the delivery fee', () => {
  const order = { source: 'counter', orderType: 'delivery', ...charges } as ShownOrder;
  expect(billOf(order).totalAmount).toBe(50);
});

// The counter's line is calculated as (20 + 5) × 2 = 50, while iFood's subtotal of 40 is taken as
// it stands.
test('the price of a dish on a bill includes its extras only once, even if a marketplace has already added them', () => {
  const line = { unitPrice: 20, quantity: 2, paidQuantity: 0, cancelledQuantity: 0, subtotal: 40 };
  const items = [{ ...line, extras: [{ extraPrice: 5, quantity: 1 }] }] as ShownLine[];
  const amountsFrom = (source: string) =>
    billOf({ source, items } as ShownOrder).orders[0]!.items.map(({ amount }) => amount);
  expect([amountsFrom('counter'), amountsFrom('ifood')]).toEqual([[50], [40]]);
});
