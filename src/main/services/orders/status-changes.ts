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
import { noteStatusChange } from './status-outbox';
import { holdsStock, moveStock } from './stock';
import { finishPaidAhead } from './to-prepare';

export interface StatusChangeOptions {
  /** Why an order is cancelled. */
  reason?: string;
  /** Who calls it off. */
  cancelledBy?: Canceller;
  /** The marketplace knows of the change: it isn't told again. */
  skipExternalSync?: boolean;
}

const TIME_FIELDS = {
  confirmed: 'confirmedAt',
  ready: 'readyAt',
  delivering: 'deliveringAt',
  delivered: 'deliveredAt',
} as const;

/** The one way in which an order of any channel moves on. */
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
      // Preparing has no time of its own; where it came first, it confirms the order.
      ...(status === 'preparing' && !confirmedAt && { confirmedAt: now }),
      ...(timeField && { [timeField]: now }),
      ...(status === 'cancelled' && reason && { cancelReason: reason }),
      isPaidAhead: status === 'delivered' && orderType === 'table' && paymentStatus === 'paid' && !readyAt,
    })
    .where(eq(orders.id, id))
    .run();
}

/** What a customer's delivered orders came to. */
export const addToSpending = (customerId: number, amount: number) =>
  db
    .update(customers)
    .set({ totalSpent: sql`round(${customers.totalSpent} + ${amount}, 2)` })
    .where(eq(customers.id, customerId))
    .run();

/** Each after the commit and by itself: one that fails keeps none of the others back. */
function tellOfStatus(order: Order, status: OrderStatus, options: StatusChangeOptions): void {
  const { cancelledBy = 'restaurant', skipExternalSync = false } = options;
  const { id: orderId, waiterId, tableNumber, orderType } = order;
  if (status === 'cancelled') afterCommit(() => announceCancellation(order, cancelledBy));
  afterCommit(() => announce('order:statusChanged', { orderId, status, waiterId, tableNumber }));
  if (orderType === 'table') afterCommit(() => announce('tables:updated', { tableNumber: tableNumber ?? undefined }));
  if (status === 'confirmed') printConfirmedOrder({ ...order, status });
  noteStatusChange(order, status, {
    skipOutlet: skipExternalSync,
    // Whoever called it off in the chat has their answer there.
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
