/*
 * Books deliveries against purchase orders. Each delivered line raises its received quantity, goes
 * into the stock and updates the supplier's price for the product. The lines also report how their
 * new prices change the order's total, and the order's status and totals are written after all of
 * them are booked.
 */
import { db } from '@main/db';
import { once } from '@main/db/once';
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { PurchaseOrderDetails } from '@shared/channels/purchase';
import { purchaseOrderItems } from '@shared/db/schema';
import { type GoodsReceipt, goodsReceipt } from '@shared/schemas/purchasing';
import { stockUser } from '@shared/schemas/stock';
import type { PurchaseOrder } from '@shared/types/records';
import { sumMoney } from '@shared/utils/money';
import { costOf, formatDecimal, pendingQuantity, roundQuantity } from '@shared/utils/stock';
import { eq } from 'drizzle-orm';

import { stockService } from '../stock.service';
import { changeOrder, getOrder, refuseIfChanged, requireOrder } from './orders';
import { linkProduct } from './product-links';

/** Adds an order's delivered goods to the stock, but only once if the same request is sent twice. */
export function receiveOrder(receipt: GoodsReceipt, user?: string): PurchaseOrderDetails {
  const { id, items, updatedAt, requestId } = readInput(goodsReceipt, receipt);
  const receivedBy = readInput(stockUser, user);
  // If `once` skips a repeated request, `getOrder` below still returns the order's current state.
  once(requestId, () => {
    const order = requireOrder(id);
    if (order.status === 'received') throw new Refusal('Este pedido já foi recebido completamente');
    if (order.status === 'cancelled') throw new Refusal('Não é possível receber um pedido cancelado');
    refuseIfChanged(order, updatedAt);
    // Single lines may have a quantity of 0, but not all of them.
    if (!items.some(({ quantityReceived }) => quantityReceived > 0)) throw new Refusal('Informe o que chegou.');
    const surcharges = items.map((item) => receiveLine(order, item, receivedBy));
    // Reads the lines again after booking. Lines that the receipt doesn't mention count, too, so
    // the order stays partial while they are pending.
    const isComplete = getOrder(id).items.every((line) => pendingQuantity(line) === 0);
    changeOrder(id, {
      status: isComplete ? 'received' : 'partial',
      subtotal: sumMoney([order.subtotal, ...surcharges]),
      totalCost: sumMoney([order.totalCost, ...surcharges]),
      receivedAt: new Date().toISOString(),
      receivedBy,
    });
  });
  return getOrder(id);
}

type Arrival = GoodsReceipt['items'][number];

/** Adds one line's delivered goods to the stock. Returns by how much the order's total changes. */
function receiveLine(order: PurchaseOrder, { id, quantityReceived, unitCost }: Arrival, user?: string): number {
  const line = db.select().from(purchaseOrderItems).where(eq(purchaseOrderItems.id, id)).get();
  // An unknown line or one from another order is skipped and doesn't change the total.
  if (line?.purchaseOrderId !== order.id) return 0;
  const pending = pendingQuantity(line);
  // If more goods are entered than are still to come, the same goods were probably booked on another screen already.
  if (roundQuantity(quantityReceived - pending) > 0) {
    throw new Refusal(
      `${line.itemName}: parte já foi recebida em outra tela; faltam só ${formatDecimal(pending)} ${line.unit}. Abra o pedido de novo.`,
    );
  }
  const received = roundQuantity(line.quantityReceived + quantityReceived);
  // The new price applies to earlier deliveries of the line as well: after 4 and then 6 pieces,
  // the last at 5.00, `totalCost` is 10 * 5.00 = 50.00.
  db.update(purchaseOrderItems)
    .set({
      quantityReceived: received,
      unitCost,
      totalCost: costOf(received, unitCost),
      updatedAt: new Date().toISOString(),
    })
    .where(eq(purchaseOrderItems.id, id))
    .run();
  const { productId } = line;
  const { supplierId, invoiceDate } = order;
  // Lines without a linked product are marked as received, but don't reach the stock.
  if (productId && quantityReceived > 0) {
    stockService.receivePurchaseStock(order.id, [{ productId, quantityReceived, unitCost, invoiceDate }], user);
    if (supplierId) linkProduct({ supplierId, productId, data: { unitCost } }, order);
  }
  // The new price counts for everything that was pending, not just for what arrived. With 10
  // pending at 5.00 and 4 arriving at 6.00, the total rises by 60 - 50 = 10. The line then holds
  // 6.00, so the remaining 6 add nothing if they arrive at that price.
  return costOf(pending, unitCost) - costOf(pending, line.unitCost);
}
