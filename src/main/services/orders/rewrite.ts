import { afterCommit, db, transaction } from '@main/db';
import { announce } from '@main/events';
import { loggerService } from '@main/services/logger.service';
import { Refusal } from '@main/utils/errors';
import type { NewOrderLine } from '@shared/channels/orders';
import { orderItems, orders } from '@shared/db/schema';
import type { OrderFields } from '@shared/schemas/orders';
import { eq } from 'drizzle-orm';

import { findMenuProducts, sumsOf, withoutMissingProducts, writeLines } from './lines';
import { readLines, readOrderFields } from './order-fields';
import { holdsStock, moveStock, refuseIfShort } from './stock';

export interface OrderRewrite {
  order: OrderFields;
  items: NewOrderLine[];
}

/** Replaces an order's lines and the given fields, when the customer changes the order in the WhatsApp chat. */
export function updateOrderFull(orderId: number, rewrite: OrderRewrite): { success: true; orderId: number } {
  const fields = readOrderFields(rewrite.order);
  const lines = readLines(rewrite.items);
  transaction(() => {
    const before = db.select().from(orders).where(eq(orders.id, orderId)).get();
    if (!before) throw new Refusal('Pedido não encontrado');

    db.update(orders)
      .set({ ...fields, ...sumsOf(lines, { ...before, ...fields }), updatedAt: new Date().toISOString() })
      .where(eq(orders.id, orderId))
      .run();
    loggerService.info('ORDER_SERVICE', `Pedido #${orderId} atualizado. Iniciando atualização de itens...`);
    if (holdsStock(before.status)) moveStock(orderId, 'increment');
    refuseIfShort(lines);
    db.delete(orderItems).where(eq(orderItems.orderId, orderId)).run();
    writeLines(orderId, withoutMissingProducts(lines, findMenuProducts(lines)));
    if (holdsStock(fields.status ?? before.status)) moveStock(orderId, 'decrement');
    afterCommit(() => announce('order:statusChanged', { orderId }));
  });
  return { success: true, orderId };
}
