import { db } from '@main/db';
import { orderItems, productRecipes, products, stockAlerts, stockMovements } from '@shared/db/schema';
import { and, asc, eq, getTableColumns, ne, or, sql } from 'drizzle-orm';

import { isMadeToOrder } from './made-to-order';

const { placeholder } = sql;

/** Subquery for the cost of a product's recipe. It only works inside queries on `products`. */
export const recipeCost = sql`(SELECT total(line.total_cost) FROM product_recipes AS line WHERE line.product_id = products.id)`;

const prepare = () => ({
  findProduct: db
    .select({ ...getTableColumns(products), isMadeToOrder })
    .from(products)
    .where(eq(products.id, placeholder('id')))
    .prepare(),
  setStock: db
    .update(products)
    .set({ stockQuantity: sql`${placeholder('newStock')}`, lastStockUpdate: sql`${placeholder('now')}` })
    .where(eq(products.id, placeholder('id')))
    .prepare(),
  addMovement: db
    .insert(stockMovements)
    .values({
      productId: placeholder('productId'),
      type: placeholder('type'),
      quantity: placeholder('quantity'),
      previousStock: placeholder('previousStock'),
      newStock: placeholder('newStock'),
      unitCost: placeholder('unitCost'),
      totalCost: placeholder('totalCost'),
      orderId: placeholder('orderId'),
      purchaseOrderId: placeholder('purchaseOrderId'),
      supplierId: placeholder('supplierId'),
      stockCountId: placeholder('stockCountId'),
      parentProductId: placeholder('parentProductId'),
      reason: placeholder('reason'),
      adjustmentCategory: placeholder('adjustmentCategory'),
      createdBy: placeholder('createdBy'),
    })
    .prepare(),
  dropPendingAlert: db
    .delete(stockAlerts)
    .where(and(eq(stockAlerts.productId, placeholder('productId')), eq(stockAlerts.status, 'pending')))
    .prepare(),
  findOrderLines: db
    .select({ productId: orderItems.productId, quantity: orderItems.quantity })
    .from(orderItems)
    .where(eq(orderItems.orderId, placeholder('orderId')))
    .orderBy(asc(orderItems.id))
    .prepare(),
  /**
   * The ingredients and amounts that one sold product takes from stock. Without a recipe, `ingredientId` is null: the
   * product itself is taken.
   */
  findPortions: db
    .select({ ingredientId: productRecipes.ingredientId, amount: productRecipes.quantity })
    .from(products)
    .leftJoin(productRecipes, eq(productRecipes.productId, products.id))
    .where(and(eq(products.id, placeholder('productId')), products.manageStock))
    .orderBy(asc(productRecipes.sortOrder), asc(productRecipes.id))
    .prepare(),
  findOutdatedRecipe: db
    .select({ productId: productRecipes.productId })
    .from(productRecipes)
    .innerJoin(products, eq(products.id, productRecipes.productId))
    .where(
      and(
        eq(productRecipes.ingredientId, placeholder('ingredientId')),
        or(ne(productRecipes.unitCost, placeholder('cost')), ne(products.costPrice, recipeCost)),
      ),
    )
    .limit(1)
    .prepare(),
});

let prepared: ReturnType<typeof prepare> | undefined;

/** Prepared at the first use, because the tables don't exist before the migrations. */
export const statements = () => (prepared ??= prepare());
