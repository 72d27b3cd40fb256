import { db } from '@main/db';
import { products } from '@shared/db/schema';
import { and, eq, ne, sql } from 'drizzle-orm';

/** Ingredients are products that nobody can order. */
export const isOnTheMenu = ne(products.productType, 'ingredient');

/** Outside, a category comes with its first dish: one of ingredients never does. */
export const hasDishes = (categoryId: number): boolean =>
  db
    .select({ id: products.id })
    .from(products)
    .where(and(eq(products.categoryId, categoryId), isOnTheMenu))
    .limit(1)
    .get() !== undefined;

/** Whether our menu, or a part of it, stands at iFood. */
export const isListedAtIfood = (): boolean =>
  db
    .select({ id: products.id })
    .from(products)
    .where(and(isOnTheMenu, sql`instr(${products.externalCode}, ':') > 0`))
    .limit(1)
    .get() !== undefined;
