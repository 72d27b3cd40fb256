/*
 * Tests the stock service against a real database, together with the menu and supplier services
 * that also change stock and costs. Each test starts with a fresh database and an empty list of
 * announced events. Small helpers insert products and orders directly, and the tests then act
 * through the services and compare the products, stock movements, alerts and events that result.
 * The last test runs a long random sequence and checks that the movements still add up to the
 * stock.
 */
import { db, transaction } from '@main/db';
import { readRawSetting, writeRawSetting } from '@main/db/settings';
import type { SessionUser } from '@shared/channels/auth';
import { categories, orderItems, orders, products, stockAlerts, stockMovements } from '@shared/db/schema';
import type { StockMovementType } from '@shared/types/values';
import { recordAnnouncements } from '@tests/support/announcements';
import { freshDatabase } from '@tests/support/database';
import { eq, sql } from 'drizzle-orm';
import { beforeEach, describe, expect, test } from 'vitest';

import { ipcDispatcher } from '../ipc/dispatcher';
import { registerStockHandlers } from '../ipc/stock.handlers';
import { menuService } from './menu.service';
import { stockService } from './stock.service';
import { supplierService } from './supplier.service';

/**
 * Collects the announced events in order. Tests empty it by setting its length to 0, which keeps
 * the same array in use for later events.
 */
const announced = recordAnnouncements();
let categoryId: number;

beforeEach(async () => {
  // The category has to be inserted after the database is renewed, because `addProduct` uses its
  // id for each product.
  await freshDatabase();
  categoryId = db.insert(categories).values({ name: 'Cozinha' }).returning().get().id;
  announced.length = 0;
});

/**
 * Inserts the row directly, so the starting stock has no movement, alert or event of its own.
 * `fields` comes last and overrides the defaults. Without a `stockQuantity`, the product starts at
 * 0.
 */
const addProduct = (name: string, fields: Partial<typeof products.$inferInsert> = {}): number =>
  db
    .insert(products)
    .values({ name, categoryId, price: 10, manageStock: true, stockUnit: 'kg', ...fields })
    .returning()
    .get().id;

const read = (id: number) => db.select().from(products).where(eq(products.id, id)).get()!;
const stockOf = (id: number) => read(id).stockQuantity;
const movements = () =>
  db
    .select({ productId: stockMovements.productId, type: stockMovements.type, quantity: stockMovements.quantity })
    .from(stockMovements)
    .all();
const alerts = () =>
  db
    .select({ type: stockAlerts.type, status: stockAlerts.status, stock: stockAlerts.currentStock })
    .from(stockAlerts)
    .all();
/**
 * The quantity is a signed difference, and the type is only a label: a negative quantity with the
 * default `adjustment_in` still lowers the stock.
 */
const adjust = (productId: number, quantity: number, type: StockMovementType = 'adjustment_in') =>
  stockService.adjustStock({ productId, quantity, type });

/**
 * Inserting an order doesn't touch the stock. A test has to call `processOrderStock` for that. A
 * line with the product id `null` belongs to no product.
 */
function addOrder(...lines: [productId: number | null, quantity: number][]): number {
  const { id } = db.insert(orders).values({ source: 'counter' }).returning().get();
  setLines(id, lines);
  return id;
}

/**
 * Replaces all lines of the order but leaves its stock movements alone, so the lines can differ
 * from what was taken from stock.
 */
function setLines(orderId: number, lines: [productId: number | null, quantity: number][]): void {
  db.delete(orderItems).where(eq(orderItems.orderId, orderId)).run();
  for (const [productId, quantity] of lines) {
    db.insert(orderItems)
      .values({ orderId, productId, productName: 'Item', unitPrice: 10, quantity, subtotal: 10 * quantity })
      .run();
  }
}

