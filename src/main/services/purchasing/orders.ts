/*
 * Lists, reads, creates, edits, converts and cancels purchase orders together with their lines.
 * Each function that changes a stored order checks the order and writes to it within one
 * `transaction`, so the status that was checked is the one acted on. After an order is created,
 * changes to its own row go through `changeOrder`, which renews `updatedAt`. Callers hand back the
 * `updatedAt` they last saw, and `refuseIfChanged` compares the two to stop edits based on an old
 * view.
 */
import { db, transaction } from '@main/db';
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { PurchaseOrderDetails, PurchasePage } from '@shared/channels/purchase';
import { products, purchaseOrderItems, purchaseOrders, suppliers } from '@shared/db/schema';
import {
  type LineConversion,
  lineConversion,
  type NewPurchase,
  newPurchase,
  type PurchaseChange,
  purchaseChange,
  type PurchaseFilters,
  purchaseFilters,
  type purchaseLine,
} from '@shared/schemas/purchasing';
import type { PurchaseOrder } from '@shared/types/records';
import { costOf, roundQuantity, roundUnitCost } from '@shared/utils/stock';
import { and, asc, count, desc, eq, getTableColumns, notInArray } from 'drizzle-orm';
import type { z } from 'zod';

import { isWithin } from '../finance/period';
import { between } from '../stock/period';
import { withdrawPrices } from './prices';

/**
 * The date filter applies only if both dates are given. `total` counts the orders on all pages,
 * while `orders` holds just the requested one.
 */
export function listOrders(filters?: PurchaseFilters): PurchasePage {
  const { status, supplierId, startDate, endDate, page, limit } = readInput(purchaseFilters, filters);
  // Drizzle's `and` skips undefined conditions, so without any filter all orders are listed.
  const isListed = and(
    status ? eq(purchaseOrders.status, status) : undefined,
    supplierId ? eq(purchaseOrders.supplierId, supplierId) : undefined,
    startDate && endDate ? isWithin(between(startDate, endDate), purchaseOrders.createdAt) : undefined,
  );
  // Leaves `invoiceXml` out of the list, so that it isn't loaded for each row. `getOrder` does
  // return it.
  const { invoiceXml: _, ...columns } = getTableColumns(purchaseOrders);
  // Pages count from 1: page 3 with a limit of 20 skips (3 - 1) * 20 = 40 orders.
  return {
    orders: db
      .select({ ...columns, supplier: suppliers })
      .from(purchaseOrders)
      .leftJoin(suppliers, eq(suppliers.id, purchaseOrders.supplierId))
      .where(isListed)
      .orderBy(desc(purchaseOrders.id))
      .limit(limit)
      .offset((page - 1) * limit)
      .all(),
    total: db.select({ total: count() }).from(purchaseOrders).where(isListed).get()!.total,
    page,
    limit,
  };
}

/**
 * The left joins keep orders without a supplier and lines without a product, with null in place of
 * the joined record. `convertLine` relies on this to detect unlinked lines.
 */
export function getOrder(id: number): PurchaseOrderDetails {
  const order = db
    .select({ ...getTableColumns(purchaseOrders), supplier: suppliers })
    .from(purchaseOrders)
    .leftJoin(suppliers, eq(suppliers.id, purchaseOrders.supplierId))
    .where(eq(purchaseOrders.id, id))
    .get();
  if (!order) throw new Refusal('Pedido de compra não encontrado');
  const items = db
    .select({ ...getTableColumns(purchaseOrderItems), product: products })
    .from(purchaseOrderItems)
    .leftJoin(products, eq(products.id, purchaseOrderItems.productId))
    .where(eq(purchaseOrderItems.purchaseOrderId, id))
    .orderBy(asc(purchaseOrderItems.id))
    .all();
  return { ...order, items };
}

export function createOrder(order: NewPurchase): PurchaseOrder {
  const { items, ...columns } = readInput(newPurchase, order);
  return transaction(() => {
    // The order must be inserted before its lines, because they store its id.
    const created = db.insert(purchaseOrders).values(columns).returning().get();
    for (const line of items) saveLine(created.id, line);
    return created;
  });
}

/**
 * Makes the stored lines equal to `items`: lines with a known id are updated, lines without one
 * are added, and stored lines missing from `items` are deleted.
 */
