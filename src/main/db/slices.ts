import { desc, type SQL, sql } from 'drizzle-orm';
import type { SQLiteColumn, SQLiteTable } from 'drizzle-orm/sqlite-core';

import { reader } from './reader';

const ROWS_AT_ONCE = 500;

type Numbered = SQLiteTable & { id: SQLiteColumn };

/**
 * Splits the rows into slices of 500, and returns an SQL condition for each slice. Reading the slices with `LIMIT` and
 * `OFFSET` instead might sort all rows again for each slice.
 */
export async function slicesOf(
  table: Numbered,
  condition: SQL | undefined,
  order: 'oldest' | 'newest',
): Promise<SQL[]> {
  const place = sql`row_number() OVER (ORDER BY ${order === 'newest' ? desc(table.id) : table.id})`;
  const numbered = reader
    .select({ id: table.id, slice: sql`CAST((${place} - 1) / ${ROWS_AT_ONCE} AS INTEGER)`.as('slice') })
    .from(table)
    .where(condition)
    .as('numbered');
  // The ids of a slice come as one JSON text, because many thousands of single rows would block the main thread.
  const slices = await reader
    .select({ ids: sql<string>`json_group_array(${numbered.id})` })
    .from(numbered)
    .groupBy(sql`${numbered.slice}`);
  return slices.map(({ ids }) => sql`${table.id} IN (SELECT value FROM json_each(${ids}))`);
}
