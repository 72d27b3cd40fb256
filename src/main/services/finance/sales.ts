import { orderItems, orders } from '@shared/db/schema';
import { roundToCents } from '@shared/utils/money';
import { roundPart } from '@shared/utils/table-bill';
import {
  and,
  eq,
  gt,
  inArray,
  isNotNull,
  isNull,
  ne,
  not,
  notInArray,
  type SQL,
  type SQLWrapper,
  sql,
} from 'drizzle-orm';

// This file defines which orders count as sold and which as paid. The register, the reports, the income statement and
// the exports all use it. A sale counts on the local day on which it was created.

/**
 * Matches all rows of `orders` except payments for part of a table's bill. Counts of orders and dishes leave these
 * payments out, but sums of money include them.
 */
export const isOrder = eq(orders.isBillPayment, false);

export const isCancelled = eq(orders.status, 'cancelled');

/** Matches all orders that weren't cancelled, whether or not they are paid. */
export const isSold = not(isCancelled);

/** Matches paid orders, including those that were paid online at a marketplace. */
export const isReceived = and(
  isSold,
  eq(orders.paymentStatus, 'paid'),
  isNotNull(orders.paymentMethod),
  ne(orders.paymentMethod, 'pending'),
)!;

/**
 * Leaves out orders that guests at a table have paid in parts. Their total is 0, because each of these payments is
 * stored as another row of `orders`, which holds the money.
 */
export const holdsMoney = not(
  and(eq(orders.paymentStatus, 'paid'), isNull(orders.paymentMethod), eq(orders.total, 0))!,
);

export const PAID_AT_NINEFOOD = ['99food_online', 'carteira (DiDi Wallet)'];

/**
 * The order's total without `paidOnline`, which is only set if the customer paid one part online and the rest on
 * delivery. The result is never negative, although a refund may lower `total` below `paidOnline`.
 */
export const receivedAmount = sql`max(${orders.total} - ${orders.paidOnline}, 0)`;

const PAID_ONLINE = ['ifood_online', ...PAID_AT_NINEFOOD];

/**
 * Matches orders that were paid to the restaurant itself, at least in part. Orders paid fully online are left out.
 */
export const isReceivedByRestaurant = and(isReceived, notInArray(orders.paymentMethod, PAID_ONLINE))!;

/** The part of an order's total that the customer paid online to the marketplace. */
export const amountPaidToMarketplace = sql`iif(${inArray(orders.paymentMethod, PAID_ONLINE)}, ${orders.total}, ${orders.total} - ${receivedAmount})`;

export const sumOf = (amount: SQLWrapper, counts: SQL = sql`true`): SQL<number> =>
  sql<number>`total(${amount}) FILTER (WHERE ${counts})`.mapWith(roundToCents);

export const countOf = (counts: SQL): SQL<number> => sql<number>`count(*) FILTER (WHERE ${counts})`;

/**
 * Counts payments, not orders. If guests pay orders 7, 8 and 9 together, orders 8 and 9 get the `paymentId` 7, and only
 * order 7 is counted.
 */
export const paymentCount = countOf(isNull(orders.paymentId));

/**
 * The sold quantity of an item, without the cancelled part. If the whole order was cancelled, only the part that guests
 * had already paid for counts.
 */
const keptQuantity = sql`iif(${isCancelled}, ${orderItems.paidQuantity}, ${orderItems.quantity} - ${orderItems.cancelledQuantity})`;
export const isSoldLine = gt(keptQuantity, 0);
export const soldQuantity: SQL<number> = sql<number>`total(${keptQuantity})`.mapWith(roundPart);
export const soldAmount: SQL<number> = sumOf(sql`${orderItems.subtotal} * ${keptQuantity} / ${orderItems.quantity}`);
