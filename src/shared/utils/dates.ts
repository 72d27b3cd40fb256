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
