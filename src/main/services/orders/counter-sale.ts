import { afterCommit, db } from '@main/db';
import { readSetting } from '@main/db/settings';
import { announce } from '@main/events';
import type { FinalizeSaleRequest } from '@shared/channels/pos';
import { tables } from '@shared/db/schema';
import type { Order } from '@shared/types/records';
import type { OrderType } from '@shared/types/values';
import { eq } from 'drizzle-orm';

import { refuseIfOrdered } from '../ai/session';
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
  if (sale.conversationId) refuseIfOrdered(sale.conversationId);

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