describe('stock movements', () => {
  test('changing a product’s stock stores a movement with the quantities before and after, and updates the open screens', () => {
    const meat = addProduct('Carne', { stockQuantity: 5, costPrice: 40 });
    adjust(meat, -2, 'adjustment_out');
    // The stock goes from 5 to 3, and the cost carries the sign of the quantity: -2 × 40 = -80.
    // Without a user, the movement is booked under `Sistema`.
    expect(db.select().from(stockMovements).all()).toMatchObject([
      {
        productId: meat,
        quantity: -2,
        previousStock: 5,
        newStock: 3,
        unitCost: 40,
        totalCost: -80,
        createdBy: 'Sistema',
      },
    ]);
    expect(announced).toEqual([{ event: 'stock:updated', payload: { productId: meat } }]);
  });

  test('selling a product without stock control stores no stock movement', () => {
    adjust(addProduct('Água', { manageStock: false }), -2, 'sale');
    expect(movements()).toEqual([]);
    expect(announced).toEqual([]);
  });

  test('a stock change is refused if the product doesn’t exist or the quantity isn’t a finite number', () => {
    const meat = addProduct('Carne');
    expect(() => adjust(999, 1)).toThrow('Produto 999 não encontrado');
    // The string '3' gets past the compiler through the cast. It has to be refused at run time,
    // because adding it to a number would join the two as text.
    for (const quantity of [Number.NaN, Infinity, '3' as never])
      expect(() => adjust(meat, quantity)).toThrow('valor inválido');
    expect(movements()).toEqual([]);
    expect(announced).toEqual([]);
  });

  test('selling 0.1 kg ten times leaves exactly 0 of 1 kg, so that the product is sold out', () => {
    const cheese = addProduct('Queijo', { stockQuantity: 1 });
    // In plain floating-point arithmetic, subtracting 0.1 from 1 ten times leaves a tiny amount
    // above 0. The product would then still count as in stock, so the result has to be rounded
    // after the steps.
    for (let portion = 0; portion < 10; portion++) adjust(cheese, -0.1, 'sale');
    expect(read(cheese)).toMatchObject({ stockQuantity: 0, available: false });
    expect(alerts()).toEqual([{ type: 'out_of_stock', status: 'pending', stock: 0 }]);
  });

  test('if a stock change fails half-way, the stock stays unchanged, and the screens aren’t notified', () => {
    const meat = addProduct('Carne', { stockQuantity: 5 });
    // The first item is valid and the second is not, so the first change has already been made
    // when the error comes and must be rolled back.
    const batch = [meat, 999].map((productId) => ({ productId, quantity: 1, type: 'adjustment_in' as const }));
    expect(() => stockService.batchAdjust({ items: batch })).toThrow('Produto 999 não encontrado');
    // The product exists but the order doesn't, so here it is the database's foreign key that
    // stops the change.
    const ofNoOrder = { productId: meat, quantity: 1, type: 'sale', orderId: 999 } as const;
    expect(() => stockService.adjustStock(ofNoOrder)).toThrow(
      expect.objectContaining({ code: 'SQLITE_CONSTRAINT_FOREIGNKEY' }),
    );
    // The adjustment itself succeeds, and the error comes later from the surrounding transaction.
    // The event must therefore wait for the outermost commit, or the screens would show a stock
    // that was never stored.
    expect(() =>
      transaction(() => {
        adjust(meat, 1);
        throw new Error('the sale was refused');
      }),
    ).toThrow('refused');
    expect([stockOf(meat), movements(), alerts(), announced]).toEqual([5, [], [], []]);
  });

  test('when staff correct a product’s stock by hand, the difference is stored as a stock movement', () => {
    const meat = addProduct('Carne', { stockQuantity: 0.3 });
    // `newQty` is the new total, not a difference. 0.1 + 0.2 gives slightly more than 0.3, but
    // this must count as unchanged and store no movement.
    stockService.manualAdjust({ productId: meat, newQty: 0.1 + 0.2, category: 'acerto', user: 'Ana' });
    expect(movements()).toEqual([]);
    // Going from 0.3 to 0.1 must store exactly -0.2, although the plain subtraction gives
    // -0.19999999999999998.
    stockService.manualAdjust({ productId: meat, newQty: 0.1, category: 'perda', reason: 'Estragou', user: 'Ana' });
    expect(db.select().from(stockMovements).all()).toMatchObject([
      { type: 'adjustment_out', quantity: -0.2, adjustmentCategory: 'perda', reason: 'Estragou', createdBy: 'Ana' },
    ]);
  });

  test('the stock of an unknown product can’t be adjusted', () => {
    expect(() => stockService.manualAdjust({ productId: 999, newQty: 1 })).toThrow('Produto não encontrado');
  });

  test('a new stock alert replaces the product’s pending alert, but not alerts that staff have acknowledged', () => {
    const meat = addProduct('Carne', { stockQuantity: 5, minStockThreshold: 2 });
    // 5 - 3 = 2, which equals the threshold, so the limit itself already counts as low.
    adjust(meat, -3);
    expect(alerts()).toEqual([{ type: 'low_stock', status: 'pending', stock: 2 }]);
    stockService.acknowledgeAlert(db.select().from(stockAlerts).get()!.id, 'Ana');
    // The stock falls to -1. The acknowledged alert keeps its old figure of 2, and a new pending
    // alert is added beside it.
    adjust(meat, -3);
    expect(alerts()).toEqual([
      { type: 'low_stock', status: 'acknowledged', stock: 2 },
      { type: 'negative_stock', status: 'pending', stock: -1 },
    ]);
    // The stock rises to 9, above the threshold of 2, so the pending alert is removed without a
    // new one taking its place.
    adjust(meat, 10);
    expect(alerts()).toEqual([{ type: 'low_stock', status: 'acknowledged', stock: 2 }]);
  });

  test('staff are notified of a stock alert only if it is more serious than the last one, and never if notifications are off', () => {
    const meat = addProduct('Carne', { stockQuantity: 5, minStockThreshold: 2 });
    adjust(meat, -4);
    const notice = { productName: 'Carne', type: 'low_stock', currentStock: 1, minThreshold: 2 };
    expect(announced).toMatchObject([
      { event: 'notification:new', payload: { type: 'stock_alert', data: notice } },
      { event: 'stock:updated' },
    ]);

    announced.length = 0;
    // The stock falls from 1 to 0.5 and stays `low_stock`. The kind of alert is the same as
    // before, so only the stock event goes out.
    adjust(meat, -0.5);
    expect(announced.map(({ event }) => event)).toEqual(['stock:updated']);

    stockService.updateSettings({ stock_alert_notification: false });
    // Saving settings announces an event too, so the list is emptied after that call and not
    // before it.
    announced.length = 0;
    // The stock reaches 0, which is more serious than `low_stock` and would normally notify staff.
    // With notifications off, the alert is still stored.
    adjust(meat, -0.5);
    expect(alerts()).toEqual([{ type: 'out_of_stock', status: 'pending', stock: 0 }]);
    expect(announced.map(({ event }) => event)).not.toContain('notification:new');
  });

  test('a sold-out product is back on sale when goods arrive, but not if staff have switched it off', () => {
    const cola = addProduct('Refrigerante', { stockQuantity: 1 });
    const isOnSale = () => read(cola).available;
    adjust(cola, -1, 'sale');
    expect(isOnSale()).toBe(false);
    adjust(cola, 5, 'purchase');
    expect(isOnSale()).toBe(true);

    // Staff switch the product off while it has 5 in stock. Selling out and restocking afterwards
    // must not undo their choice.
    menuService.toggleProductAvailability({ id: cola, available: false });
    adjust(cola, -5, 'sale');
    adjust(cola, 5, 'purchase');
    expect(isOnSale()).toBe(false);

    // Staff switch the sold-out product on and off again. When new goods arrive, it stays off, because it was staff and
    // not the stock that switched it off last.
    menuService.toggleProductAvailability({ id: cola, available: true });
    adjust(cola, -5, 'sale');
    menuService.toggleProductAvailability({ id: cola, available: true });
    menuService.toggleProductAvailability({ id: cola, available: false });
    adjust(cola, 5, 'purchase');
    expect(isOnSale()).toBe(false);

    menuService.updateProduct({ id: cola, available: true, price: 0 });
    adjust(cola, -5, 'sale');
    adjust(cola, 5, 'purchase');
    expect(isOnSale()).toBe(false); // it has no price, so it would be sold for R$ 0.00

    // With `stock_auto_disable` off, the stock falls from 5 to 0 and the product stays on sale.
    menuService.updateProduct({ id: cola, available: true, price: 8 });
    stockService.updateSettings({ stock_auto_disable: false });
    adjust(cola, -5, 'sale');
    expect(isOnSale()).toBe(true);
  });

  test('when staff edit a product’s stock or minimum stock, its stock alerts and availability are updated', () => {
    const cola = addProduct('Refrigerante', { stockQuantity: 1 });
    adjust(cola, -1, 'sale');
    // An edit in the menu has to take the same path as other stock changes: the difference of 20
    // becomes a movement, the alert goes away, and the product that sold out is available again.
    menuService.updateProduct({ id: cola, stockQuantity: 20 }, 'Ana');
    expect(read(cola)).toMatchObject({ stockQuantity: 20, available: true });
    expect(alerts()).toEqual([]);
    expect(db.select().from(stockMovements).all().at(-1)).toMatchObject({ quantity: 20, createdBy: 'Ana' });
    // The stock stays at 20, but the new minimum of 30 makes it low, so changing the threshold
    // alone must also renew the alerts.
    menuService.updateProduct({ id: cola, minStockThreshold: 30 });
    expect(alerts()).toMatchObject([{ type: 'low_stock' }]);
  });

  test('when staff enter received goods with their price, the product’s average cost and the supplier’s price are updated', () => {
    const meat = addProduct('Carne', { stockQuantity: 10, avgCostPrice: 5 });
    const supplierId = supplierService.create({ name: 'Feira' }).id;
    const goods = { productId: meat, quantity: 10, type: 'adjustment_in' as const, unitCost: 7, supplierId };
    stockService.batchAdjust({ items: [goods] }, 'Ana');
    // The average is (10 × 5 + 10 × 7) / 20 = 6. The supplier keeps the price actually paid, 7.
    expect(read(meat)).toMatchObject({ stockQuantity: 20, avgCostPrice: 6, costPrice: 6 });
    expect(supplierService.get(supplierId).products).toMatchObject([{ productId: meat, unitCost: 7 }]);
  });

  test('if a screen repeats a request to add goods, the goods are added to the stock only once', () => {
    const meat = addProduct('Carne', { stockQuantity: 10 });
    const items = [{ productId: meat, quantity: 10, type: 'adjustment_in' as const }];
    // Both calls carry the same `requestId`, by which the repetition is recognised. If both were
    // booked, the stock would be 30.
    for (const _try of [1, 2]) stockService.batchAdjust({ items, requestId: 'entrada-1' }, 'Ana');
    expect(stockOf(meat)).toBe(20);
  });

  // Each case receives 10 units. The first gives (10 × 5 + 10 × 7) / 20 = 6. In the second, the
  // new stock is 0, so an average would divide by zero. In the third, the average would be (-9 ×
  // 50 + 10 × 7) / 1 = -380, so the new cost of 7 is used instead.
  test.each([
    ['the average of old and new stock', 10, 5, 7, 'weighted_avg', 6],
    ['only the new cost if the stock was negative', -10, 5, 7, 'weighted_avg', 7],
    ['only the new cost if the average would be below 0', -9, 50, 7, 'weighted_avg', 7],
    ['only the new cost if the restaurant has chosen this method', 10, 5, 7, 'last_cost', 7],
  ] as const)(
    'receiving goods updates the cost of the product and of the dish made with it: %s',
    (_what, stockQuantity, avgCostPrice, unitCost, stock_cost_method, expected) => {
      stockService.updateSettings({ stock_cost_method });
      const meat = addProduct('Carne', { stockQuantity, avgCostPrice });
      const burger = addProduct('Hambúrguer');
      stockService.saveProductRecipe(burger, [{ ingredientId: meat, quantity: 2 }]);
      // The receipt needs the id of a purchase order, but none of its columns matter here, so the
      // row is made of default values.
      const purchaseOrderId = Number(db.run(sql`INSERT INTO purchase_orders DEFAULT VALUES`).lastInsertRowid);

      stockService.receivePurchaseStock(purchaseOrderId, [{ productId: meat, quantityReceived: 10, unitCost }], 'Ana');
      expect(read(meat)).toMatchObject({
        stockQuantity: stockQuantity + 10,
        avgCostPrice: expected,
        costPrice: expected,
      });
      // The recipe takes 2 units of the ingredient, so the dish costs 12 or 14. The receipt has to
      // pass the new cost on to dishes as well.
      expect(read(burger).costPrice).toBe(2 * expected);
    },
  );
});

