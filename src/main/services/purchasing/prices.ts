import { db } from '@main/db';
import { products, productSuppliers, purchaseOrderItems, purchaseOrders } from '@shared/db/schema';
import type { Product, PurchaseOrderItem } from '@shared/types/records';
import { unitsIn } from '@shared/utils/stock';
import { and, desc, eq, gt, inArray, isNotNull, ne, or, sql } from 'drizzle-orm';

/**
 * Converts a purchase line's price to the price per unit in which the product is stocked. Undefined if the units can't
 * be converted.
 */
export function costPerStockUnit(
  stockUnit: string,
  { unit, unitCost }: Pick<PurchaseOrderItem, 'unit' | 'unitCost'>,
): number | undefined {
  const perUnit = unitsIn(unit || 'un', stockUnit);
  return perUnit && unitCost / perUnit;
}

/** Replaces the prices that came from a cancelled purchase order with those from the supplier's newest other order. */
export function withdrawPrices(orderId: number): void {
  const { productId, costOrderId } = productSuppliers;
  const affected = db
    .select({ productId: purchaseOrderItems.productId })
    .from(purchaseOrderItems)
    .where(eq(purchaseOrderItems.purchaseOrderId, orderId))
    .union(db.select({ productId }).from(productSuppliers).where(eq(costOrderId, orderId)));
  for (const product of db.select().from(products).where(inArray(products.id, affected)).all()) {
    const prices = pricesOf(product);
    // `costInvoiceDate` is the date of the newest invoice whose goods have arrived. The cancelled order's invoice no
    // longer counts, so find the date again.
    const costInvoiceDate = newestDate(prices.filter(({ quantityReceived }) => quantityReceived > 0));
    db.update(products).set({ costInvoiceDate }).where(eq(products.id, product.id)).run();
    for (const link of db.select().from(productSuppliers).where(eq(productId, product.id)).all()) {
      const known = prices.filter(({ supplierId }) => supplierId === link.supplierId);
      const [last] = link.costOrderId === orderId ? known : [];
      db.update(productSuppliers)
        .set({ unitCost: last?.unitCost, costOrderId: last?.orderId, costInvoiceDate: newestDate(known) })
        .where(eq(productSuppliers.id, link.id))
        .run();
    }
  }
}

/** The product's purchase prices from invoices and received orders, newest first. Cancelled orders don't count. */
function pricesOf({ id, stockUnit }: Product) {
  const { supplierId, status, invoiceDate, receivedAt } = purchaseOrders;
  const { productId, purchaseOrderId, quantityReceived, unit, unitCost } = purchaseOrderItems;
  const isKnown = or(isNotNull(invoiceDate), gt(quantityReceived, 0));
  return db
    .select({ orderId: purchaseOrders.id, supplierId, invoiceDate, quantityReceived, unit, unitCost })
    .from(purchaseOrderItems)
    .innerJoin(purchaseOrders, eq(purchaseOrders.id, purchaseOrderId))
    .where(and(eq(productId, id), ne(status, 'cancelled'), isKnown))
    .orderBy(desc(sql`julianday(coalesce(${invoiceDate}, ${receivedAt}))`), desc(purchaseOrderItems.id))
    .all()
    .flatMap((line) => {
      const cost = costPerStockUnit(stockUnit, line) ?? (line.quantityReceived > 0 ? line.unitCost : undefined);
      return cost === undefined ? [] : [{ ...line, unitCost: cost }];
    });
}

const newestDate = (prices: { invoiceDate: string | null }[]): string | null =>
  prices.find(({ invoiceDate }) => invoiceDate)?.invoiceDate ?? null;
