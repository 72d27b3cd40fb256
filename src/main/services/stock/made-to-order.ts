import { sql } from 'drizzle-orm';

/**
 * A dish with a recipe takes its ingredients from stock and never itself: how much of it there is says nothing. What is
 * an ingredient too, such as dough, lies on the shelf.
 */
export const isMadeToOrder = sql<boolean>`(
  EXISTS (SELECT 1 FROM product_recipes WHERE product_recipes.product_id = products.id)
  AND NOT EXISTS (SELECT 1 FROM product_recipes WHERE product_recipes.ingredient_id = products.id)
)`.mapWith(Boolean);
