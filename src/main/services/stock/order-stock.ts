import { db, transaction } from '@main/db';
import type { StockCheck } from '@shared/channels/stock';
import { orderItems, stockMovements } from '@shared/db/schema';
import { roundQuantity } from '@shared/utils/stock';
import { remainingQuantity } from '@shared/utils/table-bill';
import { eq, sql } from 'drizzle-orm';

import { adjustStock, findProduct } from './ledger';
import { statements } from './statements';

interface SoldLine {
  productId: number | null;
  quantity: number;
}

interface TakenPortion {
  productId: number;
  quantity: number;
  /** The sold dish, if `productId` is one of its ingredients. Missing if the product itself was sold. */
  parentProductId?: number;
}

export function processOrderStock(orderId: number, direction: 'decrement' | 'increment'): void {
  transaction(() => (direction === 'decrement' ? takeOrderStock(orderId) : returnOrderStock(orderId)));
}

function takeOrderStock(orderId: number): void {
  const lines = statements().findOrderLines.all({ orderId });
  for (const { productId, quantity, parentProductId } of lines.flatMap(portionsOf)) {
    const type = parentProductId ? 'recipe_consumption' : 'sale';
    adjustStock({ productId, quantity: -quantity, type, orderId, parentProductId });
  }
}

function returnOrderStock(orderId: number): void {
  const returnableShareOf = returnableShares(orderId);
  const outstanding = db
    .select({
      productId: stockMovements.productId,
      parentProductId: stockMovements.parentProductId,
      quantity: sql<number>`-sum(${stockMovements.quantity})`,
      // Goods come back at the cost at which they left, so that a sale and its cancellation add up to 0.
      unitCost: sql<number>`total(${stockMovements.totalCost}) / sum(${stockMovements.quantity})`,
    })
    .from(stockMovements)
    .where(eq(stockMovements.orderId, orderId))
    .groupBy(stockMovements.productId, stockMovements.parentProductId)
    .all();
  for (const { productId, parentProductId, quantity: taken, unitCost } of outstanding) {
    const quantity = taken * returnableShareOf(parentProductId ?? productId);
    if (roundQuantity(quantity) <= 0) continue;
    const type = parentProductId ? 'recipe_consumption' : 'sale_cancel';
    adjustStock({ productId, quantity, type, orderId, unitCost, parentProductId: parentProductId ?? undefined });
  }
}

function returnableShares(orderId: number): (productId: number) => number {
  const lines = db.select().from(orderItems).where(eq(orderItems.orderId, orderId)).all();
  return (productId) => {
    const sold = lines.filter((line) => line.productId === productId);
    const ordered = sold.reduce((sum, { quantity }) => sum + quantity, 0);
    return ordered > 0 ? sold.reduce((sum, line) => sum + remainingQuantity(line), 0) / ordered : 1;
  };
}

/**
 * Checks if there is enough stock for all lines together, because two lines may need the same product or ingredient.
 */
export function validateOrderStock(lines: SoldLine[]): StockCheck {
  const required = new Map<number, number>();
  for (const { productId, quantity } of lines.flatMap(portionsOf)) {
    required.set(productId, roundQuantity((required.get(productId) ?? 0) + quantity));
  }

  const insufficientItems = [...required].flatMap(([id, quantity]) => {
    const product = findProduct(id);
    if (!product?.manageStock || product.stockQuantity >= quantity) return [];
    return [{ id, name: product.name, available: product.stockQuantity, required: quantity, unit: product.stockUnit }];
  });
  return { valid: insufficientItems.length === 0, insufficientItems };
}

/**
 * The products that an order line takes from stock: the sold product itself or, if it has a recipe, the ingredients.
 */
function portionsOf({ productId, quantity }: SoldLine): TakenPortion[] {
  if (!productId) return [];
  return statements()
    .findPortions.all({ productId })
    .map(({ ingredientId, amount }) =>
      ingredientId === null
        ? { productId, quantity }
        : { productId: ingredientId, quantity: amount! * quantity, parentProductId: productId },
    );
}
