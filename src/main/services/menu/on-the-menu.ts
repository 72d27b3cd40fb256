import { db } from '@main/db';
import { products } from '@shared/db/schema';
import { and, eq, ne, sql } from 'drizzle-orm';

/** The condition for dishes. The table `products` also holds ingredients, which can't be ordered. */
export const isOnTheMenu = ne(products.productType, 'ingredient');

/** True if a category has dishes. A category without dishes isn't sent to marketplaces. */
export const hasDishes = (categoryId: number): boolean =>
  db
    .select({ id: products.id })
    .from(products)
    .where(and(eq(products.categoryId, categoryId), isOnTheMenu))
    .limit(1)
    .get() !== undefined;

const hasIfoodItem = sql`instr(${products.externalCode}, ':') > 0`;

export const hasDishesAtIfood = (): boolean =>
  db.select({ id: products.id }).from(products).where(and(isOnTheMenu, hasIfoodItem)).limit(1).get() !== undefined;
