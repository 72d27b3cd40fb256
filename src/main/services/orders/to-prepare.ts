import { afterCommit, db } from '@main/db';
import { announce } from '@main/events';
import { orders } from '@shared/db/schema';
import { toSqlUtc } from '@shared/utils/dates';
import { KITCHEN_STATUSES } from '@shared/utils/order-flow';
import { and, eq, inArray, isNull, or, sql } from 'drizzle-orm';

import { createdAt } from './created-at';

/**
 * Guests may pay for their last coffee before it comes. That closes the order, though nobody has cooked it yet. One
 * that was served first is paid later than it was delivered. After an hour they have had it, whoever forgot to say so.
 */
const isPaidAhead = and(
  eq(orders.status, 'delivered'),
  sql`${createdAt} > datetime('now', '-1 hour')`,
  eq(orders.orderType, 'table'),
  eq(orders.isBillPayment, false),
  eq(orders.paymentStatus, 'paid'),
  isNull(orders.readyAt),
  eq(orders.deliveredAt, orders.updatedAt),
);

/** What the kitchen has to do. */
export const isToPrepare = or(inArray(orders.status, KITCHEN_STATUSES), isPaidAhead);

export const isWaitedFor = (orderId: number): boolean =>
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
    .set({ readyAt: now, deliveredAt: now })
    .where(and(eq(orders.id, orderId), isPaidAhead))
    .run();
  if (changes > 0) afterCommit(() => announce('order:statusChanged', { orderId }));
  return changes > 0;
}
