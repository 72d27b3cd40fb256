import { afterCommit, db } from '@main/db';
import { announce } from '@main/events';
import { orders } from '@shared/db/schema';
import { toSqlUtc } from '@shared/utils/dates';
import { KITCHEN_STATUSES } from '@shared/utils/order-flow';
import { and, eq, inArray, or, sql } from 'drizzle-orm';

import { createdAt } from './created-at';

/**
 * Selects paid orders that the kitchen must still prepare. Their status is `delivered`, because paying a table's bill
 * sets all its orders to this status.
 */
const isPaidAhead = and(
  eq(orders.isPaidAhead, true),
  eq(orders.status, 'delivered'),
  // Only include orders from the last hour. Some kitchens never mark an order as ready, so it would otherwise count as
  // unprepared forever.
  sql`${createdAt} > datetime('now', '-1 hour')`,
);

export const isToPrepare = or(inArray(orders.status, KITCHEN_STATUSES), isPaidAhead);

export const isStillToPrepare = (orderId: number): boolean =>
  db
    .select({ id: orders.id })
    .from(orders)
    .where(and(eq(orders.id, orderId), isToPrepare))
    .get() !== undefined;

export function finishPaidAhead(orderId: number): boolean {
  const now = toSqlUtc(new Date());
  const { changes } = db
    .update(orders)
    .set({ readyAt: now, deliveredAt: now, isPaidAhead: false })
    .where(and(eq(orders.id, orderId), isPaidAhead))
    .run();
  if (changes > 0) afterCommit(() => announce('order:statusChanged', { orderId }));
  return changes > 0;
}
