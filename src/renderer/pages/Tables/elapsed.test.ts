/*
 * Checks the short and the long form of the elapsed time against a fixed `now`, so that the
 * results don't depend on when the tests run.
 */
import { expect, test } from 'vitest';

import { formatElapsedLong, formatElapsedShort } from './elapsed';

// Times without a zone are expected to be read as UTC: from 10:59 to 12:00 is 61 minutes, hence
// "1h1m".
test.each([
  ['2026-05-01 11:01:00', '59min', '59 min'],
  ['2026-05-01T11:00:00.000Z', '1h', '1h 0min'],
  ['2026-05-01 10:59:00', '1h1m', '1h 1min'],
  ['2026-04-30 10:00:00', '26h', '26h 0min'],
  ['2026-05-01 12:00:20', '0min', '0 min'], // the computer that stored this time has a clock that is ahead
  [null, '', ''],
])('at 12:00 UTC, a table occupied since %s shows "%s" on its card and "%s" in its dialog', (since, short, long) => {
  const now = new Date('2026-05-01T12:00:00Z');
  expect([formatElapsedShort(since, now), formatElapsedLong(since, now)]).toEqual([short, long]);
});
