import { products } from '@shared/db/schema';
import { ne } from 'drizzle-orm';

/** Ingredients are products that nobody can order. */
export const isOnTheMenu = ne(products.productType, 'ingredient');
