/*
 * Collects the figures of the dashboard. All queries are started together, and "now" is passed in
 * so that today, yesterday and the stuck orders refer to the same moment. Revenue and the chart
 * cover valid sales of a day, while active, stuck and latest orders are looked up regardless of
 * the day they were created.
 */
import { reader } from '@main/db/reader';
import { readSetting } from '@main/db/settings';
import type { DashboardStats, HourOfToday } from '@shared/channels/reports';
import { orderItems, orders } from '@shared/db/schema';
import type { Order } from '@shared/types/records';
import { dayOf, startOfDay, toSqlUtc } from '@shared/utils/dates';
import { sumMoney } from '@shared/utils/money';
import { ACTIVE_STATUSES } from '@shared/utils/order-flow';
import { and, asc, count, desc, eq, inArray, lte, sql } from 'drizzle-orm';

import { isWithin, localTime, type Period, periodOf } from '../finance/period';
import { countOf, isOrder, isSoldLine, sumOf } from '../finance/sales';
import { createdAt } from '../orders/created-at';
import { averageMinutes, countBySource } from './orders-summary';
import { soldIn } from './sales';

const PRODUCTS_SHOWN = 5;
const ORDERS_SHOWN = 10;
const STUCK_SHOWN = 200;
const MINUTE_MS = 60_000;

export async function dashboardStats(now = new Date()): Promise<DashboardStats> {
  const today = periodOf(dayOf(now));
  // Yesterday ends at the very moment today starts, so there is no gap between the two.
  const yesterday = { start: startOfDay(dayOf(now), -1), end: today.start };
  const [chartData, revenueYesterday, summary, activeOrders, topProducts, recentOrders, stuckOrders] =
    await Promise.all([
      hoursOf(today),
      revenueOf(yesterday),
      summaryOf(today),
      countActive(),
      mostOrdered(today),
      latestOrders(),
      findStuck(now),
    ]);
  const { avgPrepTimeMin, whatsapp, ifood, counter, manual } = summary;
  // Today's revenue is the sum of the chart's hours, so the total and the chart can't disagree and
  // no further query is needed.
  return {
    revenueToday: sumMoney(chartData.map(({ totalRevenue }) => totalRevenue)),
    revenueYesterday,
    activeOrders,
    ordersBySource: { whatsapp, ifood, counter, manual },
    avgPrepTimeMin,
    topProducts,
    recentOrders,
    stuckOrders,
    chartData,
  };
}

/**
 * The local time is text such as "2026-03-10 09:30:00", whose characters 12 and 13 are the hour.
 * Rows are grouped by this first column and the source, so an hour has one row for each source
 * that sold in it.
 */
export async function hoursOf(day: Period): Promise<HourOfToday[]> {
  const rows = await reader
    .select({
      hour: sql<string>`substr(${localTime(day, orders.createdAt)}, 12, 2)`,
      source: orders.source,
      revenue: sumOf(orders.total),
      orderCount: countOf(isOrder),
    })
    .from(orders)
    .where(soldIn(day))
    .groupBy(sql`1`, orders.source);
  // Builds all 24 hours, since the query returns none for hours without sales. The number is
  // padded because the rows hold "09", not "9".
  return Array.from({ length: 24 }, (_, index) => {
    const hour = String(index).padStart(2, '0');
    const sold = rows.filter((row) => row.hour === hour);
    return {
      hour: `${hour}:00`,
      totalRevenue: sumMoney(sold.map(({ revenue }) => revenue)),
      totalOrders: sold.reduce((sum, { orderCount }) => sum + orderCount, 0),
      ...Object.fromEntries(
        sold.flatMap(({ source, revenue, orderCount }) => [
          [source, orderCount],
          [`${source}Revenue`, revenue],
        ]),
      ),
    };
  });
}

async function revenueOf(day: Period): Promise<number> {
  const [sold] = await reader
    .select({ revenue: sumOf(orders.total) })
    .from(orders)
    .where(soldIn(day));
  // A sum without grouping returns exactly one row even if nothing was sold, so the row is there.
  return sold!.revenue;
}

/**
 * Takes all orders created on the day, cancelled ones included, unlike the revenue.
 */
export async function summaryOf(day: Period) {
  const [summary] = await reader
    .select({ avgPrepTimeMin: averageMinutes(orders.confirmedAt, orders.readyAt), ...countBySource() })
    .from(orders)
    .where(isWithin(day, orders.createdAt));
  return summary!;
}

/**
 * Has no period, so an order left open since yesterday still counts.
 */
export async function countActive(): Promise<number> {
  const [active] = await reader.select({ count: count() }).from(orders).where(inArray(orders.status, ACTIVE_STATUSES));
  return active!.count;
}

/** The latest orders, newest first, including those of earlier days. */
export const latestOrders = () =>
  reader.select().from(orders).where(isOrder).orderBy(desc(createdAt), desc(orders.id)).limit(ORDERS_SHOWN);

/** The products with the most order lines. A line with three pizzas counts once. */
const mostOrdered = (day: Period) =>
  reader
    .select({ name: orderItems.productName, count: count() })
    .from(orders)
    .innerJoin(orderItems, eq(orderItems.orderId, orders.id))
    .where(and(isWithin(day, orders.createdAt), isSoldLine, isOrder))
    .groupBy(orderItems.productName)
    .orderBy(desc(count()), asc(orderItems.productName))
    .limit(PRODUCTS_SHOWN);

/**
 * Uses the same condition as findStuck but without its limit, so the number can exceed the length
 * of that list.
 */
export async function countStuck(now: Date): Promise<number> {
  const [stuck] = await reader.select({ count: count() }).from(orders).where(isStuck(now));
  return stuck!.count;
}

const findStuck = (now: Date): Promise<Order[]> =>
  reader.select().from(orders).where(isStuck(now)).orderBy(desc(orders.id)).limit(STUCK_SHOWN);

function isStuck(now: Date) {
  const longest = readSetting('kitchen_alert_minutes');
  // An order is stuck once a full minute beyond the setting has passed. With a setting of 20 at
  // 01:00:00, the limit is 00:39:00: an order last updated then is stuck, one updated at 00:39:01
  // isn't.
  const touched = toSqlUtc(new Date(now.getTime() - (longest + 1) * MINUTE_MS));
  return and(
    inArray(
      orders.status,
      // The kitchen has already finished orders that are being delivered.
      ACTIVE_STATUSES.filter((status) => status !== 'delivering'),
    ),
    lte(sql`datetime(${orders.updatedAt})`, touched),
  );
}
