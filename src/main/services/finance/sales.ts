import { financialRecordItems, orderItems, orders } from '@shared/db/schema';
import { roundToCents } from '@shared/utils/money';
import { roundPart } from '@shared/utils/table-bill';
import { and, eq, isNotNull, isNull, ne, not, type SQL, type SQLWrapper, sql } from 'drizzle-orm';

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

const { orderId } = financialRecordItems;
const isInPayout = sql`${orders.id} IN (SELECT ${orderId} FROM ${financialRecordItems} WHERE ${orderId} IS NOT NULL)`;

/** A marketplace pays out the others, and the books have them as payouts. */
export const isReceivedHere = and(isReceived, ne(orders.paymentMethod, 'ifood_online'), not(isInPayout))!;

export const sumOf = (amount: SQLWrapper, counts: SQL = sql`true`): SQL<number> =>
  sql<number>`total(${amount}) FILTER (WHERE ${counts})`.mapWith(roundToCents);

export const countOf = (counts: SQL): SQL<number> => sql<number>`count(*) FILTER (WHERE ${counts})`;

/** What was taken back from a table wasn't sold. */
export const soldQuantity: SQL<number> =
  sql<number>`total(${orderItems.quantity} - ${orderItems.cancelledQuantity})`.mapWith(roundPart);
export const soldAmount: SQL<number> = sumOf(
  sql`${orderItems.subtotal} * (${orderItems.quantity} - ${orderItems.cancelledQuantity}) / ${orderItems.quantity}`,
);
