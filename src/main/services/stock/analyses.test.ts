/*
 * Checks the figures and lists that are derived from stock and sales, with amounts small enough to
 * work out by hand. Before each test `openForSales` supplies a fresh `addProduct`. The tests then
 * sell and adjust through the services, and write to the tables directly where they need a special
 * state, such as an old date.
 */
import { db } from '@main/db';
import { orderItems, orders, products, purchaseOrders, stockMovements } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { toSqlUtc } from '@shared/utils/dates';
import { counterSale, line, openForSales } from '@tests/support/selling';
import { eq } from 'drizzle-orm';
import { beforeEach, expect, test } from 'vitest';

import { orderService } from '../order.service';
import { stockService } from '../stock.service';
import { supplierService } from '../supplier.service';

let addProduct: Awaited<ReturnType<typeof openForSales>>['addProduct'];
beforeEach(async () => {
  ({ addProduct } = await openForSales());
});

/**
 * The average cost of 2 is the basis of the expected costs and inventory values below. `fields`
 * comes last, so a test can override any of these defaults.
 */
const stocked = (name: string, stockQuantity: number, fields: Partial<Product> = {}) =>
  addProduct({ name, manageStock: true, stockQuantity, avgCostPrice: 2, ...fields });
const sell = (product: Product, quantity: number) =>
  orderService.createOrder(counterSale([line(product, quantity)], { status: 'confirmed' })).orderId;
/**
 * A caller can pass `now` to get dates that are exact whole days apart.
 */
const daysAgo = (days: number, now = Date.now()) => new Date(now - days * 24 * 60 * 60_000);

test('cancelled orders are left out of the cost of goods sold and of the ranking of products by revenue (ABC curve)', async () => {
  const soda = stocked('Refrigerante', 100);
  sell(soda, 3);
  const cancelled = sell(soda, 5);
  // The product's cost changes before the order is cancelled. The goods must return at the old cost.
  db.update(products).set({ avgCostPrice: 9 }).where(eq(products.id, soda.id)).run();
  orderService.cancelOrder(cancelled, 'Desistiu');
  // Three sodas at a cost of 2 make 6. The cancelled five must cancel out: returned at the new
  // cost of 9, they would give 16 - 45 = -29 in place of 6.
  expect(await stockService.getCMV()).toBe(6);
  expect(await stockService.calculateABCCurve()).toMatchObject({ totalRevenue: 120, products: [{ quantitySold: 3 }] });

  // With no `where`, this moves all movements back 40 days. They drop out of the default period,
  // and a start 41 days ago brings them in again.
  db.update(stockMovements)
    .set({ createdAt: toSqlUtc(daysAgo(40)) })
    .run();
  expect(await stockService.getCMV()).toBe(0);
  expect(await stockService.getCMV({ start: daysAgo(41).toISOString() })).toBe(6);
});

test('the ABC curve ranks products by their revenue, and counts only confirmed orders', async () => {
  const [pizza, soda, water] = [addProduct({ price: 70 }), addProduct({ price: 20 }), addProduct({ price: 10 })];
  // The products are sold from the lowest to the highest revenue, so the expected ranking can't
  // simply be the order of the sales.
  for (const [product, name] of [
    [water, 'Água'],
    [soda, 'Refri'],
    [pizza, 'Pizza'],
  ] as const) {
    // The name is set on a copy, so the product's record stays unchanged. The curve takes its
    // names from the order lines.
    sell({ ...product, name }, 1);
  }
  // If this `new` order counted, its 500 would put water in first place.
  orderService.createOrder(counterSale([line(water, 50)], { status: 'new' }));

  const { products: curve } = await stockService.calculateABCCurve();
  expect(curve.map((item) => [item.name, item.cumulativeRevenue, item.cumulativePercentage, item.class])).toEqual([
    ['Pizza', 70, 70, 'A'],
    ['Refri', 90, 90, 'B'],
    ['Água', 100, 100, 'C'],
  ]);
});

test('paying a table’s bill doesn’t count its dishes a second time in the ranking by revenue (ABC curve)', async () => {
  const water = addProduct({ price: 10 });
  sell(water, 1);
  // The status `delivered` alone would let this payment count as a sale and double the revenue to
  // 20. It has to be left out because it pays a bill.
  const payment = { source: 'counter', status: 'delivered', isBillPayment: true } as const;
  const orderId = db.insert(orders).values(payment).returning().get().id;
  const paid = { orderId, productId: water.id, productName: 'Água', unitPrice: 10, subtotal: 10 };
  db.insert(orderItems).values(paid).run();
  expect(await stockService.calculateABCCurve()).toMatchObject({ totalRevenue: 10 });
});

/** Meat is below its minimum, salt is out of stock, and there is enough soda. The pizza has no stock control. */
function stockUp() {
  const meat = stocked('Carne', 4, { minStockThreshold: 5, productType: 'ingredient' });
  const salt = stocked('Sal', -1);
  const soda = stocked('Refrigerante', 10, { minStockThreshold: 2 });
  addProduct({ name: 'Pizza', stockQuantity: 50 });
  return { meat, salt, soda };
}

