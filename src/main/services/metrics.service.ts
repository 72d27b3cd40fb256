/*
 * Gathers the restaurant's figures for one moment into a single object. All queries start
 * together; the sales of the last 30 days arrive grouped by day, source and payment method, and
 * the figures for today, yesterday and the history are added up from these same rows, so they
 * agree with one another. Days are local days, both in the queries and in the code that looks them
 * up. If anything fails, the error is logged and the caller gets null instead of a partial
 * snapshot.
 */
import { reader } from '@main/db/reader';
import { orderItems, orders, tables } from '@shared/db/schema';
import type { Order } from '@shared/types/records';
import { ORDER_SOURCES, type OrderSource } from '@shared/types/values';
import { dayOf, startOfDay } from '@shared/utils/dates';
import { groupBy } from '@shared/utils/group-by';
import { roundToCents, sumMoney } from '@shared/utils/money';
import { and, count, eq, sql } from 'drizzle-orm';

import { cloudAccountService } from './cloud-account.service';
import { isWithin, localTime, type Period } from './finance/period';
import { countOf, isOrder, isSoldLine, paymentCount, soldAmount, soldQuantity, sumOf } from './finance/sales';
import { loggerService } from './logger.service';
import { waitersSalesIn } from './reports/customers-and-waiters';
import { countActive, countStuck, hoursOf, latestOrders, summaryOf } from './reports/dashboard';
import { soldIn } from './reports/sales';

/**
 * Includes today, so the history reaches back 29 days before it.
 */
const DAYS = 30;
const PRODUCTS_SHOWN = 5;

/**
 * Derived from the function's result, so a field added there is part of the type at once.
 */
export type DashboardSnapshot = Awaited<ReturnType<typeof takeSnapshot>>;

/** Calculates the figures that are sent to the cloud, where the owner can follow the restaurant's day from anywhere. */
export class MetricsService {
  /**
   * `now` can be passed in to calculate the figures for a fixed moment.
   */
  async generateSnapshot(now = new Date()): Promise<DashboardSnapshot | null> {
    try {
      return await takeSnapshot(now);
    } catch (error) {
      loggerService.error('MetricsService', 'Erro ao gerar snapshot do restaurante:', error);
      return null;
    }
  }
}

async function takeSnapshot(now: Date) {
  const day = dayOf(now);
  // Ends at the start of tomorrow, so that the whole local day is covered.
  const today = { start: startOfDay(day), end: startOfDay(day, 1) };
  // On March 10, 1 - 30 leads 29 days back, to February 9 in a year without a leap day.
  const lastDays = { start: startOfDay(day, 1 - DAYS), end: today.end };
  // The names on the left must stay in the same order as the queries in the list.
  const [sales, products, summary, hours, activeOrders, recent, stuck, waiters, dining, [waiting]] = await Promise.all([
    salesByDay(lastDays),
    productsByDay(lastDays),
    summaryOf(today),
    hoursOf(today),
    countActive(),
    latestOrders(),
    countStuck(now),
    waitersSalesIn(today),
    reader.select({ status: tables.status }).from(tables),
    reader
      .select({ count: count() })
      .from(orders)
      .where(and(eq(orders.source, 'cardapio'), eq(orders.status, 'new'))),
  ]);

  const isToday = ({ date }: { date: string }) => date === day;
  const salesToday = sales.filter(isToday);
  const revenueToday = revenueOf(salesToday);
  const soldToday = ordersOf(salesToday);
  // This count includes cancelled orders and `soldToday` doesn't, so their difference is the
  // number of cancellations: 3 taken and 2 sold give 33.3%.
  const takenToday = ORDER_SOURCES.reduce((sum, source) => sum + summary[source], 0);
  const soldBy = (source: OrderSource) => ordersOf(salesToday.filter((sale) => sale.source === source));
  // Days without sales have no entry, which is why lookups fall back to an empty list.
  const salesOn = groupBy(sales, ({ date }) => date);

  // Both ratios are 0 on a day without orders, where the division would give NaN. Waiters are
  // grouped by name, so two who share a name appear as one entry with their sums.
  return {
    revenueToday,
    revenueYesterday: revenueOf(salesOn.get(dayOf(startOfDay(day, -1))) ?? []),
    activeOrders,
    avgTicket: soldToday ? roundToCents(revenueToday / soldToday) : 0,
    avgPrepTimeMin: summary.avgPrepTimeMin,
    ordersBySource: {
      whatsapp: soldBy('whatsapp'),
      ifood: soldBy('ifood'),
      counter: soldBy('counter'),
      manual: soldBy('manual'),
      cardapio: soldBy('cardapio'),
    },
    ordersByPayment: paymentsOf(salesToday),
    topProducts: products
      .filter(isToday)
      .toSorted((a, b) => b.quantity - a.quantity)
      .slice(0, PRODUCTS_SHOWN)
      .map(({ name, quantity, revenue }) => ({ name, quantity, revenue })),
    recentOrders: recent.map(summarise),
    stuckOrders: stuck,
    cancellationRate: takenToday ? Math.round(((takenToday - soldToday) / takenToday) * 1000) / 10 : 0,
    tablesOccupied: dining.filter(({ status }) => status === 'occupied').length,
    tablesTotal: dining.length,
    waiterStats: [...groupBy(waiters, ({ waiterName }) => waiterName ?? '')].map(([name, namesakes]) => ({
      name,
      revenue: sumMoney(namesakes.map(({ totalRevenue }) => totalRevenue)),
      orders: namesakes.reduce((sum, { ordersCount }) => sum + ordersCount, 0),
    })),
    chartData: hours.map(({ hour, totalOrders, totalRevenue }) => ({ hour, totalOrders, totalRevenue })),
    digitalMenuPendingOrders: waiting!.count,
    digitalMenuTodayOrders: summary.cardapio,
    digitalMenuSlug: cloudAccountService.getStoreData()?.slug ?? '',
    dailyHistory: Array.from({ length: DAYS }, (_, index) => {
      // Index 0 is the oldest day and index 29 is today. Going through the calendar, not through
      // the sales, gives days without sales a row with zeros.
      const date = dayOf(startOfDay(day, index + 1 - DAYS));
      const sold = salesOn.get(date) ?? [];
      return { date, revenue: revenueOf(sold), totalOrders: ordersOf(sold) };
    }),
    historySources: [...salesOn].flatMap(([date, sold]) =>
      [...groupBy(sold, ({ source }) => source)]
        .map(([source, of]) => ({ date, source, count: ordersOf(of) }))
        .filter((entry) => entry.count > 0),
    ),
    historyPayments: [...salesOn].flatMap(([date, sold]) => paymentsOf(sold).map((paid) => ({ date, ...paid }))),
    historyProducts: products,
  };
}

