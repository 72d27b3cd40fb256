import { db } from '@main/db';
import type { TableSummary } from '@shared/channels/tables';
import { orders, tables } from '@shared/db/schema';
import type { DiningTable } from '@shared/types/records';
import { roundToCents } from '@shared/utils/money';
import { and, asc, count, eq, min, notInArray, sum } from 'drizzle-orm';

/** What a table owes: served orders stay on its bill until they are paid. */
const onOpenBill = and(
  eq(orders.orderType, 'table'),
  eq(orders.paymentStatus, 'pending'),
  notInArray(orders.status, ['delivering', 'cancelled']),
);

class TablesService {
  list(): TableSummary[] {
    const bills = db
      .select({
        number: orders.tableNumber,
        activeOrderCount: count(),
        totalAmount: sum(orders.total).mapWith(Number),
        occupiedSince: min(orders.createdAt),
      })
      .from(orders)
      .where(onOpenBill)
      .groupBy(orders.tableNumber)
      .all();
    const billOf = new Map(bills.map(({ number, ...bill }) => [number, bill]));
    return db
      .select()
      .from(tables)
      .orderBy(asc(tables.number))
      .all()
      .map((table) => summarise(table, billOf.get(table.number)));
  }
}

type Bill = Pick<TableSummary, 'activeOrderCount' | 'totalAmount' | 'occupiedSince'>;

/** The orders say whether a table is occupied; what is stored says the rest. */
function summarise(table: DiningTable, bill: Bill | undefined): TableSummary {
  if (bill) return { ...table, ...bill, status: 'occupied', totalAmount: roundToCents(bill.totalAmount) };
  const status = table.status === 'occupied' ? 'available' : table.status;
  return { ...table, status, activeOrderCount: 0, totalAmount: 0, occupiedSince: null };
}

export const tablesService = new TablesService();