export function updateOrder(id: number, change: PurchaseChange): PurchaseOrderDetails {
  const { items, updatedAt, ...columns } = readInput(purchaseChange, change);
  return transaction(() => {
    const order = requireOrder(id);
    if (order.status !== 'draft') throw new Refusal('Apenas rascunhos podem ser editados');
    refuseIfChanged(order, updatedAt);
    changeOrder(id, columns);
    const kept = items.flatMap((line) => line.id ?? []);
    // Must run before `saveLine`, because the ids of newly added lines aren't in `kept` and would
    // be deleted, too.
    db.delete(purchaseOrderItems)
      .where(and(eq(purchaseOrderItems.purchaseOrderId, id), notInArray(purchaseOrderItems.id, kept)))
      .run();
    for (const line of items) saveLine(id, line);
    return getOrder(id);
  });
}

/** Converts a line to the product's stock unit: 2 boxes at R$ 54 become 24 bottles at R$ 4.50 if `perUnit` is 12. */
export function convertLine(conversion: LineConversion): PurchaseOrderDetails {
  const { id, lineId, perUnit, updatedAt } = readInput(lineConversion, conversion);
  return transaction(() => {
    const order = requireOrder(id);
    // A partly received order can still be converted, which is why the received quantity is
    // converted along with the ordered one.
    if (order.status !== 'draft' && order.status !== 'partial') throw new Refusal('Este pedido já foi encerrado');
    refuseIfChanged(order, updatedAt);
    // Searching only the order's own lines means that a `lineId` from another order is refused.
    const line = getOrder(id).items.find((item) => item.id === lineId);
    if (!line?.product) throw new Refusal('Este item não está vinculado ao estoque');
    // `totalCost` isn't set, because quantity and price change inversely: 2 * 54 and 24 * 4.50 are
    // both 108.
    db.update(purchaseOrderItems)
      .set({
        unit: line.product.stockUnit,
        quantityOrdered: roundQuantity(line.quantityOrdered * perUnit),
        quantityReceived: roundQuantity(line.quantityReceived * perUnit),
        unitCost: roundUnitCost(line.unitCost / perUnit),
        updatedAt: new Date().toISOString(),
      })
      .where(eq(purchaseOrderItems.id, lineId))
      .run();
    // The empty change only renews `updatedAt`, so that a screen still showing the old unit is
    // refused.
    changeOrder(id, {});
    return getOrder(id);
  });
}

/** Cancels an order. The goods that were received so far stay in the stock. */
export function cancelOrder(id: number): void {
  transaction(() => {
    if (requireOrder(id).status === 'received') throw new Refusal('Não é possível cancelar um pedido já recebido');
    changeOrder(id, { status: 'cancelled' });
  });
}

export function requireOrder(id: number): PurchaseOrder {
  const order = db.select().from(purchaseOrders).where(eq(purchaseOrders.id, id)).get();
  if (!order) throw new Refusal('Pedido não encontrado');
  return order;
}

/**
 * Skips the check if the caller sends no `updatedAt`. The texts must be identical, so pass the
 * value on exactly as it was read.
 */
export function refuseIfChanged(order: PurchaseOrder, seenUpdatedAt: string | undefined): void {
  if (seenUpdatedAt && seenUpdatedAt !== order.updatedAt)
    throw new Refusal('Este pedido mudou em outra tela. Abra-o de novo.');
}

export function changeOrder(id: number, change: Partial<typeof purchaseOrders.$inferInsert>): void {
  db.update(purchaseOrders)
    .set({ ...change, updatedAt: new Date().toISOString() })
    .where(eq(purchaseOrders.id, id))
    .run();
  // Must follow the update: `withdrawPrices` ignores cancelled orders when it looks for other
  // prices, and would otherwise find this order's again.
  if (change.status === 'cancelled') withdrawPrices(id);
}

function saveLine(purchaseOrderId: number, { id, ...line }: z.output<typeof purchaseLine>): void {
  // The derived columns come after the spread, so they replace values of the same name in the
  // line.
  const columns = {
    ...line,
    totalCost: costOf(line.quantityOrdered, line.unitCost),
    matchStatus: line.productId ? ('matched' as const) : ('unmatched' as const),
  };
  // A missing id becomes 0 so that the update finds no row and the line is inserted below. The
  // same happens to an id from another order, whose line stays untouched.
  const isOfOrder = and(eq(purchaseOrderItems.id, id ?? 0), eq(purchaseOrderItems.purchaseOrderId, purchaseOrderId));
  const { changes } = db
    .update(purchaseOrderItems)
    .set({ ...columns, updatedAt: new Date().toISOString() })
    .where(isOfOrder)
    .run();
  if (changes === 0) {
    db.insert(purchaseOrderItems)
      .values({ ...columns, purchaseOrderId })
      .run();
  }
}
