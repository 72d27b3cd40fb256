/*
 * Completes the sale of a cart, from the screen or from a customer's conversation. It reads the
 * request, answers a repeated one with the order it already made, and passes the rest to
 * `placeOrder` with a callback that queues the papers. That callback runs inside the transaction
 * of `placeOrder`, so changes to the table wait for the commit.
 */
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

/** Turns a cart into an order that is already confirmed, so the kitchen can start. */
export function finalizeSale(request: FinalizeSaleRequest, sender?: Sender): { success: true; orderId: number } {
  const sale = readOrderFields(request.order, sender);
  const lines = readLines(request.items);
  // Must come before `refuseIfSold`: a repeated request gets the id of its first order as a
  // success, where that check could refuse it as already sold.
  const sold = findRequest(sale.requestId);
  if (sold) return { success: true, orderId: sold.id };
  if (sale.conversationId) refuseIfSold(sale.conversationId);

  // A payment method without a payment status means the sale is paid; with neither, it is pending.
  // `placeOrder` can still raise 'confirmed' to 'ready' if nothing needs preparation.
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
    // After the commit, so a sale that is rolled back doesn't leave its table occupied.
    if (orderType === 'table' && tableNumber) afterCommit(() => occupyTable(tableNumber));
    // This doesn't call `printConfirmedOrder`, because sales at the counter have their own setting for receipts.
    printAutomatically(order, { receipt: !request.silent && wantsSaleReceipt(orderType) });
  };
  return placeOrder(fields, lines, { sender, billTotal: request.billTotal, print });
}

/**
 * Refuses only if the conversation has a session with an empty cart and an order exists. Without a
 * session, `undefined !== 0` ends the check early. The message names the newest order.
 */
function refuseIfSold(conversationId: number): void {
  refuseIfOrdered(conversationId);
  // A sale empties the cart. So if the cart has items, they haven't been sold yet.
  if (findSession(conversationId)?.cart.length !== 0) return;
  const ofThis = eq(orders.conversationId, conversationId);
  const sold = db.select({ id: orders.id }).from(orders).where(ofThis).orderBy(desc(orders.id)).limit(1).get();
  if (sold) throw new Refusal(`O pedido desta conversa já foi feito: #${sold.id}`);
}

function occupyTable(number: number): void {
  db.update(tables)
    .set({ status: 'occupied', updatedAt: new Date().toISOString() })
    .where(eq(tables.number, number))
    .run();
  announce('tables:updated', { tableNumber: number });
}

/**
 * Without a counter setting, the general one decides: in 'delivery' mode a pickup sale then gets
 * no receipt.
 */
function wantsSaleReceipt(orderType: OrderType | undefined): boolean {
  const config = readSetting('printer_config');
  return config?.autoPrintCounter === undefined ? wantsReceipt(orderType) : config.autoPrintCounter === true;
}