describe('recipes', () => {
  test('a dish’s cost is the sum of the costs of the ingredients in its recipe', () => {
    const meat = addProduct('Carne', { costPrice: 40, stockQuantity: 5 });
    const bread = addProduct('Pão', { costPrice: 1, avgCostPrice: 2 });
    const burger = addProduct('Hambúrguer');
    // The recipe costs 0.25 × 40 + 1 × 2 + 0.5 × 40 = 32. For the bread, the average cost of 2
    // goes before the cost price of 1, and its line without a unit gets `un`. An ingredient may be
    // listed twice when the whole recipe is saved.
    stockService.saveProductRecipe(burger, [
      { ingredientId: meat, quantity: 0.25, unit: 'kg', notes: 'moída' },
      { ingredientId: bread, quantity: 1 },
      { ingredientId: meat, quantity: 0.5 },
    ]);
    expect(stockService.getProductRecipe(burger)).toMatchObject([
      { ingredient: { name: 'Carne' }, quantity: 0.25, unit: 'kg', notes: 'moída', unitCost: 40, totalCost: 10 },
      { ingredient: { name: 'Pão' }, unit: 'un', unitCost: 2, totalCost: 2 },
      { totalCost: 20 },
    ]);
    expect(read(burger).costPrice).toBe(32);

    // An empty list removes the recipe and sets the cost to 0, so the former 32 doesn't remain.
    stockService.saveProductRecipe(burger, []);
    expect(stockService.getProductRecipe(burger)).toEqual([]);
    expect(read(burger).costPrice).toBe(0);
  });

  test('when an ingredient’s stock changes, the cost of dishes made with it is recalculated from the ingredient’s current cost price', () => {
    const meat = addProduct('Carne', { costPrice: 40, stockQuantity: 5 });
    const bread = addProduct('Pão', { costPrice: 2 });
    const burger = addProduct('Hambúrguer');
    const recipe = [meat, bread, meat].map((ingredientId) => ({ ingredientId, quantity: 0.5 }));
    stockService.saveProductRecipe(burger, recipe);

    // This writes past the services, so the dish's cost isn't recalculated yet. The next stock
    // change of the meat does that: two lines of 0.5 × 80 plus 0.5 × 2 give 81.
    db.update(products).set({ costPrice: 80 }).where(eq(products.id, meat)).run();
    adjust(meat, -1);
    expect(read(burger).costPrice).toBe(81);
    // A cost entered by hand for a dish with a recipe lasts only until an ingredient changes,
    // which brings it back to 81.
    menuService.updateProduct({ id: burger, costPrice: 99 });
    adjust(meat, -1);
    expect(read(burger).costPrice).toBe(81);
  });

  test('saving only a recipe’s changes keeps its other ingredients, while saving the whole recipe replaces them all', async () => {
    // The handlers must be registered before `dispatch` can reach them. Going through the
    // dispatcher also checks that `only` is passed on to the service.
    registerStockHandlers();
    const [burger, special, meat, bread] = ['Burger', 'Especial', 'Carne', 'Pão'].map((name) => addProduct(name));
    const save = (productId: number, items: object[], only?: 'changes') =>
      ipcDispatcher.dispatch('stock:saveRecipe', { productId, items }, only);
    const recipe = (productId: number) =>
      stockService.getProductRecipe(productId).map(({ ingredientId, quantity }) => [ingredientId, quantity]);
    const twoOfMeat = [1, 2].map((quantity) => ({ ingredientId: meat, quantity }));

    await save(burger!, [{ ingredientId: bread, quantity: 1 }]);
    await save(burger!, twoOfMeat);
    // The items still carry the ids of the first dish's lines. Saving them for another product
    // must make copies, because the first recipe is emptied below while this one has to keep its
    // lines.
    await save(special!, stockService.getProductRecipe(burger!));
    await save(special!, [{ ingredientId: bread, quantity: 1 }], 'changes');
    await save(burger!, []);
    expect([burger!, special!].map(recipe)).toEqual([
      [],
      [
        [meat, 1],
        [meat, 2],
        [bread, 1],
      ],
    ]);
  });

  test('if two screens change a recipe at the same time, both changes are kept, and each ingredient is listed once', () => {
    const [burger, meat, flour, cheese] = ['Burger', 'Carne', 'Farinha', 'Queijo'].map((name) => addProduct(name));
    stockService.saveProductRecipe(burger!, [
      { ingredientId: meat!, quantity: 2 },
      { ingredientId: flour!, quantity: 1 },
    ]);
    const [ofMeat, ofFlour] = stockService.getProductRecipe(burger!);
    const added = { ingredientId: cheese!, quantity: 0.1 };
    // Saving an unchanged recipe as a whole must keep the ids of its lines, since the changes
    // below refer to lines by the ids read before this call.
    stockService.saveProductRecipe(burger!, stockService.getProductRecipe(burger!));
    // The first screen sets the meat to 3 and adds cheese. The second removes the flour and adds
    // the same cheese, which must not give a second line. The last change names the flour line
    // that is already gone and must have no effect.
    stockService.saveProductRecipe(burger!, [{ id: ofMeat!.id, quantity: 3 }, added], 'changes');
    stockService.saveProductRecipe(burger!, [{ id: ofFlour!.id, removed: true }, added], 'changes');
    stockService.saveProductRecipe(burger!, [{ id: ofFlour!.id, quantity: 5 }], 'changes');
    expect(stockService.getProductRecipe(burger!)).toMatchObject([
      { id: ofMeat!.id, ingredientId: meat, quantity: 3 },
      { ingredientId: cheese, quantity: 0.1 },
    ]);
    // One request removes an ingredient and adds it again.
    const again = [
      { ingredientId: meat!, quantity: 4 },
      { id: ofMeat!.id, removed: true as const },
    ];
    // The addition comes before the removal in the list. If it were merged into the old meat line,
    // the removal would then delete both, so the old line has to go first.
    stockService.saveProductRecipe(burger!, again, 'changes');
    expect(stockService.getProductRecipe(burger!)).toMatchObject([
      { ingredientId: cheese },
      { ingredientId: meat, quantity: 4 },
    ]);
  });

  test('a dish’s cost changes when an ingredient’s cost changes, but not when the ingredient’s stock unit changes', () => {
    const flour = addProduct('Farinha', { stockQuantity: 5, costPrice: 4, avgCostPrice: 4, minStockThreshold: 1 });
    const pizza = addProduct('Pizza');
    stockService.saveProductRecipe(pizza, [{ ingredientId: flour, quantity: 0.25, unit: 'kg' }]);
    // The dish needs 0.25 kg at the new cost of 8, which makes 2.
    menuService.updateProduct({ id: flour, costPrice: 8 });
    expect(read(pizza).costPrice).toBe(2);

    adjust(flour, -1, 'sale');
    // From kg to g, the stock of 4 becomes 4000 and the average cost of 8 becomes 0.008. The
    // minimum of 500 comes with the same request and is already in the new unit, so it isn't
    // multiplied.
    menuService.updateProduct({ id: flour, stockUnit: 'g', minStockThreshold: 500 });
    expect(read(flour)).toMatchObject({ stockQuantity: 4000, minStockThreshold: 500, avgCostPrice: 0.008 });
    expect(read(pizza).costPrice).toBe(2);
    // The earlier sale of 1 kg is converted as well. Otherwise the movements would no longer match
    // the stock.
    expect(movements()).toMatchObject([{ quantity: -1000 }]);
    // The recipe line stays in kg: 2 × 0.25 kg is 500 g, which leaves 3500 of 4000.
    stockService.processOrderStock(addOrder([pizza, 2]), 'decrement');
    expect(stockOf(flour)).toBe(3500);
  });

  test('a dish that is made to order never counts as out of stock, but its ingredients do', async () => {
    const [flour, dough] = [addProduct('Farinha'), addProduct('Massa')];
    const pizza = addProduct('Pizza');
    stockService.saveProductRecipe(dough, [{ ingredientId: flour, quantity: 1 }]);
    stockService.saveProductRecipe(pizza, [{ ingredientId: dough, quantity: 1 }]);
    // The dish's own stock goes up to 1 and back to 0. For a product without a recipe, this would
    // take it off sale and raise an alert.
    adjust(pizza, 1);
    adjust(pizza, -1);
    expect(read(pizza).available).toBe(true);
    expect(alerts()).toEqual([]);
    // The two are flour and dough. Dough has a recipe too, but it still counts because it is an
    // ingredient of another dish.
    expect((await stockService.getStockDashboard()).outOfStockProducts).toBe(2);
    const suggested = await stockService.getReplenishmentSuggestions({ mode: 'minimo' });
    expect(suggested.map(({ productName }) => productName)).toEqual(['Farinha', 'Massa']);
  });

  test('a recipe with an invalid ingredient or quantity is refused, and the stored recipe stays', () => {
    const meat = addProduct('Carne', { costPrice: 40 });
    const burger = addProduct('Hambúrguer');
    stockService.saveProductRecipe(burger, [{ ingredientId: meat, quantity: 1 }]);
    for (const [ingredientId, quantity, reason] of [
      [999, 1, 'Ingrediente 999 não encontrado'],
      [burger, 1, 'dele mesmo'],
      [meat, -1, 'valor inválido'],
    ] as const) {
      // Each refused list starts with a valid line of 2 units. If the save were done only in part,
      // the recipe would show 2 instead of 1, and the cost would be 80 instead of 40.
      const items = [
        { ingredientId: meat, quantity: 2 },
        { ingredientId, quantity },
      ];
      expect(() => stockService.saveProductRecipe(burger, items)).toThrow(reason);
    }
    expect(stockService.getProductRecipe(burger)).toMatchObject([{ ingredientId: meat, quantity: 1 }]);
    expect(read(burger).costPrice).toBe(40);
  });
});

