import { expect, test } from 'vitest';

import {
  adjustPrice,
  adjustProduct,
  FIRST_ADJUSTMENT,
  type PriceAdjustment,
  simulate,
  withMode,
  withSource,
} from './bulk-prices';

const adjustment = (change: Partial<PriceAdjustment>): PriceAdjustment => ({ ...FIRST_ADJUSTMENT, ...change });

test.each([
  [19.9, 'raised by 10 percent', 21.89, { value: 10 }],
  [10, 'lowered by 15 percent', 8.5, { direction: 'decrease', value: 15 }],
  [12.5, 'raised by 2.50 reais', 15, { format: 'fixed', value: 2.5 }],
  [5, 'lowered by 7 reais', 0, { direction: 'decrease', format: 'fixed', value: 7 }], // never below 0
  [9.99, 'raised by 12.5 percent', 11.24, { value: 12.5 }],
  [9.99, 'only copied', 9.99, { mode: 'equalize', value: 10 }],
] as const)(
  'staff can change a price by a percentage or an amount, but not to less than 0: %s %s becomes %s',
  (base, _change, price, change) => {
    expect(adjustPrice(base, adjustment(change))).toBe(price);
  },
);

const prices = { price: 10, ifoodPrice: null, ninefoodPrice: 14 };

test('when staff calculate new prices from the iFood prices, a product without an iFood price uses its counter price', () => {
  expect(adjustProduct(prices, adjustment({ source: 'ifood', value: 10 }))).toEqual({
    ifoodPrice: 11,
    ninefoodPrice: 11,
  });
});

test('copying a dish’s 99Food price to the restaurant’s counter changes only the dish’s counter price', () => {
  expect(adjustProduct(prices, adjustment({ mode: 'equalize', source: 'ninefood', targets: ['pdv'] }))).toEqual({
    price: 14,
  });
});

test('the simulation of a new counter price also shows it for iFood, where the dish has no price of its own', () => {
  const rows = simulate(prices, adjustment({ targets: ['pdv'], value: 10 }));
  expect(rows).toEqual([
    { channel: 'pdv', before: 10, after: 11, isChanged: true },
    { channel: 'ifood', before: 10, after: 11, isChanged: true },
    { channel: 'ninefood', before: 14, after: 14, isChanged: false },
  ]);
});

test('staff can’t copy prices from a sales channel to the same sales channel', () => {
  const equalized = withMode(adjustment({ source: 'ifood', targets: ['ifood'] }), 'equalize');
  expect(equalized.targets).toEqual(['pdv', 'ninefood']);
  expect(withSource(equalized, 'pdv').targets).toEqual(['ifood', 'ninefood']);
  expect(withMode(equalized, 'adjust').targets).toEqual(['pdv', 'ninefood']);
  expect(withMode({ ...equalized, targets: [] }, 'adjust').targets).toEqual(['pdv', 'ifood', 'ninefood']);
});
