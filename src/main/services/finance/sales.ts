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

/**
 * What was sold and what was received: the register, the reports, the statement and the exports all go by this. A sale
 * counts on the day here on which it was created, with its total, its channel and its method as they are stored.
 *
 * What guests pay of a table's bill is a row of its own. It takes its money out of the table's orders, so it adds to
 * every sum; it is no order, and its lines were sold with the table's.
 */
export const isOrder = eq(orders.isBillPayment, false);

export const isCancelled = eq(orders.status, 'cancelled');

/** Paid or not. */
export const isSold = not(isCancelled);

/** The money is here. */
export const isReceived = and(
  isSold,
  eq(orders.paymentStatus, 'paid'),
  isNotNull(orders.paymentMethod),
  ne(orders.paymentMethod, 'pending'),
)!;

/** A table's order of which its guests have paid every part holds no money any more. */
export const holdsMoney = not(
  and(eq(orders.paymentStatus, 'paid'), isNull(orders.paymentMethod), eq(orders.total, 0))!,
);

export const PAID_AT_NINEFOOD = ['99food_online', 'carteira (DiDi Wallet)'];

/** The rest of an order may have been paid to its marketplace, which may have given some of that back. */
export const receivedAmount = sql`max(${orders.total} - ${orders.paidOnline}, 0)`;

const PAID_ONLINE = ['ifood_online', ...PAID_AT_NINEFOOD];

/** A marketplace pays out the others, and the books have them as payouts. */
export const isReceivedByRestaurant = and(isReceived, notInArray(orders.paymentMethod, PAID_ONLINE))!;

/** What a marketplace took of an order: the rest was received here. */
export const amountPaidToMarketplace = sql`iif(${inArray(orders.paymentMethod, PAID_ONLINE)}, ${orders.total}, ${orders.total} - ${receivedAmount})`;

export const sumOf = (amount: SQLWrapper, counts: SQL = sql`true`): SQL<number> =>
  sql<number>`total(${amount}) FILTER (WHERE ${counts})`.mapWith(roundToCents);

export const countOf = (counts: SQL): SQL<number> => sql<number>`count(*) FILTER (WHERE ${counts})`;

/** Guests pay once for several orders: the first one stands for the payment. */
export const paymentCount = countOf(isNull(orders.paymentId));

/** Lines count for what guests keep: what was taken back wasn't sold, and of a cancelled order what was paid is. */
const keptQuantity = sql`iif(${isCancelled}, ${orderItems.paidQuantity}, ${orderItems.quantity} - ${orderItems.cancelledQuantity})`;
export const isSoldLine = gt(keptQuantity, 0);
export const soldQuantity: SQL<number> = sql<number>`total(${keptQuantity})`.mapWith(roundPart);
export const soldAmount: SQL<number> = sumOf(sql`${orderItems.subtotal} * ${keptQuantity} / ${orderItems.quantity}`);