describe('the stock of orders', () => {
  test('an order takes a dish’s ingredients from stock, and cancelling the order returns exactly what was taken', () => {
    const meat = addProduct('Carne', { stockQuantity: 5 });
    const napkin = addProduct('Guardanapo', { manageStock: false });
    const burger = addProduct('Hambúrguer', { stockQuantity: 7 });
    const cola = addProduct('Refrigerante', { stockQuantity: 10 });
    stockService.saveProductRecipe(burger, [
      { ingredientId: meat, quantity: 0.15 },
      { ingredientId: napkin, quantity: 2 },
    ]);
    // Two burgers take 2 × 0.15 = 0.3 of meat, and the drink's two lines take 3 + 1 = 4. The
    // napkin has no stock control, the burger's own stock of 7 isn't used because it has a recipe,
    // and the line without a product is skipped.
    const order = addOrder([burger, 2], [cola, 3], [cola, 1], [null, 1]);
    const stocks = () => [meat, napkin, burger, cola].map(stockOf);

    // Nothing has been taken for this order yet, so there is nothing to give back.
    stockService.processOrderStock(order, 'increment');
    expect(movements()).toEqual([]);
    stockService.processOrderStock(order, 'decrement');
    expect(stocks()).toEqual([4.7, 0, 7, 6]);

    // The recipe and the order's lines change after the sale. Only the stock movements still tell what was taken.
    stockService.saveProductRecipe(burger, [{ ingredientId: meat, quantity: 1 }]);
    setLines(order, [[cola, 1]]);
    // This must return 0.3 of meat and 4 drinks. Going by the current recipe and lines would
    // return no meat and only 1 drink.
    stockService.processOrderStock(order, 'increment');
    expect(stocks()).toEqual([5, 0, 7, 10]);
    // A cancelled order can be deducted again, now by its current line of 1 drink. The second
    // `increment` below finds nothing left to return, so repeating a cancellation is harmless.
    stockService.processOrderStock(order, 'decrement');
    stockService.processOrderStock(order, 'increment');
    stockService.processOrderStock(order, 'increment');
    expect(stocks()).toEqual([5, 0, 7, 10]);
    // A sale stores one movement for each line, here -3 and -1, while a cancellation returns the
    // sum for each product in one movement of 4.
    expect(movements().map(({ type, quantity }) => [type, quantity])).toEqual([
      ['recipe_consumption', -0.3],
      ['sale', -3],
      ['sale', -1],
      ['recipe_consumption', 0.3],
      ['sale_cancel', 4],
      ['sale', -1],
      ['sale_cancel', 1],
    ]);
  });

  test('selling a combo takes a drink that has run out off sale, but not a burger that has its own recipe', () => {
    // All four products start with a stock of 0, so the sale takes the ingredients below zero. The
    // burger stays available because it is made to order from its own recipe.
    const [meat, burger, cola, combo] = ['Carne', 'Hambúrguer', 'Refrigerante', 'Combo'].map((name) =>
      addProduct(name),
    );
    stockService.saveProductRecipe(burger!, [{ ingredientId: meat!, quantity: 0.15 }]);
    const inCombo = [burger!, cola!].map((ingredientId) => ({ ingredientId, quantity: 1 }));
    stockService.saveProductRecipe(combo!, inCombo);
    stockService.processOrderStock(addOrder([combo!, 1]), 'decrement');
    expect([burger!, cola!].map((id) => read(id).available)).toEqual([true, false]);
    expect(alerts()).toHaveLength(2);
  });

  test('the stock check adds up the ingredients that all dishes of an order need together', () => {
    const meat = addProduct('Carne', { stockQuantity: 0.3 });
    const burger = addProduct('Hambúrguer');
    const special = addProduct('Especial');
    const cola = addProduct('Refrigerante', { stockQuantity: 2, stockUnit: 'un' });
    const water = addProduct('Água', { manageStock: false });
    stockService.saveProductRecipe(burger, [{ ingredientId: meat, quantity: 0.1 }]);
    stockService.saveProductRecipe(special, [{ ingredientId: meat, quantity: 0.2 }]);
    const check = (...lines: [productId: number, quantity: number][]) =>
      stockService.validateOrderStock(lines.map(([productId, quantity]) => ({ productId, quantity })));

    // With floating-point numbers, 0.1 + 0.2 is slightly more than 0.3. The stock of 0.3 must still be enough.
    expect(check([burger, 1], [special, 1], [cola, 2], [water, 99], [999, 1])).toEqual({
      valid: true,
      insufficientItems: [],
    });
    // The drink occurs in two lines, 1 + 2 = 3 of 2 in stock. The meat is needed by two dishes, 2
    // × 0.1 + 1 × 0.2 = 0.4 of 0.3. Checked line by line, each would seem to be enough.
    expect(check([cola, 1], [burger, 2], [special, 1], [cola, 2])).toEqual({
      valid: false,
      insufficientItems: [
        { id: cola, name: 'Refrigerante', available: 2, required: 3, unit: 'un' },
        { id: meat, name: 'Carne', available: 0.3, required: 0.4, unit: 'kg' },
      ],
    });
  });
});

