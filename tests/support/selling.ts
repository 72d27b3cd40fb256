/*
 * Builds the fixtures for tests that sell something and reads back what was stored. `openForSales`
 * must run first, because it empties the database and creates the category that its `addProduct`
 * puts into each product. The products then pass through `line` and `counterSale`, which only
 * build a request and store nothing. The readers at the end query the tables directly, so a test
 * can compare the stored rows with its request.
 */
import { db } from '@main/db';
import { cashierService } from '@main/services/cashier.service';
import type { CreateOrderRequest, NewOrderLine } from '@shared/channels/orders';
import { categories, orderItems, orders, products } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { eq } from 'drizzle-orm';

import { freshDatabase } from './database';

type ProductFields = Partial<typeof products.$inferInsert>;

/**
 * Empties the database, adds a category to the menu and opens the register. Tests add the dishes that they sell with
 * `addProduct`.
 */
export async function openForSales({ initialFloat = 0 } = {}) {
  await freshDatabase();
  const categoryId = db.insert(categories).values({ name: 'Cardápio' }).returning().get().id;
  const session = cashierService.openSession({ initialFloat, openedBy: 'Ana' });
  return {
    session,
    addProduct: (fields: ProductFields = {}): Product =>
      db
        .insert(products)
        .values({ categoryId, name: 'Pizza', price: 40, ...fields })
        .returning()
        .get(),
  };
}

export const line = ({ id, name, price }: Product, quantity = 1): NewOrderLine => ({
  productId: id,
  productName: name,
  unitPrice: price,
  quantity,
});

export const counterSale = (
  items: NewOrderLine[],
  order: Partial<CreateOrderRequest['order']> = {},
): CreateOrderRequest => {
  const subtotal = items.reduce((sum, { unitPrice, quantity }) => sum + unitPrice * quantity, 0);
  // `order` is spread last, so its fields win. Two pizzas at 40 give 80 as subtotal and total;
  // with `{ total: 75 }` the subtotal stays 80.
  return {
    items,
    order: { source: 'counter', orderType: 'pickup', subtotal, total: subtotal, ...order },
  };
};

export const storedOrder = (id: number) => db.select().from(orders).where(eq(orders.id, id)).get()!;
export const storedLines = () => db.select().from(orderItems).all();
export const stockOf = ({ id }: Product) => db.select().from(products).where(eq(products.id, id)).get()!.stockQuantity;
