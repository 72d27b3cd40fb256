/*
 * Compares three menu operations, sent through the IPC dispatcher, with plain SQL on the same
 * database: listing products, creating one and saving new prices. The menu is filled first,
 * because the list is measured against its 1,000 products and the save needs one of them. Each
 * comparison prints its ratio and limit, and one over its limit makes the process exit with 1
 * after the others have run.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { processorTimes } from '@tests/support/processor-time';

// ZARNFOOD_DATA must be set before the imports below, because importing @main/db opens the database in that folder.
const folder = mkdtempSync(join(tmpdir(), 'zarnfood-bench-'));
process.env.ZARNFOOD_DATA = folder;
process.env.LOG_LEVEL = 'silent';
const { db, runMigrations, sqlite, transaction } = await import('@main/db');
const { ipcDispatcher } = await import('@main/ipc/dispatcher');
const { registerMenuHandlers } = await import('@main/ipc/menu.handlers');
const { menuService } = await import('@main/services/menu.service');
const { categories } = await import('@shared/db/schema');

const CATEGORIES = 40;
const PRODUCTS = 1000;
const GROUPS = 3;
const OPTIONS = 8;

await runMigrations();
registerMenuHandlers();
// One transaction around all the inserts spares a commit for each of the 1,000 products.
transaction(() => {
  for (let number = 1; number <= CATEGORIES; number++) {
    db.insert(categories)
      .values({ name: `Categoria ${number}` })
      .run();
  }
  for (let number = 1; number <= PRODUCTS; number++) {
    menuService.createProduct(describeProduct(number));
  }
});

/**
 * Counts the groups with a LEFT JOIN, so that a product without groups stays in the list with a
 * count of 0.
 */
const bareList = sqlite.prepare(`
  SELECT products.*, count(groups.id) AS extraGroupCount
  FROM products LEFT JOIN product_extra_groups AS groups ON groups.product_id = products.id
  WHERE product_type <> 'ingredient' GROUP BY products.id ORDER BY sort_order, products.id`);
await compare('lista de 1.000 produtos', 2, {
  ours: () => ipcDispatcher.dispatch('menu:getProducts'),
  bare: () => bareList.all(),
});

// The program's time is compared with that of plain SQL, which stores the same rows: the dish and its queue entry for
// the web menu.
const queue = sqlite.prepare(`
  INSERT INTO menu_sync_queue (platform, entity_type, entity_id, action, scheduled_for)
  VALUES ('digital_menu', 'product', ?, 'upsert', datetime('now', '+5 seconds'))
  ON CONFLICT DO UPDATE SET version = version + 1, scheduled_for = excluded.scheduled_for`);

const insertProduct = sqlite.prepare(
  'INSERT INTO products (category_id, name, description, price) VALUES (?, ?, ?, ?)',
);
const insertGroup = sqlite.prepare('INSERT INTO product_extra_groups (product_id, name) VALUES (?, ?)');
const insertOption = sqlite.prepare('INSERT INTO extra_group_items (group_id, name, price) VALUES (?, ?, ?)');
/**
 * Writes the same tree as the program's own call: 1 product, 3 groups, 24 options and 1 queue
 * entry, so 29 statements in one transaction. Each parent's `lastInsertRowid` is needed for its
 * children, which fixes the order.
 */
const insertAll = sqlite.transaction(({ categoryId, name, description, price, extraGroups }: typeof newProduct) => {
  const { lastInsertRowid: productId } = insertProduct.run(categoryId, name, description, price);
  for (const group of extraGroups) {
    const { lastInsertRowid: groupId } = insertGroup.run(productId, group.name);
    for (const option of group.items) insertOption.run(groupId, option.name, option.price);
  }
  queue.run(productId);
});
/**
 * Number 1001 gives category 1001 % 40 + 1 = 2 and a price of 100.1. Both sides insert this same
 * object again on each run.
 */
const newProduct = describeProduct(PRODUCTS + 1);
await compare('criar produto com 3 grupos de 8 opções', 12, {
  ours: () => ipcDispatcher.dispatch('menu:createProduct', newProduct),
  bare: () => insertAll.immediate(newProduct),
});

/**
 * Loads product 500 with its second group's fifth option. `raisePrices` then changes these objects
 * in place, and both sides read their prices from them.
 */
const product = menuService.getProduct(PRODUCTS / 2)!;
const option = product.extraGroups[1]!.items[4]!;
const updateProduct = sqlite.prepare('UPDATE products SET price = ? WHERE id = ?');
const updateOption = sqlite.prepare('UPDATE extra_group_items SET price = ? WHERE id = ?');
const updateBoth = sqlite.transaction(() => {
  updateProduct.run(product.price, product.id);
  updateOption.run(option.price, option.id);
  queue.run(product.id);
});
/**
 * Runs before each save on either side, so that no save writes prices that are already stored. The
 * additions are timed too, but equally for both.
 */
const raisePrices = () => {
  product.price += 1;
  option.price += 1;
};
await compare('salvar produto com dois preços novos', 20, {
  ours: () => (raisePrices(), ipcDispatcher.dispatch('menu:updateProduct', product)),
  bare: () => (raisePrices(), updateBoth.immediate()),
});

sqlite.close();
rmSync(folder, { recursive: true, force: true });

/**
 * The remainder spreads the products evenly over the 40 categories: number 40 gives category 1 and
 * number 39 gives category 40. The category ids must therefore run from 1 to 40.
 */
function describeProduct(number: number) {
  return {
    categoryId: (number % CATEGORIES) + 1,
    name: `Produto ${number}`,
    description: 'Com uma descrição de tamanho comum, como as que um cardápio traz',
    price: number / 10,
    extraGroups: Array.from({ length: GROUPS }, (_, group) => ({
      name: `Grupo ${group}`,
      items: Array.from({ length: OPTIONS }, (__, option) => ({ name: `Opção ${option}`, price: option })),
    })),
  };
}

/**
 * Sets `exitCode` instead of exiting, so that later comparisons still run and the folder is
 * removed. The printed line must end with the limit, such as "12x", because scripts/bench.mjs
 * passes on only such lines.
 */
async function compare(name: string, bound: number, actions: Record<'ours' | 'bare', () => unknown>) {
  const { ours, bare } = await processorTimes(200, actions);
  const ratio = ours / bare;
  console.log(`${name} ${ratio.toFixed(2)}x (${ours.toFixed(2)} ms) ${bound}x`);
  if (ratio > bound) process.exitCode = 1;
}
