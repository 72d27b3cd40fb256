import { readInput } from '@main/utils/read-input';
import { type StockPeriod, stockPeriod } from '@shared/schemas/stock';
import { parseUtc } from '@shared/utils/dates';

import type { Period } from '../finance/period';

const DAY = 24 * 60 * 60_000;
const USUAL_DAYS = 30;

/** From one instant to another, both included; times are stored to the second. */
export const between = (start: string, end: string): Period => ({
  start: parseUtc(start),
  end: new Date(parseUtc(end).getTime() + 1000),
});

/** What an analysis looks at: the last 30 days, as far as it isn't said. */
export function analysedPeriod(request: StockPeriod | undefined): Partial<Period> & { days: number } {
  const { start, end } = readInput(stockPeriod, request ?? undefined);
  const now = new Date();
  const from = start ?? new Date(now.getTime() - USUAL_DAYS * DAY).toISOString();
  const period = between(from, end ?? now.toISOString());
  const length = parseUtc(end ?? now.toISOString()).getTime() - period.start.getTime();
  // What is booked in this very second belongs to a period that lasts until now.
  return { start: period.start, end: end ? period.end : undefined, days: Math.max(1, Math.ceil(length / DAY)) };
}
