import { afterCommit, db, transaction } from '@main/db';
import { announce } from '@main/events';
import { orders } from '@shared/db/schema';
import type { Order } from '@shared/types/records';
import type { Canceller, OrderStatus } from '@shared/types/values';
import { eq } from 'drizzle-orm';

import { orderService } from '../order.service';
import { dropKnownStatuses } from '../orders/status-outbox';

/** Orders by the numbers that marketplaces give them. */
export const findByExternalId = (externalId: string): Order | undefined =>
  db.select().from(orders).where(eq(orders.externalId, externalId)).get();

/** For what no status says: what an order costs, and what its customer wants. */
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

/** What a marketplace counts as concluded: it wants to hear of no further step. */
export const CONCLUDED = 'CONCLUDED';

/**
 * For the marketplace the order has come to its end. One that is to be paid at the door stays on the board until somebody
 * has taken the money. Answers whether the order moved.
 */
export function conclude(externalId: string): boolean {
  const order = findByExternalId(externalId);
  // iFood owes what it names no way to pay for.
  const isPaidToIfood = order?.paymentMethod === 'ifood_online';
  if (order?.paymentStatus !== 'pending' || isPaidToIfood) return followStatus(externalId, 'delivered');
  // The marketplace checks no code any more.
  changeOrder(externalId, { externalStatus: CONCLUDED, handshakeValidationType: null });
  return followStatus(externalId, order.orderType === 'delivery' ? 'delivering' : 'ready');
}

/** Follows the marketplace, which isn't told again. Answers whether the order moved. */
export function followStatus(externalId: string, status: OrderStatus, cancelledBy?: Canceller): boolean {
  const order = findByExternalId(externalId);
  if (!order) return false;
  dropKnownStatuses(order.id, status);
  return orderService.updateStatus(order.id, status, { cancelledBy, skipExternalSync: true }).success;
}
