import { reader } from '@main/db/reader';
import { readInput } from '@main/utils/read-input';
import type { OrderHistoryEntry, OrderHistoryRequest } from '@shared/channels/reports';
import { customers, orders } from '@shared/db/schema';
import { historyPage } from '@shared/schemas/reports';
import { and, desc, eq, type SQL, sql } from 'drizzle-orm';

import { isWithin, periodOf } from '../finance/period';
import { createdAt } from '../orders/created-at';
import { customerName } from '../orders/customer-name';

/**
 * Lists the period's orders, newest first. Partial payments of tables' bills are included, because they are stored as
 * rows of `orders`.
 */
export async function orderHistory(request: OrderHistoryRequest): Promise<OrderHistoryEntry[]> {
  const { startDate, endDate, limit, after } = readInput(historyPage, request);
  const { id, externalId, customerId, source, status, total, paymentStatus, paymentMethod, cancelReason, updatedAt } =
    orders;
  const rows = reader
    .select({
      id,
      externalId,
      customerId,
      customerName,
      source,
      status,
      total,
      paymentStatus,
      paymentMethod,
      cancelReason,
      createdAt: orders.createdAt,
      updatedAt,
    })
    .from(orders)
    .leftJoin(customers, eq(customers.id, orders.customerId))
    .where(and(isWithin(periodOf(startDate, endDate), orders.createdAt), after ? follows(after) : undefined))
    .orderBy(desc(createdAt), desc(orders.id));
  return limit ? rows.limit(limit) : rows;
}

/**
 * Matches the orders listed after this one, for the next page. Row offsets wouldn't work, because new sales shift them.
 */
const follows = (id: number): SQL =>
  sql`(${createdAt}, ${orders.id}) < (SELECT datetime(created_at), id FROM orders WHERE id = ${id})`;
