import type { ReportPeriod } from '@shared/channels/reports';
import { dayOf, startOfDay } from '@shared/utils/dates';

export const today = (): string => dayOf(new Date());

/** Adds days to a date such as "2026-12-25". A negative number gives an earlier day. */
export const dayAfter = (day: string, days: number): string => dayOf(startOfDay(day, days));

export function monthOf(day: string, monthsLater = 0): ReportPeriod {
  const date = startOfDay(day);
  const first = (month: number) => new Date(date.getFullYear(), month, 1);
  const month = date.getMonth() + monthsLater;
  return { startDate: dayOf(first(month)), endDate: dayAfter(dayOf(first(month + 1)), -1) };
}