test('the stock dashboard shows how many products are running out, and the cost of this month’s purchases', async () => {
  stockUp();
  // Only the first purchase counts. The second arrived 32 days ago, which is an earlier month on
  // any date, and the third is only partly received.
  db.insert(purchaseOrders)
    .values([
      { status: 'received', totalCost: 80, receivedAt: new Date().toISOString() },
      { status: 'received', totalCost: 99, receivedAt: daysAgo(32).toISOString() },
      { status: 'partial', totalCost: 99, receivedAt: new Date().toISOString() },
    ])
    .run();
  // The value is 4 × 2 for the meat plus 10 × 2 for the soda. Salt, at -1, adds nothing and
  // doesn't lower the sum to 26. It counts as out of stock but not also as low.
  expect(await stockService.getStockDashboard()).toEqual({
    controlledProducts: 3,
    lowStockProducts: 1,
    outOfStockProducts: 1,
    inventoryValue: 28,
    cmv: 0,
    monthlyPurchases: 80,
  });
});

test('staff can choose whether suggested purchases are based on the minimum stock or on recent sales', async () => {
  const { meat, salt, soda } = stockUp();
  const supplier = supplierService.create({ name: 'Açougue' });
  const link = { supplierId: supplier.id, productId: meat.id, data: { isPreferred: true, unitCost: 30 } };
  supplierService.linkProduct(link);
  // Both suggestions bring the stock to 10: 10 - 4 = 6 for the meat, and 10 + 1 = 11 for the salt,
  // whose negative stock has to be made up too.
  expect(await stockService.getReplenishmentSuggestions({ mode: 'minimo' })).toMatchObject([
    { productName: 'Carne', suggestedQuantity: 6, preferredSupplier: { name: 'Açougue' }, unitCost: 30 },
    { productId: salt.id, suggestedQuantity: 11, preferredSupplier: null },
  ]);

  sell(soda, 6);
  // The clock is read once, after the sale. The sale therefore lies within the period, and the
  // period lasts exactly four days, which gives 6 / 4 = 1.5 a day.
  const now = Date.now();
  const period = { start: daysAgo(4, now).toISOString(), end: new Date(now).toISOString() };
  // Salt didn't sell, so the suggestion only lifts it from -1 to 0. Meat didn't sell either but is
  // still in stock, so it's missing here although it is below its minimum.
  expect(await stockService.getReplenishmentSuggestions({ mode: 'vendas', ...period })).toMatchObject([
    { productId: salt.id, avgDailySales: 0, suggestedQuantity: 1 },
    { productId: soda.id, avgDailySales: 1.5, suggestedQuantity: 19 },
  ]);
});

test('the inventory shows a product’s own code without the iFood ids that are stored with it', () => {
  stocked('Refrigerante', 10, { externalCode: 'c0ffee:REF-2L:7' });
  expect(stockService.getInventorySnapshot()).toMatchObject([{ externalCode: 'REF-2L', totalValue: 20 }]);
});

test('products and suppliers are sorted by name, regardless of case and accents', () => {
  const names = ['Água', 'arroz', 'Coca-Cola'];
  // Names are added in reverse, so the order of insertion can't pass for sorting. A plain
  // comparison of bytes would fail too, as it puts "Coca-Cola" before "arroz" and "Água" last.
  for (const name of names.toReversed()) {
    stocked(name, 1);
    supplierService.create({ name });
  }
  expect(stockService.getInventorySnapshot().map(({ name }) => name)).toEqual(names);
  // A limit of 1 shows that the sorting comes before the page is cut: "Água" was added last.
  expect(supplierService.list({ limit: 1 }).suppliers).toMatchObject([{ name: 'Água' }]);
});

test('stock movements are listed page by page, newest first, and can be filtered by product and type', async () => {
  const [meat, soda] = [stocked('Carne', 0), stocked('Refrigerante', 0)];
  // The movements of the two products alternate, so a page without the product filter would mix
  // them.
  for (let quantity = 1; quantity <= 5; quantity++) {
    for (const { id } of [meat, soda]) stockService.adjustStock({ productId: id, quantity, type: 'adjustment_in' });
  }
  const page = await stockService.getAllMovements({ productId: meat.id, page: 2, limit: 2 });
  // Newest first, page 1 holds the quantities 5 and 4, and page 2 starts with 3. The empty object
  // matches any movement and only fixes the page's length at two.
  expect(page).toMatchObject({ total: 5, page: 2, limit: 2, movements: [{ quantity: 3, productName: 'Carne' }, {}] });
  expect(await stockService.getAllMovements()).toMatchObject({ total: 10, limit: 50 });
  expect(await stockService.getProductMovements(soda.id)).toHaveLength(5);
  expect(await stockService.getAllMovements({ type: 'sale' })).toMatchObject({ total: 0, movements: [] });
});
