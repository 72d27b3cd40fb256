import { db } from '@main/db';
import { isAmong } from '@main/db/conditions';
import { customers, orderItemExtras, orderItems, orders, products, tables } from '@shared/db/schema';
import type { Order } from '@shared/types/records';
import { toSqlUtc } from '@shared/utils/dates';
import { asc, eq, getTableColumns, sql } from 'drizzle-orm';

const { placeholder } = sql;
const { id: _id, ...orderColumns } = getTableColumns(orders);

type NewOrder = typeof orders.$inferInsert;

const COLUMN_NAMES = Object.keys(orderColumns) as (keyof typeof orderColumns)[];
const DEFAULTS = Object.fromEntries(COLUMN_NAMES.map((name) => [name, orderColumns[name].default ?? null]));

export const selectOrders = () =>
  db
    .select({ order: orders, customer: customers })
    .from(orders)
    .leftJoin(customers, eq(customers.id, orders.customerId));

const prepare = () => ({
  findOrder: selectOrders()
    .where(eq(orders.id, placeholder('id')))
    .prepare(),
  findLines: db
    .select({ ...getTableColumns(orderItems), needsPreparation: products.needsPreparation })
    .from(orderItems)
    .leftJoin(products, eq(products.id, orderItems.productId))
    .where(isAmong(orderItems.orderId, placeholder('orderIds')))
    .orderBy(asc(orderItems.id))
    .prepare(),
  findExtras: db
    .select()
    .from(orderItemExtras)
    .where(isAmong(orderItemExtras.orderItemId, placeholder('lineIds')))
    .orderBy(asc(orderItemExtras.id))
    .prepare(),
  findProduct: db
    .select({ needsPreparation: products.needsPreparation, price: products.price })
    .from(products)
    .where(eq(products.id, placeholder('id')))
    .prepare(),
  findTable: db
    .select({ id: tables.id })
    .from(tables)
    .where(eq(tables.number, placeholder('number')))
    .prepare(),
  findRequest: db
    .select({ id: orders.id })
    .from(orders)
    .where(eq(orders.requestId, placeholder('requestId')))
    .prepare(),
  insertOrder: db
    .insert(orders)
    .values(Object.fromEntries(COLUMN_NAMES.map((name) => [name, placeholder(name)])) as unknown as NewOrder)
    .returning({ id: orders.id })
    .prepare(),
  insertLine: db
    .insert(orderItems)
    .values({
      orderId: placeholder('orderId'),
      productId: placeholder('productId'),
      productName: placeholder('productName'),
      unitPrice: placeholder('unitPrice'),
      quantity: placeholder('quantity'),
      subtotal: placeholder('subtotal'),
      notes: placeholder('notes'),
    })
    .returning({ id: orderItems.id })
    .prepare(),
  insertExtra: db
    .insert(orderItemExtras)
    .values({
      orderItemId: placeholder('orderItemId'),
      extraName: placeholder('name'),
      extraPrice: placeholder('price'),
      quantity: placeholder('quantity'),
    })
    .prepare(),
  countOrder: db
    .update(customers)
    .set({ totalOrders: sql`${customers.totalOrders} + 1` })
    .where(eq(customers.id, placeholder('customerId')))
    .prepare(),
});

let prepared: ReturnType<typeof prepare> | undefined;

/** The statements are prepared on first use, because the tables don't exist before the migrations. */
export const statements = () => (prepared ??= prepare());

/** Inserts an order. Missing fields get the default of their column. */
export function insertOrder(fields: NewOrder): Order {
  const now = toSqlUtc(new Date());
  const row: Record<string, unknown> = { ...DEFAULTS, createdAt: now, updatedAt: now };
  for (const name of COLUMN_NAMES) {
    if (fields[name] != null) row[name] = fields[name];
  }
  return { ...row, id: statements().insertOrder.get(row).id } as Order;
}
