import { parseDbDate } from '@renderer/lib';
import { minutesBetween } from '@shared/utils/dates';

/** How long the table has been occupied, short enough for its card: "45min", "2h" or "1h5m". */
export function formatElapsedShort(since: string | null, now = new Date()): string {
  const { hours, minutes } = elapsed(since, now) ?? {};
  if (hours === undefined) return '';
  if (hours === 0) return `${minutes}min`;
  return minutes ? `${hours}h${minutes}m` : `${hours}h`;
}

/** How long the table has been occupied: "45 min" or "1h 5min". */
export function formatElapsedLong(since: string | null, now = new Date()): string {
  const { hours, minutes } = elapsed(since, now) ?? {};
  if (hours === undefined) return '';
  return hours === 0 ? `${minutes} min` : `${hours}h ${minutes}min`;
}

/** The time since `since`. It is never negative, even if the clock of the computer that stored `since` was ahead. */
function elapsed(since: string | null, now: Date): { hours: number; minutes: number } | null {
  const start = parseDbDate(since);
  if (!start) return null;
  const minutes = Math.max(0, Math.floor(minutesBetween(start, now)));
  return { hours: Math.floor(minutes / 60), minutes: minutes % 60 };
}
