import { expect, test } from 'vitest';

import { formatQuantity } from './quantity';

test.each([
  [1, '1'],
  [2.007, '2'],
  [2.999, '3'], // rounded up to the next whole number
  [0.5, '1/2'],
  [2.25, '2 1/4'],
  [1.3, '1 1/3'],
  [0.29, '1/3'], // also close to 1/4, but 1/3 comes first in the list of fractions
  [0.71, '2/3'],
  [0.72, '3/4'],
  [0.8, '0.80'], // just too far from 3/4 to be shown as that
  [0.45, '0.45'],
  [1.1, '1 0.10'],
])('a quantity of %d is shown to the kitchen as "%s"', (quantity, text) => {
  expect(formatQuantity(quantity)).toBe(text);
});
