/*
 * Calculates the figures on customers and waiters. Public functions first turn the request into a
 * period, then query the reader and round the averages in code. Revenue is summed over all rows
 * that soldIn matches, but only those matching isOrder count as orders.
 */
import { reader } from '@main/db/reader';
import type { CustomerReport, ReportPeriod, WaiterSales } from '@shared/channels/reports';
import { customers, orders, waiters } from '@shared/db/schema';
import { toSqlUtc } from '@shared/utils/dates';
import { roundToCents } from '@shared/utils/money';
import { and, count, desc, eq, isNotNull, lt, sql } from 'drizzle-orm';

import { isWithin, type Period } from '../finance/period';
import { countOf, isOrder, sumOf } from '../finance/sales';
import { readPeriod, soldIn } from './sales';

const CUSTOMERS_SHOWN = 10;

export async function customerStats(request: ReportPeriod): Promise<CustomerReport> {
  const period = readPeriod(request);
  // The four queries don't depend on each other, so they are started together.
  const [[created], [returning], [sold], topCustomers] = await Promise.all([
    reader.select({ count: count() }).from(customers).where(isWithin(period, customers.createdAt)),
    countReturning(period),
    reader
      .select({ revenue: sumOf(orders.total), orderCount: countOf(isOrder) })
      .from(orders)
      .where(soldIn(period)),
    topCustomersIn(period),
  ]);
  return {
    newCustomers: created!.count,
    returningCustomers: returning!.count,
    avgTicket: average(sold!.revenue, sold!.orderCount),
    topCustomers,
  };
}

/**
 * Counts customers registered before the period who ordered in it, each once however many orders
 * they placed. Cancelled orders count too. datetime() brings both stored time formats into one, so
 * that they can be compared as text.
 */
const countReturning = (period: Period) =>
  reader
    .select({ count: sql<number>`count(DISTINCT ${orders.customerId})` })
    .from(orders)
    .innerJoin(customers, eq(customers.id, orders.customerId))
    .where(and(isWithin(period, orders.createdAt), lt(sql`datetime(${customers.createdAt})`, toSqlUtc(period.start))));

/**
 * The 3 in the sort order is the position of "spent" in the selection, so moving the fields
 * changes the ranking.
 */
const topCustomersIn = (period: Period): Promise<CustomerReport['topCustomers']> =>
  reader
    .select({ id: customers.id, name: customers.name, spent: sumOf(orders.total), orderCount: countOf(isOrder) })
    .from(orders)
    .innerJoin(customers, eq(customers.id, orders.customerId))
    .where(soldIn(period))
    .groupBy(customers.id)
    .orderBy(desc(sql`3`))
    .limit(CUSTOMERS_SHOWN);

export const waiterStats = (request: ReportPeriod): Promise<WaiterSales[]> => waitersSalesIn(readPeriod(request));

/**
 * Also feeds the CSV export. The left join keeps sales whose waiter has no row in waiters.
 */
export async function waitersSalesIn(period: Period): Promise<WaiterSales[]> {
  const rows = await reader
    .select({
      waiterId: sql<number>`${orders.waiterId}`,
      waiterName: waiters.name,
      totalRevenue: sumOf(orders.total),
      ordersCount: countOf(isOrder),
    })
    .from(orders)
    .leftJoin(waiters, eq(waiters.id, orders.waiterId))
    .where(and(soldIn(period), isNotNull(orders.waiterId)))
    .groupBy(orders.waiterId);
  return rows.map((row) => ({ ...row, avgOrderValue: average(row.totalRevenue, row.ordersCount) }));
}

/**
 * Without orders the average is 0, not the NaN of 0 / 0.
 */
const average = (revenue: number, orderCount: number): number => (orderCount ? roundToCents(revenue / orderCount) : 0);
