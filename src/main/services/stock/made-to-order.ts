import { sql } from 'drizzle-orm';

/**
 * True for a dish that is made from its recipe when it is ordered. A sale takes its ingredients from stock, so the
 * dish's own stock quantity means nothing. False for products such as dough, which have a recipe but are also used as
 * an ingredient: they are made in advance and kept in stock.
 */
export const isMadeToOrder = sql<boolean>`(
  EXISTS (SELECT 1 FROM product_recipes WHERE product_recipes.product_id = products.id)
  AND NOT EXISTS (SELECT 1 FROM product_recipes WHERE product_recipes.ingredient_id = products.id)
)`.mapWith(Boolean);
