/*
 * Checks that years of old orders don't slow down the order board and the kitchen, and that a sale
 * stays close to plain SQL. The two reads are timed with only 200 open orders stored, then again
 * after `storeHistory` has added 200,000 old ones, so the first run is the baseline of the second.
 * Sales are then timed with that history in place, against the rows written by `bareSale`. A ratio
 * over its limit sets the exit code, but the remaining measurements still run.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { processorTimes } from '@tests/support/processor-time';

// ZARNFOOD_DATA must be set before the imports below, because importing @main/db opens the database in that folder.
const folder = mkdtempSync(join(tmpdir(), 'zarnfood-bench-'));
process.env.ZARNFOOD_DATA = folder;
const { db, runMigrations, sqlite } = await import('@main/db');
const { runSeed } = await import('@main/db/seed');
const { ipcDispatcher } = await import('@main/ipc/dispatcher');
const { registerOrderHandlers } = await import('@main/ipc/order.handlers');
const { registerPosHandlers } = await import('@main/ipc/pos.handlers');
const { cashierService } = await import('@main/services/cashier.service');
const { categories, customers, products } = await import('@shared/db/schema');
const { ACTIVE_STATUSES, KITCHEN_STATUSES } = await import('@shared/utils/order-flow');

const HISTORY = 200_000;
const OPEN_ORDERS = 200;
const LINES = 3;
const ROUNDS = 200;
const SALES = 1000;

await runMigrations();
await runSeed();
registerOrderHandlers();
registerPosHandlers();
const session = cashierService.openSession({ initialFloat: 100, openedBy: 'Ana' });
const customer = db.insert(customers).values({ name: 'Bia', phone: '11988887777' }).returning().get();
const category = db.insert(categories).values({ name: 'Pizzas' }).returning().get();
/**
 * Stock is managed, so a sale also has stock to update, which `bareSale` imitates. Each sale takes
 * three units, and the 200 open orders alone take 600, so the million leaves plenty.
 */
const pizza = db
  .insert(products)
  .values({ categoryId: category.id, name: 'Pizza', price: 40, manageStock: true, stockQuantity: 1e6 })
  .returning()
  .get();

/**
 * Three lines of a 40 pizza with 3 of cheese make 3 × 43 = 129, the total that `bareSale` also
 * writes.
 */
const sale = {
  order: { orderType: 'pickup', paymentMethod: 'cash', subtotal: 129, total: 129, customerId: customer.id },
  items: Array.from({ length: LINES }, () => ({
    productId: pizza.id,
    productName: pizza.name,
    unitPrice: pizza.price,
    quantity: 1,
    notes: 'sem cebola',
    extras: [{ name: 'Queijo', price: 3, quantity: 1 }],
  })),
};
const reads = {
  board: () => ipcDispatcher.dispatch('orders:list', { status: ACTIVE_STATUSES, limit: 1000 }),
  kitchen: () => ipcDispatcher.dispatch('orders:list', { status: KITCHEN_STATUSES, limit: 1000, includeDetails: true }),
};

// These orders are created by the program itself, so that the lists hold real open orders with
// lines and extras.
for (let number = 0; number < OPEN_ORDERS; number++) await ipcDispatcher.dispatch('pos:finalize', sale);
/**
 * Must run before `storeHistory`, since it measures the same reads without the history.
 */
const almostEmpty = await processorTimes(ROUNDS, reads);
storeHistory();
const years = await processorTimes(ROUNDS, reads);
report('quadro de pedidos', years.board, almostEmpty.board, 2);
report('cozinha', years.kitchen, almostEmpty.kitchen, 2);

const { ours, bare } = await processorTimes(SALES, {
  ours: () => ipcDispatcher.dispatch('pos:finalize', sale),
  bare: bareSale(),
});
report('pos:finalize', ours, bare, 5);

sqlite.close();
rmSync(folder, { recursive: true, force: true });

/**
 * Stores one order for every ten minutes of the last four years. Dates come in both formats that the database holds.
 */
function storeHistory(): void {
  sqlite.exec(`
    WITH RECURSIVE number(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number WHERE n < ${HISTORY})
    INSERT INTO orders (source, status, order_type, total, payment_method, payment_status, cash_session_id, customer_id, created_at)
    SELECT 'counter', iif(n % 20, 'delivered', 'cancelled'), 'pickup', 129, 'cash', 'paid', NULL, ${customer.id},
      strftime(iif(n % 3, '%Y-%m-%d %H:%M:%S', '%Y-%m-%dT%H:%M:%fZ'), 'now', '-' || (n * 10) || ' minutes')
    FROM number;
    INSERT INTO order_items (order_id, product_id, product_name, unit_price, quantity, subtotal)
    SELECT id, ${pizza.id}, 'Pizza', 40, 1, 40 FROM orders WHERE status IN ('delivered', 'cancelled')`);
}

/**
 * Returns a function that stores the rows of one sale with plain SQL. Its time is the baseline for the program's own
 * sale.
 */
function bareSale(): () => unknown {
  const insertOrder = sqlite.prepare(`
    INSERT INTO orders (source, status, order_type, subtotal, total, payment_method, payment_status, customer_id, cash_session_id, confirmed_at)
    VALUES ('counter', 'confirmed', 'pickup', 129, 129, 'cash', 'paid', ${customer.id}, ${session.id}, datetime('now'))`);
  const insertLine = sqlite.prepare(`
    INSERT INTO order_items (order_id, product_id, product_name, unit_price, quantity, subtotal, notes)
    VALUES (?, ${pizza.id}, 'Pizza', 40, 1, 40, 'sem cebola')`);
  const insertExtra = sqlite.prepare(`
    INSERT INTO order_item_extras (order_item_id, extra_name, extra_price, quantity) VALUES (?, 'Queijo', 3, 1)`);
  const takeStock = sqlite.prepare(`
    UPDATE products SET stock_quantity = stock_quantity - 1, last_stock_update = datetime('now') WHERE id = ${pizza.id}`);
  // The stock before and after are fixed numbers, so the baseline spends no time on reading the
  // current stock.
  const insertMovement = sqlite.prepare(`
    INSERT INTO stock_movements (product_id, type, quantity, previous_stock, new_stock, order_id)
    VALUES (${pizza.id}, 'sale', -1, 10, 9, ?)`);
  const countOrder = sqlite.prepare(`UPDATE customers SET total_orders = total_orders + 1 WHERE id = ${customer.id}`);
  const write = sqlite.transaction(() => {
    const orderId = insertOrder.run().lastInsertRowid;
    for (let line = 0; line < LINES; line++) {
      // The inner call inserts the line first, because the extra needs the line's id.
      insertExtra.run(insertLine.run(orderId).lastInsertRowid);
      takeStock.run();
      insertMovement.run(orderId);
    }
    countOrder.run();
  });
  // `immediate` takes the write lock when the transaction begins, not at its first write.
  return () => write.immediate();
}

/**
 * The line has to end with the limit, such as "2x", for scripts/bench.mjs to print it.
 */
function report(name: string, time: number, baseline: number, bound: number): void {
  const ratio = time / baseline;
  console.log(`${name} ${ratio.toFixed(2)}x (${time.toFixed(2)} ms) ${bound}x`);
  if (ratio > bound) process.exitCode = 1;
}
