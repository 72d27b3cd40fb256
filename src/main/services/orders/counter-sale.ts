import { afterCommit, db, transaction } from '@main/db';
import { readSetting } from '@main/db/settings';
import { announce } from '@main/events';
import type { FinalizeSaleRequest } from '@shared/channels/pos';
import { orders, tables } from '@shared/db/schema';
import type { OrderType } from '@shared/types/values';
import { eq } from 'drizzle-orm';

import { printAutomatically, wantsReceipt } from './auto-print';
import { createOrder } from './creation';
import { readOrderFields, type Sender } from './order-fields';

/** Turns a cart into an order that the kitchen starts at once. */
export function finalizeSale(request: FinalizeSaleRequest, sender?: Sender): { success: true; orderId: number } {
  const { items, silent = false } = request;
  const order = readOrderFields(request.order, sender);
  const sold = order.requestId ? findSale(order.requestId) : undefined;
  if (sold) return { success: true, orderId: sold.id };

  const tableNumber = order.tableNumber || null;
  return transaction(() => {
    const sale = createOrder({
      order: {
        ...order,
        source: order.source || 'counter',
        tableNumber,
        paymentStatus: order.paymentStatus || (order.paymentMethod ? 'paid' : 'pending'),
        changeFor: order.changeFor || null,
        status: 'confirmed',
        confirmedAt: new Date().toISOString(),
      },
      items,
      // The receipt has a rule of its own here.
      silent: true,
    });
    if (order.orderType === 'table' && tableNumber) afterCommit(() => occupyTable(tableNumber));
    const stored = db.select().from(orders).where(eq(orders.id, sale.orderId)).get()!;
    printAutomatically(stored, { receipt: !silent && wantsSaleReceipt(order.orderType) });
    return sale;
  });
}

const findSale = (requestId: string) =>
  db.select({ id: orders.id }).from(orders).where(eq(orders.requestId, requestId)).get();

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
