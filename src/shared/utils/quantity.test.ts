import { expect, test } from 'vitest';

import { formatQuantity } from './quantity';

test.each([
  [1, '1'],
  [2.007, '2'],
  [2.999, '3'], // a rest that rounds to a whole is the next whole number
  [0.5, '1/2'],
  [2.25, '2 1/4'],
  [1.3, '1 1/3'],
  [0.29, '1/3'], // near 1/4 too; the first name counts
  [0.71, '2/3'],
  [0.72, '3/4'],
  [0.8, '0.80'], // as far from any name as none may be
  [0.45, '0.45'],
  [1.1, '1 0.10'],
])('%d reads "%s"', (quantity, text) => {
  expect(formatQuantity(quantity)).toBe(text);
});
