import { startOfDay, toSqlUtc } from '@shared/utils/dates';
import { and, gte, lt, type SQL, type SQLWrapper, sql } from 'drizzle-orm';

/** The time from `start` up to, but not including, `end`. `periodOf` creates one that covers whole days. */
export interface Period {
  start: Date;
  end: Date;
}

export const periodOf = (firstDay: string, lastDay = firstDay): Period => ({
  start: startOfDay(firstDay),
  end: startOfDay(lastDay, 1),
});

/**
 * Converts both stored time formats to one, so that times can be compared. Don't change the expression: the database
 * indexes contain exactly this one.
 */
const inOneForm = (time: SQLWrapper): SQL<string> => sql<string>`datetime(${time})`;

/** Matches rows whose time is in the period. Without a start or an end, the period is unlimited on that side. */
export const isWithin = ({ start, end }: Partial<Period>, time: SQLWrapper): SQL | undefined =>
  and(
    start && gte(inOneForm(time), toSqlUtc(start)),
    end && !isForever(end) ? lt(inOneForm(time), toSqlUtc(end)) : undefined,
  );

const isForever = (end: Date): boolean => end.getUTCFullYear() > 9999;

export function localTime({ start, end }: Period, time: SQLWrapper): SQL<string> {
  const changes = clockChanges(start.getTime(), end.getTime());
  const shift = (instant: number) => sql`${`${-new Date(instant).getTimezoneOffset()} minutes`}`;
  if (changes.length === 0) return sql<string>`datetime(${time}, ${shift(start.getTime())})`;
  const until = changes.map(
    (change) => sql`WHEN ${inOneForm(time)} < ${toSqlUtc(new Date(change))} THEN ${shift(change - MINUTE)}`,
  );
  return sql<string>`datetime(${time}, CASE ${sql.join(until, sql` `)} ELSE ${shift(end.getTime())} END)`;
}

const MINUTE = 60_000;
const SHORTEST_SUMMER_TIME = 30 * 24 * 60 * MINUTE;

function clockChanges(from: number, to: number): number[] {
  const hasSameOffset = new Date(from).getTimezoneOffset() === new Date(to).getTimezoneOffset();
  if (hasSameOffset && to - from < SHORTEST_SUMMER_TIME) return [];
  if (to - from <= MINUTE) return [to];
  const middle = Math.floor((from + to) / 2 / MINUTE) * MINUTE;
  return [...clockChanges(from, middle), ...clockChanges(middle, to)];
}
