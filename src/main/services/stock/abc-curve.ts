/*
 * Ranks the products sold in a period by revenue and assigns the classes A, B and C. The database
 * sums quantity and revenue and sorts the rows; one pass in memory then keeps a running total and
 * derives percentages and classes from it. That pass depends on the descending order of the query.
 */
import { reader } from '@main/db/reader';
import type { AbcCurve, AbcCurveItem } from '@shared/channels/stock';
import { orderItems, orders } from '@shared/db/schema';
import type { StockPeriod } from '@shared/schemas/stock';
import { roundToCents, sumMoney } from '@shared/utils/money';
import { and, asc, desc, eq, inArray, isNotNull, sql } from 'drizzle-orm';

import { isWithin } from '../finance/period';
import { isOrder, isSoldLine, soldAmount, soldQuantity } from '../finance/sales';
import { analysedPeriod } from './period';

/**
 * Matches delivered and confirmed orders. An order at the counter may stay `confirmed` after it was paid and handed
 * over.
 */
const isSold = inArray(orders.status, ['confirmed', 'delivered']);

/** Ranks the products by revenue. Class "A" are the best sellers that together bring in up to 70 % of the revenue. */
export async function calculateABCCurve(request?: StockPeriod): Promise<AbcCurve> {
  // The `4` in `orderBy` means the fourth selected column, `revenue`, so moving the columns
  // changes the ranking. Product id and name only settle ties. A product sold under two names gets
  // two rows.
  const sold = await reader
    .select({
      productId: sql<number>`${orderItems.productId}`,
      name: orderItems.productName,
      quantitySold: soldQuantity,
      revenue: soldAmount,
    })
    .from(orders)
    .innerJoin(orderItems, eq(orderItems.orderId, orders.id))
    .where(
      and(
        isWithin(analysedPeriod(request), orders.createdAt),
        isSold,
        isSoldLine,
        isOrder,
        isNotNull(orderItems.productId),
      ),
    )
    .groupBy(orderItems.productId, orderItems.productName)
    .orderBy(desc(sql`4`), asc(orderItems.productId), asc(orderItems.productName));

  const totalRevenue = sumMoney(sold.map(({ revenue }) => revenue));
  // Without revenue the share is 0, as dividing by zero would give NaN.
  const percentOf = (amount: number) => (totalRevenue > 0 ? (amount / totalRevenue) * 100 : 0);
  let cumulativeRevenue = 0;
  const products = sold.map((product): AbcCurveItem => {
    // Rounding at each step keeps binary fractions from piling up and pushing a product over a
    // class limit.
    cumulativeRevenue = roundToCents(cumulativeRevenue + product.revenue);
    const cumulativePercentage = percentOf(cumulativeRevenue);
    return {
      ...product,
      cumulativeRevenue,
      percentage: percentOf(product.revenue),
      cumulativePercentage,
      class: classOf(cumulativePercentage),
    };
  });
  return { totalRevenue, products };
}

/**
 * Both limits are inclusive: revenues of 70, 20 and 10 give running shares of 70, 90 and 100 %,
 * and so A, B and C.
 */
function classOf(cumulativePercentage: number): AbcCurveItem['class'] {
  if (cumulativePercentage <= 70) return 'A';
  return cumulativePercentage <= 90 ? 'B' : 'C';
}
