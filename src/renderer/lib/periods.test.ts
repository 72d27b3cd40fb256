import { expect, test } from 'vitest';

import { dayAfter, monthOf } from './periods';

test.each([
  ['2026-01-31', 0, '2026-01-01', '2026-01-31'],
  ['2026-01-31', 1, '2026-02-01', '2026-02-28'], // there is no 31 February
  ['2026-01-15', -1, '2025-12-01', '2025-12-31'],
  ['2028-03-31', -1, '2028-02-01', '2028-02-29'],
])(
  'monthOf returns the first and the last day of a month: "%s" plus %i months is %s to %s',
  (day, monthsLater, startDate, endDate) => {
    expect(monthOf(day, monthsLater)).toEqual({ startDate, endDate });
  },
);

test.each([
  ['2026-03-01', -1, '2026-02-28'],
  ['2018-11-03', 1, '2018-11-04'], // in Brazil, this day began at 01:00, because the clocks changed
])('dayAfter counts calendar days, even if the clocks change: "%s" plus %i is "%s"', (day, days, expected) => {
  expect(dayAfter(day, days)).toBe(expected);
});
