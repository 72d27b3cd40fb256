/*
 * Tests that the rounding of partial payments neither loses nor adds a cent.
 */
import { expect, test } from 'vitest';

import { amountFor, remainingQuantity } from './table-bill';

const line = { unitPrice: 10, quantity: 1, paidQuantity: 0, cancelledQuantity: 0 };
const cheese = { extraName: 'Queijo', extraPrice: 1.5, quantity: 2 };

test.each([
  ['thirds of 10.00', line, [0.3333, 0.3333, 0.3334], [3.33, 3.34, 3.33]],
  ['parts that add up to 0.995 only', line, [0.33, 0.33, 0.335], [3.3, 3.3, 3.4]],
  ['thirds of 300.00', { ...line, unitPrice: 300 }, [0.3333, 0.3333, 0.3334], [100, 100, 100]],
  ['one and two of three units with extras', { ...line, quantity: 3, extras: [cheese] }, [1, 2], [13, 26]],
  ['a quarter and three quarters of 0.99', { ...line, unitPrice: 0.99 }, [0.25, 0.75], [0.25, 0.74]],
])(
  'if guests pay for a dish in several parts, their payments add up to exactly its price: %s',
  (_case, whole, parts, amounts) => {
    // Grows with each payment, because `amountFor` charges the difference between two rounded
    // running totals. For thirds of 10.00 these are 3.33, 6.67 and 10.00, so the second guest pays
    // 3.34.
    let { paidQuantity } = whole;
    const paid = parts.map((part) => {
      const amount = amountFor({ ...whole, paidQuantity }, part);
      paidQuantity += part;
      return amount;
    });
    expect(paid).toEqual(amounts);
    // Parts of 0.995 leave 0.005, which is below `NEGLIGIBLE_QUANTITY` and counts as paid.
    expect(remainingQuantity({ ...whole, paidQuantity })).toBe(0);
    expect(amountFor({ ...whole, paidQuantity })).toBe(0);
  },
);
