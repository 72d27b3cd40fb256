/*
 * Tests how the price of an order is put together: extras count per unit, and a marketplace's
 * goods are worked out from its total.
 */
import { expect, test } from 'vitest';

import { amountDue, goodsAmount, linesTotal } from './order-totals';

test('if a customer orders three pizzas with extra cheese, the cheese is charged for each pizza', () => {
  // One pizza costs 40 + 2 × 3.5 = 47, so three cost 141. The second line adds 0.30.
  const cheese = { name: 'Queijo', price: 3.5, quantity: 2 };
  expect(
    linesTotal([
      { unitPrice: 40, quantity: 3, extras: [cheese] },
      { unitPrice: 0.1, quantity: 3 },
    ]),
  ).toBe(141.3);
});

const charges = { deliveryFee: 10, serviceFee: 0, discount: 0 };

test('the customer pays the total that iFood reports for an order, minus the restaurant’s own discount', () => {
  // The total is 9.01 lower than the subtotal and the delivery fee together. This is a discount that the marketplace
  // gives and doesn't list.
  const stored = { ...charges, subtotal: 45, total: 45.99 };
  // The goods are 45.99 - 10 = 35.99, and `amountDue` adds the delivery fee again.
  expect(amountDue(goodsAmount({ ...stored, source: 'ifood' }), charges)).toBe(45.99);
  expect(amountDue(goodsAmount({ ...stored, source: 'ifood' }), { ...charges, discount: 5 })).toBe(40.99);
});

test('the price of a counter order is the sum of its goods and fees, not its stored total', () => {
  // 45 + 10 = 55. The stored total of 45.99 plays no part.
  expect(amountDue(goodsAmount({ ...charges, subtotal: 45, total: 45.99, source: 'counter' }), charges)).toBe(55);
});

test('if the discount is higher than the price, the customer must pay 0, not a negative amount', () => {
  expect(amountDue(20, { ...charges, discount: 99 })).toBe(0);
});
