import { expect, test } from 'vitest';

import { normalizeTypedNumber } from './typed-number';

test.each([
  ['0.150', 3, '0.150'],
  ['12,5', 2, '12,5'],
  ['1.234,56', 2, '1234,56'],
  ['1.234,', 2, '1234,'], // the decimals aren't typed yet
  ['1.234.567', 2, '1234567'],
  ['R$ 1,234.56', 2, '1234.56'],
  ['1.500', 3, '1.500'],
  ['1.500', 0, '1500'],
  ['1,250,', 3, '1,250'], // the last comma is a typing mistake
  ['12,5.', 2, '12,5'],
  ['-2.5', 1, '-2.5'],
])(
  '"R$" and thousands separators are removed from a typed number: "%s", with up to %i decimals, becomes "%s"',
  (typed, decimals, text) => {
    expect(normalizeTypedNumber(typed, decimals)).toBe(text);
  },
);

test.each([
  ['1.200', 'un', '1200'],
  ['01.200', 'un', '01200'], // typed behind the 0 that the field had shown
  ['1.200', 'PC', '1200'], // from an invoice
  ['1.200,5', 'g', '1200,5'],
  ['1,200', 'g', '1,200'],
  ['0.500', 'ml', '0.500'],
  ['1.5', 'un', '1.5'],
  ['1.200', 'kg', '1.200'],
  ['1.200', 'L', '1.200'],
  ['1.200', 'LT', '1.200'],
  ['1.200', 'km', '1.200'],
])(
  'a point separates decimals in kg, L and km, and thousands in other units: "%s" %s becomes "%s"',
  (typed, unit, text) => {
    expect(normalizeTypedNumber(typed, 3, unit)).toBe(text);
  },
);
