import { startOfDay, toSqlUtc } from '@shared/utils/dates';
import { and, gte, lt, type SQL, type SQLWrapper, sql } from 'drizzle-orm';

/** Whole days of the calendar here, as the instants between which stored times fall. */
export interface Period {
  start: Date;
  /** No longer part of it. */
  end: Date;
}

export const periodOf = (firstDay: string, lastDay = firstDay): Period => ({
  start: startOfDay(firstDay),
  end: startOfDay(lastDay, 1),
});

/** Times are stored in two forms that don't compare: the indexes hold this one. */
const inOneForm = (time: SQLWrapper): SQL<string> => sql<string>`datetime(${time})`;

/** A period may be open at either end. */
export const isWithin = ({ start, end }: Partial<Period>, time: SQLWrapper): SQL | undefined =>
  and(
    start && gte(inOneForm(time), toSqlUtc(start)),
    end && !isForever(end) ? lt(inOneForm(time), toSqlUtc(end)) : undefined,
  );

/** Whoever wants all there is may choose the calendar's last day. What follows it has no form that compares. */
const isForever = (end: Date): boolean => end.getUTCFullYear() > 9999;

/** A stored time of the period as the clock here showed it: "2026-12-25 21:30:00". */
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
/** No summer time is shorter. */
const MONTH = 30 * 24 * 60 * MINUTE;

/** When the clock here was put forward or back, to the minute. */
function clockChanges(from: number, to: number): number[] {
  const isSame = new Date(from).getTimezoneOffset() === new Date(to).getTimezoneOffset();
  if (isSame && to - from < MONTH) return [];
  if (to - from <= MINUTE) return [to];
  const middle = Math.floor((from + to) / 2 / MINUTE) * MINUTE;
  return [...clockChanges(from, middle), ...clockChanges(middle, to)];
}
