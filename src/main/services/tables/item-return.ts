/*
 * Takes a quantity of one item off an open bill. The item's order is loaded with all its lines,
 * the line's cancelled quantity is raised, and the order's totals are then recalculated from the
 * changed lines. Screens and the notification service hear of it only after the commit. The work
 * runs through `once` with the request's id.
 */
import { afterCommit, db } from '@main/db';
import { once } from '@main/db/once';
import { announce } from '@main/events';
import { notificationsService } from '@main/services/notification.service';
import { orderService } from '@main/services/order.service';
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { CancelItemRequest, ReturnedItem } from '@shared/channels/tables';
import { orderItems, orders } from '@shared/db/schema';
import { itemReturn } from '@shared/schemas/tables';
import { remainingQuantity } from '@shared/utils/table-bill';
import { and, eq } from 'drizzle-orm';

import { audit } from './audit';
import { onOpenBill } from './open-bill';
import { settle, updateUnpaidTotals } from './settlement';

/** Takes an ordered item, or some of it, off the bill, for example because the food came cold. */
export function returnItem(request: CancelItemRequest): void {
  const { orderItemId, quantity, reason, userName, requestId } = readInput(itemReturn, request);
  once(requestId, () => {
    const stored = db.select().from(orderItems).where(eq(orderItems.id, orderItemId)).get();
    if (!stored) throw new Refusal('Item não encontrado');
    // The order is looked up with the open bill condition, so an item whose order has been paid or
    // cancelled finds nothing and is refused.
    const [order] = orderService.findOrders(and(eq(orders.id, stored.orderId), onOpenBill));
    if (!order) throw new Refusal(`${stored.productName} não está mais em uma conta aberta. Atualize a tela.`);
    const line = order.items.find(({ id }) => id === orderItemId)!;
    const remaining = remainingQuantity(line);
    // Parts already paid or returned don't count: with 3 ordered, 1 paid and 1 returned, at most 1
    // can be taken back.
    if (quantity > remaining) {
      throw new Refusal(`Quantidade solicitada para cancelamento (${quantity}) maior do que a restante (${remaining})`);
    }

    settle(line, 'cancelledQuantity', quantity);
    // The line holds one reason, so a second return of the same item replaces the first.
    db.update(orderItems).set({ cancelReason: reason }).where(eq(orderItems.id, orderItemId)).run();
    db.update(orders).set({ itemCancelledAlert: true }).where(eq(orders.id, order.id)).run();
    // Needs the quantity set by `settle`. If nothing is left on the order, this also closes it, as
    // cancelled when no part of it was paid.
    updateUnpaidTotals([order]);

    const { tableNumber } = order;
    const { productName } = line;
    const details = `Cancelou ${quantity}x ${productName} da Mesa ${tableNumber}. Motivo: ${reason}`;
    audit('item_cancelled', { tableNumber, userName, details });
    afterCommit(() => tellOfReturn({ orderId: order.id, tableNumber, productName, quantity, reason }));
  });
}

function tellOfReturn(item: ReturnedItem): void {
  const { orderId, tableNumber } = item;
  announce('order:statusChanged', { orderId, status: 'item_cancelled', tableNumber });
  announce('item:cancelled', item);
  announce('tables:updated', { tableNumber: tableNumber ?? undefined });
  notificationsService.notifyReturnedItem(item);
}
