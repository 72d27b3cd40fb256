/*
 * Checks the rounding, adding, reading and showing of amounts in reais, above all where binary
 * fractions are inexact.
 */
import { expect, test } from 'vitest';

import { formatMoney, parseTypedMoney, roundToCents, sumMoney } from './money';

test.each([
  [1.005, 1.01], // stored as 1.00499999999999989
  [-1.005, -1.01],
  [0.1 + 0.2, 0.3],
  [-0.0000001, 0], // never "-R$ 0,00"
  [45.994, 45.99],
])('an amount of money is rounded to the cent: %d reais become %d', (reais, expected) => {
  expect(roundToCents(reais)).toBe(expected);
  expect(Object.is(roundToCents(reais), -0)).toBe(false);
});

// Plain addition of 0.1 a thousand times gives slightly less than 100.
test('1000 coins of 0.10 add up to exactly 100', () => {
  expect(sumMoney(Array.from({ length: 1000 }, () => 0.1))).toBe(100);
});

test.each([
  ['R$ 1.234,50', 1234.5],
  ['', 0],
])('a money field reads "%s" as %d reais', (text, reais) => {
  expect(parseTypedMoney(text)).toBe(reais);
});

test('an amount of money is shown in the Brazilian format, with two decimals: 1234.5 reais as "R$ 1.234,50"', () => {
  // `Intl` puts a no-break space after "R$", so whitespace is replaced by plain spaces before
  // comparing.
  expect(formatMoney(1234.5).replace(/\s/g, ' ')).toBe('R$ 1.234,50');
});
