import { db, transaction } from '@main/db';
import { readSetting } from '@main/db/settings';
import { products } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { isOutdated, referenceCost, roundUnitCost } from '@shared/utils/stock';
import { eq, type SQL, sql } from 'drizzle-orm';

import { recipeCost, statements } from './statements';

/** Call this before adding new goods to the stock, because the product's average cost depends on the old quantity. */
export function updateCostOnArrival(
  productId: number,
  quantityIn: number,
  costIn: number,
  invoiceDate?: string | null,
): void {
  const product = statements().findProduct.get({ id: productId });
  if (!product) return;
  const isOld = isOutdated(invoiceDate, product.costInvoiceDate);
  const isLastCost = readSetting('stock_cost_method') === 'last_cost';
  if (isOld && (isLastCost || product.stockQuantity <= 0)) return;
  const cost = isLastCost ? costIn : averageCost(product, quantityIn, costIn);
  const costInvoiceDate = (!isOld && invoiceDate) || undefined;
  db.update(products)
    .set({ avgCostPrice: cost, costPrice: cost, costInvoiceDate })
    .where(eq(products.id, productId))
    .run();
  updateRecipesUsing(productId, cost);
}

function averageCost(product: Product, quantityIn: number, costIn: number): number {
  const { stockQuantity } = product;
  const stockAfter = stockQuantity + quantityIn;
  if (stockAfter <= 0) return costIn;
  const average = (stockQuantity * referenceCost(product) + quantityIn * costIn) / stockAfter;
  // If the stock was negative, the average can be below 0. The cost of the new goods then counts alone.
  return average < 0 ? costIn : roundUnitCost(average);
}

const ingredientCost = sql`(
  SELECT coalesce(nullif(ingredient.avg_cost_price, 0), ingredient.cost_price)
  FROM products AS ingredient WHERE ingredient.id = product_recipes.ingredient_id
)`;

/** Recalculates the cost of a product from the present costs of its ingredients. */
export function recalcRecipeCost(productId: number): void {
  recalcCosts(sql`(${productId})`);
}

export function recalcAllRecipeCosts(): void {
  recalcCosts(sql`(SELECT product_id FROM product_recipes)`);
}

/** Updates the cost of the products whose recipe contains this ingredient. `cost` is what the ingredient costs now. */
export function updateRecipesUsing(ingredientId: number, cost: number): void {
  // An ingredient may be in hundreds of recipes. They are only updated if its cost has really changed.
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
