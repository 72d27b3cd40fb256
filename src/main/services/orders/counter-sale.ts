import { afterCommit, db } from '@main/db';
import { readSetting } from '@main/db/settings';
import { announce } from '@main/events';
import type { OrderDetails } from '@shared/channels/orders';
import type { FinalizeSaleRequest } from '@shared/channels/pos';
import { tables } from '@shared/db/schema';
import { eq } from 'drizzle-orm';

import { printAutomatically, wantsReceipt } from './auto-print';
import { createOrder } from './creation';
import { getOrder } from './records';

/** Turns a cart into an order that the kitchen starts at once. */
export function finalizeSale({ order, items, silent = false }: FinalizeSaleRequest): {
  success: true;
  orderId: number;
} {
  const tableNumber = Number(order.tableNumber) || null;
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
  afterCommit(() => printSale(sale.orderId, silent));
  return sale;
}

function occupyTable(number: number): void {
  db.update(tables)
    .set({ status: 'occupied', updatedAt: new Date().toISOString() })
    .where(eq(tables.number, number))
    .run();
  announce('tables:updated', { tableNumber: number });
}

function printSale(orderId: number, silent: boolean): void {
  const order = getOrder(orderId);
  if (order) printAutomatically(order, { receipt: !silent && wantsSaleReceipt(order) });
}

/** The counter may have its own switch; a table's sale follows the same rule here. */
function wantsSaleReceipt(order: OrderDetails): boolean {
  const config = readSetting<{ autoPrintCounter?: unknown } | null>('printer_config');
  return config?.autoPrintCounter === undefined ? wantsReceipt(order) : config.autoPrintCounter === true;
}
