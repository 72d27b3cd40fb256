import { passedSince } from '@main/utils/clock';
import { orders } from '@shared/db/schema';
import type { Order } from '@shared/types/records';
import { parseUtc } from '@shared/utils/dates';
import { isFinalStatus } from '@shared/utils/status.utils';
import { type SQL, sql } from 'drizzle-orm';

import { MEAL_MS } from '../customers/lifetimes';

/**
 * When an order was created, in one form, whichever form is stored: as text the two don't compare. It is what the
 * indexes on orders hold, so that sorting and filtering by it read only the rows they need.
 */
export const createdAt: SQL<string> = sql<string>`datetime(${orders.createdAt})`;

/** Any stored form of a time as `createdAt` has it. */
export const instant = (time: string): SQL<string> => sql<string>`datetime(${time})`;

/** Not everybody says on the board that an order was delivered. By the next day it was. */
const isFromEarlierMeal = (order: Order): boolean => passedSince(parseUtc(order.createdAt)) > MEAL_MS;

/** Nothing more will become of it: what its customer orders then is another order. */
export const isOver = (order: Order): boolean => isFinalStatus(order.status) || isFromEarlierMeal(order);

const STILL_WANTED_MS = 12 * 60 * 60_000;

/**
 * What is left on the board overnight was eaten, whatever becomes of it there. What was ordered days ago for tonight
 * wasn't, nor what somebody has asked for since.
 */
export const wasDueLongAgo = ({ deliveryDateTime, createdAt: orderedAt }: Order, askedForAt = 0): boolean =>
  // A marketplace's clock says when it is due, and ours may be a day ahead.
  [parseUtc(orderedAt), parseUtc(deliveryDateTime || orderedAt), askedForAt].every(
    (time) => passedSince(time) > STILL_WANTED_MS,
  );
