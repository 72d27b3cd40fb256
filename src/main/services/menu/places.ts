import { db } from '@main/db';
import { categories, products } from '@shared/db/schema';
import { eq, max, type SQL } from 'drizzle-orm';

/** Where a product that enters a category stands. */
export const placeIn = (categoryId: number): number => placeOfNew(products, eq(products.categoryId, categoryId));

/** Rows that were put in order get their new ones at the end; those that never were all stand at 0. */
export function placeOfNew(table: typeof categories | typeof products, among?: SQL): number {
  const last = db
    .select({ place: max(table.sortOrder) })
    .from(table)
    .where(among)
    .get();
  return last?.place ? last.place + 1 : 0;
}
