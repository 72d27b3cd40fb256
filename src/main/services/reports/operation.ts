/*
 * Builds the operational report of a period: average times between order steps, cancellations and
 * sales by source. Two queries run together and share the condition `ofPeriod`, so the rate and
 * the reasons describe the same orders. The first returns a single row of figures, which is then
 * split up into the parts of the report.
 */
import { reader } from '@main/db/reader';
import type { OperationalReport, ReportPeriod } from '@shared/channels/reports';
import { orders } from '@shared/db/schema';
import { ORDER_SOURCES } from '@shared/types/values';
import { and, count, desc, isNotNull, ne, sql } from 'drizzle-orm';

import { isWithin } from '../finance/period';
import { countOf, isCancelled, isOrder, isSold } from '../finance/sales';
import { averageMinutes, countBySource } from './orders-summary';
import { readPeriod } from './sales';

export async function operationalStats(request: ReportPeriod): Promise<OperationalReport> {
  const period = readPeriod(request);
  const ofPeriod = and(isWithin(period, orders.createdAt), isOrder);
  const [[summary], cancellationReasons] = await Promise.all([
    reader
      .select({
        confirmed_to_ready: averageMinutes(orders.confirmedAt, orders.readyAt),
        ready_to_delivered: averageMinutes(orders.readyAt, orders.deliveredAt),
        all: count(),
        cancelled: countOf(isCancelled),
        ...countBySource(isSold),
      })
      .from(orders)
      .where(ofPeriod),
    reader
      .select({ reason: sql<string>`${orders.cancelReason}`, count: count() })
      .from(orders)
      .where(and(ofPeriod, isCancelled, isNotNull(orders.cancelReason), ne(orders.cancelReason, '')))
      .groupBy(orders.cancelReason)
      .orderBy(desc(count())),
  ]);
  // Whatever remains after the four named figures is taken as the counts by source, so a figure
  // added to the query must also be named here.
  const { confirmed_to_ready, ready_to_delivered, all, cancelled, ...bySource } = summary!;
  // With 3 of 40 orders cancelled, the rate is 7.5. Without orders it is 0, which avoids dividing
  // by zero.
  return {
    avgTimeByStatus: { confirmed_to_ready, ready_to_delivered },
    cancellationRate: all ? (cancelled / all) * 100 : 0,
    cancellationReasons,
    ordersBySource: ORDER_SOURCES.map((source) => ({ source, count: bySource[source] })).filter(
      (channel) => channel.count > 0,
    ),
  };
}
