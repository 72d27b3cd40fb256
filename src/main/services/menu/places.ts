import { db } from '@main/db';
import { categories, products } from '@shared/db/schema';
import { eq, max, type SQL } from 'drizzle-orm';

/** Returns the `sortOrder` that puts a new product at the end of the category. */
export const placeIn = (categoryId: number): number => placeOfNew(products, eq(products.categoryId, categoryId));

export function placeOfNew(table: typeof categories | typeof products, among?: SQL): number {
  const last = db
    .select({ place: max(table.sortOrder) })
    .from(table)
    .where(among)
    .get();
  // If nothing was ever sorted, all places are 0 and the ids decide the order. A new row with place 0 then comes last.
  return last?.place ? last.place + 1 : 0;
}