describe('stock counts', () => {
  const ana: SessionUser = { id: 1, name: 'Ana', email: 'ana@exemplo.com', role: 'admin' };
  // Only one count can be open at a time, so a test has to submit a count before it calls this
  // again.
  const begin = () => stockService.createStockCount({ name: 'Junho' }, 'Bia').session.id;

  test('sales made after a stock count stay deducted from the stock when the count is approved', () => {
    const meat = addProduct('Carne', { stockQuantity: 10, avgCostPrice: 40 });
    const cheese = addProduct('Queijo', { stockQuantity: 10 });
    const bread = addProduct('Pão', { stockQuantity: 10 });
    const { session, products: toCount } = stockService.createStockCount({ name: 'Junho' }, 'Bia');
    expect(toCount).toContainEqual(expect.objectContaining({ id: meat, countedQuantity: 10, divergence: 0 }));
    const count = session.id;
    // Saving this quantity also fixes what it is compared with: the stock of 10 at this moment.
    // The sales that follow lower the stock to 7, but the difference stays 8 - 10 = -2.
    stockService.saveStockCount(count, [{ productId: meat, countedQuantity: 8 }]);
    for (const product of [meat, cheese, bread]) adjust(product, -3, 'sale');
    expect(stockService.listStockCounts('open')).toMatchObject([
      { name: 'Junho', totalProducts: 3, notes: expect.stringContaining('"countedQuantity":8') },
    ]);

    // The counted 8 is in kg, so changing the unit while the count is open would give the figure
    // another meaning.
    expect(() => menuService.updateProduct({ id: meat, stockUnit: 'g' })).toThrow(
      'O balanço "Junho" tem este item em kg',
    );
    // The cheese was not counted, so it is left out and its stock stays. The bread gets its
    // quantity only now, after the sale, so it is compared with 7 and differs by 0.5.
    stockService.submitStockCount(
      count,
      [
        { productId: meat, countedQuantity: 8 },
        { productId: cheese, countedQuantity: null },
        { productId: bread, countedQuantity: 7.5 },
      ],
      'Bia',
    );
    expect(stockService.listStockCounts()).toMatchObject([
      { status: 'completed', totalDivergences: 2, totalAdjustmentValue: -80, completedBy: 'Bia' },
    ]);
    // The counted lines are stored as JSON in `notes`. The value of the meat's difference is -2 ×
    // 40 = -80.
    expect(JSON.parse(stockService.listStockCounts()[0]!.notes!)).toMatchObject([
      { productId: meat, countedQuantity: 8, systemQuantity: 10, divergence: -2, divergenceValue: -80 },
      { productId: bread, countedQuantity: 7.5, divergence: 0.5 },
    ]);
    // One more sale between finishing and approving takes the meat to 6. Approval adds the stored
    // difference of -2 and gives 4. Setting the stock to the counted 8 would lose the sales.
    adjust(meat, -1, 'sale');
    stockService.approveStockCount(count, ana);
    expect([meat, cheese, bread].map(stockOf)).toEqual([4, 7, 7.5]);
    // The movements name the person who made the count, not the one who approved it.
    expect(db.select().from(stockMovements).all().slice(-2)).toMatchObject([
      { type: 'count_adjustment', quantity: -2, stockCountId: count, createdBy: 'Bia' },
      { type: 'count_adjustment', quantity: 0.5, reason: 'Ajuste de Balanço - Sessão "Junho"' },
    ]);
  });

  test.each([
    ['the oldest', [0, 1, 2]],
    ['the newest', [2, 0, 1]],
  ])('the newest stock count decides a product’s stock, whichever count is approved first: %s', (_order, indexes) => {
    const meat = addProduct('Carne', { stockQuantity: 10 });
    // All three counts are finished before one is approved, so each is compared with a stock of 10
    // and differs by -2, -2 and -1. Adding up all the differences would leave 5 instead of the 9
    // that was counted last.
    const counts = [8, 8, 9].map((countedQuantity) => {
      const count = begin();
      stockService.submitStockCount(count, [{ productId: meat, countedQuantity }]);
      return count;
    });
    for (const index of indexes) stockService.approveStockCount(counts[index]!, ana);
    expect(stockOf(meat)).toBe(9);
  });

  // The count finds 8 of 10. After a correction to 8, the missing 2 are already gone and must not
  // be taken off twice. A recorded loss is a separate event after the count, so the 2 still come
  // off: 9 - 2 = 7.
  test.each([
    ['staff have corrected the stock by hand', 'acerto', 8, 8],
    ['staff have only recorded a loss', 'perda', 9, 7],
  ] as const)(
    'approving a stock count takes the missing units off the stock, unless staff have already corrected the stock: %s',
    (_case, category, newQty, approved) => {
      const meat = addProduct('Carne', { stockQuantity: 10 });
      const count = begin();
      stockService.submitStockCount(count, [{ productId: meat, countedQuantity: 8 }]);
      stockService.manualAdjust({ productId: meat, newQty, category });
      stockService.approveStockCount(count, ana);
      expect(stockOf(meat)).toBe(approved);
    },
  );

  test('a second stock count can’t begin while the first one is open', () => {
    begin();
    expect(begin).toThrow('Já existe uma sessão de contagem ativa: "Junho"');
  });

  test('a stock count can be approved only by a manager, only after it was finished, and only once', () => {
    const [meat, cheese] = [addProduct('Carne'), addProduct('Queijo')];
    const count = begin();
    expect(() => stockService.approveStockCount(count, ana)).toThrow('Apenas sessões concluídas');
    stockService.submitStockCount(
      count,
      [cheese, meat].map((productId) => ({ productId, countedQuantity: 5 })),
    );
    expect(() => stockService.submitStockCount(count)).toThrow('já foi concluída');
    // A product deleted after the count must not keep the remaining products from being approved.
    menuService.deleteProduct(cheese);

    // No user and an operator are both refused. The refusals must leave the count as it was, since
    // the approval that follows still has to succeed.
    for (const nobody of [undefined, { ...ana, role: 'operator' as const }]) {
      expect(() => stockService.approveStockCount(count, nobody)).toThrow('Só um administrador ou gerente');
    }
    stockService.approveStockCount(count, ana);
    expect(() => stockService.approveStockCount(count, ana)).toThrow('Apenas sessões concluídas');
    expect(stockOf(meat)).toBe(5);
    expect(stockService.listStockCounts()).toMatchObject([{ status: 'approved', approvedBy: 'Ana' }]);
  });
});

