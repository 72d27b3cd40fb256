import { afterCommit, db } from '@main/db';
import { announce } from '@main/events';
import { orderService } from '@main/services/order.service';
import { Refusal } from '@main/utils/errors';
import type { OrderDetails } from '@shared/channels/orders';
import { orders, tables } from '@shared/db/schema';
import type { DiningTable } from '@shared/types/records';
import { and, eq, notInArray, sql } from 'drizzle-orm';

/**
 * What a table owes: served orders stay on its bill until they are paid. The words stand in the SQL itself, so that the
 * index of open bills answers, however many years of paid ones there are.
 */
export const onOpenBill = and(
  sql`${orders.orderType} = 'table'`,
  sql`${orders.paymentStatus} = 'pending'`,
  notInArray(orders.status, ['delivering', 'cancelled']),
);

/** The open bill, newest first. */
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

/** Its guests have paid everything and leave. */
export function concludeTable(tableNumber: number): void {
  setTableStatus(tableNumber, 'cleaning');
  afterCommit(() => announce('tables:paid', { tableNumber }));
}

export const setTableStatus = (number: number, status: DiningTable['status']) =>
  db.update(tables).set({ status, updatedAt: new Date().toISOString() }).where(eq(tables.number, number)).run();
