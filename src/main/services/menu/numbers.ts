import { db } from '@main/db';
import type { categories, extraGroupItems, products } from '@shared/db/schema';
import { getTableName, sql } from 'drizzle-orm';

/** The highest number that a row of this table ever had. */
export const lastNumber = (table: typeof categories | typeof products | typeof extraGroupItems): number =>
  db.get<{ seq: number } | undefined>(sql`SELECT seq FROM sqlite_sequence WHERE name = ${getTableName(table)}`)?.seq ??
  0;

/**
 * Gives rows that come back the numbers by which they are known outside. One without a number, or with one that somebody
 * has here, gets a number that nobody ever had.
 */
export function returningNumbers(
  table: typeof categories | typeof products,
  known: Iterable<string | null | undefined>,
): (number: string | null | undefined) => number {
  const taken = new Set(
    db
      .select({ id: table.id })
      .from(table)
      .all()
      .map(({ id }) => id),
  );
  let last = Math.max(lastNumber(table), ...[...known].map((number) => read(number) ?? 0));
  return (number) => {
    const id = read(number);
    if (!id || taken.has(id)) return ++last;
    taken.add(id);
    return id;
  };
}

const read = (number: string | null | undefined): number | undefined =>
  /^[1-9]\d{0,8}$/.test(number ?? '') ? Number(number) : undefined;
