import { passedSince } from '@main/utils/clock';
import { orders } from '@shared/db/schema';
import type { Order } from '@shared/types/records';
import { parseUtc } from '@shared/utils/dates';
import { isFinalStatus } from '@shared/utils/status.utils';
import { type SQL, sql } from 'drizzle-orm';

/**
 * When an order was created, as "2026-12-25 21:30:00" in UTC. The column holds two date formats, which can't be
 * compared as text. The indexes on orders use exactly this expression, so sorting and filtering by it is fast.
 */
export const createdAt: SQL<string> = sql<string>`datetime(${orders.createdAt})`;

/** A time in the same format as `createdAt`, to compare the two. */
export const instant = (time: string): SQL<string> => sql<string>`datetime(${time})`;

const MEAL_MS = 6 * 60 * 60_000;

/**
 * True if the order is more than 6 hours old. Some restaurants never mark orders as delivered, so such an old order
 * counts as finished, whatever its status says.
 */
const isFromEarlierMeal = (order: Order): boolean => passedSince(parseUtc(order.createdAt)) > MEAL_MS;

/** True if an order is finished or more than 6 hours old. The customer's next message is then about a new order. */
export const isOver = (order: Order): boolean => isFinalStatus(order.status) || isFromEarlierMeal(order);

const STILL_WANTED_MS = 12 * 60 * 60_000;

/**
 * True if an order's papers and messages aren't useful any more: more than 12 hours have passed since it was created,
 * since its scheduled delivery time, and since `askedForAt`, when the paper was requested.
 */
export const wasDueLongAgo = ({ deliveryDateTime, createdAt: orderedAt }: Order, askedForAt = 0): boolean =>
  // If this computer's clock is a day ahead, a new order's delivery time seems to be long past. `askedForAt` was read
  // from that clock, so it shows that the paper was requested just now.
  [parseUtc(orderedAt), parseUtc(deliveryDateTime || orderedAt), askedForAt].every(
    (time) => passedSince(time) > STILL_WANTED_MS,
  );
