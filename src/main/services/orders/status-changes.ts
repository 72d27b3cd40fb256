import { afterCommit, db, transaction } from '@main/db';
import { announce } from '@main/events';
import { cashierService } from '@main/services/cashier.service';
import { customers, orders } from '@shared/db/schema';
import type { Outcome } from '@shared/types/outcome';
import type { Order } from '@shared/types/records';
import type { Canceller, OrderStatus } from '@shared/types/values';
import { toSqlUtc } from '@shared/utils/dates';
import { isStatusAdvance } from '@shared/utils/status.utils';
import { eq, sql } from 'drizzle-orm';

import { printConfirmedOrder } from './auto-print';
import { queueStatusMessages } from './status-outbox';
import { holdsStock, moveStock } from './stock';
import { finishPaidAhead } from './to-prepare';

export interface StatusChangeOptions {
  /** Why the order is cancelled. Only for the status `cancelled`. */
  reason?: string;
  /** Who cancels the order. The default is the restaurant. */
  cancelledBy?: Canceller;
  /** True if the change came from the marketplace itself, so it needn't be sent there. */
  skipExternalSync?: boolean;
}

const TIME_FIELDS = {
  confirmed: 'confirmedAt',
  ready: 'readyAt',
  delivering: 'deliveringAt',
  delivered: 'deliveredAt',
} as const;

/**
 * Changes an order's status, with everything that follows from it: stock, register, printing, and messages to the
 * marketplace and the customer.
 */
export function updateStatus(orderId: number, status: OrderStatus, options: StatusChangeOptions = {}): Outcome {
  return transaction(() => {
    const order = db.select().from(orders).where(eq(orders.id, orderId)).get();
    if (!order) return { success: false, error: 'Order not found', code: 'order_not_found' };
    if (status === 'ready' && finishPaidAhead(order.id)) return { success: true };
    if (!isStatusAdvance(order.status, status)) {
      return { success: false, error: 'Status transition not allowed', code: 'status_not_allowed' };
    }

    if (status === 'cancelled') cashierService.bookRefund(order.id);
    writeStatus(order, status, options.reason);
    if (status === 'delivered' && order.customerId) addToSpending(order.customerId, order.total);
    if (holdsStock(status) && !holdsStock(order.status)) moveStock(order.id, 'decrement');
    if (holdsStock(order.status) && !holdsStock(status)) moveStock(order.id, 'increment');
    tellOfStatus(order, status, options);
    return { success: true };
  });
}

function writeStatus(order: Order, status: OrderStatus, reason: string | undefined): void {
  const { id, orderType, paymentStatus, confirmedAt, readyAt } = order;
  const now = toSqlUtc(new Date());
  const timeField = status in TIME_FIELDS ? TIME_FIELDS[status as keyof typeof TIME_FIELDS] : undefined;
  db.update(orders)
    .set({
      status,
      updatedAt: now,
      // An order that is being prepared counts as confirmed, even if staff have skipped that step.
      ...(status === 'preparing' && !confirmedAt && { confirmedAt: now }),
      ...(timeField && { [timeField]: now }),
      ...(status === 'cancelled' && reason && { cancelReason: reason }),
      isPaidAhead: status === 'delivered' && orderType === 'table' && paymentStatus === 'paid' && !readyAt,
    })
    .where(eq(orders.id, id))
    .run();
}

/** Adds to the total of a customer's delivered orders. A negative amount lowers it, such as after a refund. */
export const addToSpending = (customerId: number, amount: number) =>
  db
    .update(customers)
    .set({ totalSpent: sql`round(${customers.totalSpent} + ${amount}, 2)` })
    .where(eq(customers.id, customerId))
    .run();

/**
 * Announces the new status, and queues printouts and messages. Call it in the transaction that changes the status, so
 * that a rollback drops them too.
 */
function tellOfStatus(order: Order, status: OrderStatus, options: StatusChangeOptions): void {
  const { cancelledBy = 'restaurant', skipExternalSync = false } = options;
  const { id: orderId, waiterId, tableNumber, orderType } = order;
  if (status === 'cancelled') afterCommit(() => announceCancellation(order, cancelledBy));
  afterCommit(() => announce('order:statusChanged', { orderId, status, waiterId, tableNumber }));
  if (orderType === 'table') afterCommit(() => announce('tables:updated', { tableNumber: tableNumber ?? undefined }));
  if (status === 'confirmed') printConfirmedOrder({ ...order, status });
  queueStatusMessages(order, status, {
    skipOutlet: skipExternalSync,
    // A customer who cancels in the chat is answered there at once, so they need no second message.
    skipCustomer: status === 'cancelled' && cancelledBy === 'customer',
  });
}

function announceCancellation({ id, externalId, source }: Order, cancelledBy: Canceller): void {
  const displayId = externalId?.slice(0, 8) || String(id);
  announce('notification:new', {
    type: 'order_cancelled',
    data: { id, displayId, source, cancelledBy },
    sound: 'cancel_order.wav',
  });
}