test('by default, stock control is off, and a product’s stock may fall below zero', () => {
  expect(stockService.getSettings()).toEqual({
    stock_enabled: false,
    stock_block_negative: false,
    stock_allow_negative: true,
    stock_auto_disable: true,
    stock_auto_enable: true,
    stock_alert_notification: true,
    stock_cost_method: 'weighted_avg',
  });
});

test('saving the stock settings can’t change any other settings', () => {
  // The cast lets keys through that the type doesn't allow. `stock_shelves` isn't among the
  // default settings but is kept with its value, while `token_secret` must not come back.
  stockService.updateSettings({ stock_enabled: true, stock_shelves: [7], token_secret: 'x' } as never);
  // This writes the text directly, without the service. `getSettings` must still see it, and the
  // single event expected below comes from `updateSettings`.
  writeRawSetting('stock_cost_method', 'last_cost');
  expect(readRawSetting('stock_enabled')).toBe('true');
  const settings = stockService.getSettings();
  expect(settings).toMatchObject({ stock_enabled: true, stock_cost_method: 'last_cost', stock_shelves: [7] });
  expect(settings).not.toHaveProperty('token_secret');
  expect(announced).toEqual([{ event: 'stock:updated', payload: {} }]);
});

test('after 400 random sales, cancellations and corrections, each product’s stock is the sum of its stock movements', () => {
  let seed = 7;
  // A fixed seed gives the same sequence in each run, so a failure can be repeated. The product
  // stays near 10^14 at most, which a number holds exactly. Adding or moving a call of `random`
  // changes all steps after it.
  const random = (below: number) => (seed = (seed * 48_271) % 2_147_483_647) % below;
  const ingredients = ['Carne', 'Queijo', 'Molho'].map((name) => addProduct(name));
  const dishes = ['Hambúrguer', 'Pizza', 'Refrigerante'].map((name) => addProduct(name));
  const all = [...ingredients, ...dishes];
  const anyOf = <T>(list: T[]) => list[random(list.length)]!;
  // The slice starts at 0, 1 or 2, so an order has one to three lines, each with a quantity from 1
  // to 4.
  const anyLines = () => dishes.slice(random(3)).map((id): [number, number] => [id, 1 + random(4)]);

  const confirmed = () => db.select().from(orders).where(eq(orders.status, 'confirmed')).all();
  const confirm = (id: number) => {
    db.update(orders).set({ status: 'confirmed' }).where(eq(orders.id, id)).run();
    stockService.processOrderStock(id, 'decrement');
  };
  const cancel = (id: number) => {
    db.update(orders).set({ status: 'cancelled' }).where(eq(orders.id, id)).run();
    stockService.processOrderStock(id, 'increment');
  };
  // The old deduction has to be returned before the new lines are deducted, so that the order is
  // charged only for what it now contains.
  const rewrite = (id: number) => {
    stockService.processOrderStock(id, 'increment');
    setLines(id, anyLines());
    stockService.processOrderStock(id, 'decrement');
  };
  // Only the first two dishes get recipes, so the third is sold from its own stock. A slice from 3
  // gives an empty recipe, which turns a dish back into a product with its own stock.
  const changeRecipe = () => {
    const items = ingredients.slice(random(4)).map((ingredientId) => ({ ingredientId, quantity: random(1000) / 3000 }));
    stockService.saveProductRecipe(dishes[random(2)]!, items);
  };
  // The adjustments range from -1 to 0.999, and the corrections set a stock from 0 to 4.999.
  // Cancelling takes the first confirmed order and rewriting the last one. If there is none, the
  // slice is empty and the step does nothing.
  const events = [
    () => adjust(anyOf(all), (random(2000) - 1000) / 1000),
    () => stockService.manualAdjust({ productId: anyOf(all), newQty: random(5000) / 1000 }),
    () => changeRecipe(),
    () => confirm(addOrder(...anyLines())),
    () =>
      confirmed()
        .slice(0, 1)
        .forEach(({ id }) => cancel(id)),
    () =>
      confirmed()
        .slice(-1)
        .forEach(({ id }) => rewrite(id)),
  ];

  for (let step = 0; step < 400; step++) {
    const event = anyOf(events);
    // About one step in five fails after its event has run, so the movement and the stock must be
    // rolled back together. This is drawn outside the transaction, which lets the `catch` tell a
    // planned failure from a real one.
    const refused = random(5) === 0;
    try {
      transaction(() => {
        event();
        if (refused) throw new Error('recusado');
      });
    } catch (error) {
      if (!refused) throw error;
    }
  }
  // Orders that are still confirmed are cancelled too, so that the movements of all orders have to
  // add up to 0 at the end.
  for (const { id } of confirmed()) cancel(id);

  const booked = db.select().from(stockMovements).all();
  // Guards against a run in which hardly any step did something, since sums of nothing would match
  // as well.
  expect(booked.length).toBeGreaterThan(400);
  const sum = (rows: typeof booked) => rows.reduce((total, { quantity }) => total + quantity, 0);
  for (const id of all) {
    const own = booked.filter(({ productId }) => productId === id);
    // The products started at 0 without a movement, so the sum must equal the stock. Many small
    // roundings add up along the way, so a difference below 0.0000005 is accepted.
    expect(sum(own)).toBeCloseTo(stockOf(id), 6);
    expect(sum(own.filter(({ orderId }) => orderId))).toBeCloseTo(0, 6); // every order was cancelled in the end
  }
});
