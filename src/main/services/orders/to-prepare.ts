import { afterCommit, db } from '@main/db';
import { announce } from '@main/events';
import { orders } from '@shared/db/schema';
import { toSqlUtc } from '@shared/utils/dates';
import { KITCHEN_STATUSES } from '@shared/utils/order-flow';
import { and, eq, inArray, or, sql } from 'drizzle-orm';

import { createdAt } from './created-at';

/**
 * Guests may pay for their last coffee before it comes. After an hour they have had it: where the kitchen goes by paper,
 * nobody says so. By status and time, an index finds them among years of orders.
 */
const isPaidAhead = and(
  eq(orders.isPaidAhead, true),
  eq(orders.status, 'delivered'),
  sql`${createdAt} > datetime('now', '-1 hour')`,
);

/** What the kitchen has to do. */
export const isToPrepare = or(inArray(orders.status, KITCHEN_STATUSES), isPaidAhead);

export const isStillToPrepare = (orderId: number): boolean =>
  db
    .select({ id: orders.id })
    .from(orders)
    .where(and(eq(orders.id, orderId), isToPrepare))
    .get() !== undefined;

/** Answers whether the kitchen still had it to do. */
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
