import { afterCommit, db } from '@main/db';
import { announce } from '@main/events';
import { orders } from '@shared/db/schema';
import { toSqlUtc } from '@shared/utils/dates';
import { KITCHEN_STATUSES } from '@shared/utils/order-flow';
import { and, eq, inArray, or, sql } from 'drizzle-orm';

import { createdAt } from './created-at';

/**
 * Matches orders that guests paid for with their table's bill before the kitchen had prepared them, such as a last
 * coffee. The payment has set them to `delivered`, but the kitchen must still prepare them.
 */
const isPaidAhead = and(
  eq(orders.isPaidAhead, true),
  eq(orders.status, 'delivered'),
  // Some kitchens never mark an order as ready. So it counts as prepared an hour after it was placed.
  sql`${createdAt} > datetime('now', '-1 hour')`,
);

export const isToPrepare = or(inArray(orders.status, KITCHEN_STATUSES), isPaidAhead);

export const isStillToPrepare = (orderId: number): boolean =>
  db
    .select({ id: orders.id })
    .from(orders)
    .where(and(eq(orders.id, orderId), isToPrepare))
    .get() !== undefined;

/**
 * Notes that the kitchen has prepared an order that the guests had already paid for. For an order that wasn't paid
 * ahead, it changes nothing and returns false.
 */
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
