import { afterCommit, db } from '@main/db';
import { announce } from '@main/events';
import { orderService } from '@main/services/order.service';
import { Refusal } from '@main/utils/errors';
import type { OrderDetails } from '@shared/channels/orders';
import { orders, tables } from '@shared/db/schema';
import type { DiningTable } from '@shared/types/records';
import { and, eq, notInArray, sql } from 'drizzle-orm';

export const onOpenBill = and(
  // Not `eq()`: with bound parameters, SQLite wouldn't use the partial index of open bills.
  sql`${orders.orderType} = 'table'`,
  sql`${orders.paymentStatus} = 'pending'`,
  notInArray(orders.status, ['delivering', 'cancelled']),
);

/** The orders on a table's open bill, newest first. */
export const openOrdersOf = (tableNumber: number): OrderDetails[] =>
  orderService.findOrders(and(eq(orders.tableNumber, tableNumber), onOpenBill));

export function requireOpenBill(tableNumber: number): OrderDetails[] {
  const bill = openOrdersOf(tableNumber);
  if (bill.length === 0) throw new Refusal('Nenhum pedido pendente nesta mesa.');
  return bill;
}

export const hasOpenBill = (tableNumber: number): boolean =>
  db
    .select({ id: orders.id })
    .from(orders)
    .where(and(eq(orders.tableNumber, tableNumber), onOpenBill))
    .limit(1)
    .get() !== undefined;

export const findTable = (number: number): DiningTable | undefined =>
  db.select().from(tables).where(eq(tables.number, number)).get();

/** Marks a table as to be cleaned, because its guests have paid everything. */
export function concludeTable(tableNumber: number): void {
  setTableStatus(tableNumber, 'cleaning');
  afterCommit(() => announce('tables:paid', { tableNumber }));
}

export const setTableStatus = (number: number, status: DiningTable['status']) =>
  db.update(tables).set({ status, updatedAt: new Date().toISOString() }).where(eq(tables.number, number)).run();
