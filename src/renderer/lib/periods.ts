import type { ReportPeriod } from '@shared/channels/reports';
import { dayOf, startOfDay } from '@shared/utils/dates';

export const today = (): string => dayOf(new Date());

/** The day so many days after another, or before it. */
export const dayAfter = (day: string, days: number): string => dayOf(startOfDay(day, days));

/** The whole month in which a day lies, or so many months later. */
export function monthOf(day: string, monthsLater = 0): ReportPeriod {
  const date = startOfDay(day);
  const first = (month: number) => new Date(date.getFullYear(), month, 1);
  const month = date.getMonth() + monthsLater;
  return { startDate: dayOf(first(month)), endDate: dayAfter(dayOf(first(month + 1)), -1) };
}
