/*
 * Ranks products by the money they brought in during a period. `productsSoldIn` prepares one row
 * per product name, and `topProducts` sorts and cuts that list and compares it with the revenue of
 * the whole period.
 */
import { reader } from '@main/db/reader';
import { readInput } from '@main/utils/read-input';
import type { ProductSales, ReportsChannels } from '@shared/channels/reports';
import { orderItems, orders } from '@shared/db/schema';
import { productRanking } from '@shared/schemas/reports';
import { and, desc, eq, sql } from 'drizzle-orm';

import { isWithin, type Period, periodOf } from '../finance/period';
import { isOrder, isSoldLine, soldAmount, soldQuantity, sumOf } from '../finance/sales';
import { soldIn } from './sales';

/**
 * Returns a query that can still be extended, so that a caller can add its own order and limit
 * before awaiting it.
 */
export const productsSoldIn = (period: Period) =>
  reader
    .select({ productName: orderItems.productName, quantity: soldQuantity, revenue: soldAmount })
    .from(orders)
    .innerJoin(orderItems, eq(orderItems.orderId, orders.id))
    .where(and(isWithin(period, orders.createdAt), isSoldLine, isOrder))
    .groupBy(orderItems.productName);

export async function topProducts(
  request: Parameters<ReportsChannels['reports:topProducts']>[0],
): Promise<ProductSales[]> {
  const { startDate, endDate, limit } = readInput(productRanking, request);
  const period = periodOf(startDate, endDate);
  // `3` means the third selected column, the revenue, so the sorting depends on the column order
  // in `productsSoldIn`.
  const [[sold], products] = await Promise.all([
    reader
      .select({ revenue: sumOf(orders.total) })
      .from(orders)
      .where(soldIn(period)),
    productsSoldIn(period)
      .orderBy(desc(sql`3`))
      .limit(limit),
  ]);
  const { revenue } = sold!;
  // The share is of the period's order totals, not of the listed products: 50 out of 200 gives 25.
  return products.map((product) => ({ ...product, percentage: revenue ? (product.revenue / revenue) * 100 : 0 }));
}
