import { db } from '@main/db';
import { categories, products } from '@shared/db/schema';
import { eq, max, type SQL } from 'drizzle-orm';

/** The place (`sortOrder`) for a product that is added to a category. */
export const placeIn = (categoryId: number): number => placeOfNew(products, eq(products.categoryId, categoryId));

export function placeOfNew(table: typeof categories | typeof products, among?: SQL): number {
  const last = db
    .select({ place: max(table.sortOrder) })
    .from(table)
    .where(among)
    .get();
  // Rows that were never sorted all have place 0, and are shown in the order of their ids.
  return last?.place ? last.place + 1 : 0;
}
