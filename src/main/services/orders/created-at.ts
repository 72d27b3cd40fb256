import { passedSince } from '@main/utils/clock';
import { orders } from '@shared/db/schema';
import type { Order } from '@shared/types/records';
import { parseUtc } from '@shared/utils/dates';
import { isFinalStatus } from '@shared/utils/status.utils';
import { type SQL, sql } from 'drizzle-orm';

/**
 * The column holds two date formats, so this converts them to one. The indexes on orders use exactly this expression.
 */
export const createdAt: SQL<string> = sql<string>`datetime(${orders.createdAt})`;

/** A time in the same format as `createdAt`, to compare the two. */
export const instant = (time: string): SQL<string> => sql<string>`datetime(${time})`;

const MEAL_MS = 6 * 60 * 60_000;

/** Some restaurants never mark orders as delivered, so an order counts as finished after 6 hours. */
const isFromEarlierMeal = (order: Order): boolean => passedSince(parseUtc(order.createdAt)) > MEAL_MS;

/** True if an order is finished or more than 6 hours old. The customer's next message is then about a new order. */
export const isOver = (order: Order): boolean => isFinalStatus(order.status) || isFromEarlierMeal(order);

const STILL_WANTED_MS = 12 * 60 * 60_000;

export const wasDueLongAgo = ({ deliveryDateTime, createdAt: orderedAt }: Order, printQueuedAt = 0): boolean =>
  [parseUtc(orderedAt), parseUtc(deliveryDateTime || orderedAt), printQueuedAt].every(
    (time) => passedSince(time) > STILL_WANTED_MS,
  );
