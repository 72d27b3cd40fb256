import { db, transaction } from '@main/db';
import { type SQL, sql } from 'drizzle-orm';

import { statements } from './statements';

const ingredientCost = sql`(
  SELECT coalesce(nullif(ingredient.avg_cost_price, 0), ingredient.cost_price)
  FROM products AS ingredient WHERE ingredient.id = product_recipes.ingredient_id
)`;
const recipeCost = sql`(
  SELECT coalesce(sum(total_cost), 0) FROM product_recipes WHERE product_recipes.product_id = products.id
)`;

/** Brings a recipe's lines and its product's cost price up to date with the ingredients' costs. */
export function recalcRecipeCost(productId: number): void {
  recalcCosts(sql`(${productId})`);
}

export function recalcAllRecipeCosts(): void {
  recalcCosts(sql`(SELECT product_id FROM product_recipes)`);
}

/**
 * One level up: a product made with a product that is made with the ingredient keeps its cost. Nearly always there is
 * nothing to do, and flour is in 300 recipes: every sale of any of them comes through here.
 */
export function updateRecipesUsing(ingredientId: number, cost: number): void {
  if (!statements().findOutdatedRecipe.get({ ingredientId, cost })) return;
  recalcCosts(sql`(SELECT product_id FROM product_recipes WHERE ingredient_id = ${ingredientId})`);
}

function recalcCosts(productIds: SQL): void {
  transaction(() => {
    db.run(sql`
      UPDATE product_recipes
      SET unit_cost = ${ingredientCost}, total_cost = quantity * ${ingredientCost}, updated_at = ${new Date().toISOString()}
      WHERE product_id IN ${productIds}`);
    db.run(sql`UPDATE products SET cost_price = ${recipeCost} WHERE id IN ${productIds}`);
  });
}
