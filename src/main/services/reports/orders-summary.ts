import { orders } from '@shared/db/schema';
import { ORDER_SOURCES, type OrderSource } from '@shared/types/values';
import { and, eq, type SQL, sql } from 'drizzle-orm';

import { countOf, isOrder } from '../finance/sales';

type TimeColumn = typeof orders.confirmedAt | typeof orders.readyAt | typeof orders.deliveredAt;

/** The average minutes between two steps of an order, such as from `confirmedAt` to `readyAt`. */
export const averageMinutes = (from: TimeColumn, to: TimeColumn): SQL<number> =>
  sql<number>`ifnull(avg(unixepoch(${to}) - unixepoch(${from})), 0)`.mapWith((seconds) => Math.round(seconds / 60));

/**
 * Returns one SQL count for each order source, such as iFood. Each counts only the orders of that source that meet
 * `condition`.
 */
export const countBySource = (condition: SQL = isOrder) =>
  Object.fromEntries(
    ORDER_SOURCES.map((source) => [source, countOf(and(condition, eq(orders.source, source))!)]),
  ) as Record<OrderSource, SQL<number>>;
