import { afterCommit, db, transaction } from '@main/db';
import { announce } from '@main/events';
import { orders } from '@shared/db/schema';
import type { Order } from '@shared/types/records';
import type { Canceller, OrderStatus } from '@shared/types/values';
import { eq } from 'drizzle-orm';

import { orderService } from '../order.service';
import { dropKnownStatuses } from '../orders/status-outbox';

/** Finds an order by the id that its marketplace gave it. */
export const findByExternalId = (externalId: string): Order | undefined =>
  db.select().from(orders).where(eq(orders.externalId, externalId)).get();

/** For a new status, use `followStatus`, which also does what the status requires, such as printing the tickets. */
export function changeOrder(externalId: string, fields: Partial<Order>): void {
  transaction(() => {
    const { changes } = db
      .update(orders)
      .set({ ...fields, updatedAt: new Date().toISOString() })
      .where(eq(orders.externalId, externalId))
      .run();
    if (changes > 0) afterCommit(() => announce('orders:updated', null));
  });
}

/** The `externalStatus` of an order that has ended for the marketplace. It accepts no further status for this order. */
export const CONCLUDED = 'CONCLUDED';

export function conclude(externalId: string): boolean {
  const order = findByExternalId(externalId);
  const isPaidToIfood = order?.paymentMethod === 'ifood_online';
  if (order?.paymentStatus !== 'pending' || isPaidToIfood) return followStatus(externalId, 'delivered');
  // Staff needn't enter the customer's delivery code any more: the marketplace doesn't check it after the order's end.
  changeOrder(externalId, { externalStatus: CONCLUDED, handshakeValidationType: null });
  // The customer still has to pay, so the order stays on the board until staff have taken the money.
  return followStatus(externalId, order.orderType === 'delivery' ? 'delivering' : 'ready');
}

/**
 * Takes over a status from the marketplace, without sending it back there. Returns true if the order's status changed.
 */
export function followStatus(externalId: string, status: OrderStatus, cancelledBy?: Canceller): boolean {
  const order = findByExternalId(externalId);
  if (!order) return false;
  dropKnownStatuses(order.id, status);
  return orderService.updateStatus(order.id, status, { cancelledBy, skipExternalSync: true }).success;
}
