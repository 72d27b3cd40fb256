import { afterCommit, db } from '@main/db';
import { readSetting } from '@main/db/settings';
import { announce } from '@main/events';
import { Refusal } from '@main/utils/errors';
import type { FinalizeSaleRequest } from '@shared/channels/pos';
import { orders, tables } from '@shared/db/schema';
import type { Order } from '@shared/types/records';
import type { OrderType } from '@shared/types/values';
import { desc, eq } from 'drizzle-orm';

import { findSession, refuseIfOrdered } from '../ai/session';
import { printAutomatically, wantsReceipt } from './auto-print';
import { placeOrder } from './creation';
import { type NewOrder, readLines, readOrderFields, type Sender } from './order-fields';
import { findRequest } from './records';

/** Turns a cart into an order that the kitchen starts at once. */
export function finalizeSale(request: FinalizeSaleRequest, sender?: Sender): { success: true; orderId: number } {
  const sale = readOrderFields(request.order, sender);
  const lines = readLines(request.items);
  const sold = findRequest(sale.requestId);
  if (sold) return { success: true, orderId: sold.id };
  if (sale.conversationId) refuseIfSold(sale.conversationId);

  const fields: NewOrder = {
    ...sale,
    source: sale.source || 'counter',
    tableNumber: sale.tableNumber || null,
    paymentStatus: sale.paymentStatus || (sale.paymentMethod ? 'paid' : 'pending'),
    changeFor: sale.changeFor || null,
    status: 'confirmed',
    confirmedAt: new Date().toISOString(),
  };
  const print = (order: Order) => {
    const { orderType, tableNumber } = order;
    if (orderType === 'table' && tableNumber) afterCommit(() => occupyTable(tableNumber));
    // The receipt has a rule of its own here.
    printAutomatically(order, { receipt: !request.silent && wantsSaleReceipt(orderType) });
  };
  return placeOrder(fields, lines, { sender, billTotal: request.billTotal, print });
}

/** Two people may look at one chat's cart. Once the first has sold it, it is empty, which the other may not see yet. */
function refuseIfSold(conversationId: number): void {
  refuseIfOrdered(conversationId);
  if (findSession(conversationId)?.cart.length !== 0) return;
  const ofThis = eq(orders.conversationId, conversationId);
  const sold = db.select({ id: orders.id }).from(orders).where(ofThis).orderBy(desc(orders.id)).limit(1).get();
  if (sold) throw new Refusal(`O carrinho desta conversa já foi vendido: pedido #${sold.id}`);
}

function occupyTable(number: number): void {
  db.update(tables)
    .set({ status: 'occupied', updatedAt: new Date().toISOString() })
    .where(eq(tables.number, number))
    .run();
  announce('tables:updated', { tableNumber: number });
}

/** The counter may have its own switch; a table's sale follows the same rule here. */
function wantsSaleReceipt(orderType: OrderType | undefined): boolean {
  const config = readSetting('printer_config');
  return config?.autoPrintCounter === undefined ? wantsReceipt(orderType) : config.autoPrintCounter === true;
}