/** The sales of each day, with one row for each source and payment method. */
async function salesByDay(period: Period) {
  // `GROUP BY 1` refers to the first selected column, so `date` must stay first. `orderCount` has
  // its own condition and can be lower than the number of rows that make up the revenue.
  return reader
    .select({
      date: localDay(period),
      source: orders.source,
      method: orders.paymentMethod,
      revenue: sumOf(orders.total),
      orderCount: countOf(isOrder),
      paymentCount,
    })
    .from(orders)
    .where(soldIn(period))
    .groupBy(sql`1`, orders.source, orders.paymentMethod);
}
type Sales = Awaited<ReturnType<typeof salesByDay>>;

/**
 * Here too, `date` must stay the first column for the grouping. Products are grouped by the name
 * on the order line, so a renamed product appears under both names.
 */
const productsByDay = (period: Period) =>
  reader
    .select({ date: localDay(period), name: orderItems.productName, quantity: soldQuantity, revenue: soldAmount })
    .from(orders)
    .innerJoin(orderItems, eq(orderItems.orderId, orders.id))
    .where(and(isWithin(period, orders.createdAt), isSoldLine, isOrder))
    .groupBy(sql`1`, orderItems.productName);

/**
 * The first ten characters of the local time are the date. They must look like the result of
 * `dayOf`, because the two are compared as text: 02:10 UTC on March 11 becomes "2026-03-10" in São
 * Paulo.
 */
const localDay = (period: Period) => sql<string>`substr(${localTime(period, orders.createdAt)}, 1, 10)`;

const revenueOf = (sales: Sales): number => sumMoney(sales.map(({ revenue }) => revenue));
const ordersOf = (sales: Sales): number => sales.reduce((sum, { orderCount }) => sum + orderCount, 0);

/**
 * Sales with null as payment method are left out, so the totals here can be lower than the day's
 * revenue. An empty text is kept as 'outro'.
 */
const paymentsOf = (sales: Sales) =>
  [...groupBy(sales, ({ method }) => method)].flatMap(([method, paid]) =>
    method === null
      ? []
      : {
          method: method || 'outro',
          total: revenueOf(paid),
          count: paid.reduce((sum, { paymentCount }) => sum + paymentCount, 0),
        },
  );

/**
 * Names the fields one by one, so that an order's other columns, such as its payment method, stay
 * out of the snapshot.
 */
const summarise = ({ id, source, status, total, tableNumber, createdAt }: Order) => ({
  id,
  source,
  status,
  total,
  tableNumber,
  createdAt,
});

export const metricsService = new MetricsService();
