import { db, transaction } from '@main/db';
import { productRecipes, products } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { type SQL, sql } from 'drizzle-orm';

/** What a unit of a product is worth: what was paid on average, else its typed or computed cost. */
export const referenceCost = ({ avgCostPrice, costPrice }: Pick<Product, 'avgCostPrice' | 'costPrice'>): number =>
  avgCostPrice || costPrice;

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

/** One level up: a product made with a product that is made with the ingredient keeps its cost. */
export function recalcRecipesUsing(ingredientId: number): void {
  recalcCosts(sql`(SELECT product_id FROM product_recipes WHERE ingredient_id = ${ingredientId})`);
}

/** Writes only what changed: salt is in every recipe, and each sale of each of them comes through here. */
function recalcCosts(productIds: SQL): void {
  transaction(() => {
    db.run(sql`
      UPDATE ${productRecipes}
      SET unit_cost = ${ingredientCost}, total_cost = quantity * ${ingredientCost}, updated_at = ${new Date().toISOString()}
      WHERE product_id IN ${productIds} AND (unit_cost <> ${ingredientCost} OR total_cost <> quantity * unit_cost)`);
    db.run(sql`
      UPDATE ${products} SET cost_price = ${recipeCost}
      WHERE id IN ${productIds} AND cost_price <> ${recipeCost}`);
  });
}
