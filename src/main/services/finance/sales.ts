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

// Defines which orders count as sold and which as paid, for the register, the reports and the exports.

export const isOrder = eq(orders.isBillPayment, false);

export const isCancelled = eq(orders.status, 'cancelled');

export const isSold = not(isCancelled);

export const isReceived = and(
  isSold,
  eq(orders.paymentStatus, 'paid'),
  isNotNull(orders.paymentMethod),
  ne(orders.paymentMethod, 'pending'),
)!;

const wasPaidInParts = and(eq(orders.paymentStatus, 'paid'), isNull(orders.paymentMethod), eq(orders.total, 0))!;
export const holdsMoney = not(wasPaidInParts);

export const PAID_AT_NINEFOOD = ['99food_online', 'carteira (DiDi Wallet)'];

export const amountPaidWithMethod = sql`max(${orders.total} - ${orders.paidOnline}, 0)`;

const PAID_ONLINE = ['ifood_online', ...PAID_AT_NINEFOOD];

/**
 * Matches orders that were paid to the restaurant itself, at least in part. Orders paid fully online are left out.
 */
export const isReceivedByRestaurant = and(isReceived, notInArray(orders.paymentMethod, PAID_ONLINE))!;

/** The part of an order's total that the customer paid online to the marketplace. */
export const amountPaidToMarketplace = sql`iif(${inArray(orders.paymentMethod, PAID_ONLINE)}, ${orders.total}, ${orders.total} - ${amountPaidWithMethod})`;

export const sumOf = (amount: SQLWrapper, counts: SQL = sql`true`): SQL<number> =>
  sql<number>`total(${amount}) FILTER (WHERE ${counts})`.mapWith(roundToCents);

export const countOf = (counts: SQL): SQL<number> => sql<number>`count(*) FILTER (WHERE ${counts})`;

/**
 * Counts payments, not orders. When orders are paid together, all but the first have a `paymentId` and are left out.
 */
export const paymentCount = countOf(isNull(orders.paymentId));

/** The quantity that counts as sold. In a cancelled order, that is only what guests had already paid for. */
const keptQuantity = sql`iif(${isCancelled}, ${orderItems.paidQuantity}, ${orderItems.quantity} - ${orderItems.cancelledQuantity})`;
export const isSoldLine = gt(keptQuantity, 0);
export const soldQuantity: SQL<number> = sql<number>`total(${keptQuantity})`.mapWith(roundPart);
export const soldAmount: SQL<number> = sumOf(sql`${orderItems.subtotal} * ${keptQuantity} / ${orderItems.quantity}`);
