/**
 * Times are stored as UTC text in two forms: "2026-12-25 18:30:00" (the database's own default) and
 * "2026-12-25T18:30:00.000Z". As text they neither compare nor sort together, so compare instants.
 */
export function parseUtc(stored: string): Date {
  const iso = stored.includes('T') ? stored : stored.replace(' ', 'T');
  return new Date(/(Z|[+-]\d\d:?\d\d)$/.test(iso) ? iso : `${iso}Z`);
}

export const minutesBetween = (start: Date, end: Date): number => (end.getTime() - start.getTime()) / 60_000;

/** The form of the database's default "now". */
export const toSqlUtc = (date: Date): string => date.toISOString().slice(0, 19).replace('T', ' ');

/** "2026-12-25": the day on the calendar here. */
export function dayOf(date: Date): string {
  const parts = [date.getMonth() + 1, date.getDate()].map((part) => String(part).padStart(2, '0'));
  return [String(date.getFullYear()).padStart(4, '0'), ...parts].join('-');
}

/** When a day begins here, or the one that many days later. */
export function startOfDay(day: string, daysLater = 0): Date {
  const [year, month, date] = day.split('-').map(Number) as [number, number, number];
  return new Date(year, month - 1, date + daysLater);
}

/** "25/12/2026" */
export const formatDay = (day: string): string => day.split('-').reverse().join('/');
