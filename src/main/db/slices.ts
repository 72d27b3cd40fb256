import { desc, type SQL, sql } from 'drizzle-orm';
import type { SQLiteColumn, SQLiteTable } from 'drizzle-orm/sqlite-core';

import { reader } from './reader';

const ROWS_AT_ONCE = 500;

type Numbered = SQLiteTable & { id: SQLiteColumn };

/**
 * Conditions that each pick some of a table's rows, all in all those that pass `which`: an export walks through them.
 * Asked for 500 rows after the last ones, the database may sort all of them each time.
 */
export async function slicesOf(table: Numbered, which: SQL | undefined, order: 'oldest' | 'newest'): Promise<SQL[]> {
  // Many thousands of numbers would hold up the main thread by themselves: they come as a few texts.
  const place = sql`row_number() OVER (ORDER BY ${order === 'newest' ? desc(table.id) : table.id})`;
  const numbered = reader
    .select({ id: table.id, slice: sql`CAST((${place} - 1) / ${ROWS_AT_ONCE} AS INTEGER)`.as('slice') })
    .from(table)
    .where(which)
    .as('numbered');
  const slices = await reader
    .select({ ids: sql<string>`json_group_array(${numbered.id})` })
    .from(numbered)
    .groupBy(sql`${numbered.slice}`);
  return slices.map(({ ids }) => sql`${table.id} IN (SELECT value FROM json_each(${ids}))`);
}
