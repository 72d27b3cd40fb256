/**
 * Parses a stored UTC time. There are two formats, "2026-12-25 18:30:00" and "2026-12-25T18:30:00.000Z", so compare the
 * parsed dates, not the texts.
 */
export function parseUtc(stored: string): Date {
  const iso = stored.includes('T') ? stored : stored.replace(' ', 'T');
  return new Date(/(Z|[+-]\d\d:?\d\d)$/.test(iso) ? iso : `${iso}Z`);
}

export const minutesBetween = (start: Date, end: Date): number => (end.getTime() - start.getTime()) / 60_000;

/** Formats a time as "2026-12-25 18:30:00" in UTC, like the default of the database's date columns. */
export const toSqlUtc = (date: Date): string => date.toISOString().slice(0, 19).replace('T', ' ');

/** Returns a time's local day, as "2026-12-25". */
export function dayOf(date: Date): string {
  const parts = [date.getMonth() + 1, date.getDate()].map((part) => String(part).padStart(2, '0'));
  return [String(date.getFullYear()).padStart(4, '0'), ...parts].join('-');
}

/** Returns the local time at which a day begins. `daysLater` selects another day: 1 is the next one. */
export function startOfDay(day: string, daysLater = 0): Date {
  const [year, month, date] = day.split('-').map(Number) as [number, number, number];
  return new Date(year, month - 1, date + daysLater);
}

/** Turns "2026-12-25" into "25/12/2026". */
export const formatDay = (day: string): string => day.split('-').reverse().join('/');
