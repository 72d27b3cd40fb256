/*
 * Answers the sales reports: by day, week or month, by payment method, by hour of the week, and by
 * source for the current month. The requests with a date range are validated and turned into a
 * `Period`, and `soldIn` then supplies the condition that decides which rows count as sales. SQL
 * does the first grouping, and most reports reshape the rows in memory afterwards.
 */
import { reader } from '@main/db/reader';
import { readInput } from '@main/utils/read-input';
import type { HourOfWeek, ReportPeriod, ReportsChannels, SalesByMethod, SalesOfPeriod } from '@shared/channels/reports';
import { orders } from '@shared/db/schema';
import { reportPeriod, salesGrouping } from '@shared/schemas/reports';
import { dayOf } from '@shared/utils/dates';
import { groupBy } from '@shared/utils/group-by';
import { sumMoney } from '@shared/utils/money';
import { and, count, gt, type SQL, sql } from 'drizzle-orm';

import { isWithin, localTime, type Period, periodOf } from '../finance/period';
import { countOf, holdsMoney, isOrder, isSold, paymentCount, amountPaidWithMethod, sumOf } from '../finance/sales';

export const readPeriod = (request: ReportPeriod): Period => {
  const { startDate, endDate } = readInput(reportPeriod, request);
  return periodOf(startDate, endDate);
};

/**
 * Selects rows that brought in revenue, which needn't each be an order. Reports that count orders
 * therefore add `isOrder` or count with it.
 */
export const soldIn = (period: Period) => and(isWithin(period, orders.createdAt), isSold);

/** Formats for `strftime`. Weeks begin on Monday. The days before the year's first Monday are week 00. */
const LABELS = new Map([
  ['week', '%Y-W%W'],
  ['month', '%Y-%m'],
]);

export async function salesByPeriod(
  request: Parameters<ReportsChannels['reports:salesByPeriod']>[0],
): Promise<SalesOfPeriod[]> {
  const { groupBy: unit = 'day', startDate, endDate } = readInput(salesGrouping, request);
  const period = periodOf(startDate, endDate);
  const time = localTime(period, orders.createdAt);
  const format = LABELS.get(unit);
  // A day has no entry in `LABELS`, so its label is the first 10 characters of the local time, as
  // in 2024-05-31.
  const date = format ? sql<string>`strftime(${format}, ${time})` : sql<string>`substr(${time}, 1, 10)`;
  const rows = await reader
    .select({ date, source: orders.source, revenue: sumOf(orders.total), orderCount: countOf(isOrder) })
    .from(orders)
    .where(soldIn(period))
    .groupBy(sql`1`, orders.source)
    .orderBy(sql`1`);
  // The query returns one row per label and source, and these are merged into one entry per label.
  // A source with revenue but no counted order still adds to `revenue`, but is left out of
  // `bySource`. Labels without sales don't appear.
  return [...groupBy(rows, (row) => row.date)].map(([label, sources]) => ({
    date: label,
    revenue: sumMoney(sources.map(({ revenue }) => revenue)),
    orderCount: sources.reduce((sum, { orderCount }) => sum + orderCount, 0),
    bySource: Object.fromEntries(
      sources.filter(({ orderCount }) => orderCount > 0).map(({ source, orderCount }) => [source, orderCount]),
    ),
  }));
}

export const salesByPayment = async (request: ReportPeriod): Promise<SalesByMethod[]> =>
  amountsByMethod(and(soldIn(readPeriod(request)), holdsMoney));

/**
 * The sales by payment method. If an order was paid partly online at iFood and partly on delivery, the online part
 * counts as `ifood_online`.
 */
export async function amountsByMethod(counts: SQL | undefined): Promise<SalesByMethod[]> {
  const rows = await reader
    .select({
      method: orders.paymentMethod,
      total: sumOf(amountPaidWithMethod),
      count: paymentCount,
      online: sumOf(sql`${orders.total} - ${amountPaidWithMethod}`),
      onlineCount: countOf(gt(orders.paidOnline, 0)),
    })
    .from(orders)
    .where(counts)
    .groupBy(orders.paymentMethod);
  // If 20 of an order's total of 50 was paid with its own method, the other 30 goes into this
  // extra row.
  const online = rows
    .filter(({ onlineCount }) => onlineCount > 0)
    .map((row) => ({ method: 'ifood_online', total: row.online, count: row.onlineCount }));
  // Grouping again merges the extra rows of several methods into a single `ifood_online` entry.
  return [...groupBy([...rows, ...online], ({ method }) => method)].map(([method, sums]) => ({
    method,
    total: sumMoney(sums.map(({ total }) => total)),
    count: sums.reduce((sum, each) => sum + each.count, 0),
  }));
}

export async function ordersByHour(request: ReportPeriod): Promise<HourOfWeek[]> {
  const period = readPeriod(request);
  const time = localTime(period, orders.createdAt);
  const rows = await reader
    .select({
      hour: sql<string>`substr(${time}, 12, 2)`.mapWith(Number),
      weekday: sql<string>`strftime('%w', ${time})`.mapWith(Number),
      count: count(),
    })
    .from(orders)
    .where(and(soldIn(period), isOrder))
    .groupBy(sql`1`, sql`2`);
  // SQL returns no row for an hour without orders, so the full grid of 24 hours and 7 days is
  // built here and filled with 0. Weekday 0 is Sunday, as `%w` defines it.
  return Array.from({ length: 24 }, (_, hour) => {
    const byDayOfWeek = Array.from(
      { length: 7 },
      (_day, weekday) => rows.find((row) => row.hour === hour && row.weekday === weekday)?.count ?? 0,
    );
    return { hour, count: byDayOfWeek.reduce((sum, orderCount) => sum + orderCount, 0), byDayOfWeek };
  });
}

export async function ordersBySource(): Promise<ReturnType<ReportsChannels['reports:getOrdersBySource']>> {
  const now = new Date();
  const firstDay = dayOf(new Date(now.getFullYear(), now.getMonth(), 1));
  // Day 0 of the next month is the last day of this month. In December, month 12 rolls over into
  // the next year, which gives 31 December.
  const lastDay = dayOf(new Date(now.getFullYear(), now.getMonth() + 1, 0));
  return reader
    .select({ source: orders.source, orderType: orders.orderType, count: count() })
    .from(orders)
    .where(and(soldIn(periodOf(firstDay, lastDay)), isOrder))
    .groupBy(orders.source, orders.orderType);
}
