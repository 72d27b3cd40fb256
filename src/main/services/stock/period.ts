import { readInput } from '@main/utils/read-input';
import { type StockPeriod, stockPeriod } from '@shared/schemas/stock';
import { parseUtc } from '@shared/utils/dates';

import type { Period } from '../finance/period';

const DAY = 24 * 60 * 60_000;
const USUAL_DAYS = 30;

/** The period between two times. One second is added, so that an `end` such as 23:59:59 includes that whole second. */
export const between = (start: string, end: string): Period => ({
  start: parseUtc(start),
  end: new Date(parseUtc(end).getTime() + 1000),
});

/**
 * Returns the period to analyse, by default the last 30 days, and its length in days. `end` is undefined if the request
 * names none.
 */
export function analysedPeriod(request: StockPeriod | undefined): Partial<Period> & { days: number } {
  const { start, end } = readInput(stockPeriod, request ?? undefined);
  const now = new Date();
  const from = start ?? new Date(now.getTime() - USUAL_DAYS * DAY).toISOString();
  const period = between(from, end ?? now.toISOString());
  const length = parseUtc(end ?? now.toISOString()).getTime() - period.start.getTime();
  return { start: period.start, end: end ? period.end : undefined, days: Math.max(1, Math.ceil(length / DAY)) };
}
