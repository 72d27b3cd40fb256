import { db } from '@main/db';
import { byName } from '@main/db/conditions';
import { readInput } from '@main/utils/read-input';
import type { InventoryProduct, StockAlert } from '@shared/channels/stock';
import { categories, products, stockAlerts } from '@shared/db/schema';
import { type StockAlertFilter, stockAlertFilter } from '@shared/schemas/stock';
import { referenceCost } from '@shared/utils/stock';
import { and, desc, eq, getTableColumns, not } from 'drizzle-orm';

import { getDisplayExternalCode } from '../menu/external-code';
import { isMadeToOrder } from './made-to-order';

export function getInventorySnapshot(categoryId?: number | null): InventoryProduct[] {
  return db
    .select({ ...getTableColumns(products), categoryName: categories.name, isMadeToOrder })
    .from(products)
    .innerJoin(categories, eq(categories.id, products.categoryId))
    .where(and(eq(products.manageStock, true), categoryId ? eq(products.categoryId, categoryId) : undefined))
    .orderBy(byName(products.name))
    .all()
    .map((product) => ({
      ...product,
      externalCode: getDisplayExternalCode(product.externalCode),
      totalValue: product.stockQuantity * referenceCost(product),
    }));
}

/**
 * The stock alerts, newest first. Products that are made to order have no stock of their own, so they have no alerts.
 */
export function getStockAlerts(filter?: StockAlertFilter): StockAlert[] {
  const { status } = readInput(stockAlertFilter, filter);
  return db
    .select({ ...getTableColumns(stockAlerts), productName: products.name, stockUnit: products.stockUnit })
    .from(stockAlerts)
    .innerJoin(products, eq(products.id, stockAlerts.productId))
    .where(and(status && eq(stockAlerts.status, status), products.manageStock, not(isMadeToOrder)))
    .orderBy(desc(stockAlerts.id))
    .all();
}
