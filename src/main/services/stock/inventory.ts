import { db } from '@main/db';
import type { InventoryProduct } from '@shared/channels/stock';
import { categories, products } from '@shared/db/schema';
import { and, asc, eq, getTableColumns } from 'drizzle-orm';

import { referenceCost } from './costs';

/** The products with stock control, by name. */
export function getInventorySnapshot(categoryId?: number | null): InventoryProduct[] {
  return db
    .select({ ...getTableColumns(products), categoryName: categories.name })
    .from(products)
    .innerJoin(categories, eq(categories.id, products.categoryId))
    .where(and(eq(products.manageStock, true), categoryId ? eq(products.categoryId, categoryId) : undefined))
    .orderBy(asc(products.name))
    .all()
    .map((product) => ({ ...product, totalValue: product.stockQuantity * referenceCost(product) }));
}
