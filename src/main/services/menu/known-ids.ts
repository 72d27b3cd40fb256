/*
 * Picks ids for rows that arrive with an id they are already known by. Such an id is kept if it is
 * valid and still free; otherwise the row gets one above all ids used or listed so far.
 */
import { db } from '@main/db';
import type { categories, extraGroupItems, products } from '@shared/db/schema';
import { getTableName, sql } from 'drizzle-orm';

/** The highest id that this table has ever used, even if its row was deleted since. */
export const highestIdEver = (table: typeof categories | typeof products | typeof extraGroupItems): number =>
  db.get<{ seq: number } | undefined>(sql`SELECT seq FROM sqlite_sequence WHERE name = ${getTableName(table)}`)?.seq ??
  0;

export function earlierIdOrNew(
  table: typeof categories | typeof products,
  knownIds: Iterable<string | null | undefined>,
): (knownId: string | null | undefined) => number {
  const taken = new Set(
    db
      .select({ id: table.id })
      .from(table)
      .all()
      .map(({ id }) => id),
  );
  // The known ids count too, so that a new id can't take one that a later call brings: with 7 as
  // the highest ever and 12 in the list, the first new id is 13.
  let highest = Math.max(highestIdEver(table), ...[...knownIds].map((knownId) => readId(knownId) ?? 0));
  return (knownId) => {
    const id = readId(knownId);
    if (!id || taken.has(id)) return ++highest;
    taken.add(id);
    return id;
  };
}

const readId = (text: string | null | undefined): number | undefined =>
  /^[1-9]\d{0,8}$/.test(text ?? '') ? Number(text) : undefined;
