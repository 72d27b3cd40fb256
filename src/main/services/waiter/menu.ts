/*
 * Builds the menu with four queries, one per table, and joins the rows in memory, so the number of
 * queries doesn't grow with the menu.
 */
import { db } from '@main/db';
import { categories, extraGroupItems, productExtraGroups, products } from '@shared/db/schema';
import { groupBy } from '@shared/utils/group-by';
import type { MenuCategory } from '@shared/waiter-api';
import { and, asc, eq, ne } from 'drizzle-orm';

/** Phones get the whole menu at once: a request for each category would be slow on a weak network. */
export function readMenu(): MenuCategory[] {
  const items = groupBy(
    db.select().from(extraGroupItems).orderBy(asc(extraGroupItems.id)).all(),
    ({ groupId }) => groupId,
  );
  const groups = groupBy(
    db.select().from(productExtraGroups).orderBy(asc(productExtraGroups.id)).all(),
    ({ productId }) => productId,
  );
  // Unavailable products and ingredients are left out here, so their extra groups are never looked
  // up below.
  const onSale = groupBy(
    db
      .select()
      .from(products)
      .where(and(eq(products.available, true), ne(products.productType, 'ingredient')))
      .orderBy(asc(products.sortOrder), asc(products.id))
      .all(),
    ({ categoryId }) => categoryId,
  );
  // Only active categories are read, so products of an inactive one don't appear. A category with
  // nothing on sale stays in the menu with an empty product list.
  return db
    .select()
    .from(categories)
    .where(eq(categories.active, true))
    .orderBy(asc(categories.sortOrder), asc(categories.id))
    .all()
    .map((category) => ({
      ...category,
      products: (onSale.get(category.id) ?? []).map((product) => ({
        ...product,
        extraGroups: (groups.get(product.id) ?? []).map((group) => ({ ...group, items: items.get(group.id) ?? [] })),
      })),
    }));
}
