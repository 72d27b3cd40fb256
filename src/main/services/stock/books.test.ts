/*
 * Puts the stock through 200 random steps and keeps a second set of books in plain variables. Each
 * step function calls the services and makes the same change in `expected` and, for sales and
 * cancellations, in `used`. At the end the stored stock, the average costs, the chain of movements
 * and the cost of goods sold must agree with those sums. The random choices come from
 * `seededChance`, so the seed identifies a run.
 */
import { db } from '@main/db';
import { products, stockMovements } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { seededChance } from '@tests/support/chance';
import { counterSale, line, openForSales } from '@tests/support/selling';
import { asc, eq } from 'drizzle-orm';
import { expect, test } from 'vitest';

import { orderService } from '../order.service';
import { purchaseService } from '../purchase.service';
import { stockService } from '../stock.service';

const ANA = { id: 1, name: 'Ana', email: 'ana@exemplo.com', role: 'admin' } as const;

/** What the test itself has calculated for a product, to compare it with the database. */
interface ExpectedStock {
  /**
   * Falls below zero when more is sold than has arrived.
   */
  stock: number;
  /**
   * The average cost per unit. Only incoming goods with a price change it.
   */
  cost: number;
}

test.each([1, 2, 3])(
  'after 200 random deliveries, sales, counts and corrections, the stored stock and costs equal the test’s own sums (seed %i)',
  async (seed) => {
    const restaurant = await openForSales();
    const chance = seededChance(seed);
    const upTo = (most: number) => 1 + Math.floor(chance() * most);
    // Gives a quantity or price in thousandths, from 0.001 up to `most`.
    const grams = (most: number) => upTo(most * 1000) / 1000;
    const anyOf = <T>(list: T[]): T => list[Math.floor(chance() * list.length)]!;

    const managed = { manageStock: true, productType: 'both' as const };
    const goods = ['Carne', 'Queijo', 'Refrigerante'].map((name) => restaurant.addProduct({ ...managed, name }));
    const burger = restaurant.addProduct({ name: 'Hambúrguer', manageStock: true });
    const recipe = goods.slice(0, 2).map(({ id }, index) => ({ ingredientId: id, quantity: [0.15, 0.03][index]! }));
    stockService.saveProductRecipe(burger.id, recipe);

    const expected = new Map(goods.map(({ id }): [number, ExpectedStock] => [id, { stock: 0, cost: 0 }]));
    // The cost of goods sold so far, less what cancelled orders brought back.
    let used = 0;
    const buy = (id: number, quantity: number, cost: number) => {
      const current = expected.get(id)!;
      const after = current.stock + quantity;
      // A moving average: 10 units at 4 plus 10 at 6 cost 5 each. If the stock is still not above
      // zero, or the average is negative, the latest cost applies. For example, -5 at 4 plus 3 at
      // 10 leaves -2, so the cost becomes 10. The limit of 1e-9 treats a tiny remainder from
      // floating point as zero.
      const average = (current.stock * current.cost + quantity * cost) / after;
      expected.set(id, { stock: after, cost: after > 1e-9 && average >= 0 ? average : cost });
    };
    /** What a sale takes from stock, and at which cost. Cancelling the order returns the same. */
    const taken = (product: Product, quantity: number) =>
      (product === burger ? recipe : [{ ingredientId: product.id, quantity: 1 }]).map((part) => ({
        id: part.ingredientId,
        quantity: part.quantity * quantity,
        cost: expected.get(part.ingredientId)!.cost,
      }));
    // A sale (-1) lowers the stock and raises `used`; a cancellation (1) does the opposite. The
    // average cost stays as it is.
    const move = (parts: ReturnType<typeof taken>, sign: 1 | -1) => {
      for (const { id, quantity, cost } of parts) {
        expected.get(id)!.stock += sign * quantity;
        used -= sign * quantity * cost;
      }
    };

    const sales: { orderId: number; parts: ReturnType<typeof taken> }[] = [];
    const sell = () => {
      const product = anyOf([...goods, burger]);
      const quantity = upTo(3);
      // The costs are noted at the time of the sale and kept with the order, because a later
      // cancellation must use them even if the average has changed since.
      const parts = taken(product, quantity);
      const { orderId } = orderService.createOrder(counterSale([line(product, quantity)], { status: 'confirmed' }));
      sales.push({ orderId, parts });
      move(parts, -1);
    };
    const cancel = () => {
      // `splice` removes the order, so it can't be cancelled twice. With no orders left it returns
      // an empty list, and the step does nothing.
      const [sale] = sales.splice(Math.floor(chance() * sales.length), 1);
      if (!sale) return;
      expect(orderService.cancelOrder(sale.orderId, 'Desistiu')).toEqual({ success: true });
      move(sale.parts, 1);
    };
    const receive = () => {
      const items = goods.map(({ id, name }) => ({
        productId: id,
        itemName: name,
        quantityOrdered: grams(20),
        unitCost: grams(50),
      }));
      const { id } = purchaseService.create({ items });
      // The goods arrive in two deliveries: a random share first, then all that is still pending.
      // Of 10 ordered, a share of 0.25 brings 2.5 and then 7.5.
      for (const share of [chance(), 1]) {
        const arrivals = purchaseService.get(id).items.map((item) => {
          const pending = item.quantityOrdered - item.quantityReceived;
          const quantityReceived = Math.round(pending * share * 1000) / 1000;
          // The price on delivery differs from the one ordered, and the average must follow the
          // price on delivery.
          const unitCost = grams(50);
          if (quantityReceived > 0) buy(item.productId!, quantityReceived, unitCost);
          return { id: item.id, quantityReceived, unitCost };
        });
        // The same receipt is sent twice with one `requestId`. `buy` ran once for each item, so
        // the second call must not book anything.
        const receipt = { id, items: arrivals, requestId: `${id}-${share}` };
        purchaseService.receiveOrder(receipt);
        purchaseService.receiveOrder(receipt);
        // Selling between the deliveries makes the second average start from a changed stock.
        sell();
      }
      expect(purchaseService.get(id).status).toBe('received');
    };
    const correct = () => {
      const { id } = anyOf(goods);
      const newQty = grams(30);
      // A correction sets the stock outright. It changes neither the average cost nor the cost of
      // goods sold.
      stockService.manualAdjust({ productId: id, newQty, category: 'perda' });
      expected.get(id)!.stock = newQty;
    };
    const enter = () => {
      const [productId, quantity, unitCost] = [anyOf(goods).id, grams(5), grams(50)];
      // Goods entered by hand with a price change the average just as a delivery does.
      stockService.batchAdjust({ items: [{ productId, quantity, unitCost, type: 'adjustment_in' }] });
      buy(productId, quantity, unitCost);
    };
    const count = () => {
      const { session } = stockService.createStockCount({ name: 'Balanço' });
      const { id } = anyOf(goods);
      const missing = grams(1);
      // Rounding to six decimals removes floating-point residue from the counted quantity.
      const countedQuantity = Math.round((expected.get(id)!.stock - missing) * 1e6) / 1e6;
      stockService.saveStockCount(session.id, [{ productId: id, countedQuantity }]);
      sell();
      // The nulls must not erase the quantity saved above, or approval would find no difference.
      stockService.submitStockCount(
        session.id,
        goods.map((product) => ({ productId: product.id, countedQuantity: null })),
      );
      sell();
      stockService.approveStockCount(session.id, ANA);
      // Approval must book the difference found when counting and not reset the stock to the
      // counted figure, since sales went on meanwhile. With 10 in stock, 9.5 counted and 2 sold
      // afterwards, 7.5 must remain.
      expected.get(id)!.stock -= missing;
    };

    // `sell` is listed three times to make sales more frequent than the other steps.
    for (let step = 0; step < 200; step++) anyOf([sell, sell, sell, cancel, receive, correct, enter, count])();

    for (const { id } of goods) {
      const product = db.select().from(products).where(eq(products.id, id)).get()!;
      const current = expected.get(id)!;
      expect(product.stockQuantity).toBeCloseTo(current.stock, 5);
      expect(product.avgCostPrice).toBeCloseTo(current.cost, 4);

      const booked = db
        .select()
        .from(stockMovements)
        .where(eq(stockMovements.productId, id))
        .orderBy(asc(stockMovements.id))
        .all();
      // The movements must form an unbroken chain from zero: each starts exactly where the one
      // before it ended, and the last ends at the product's stored stock.
      let shelf = 0;
      for (const { previousStock, quantity, newStock } of booked) {
        expect(previousStock).toBe(shelf);
        expect(newStock).toBeCloseTo(previousStock + quantity, 6);
        shelf = newStock;
      }
      expect(shelf).toBe(product.stockQuantity);
    }
    // One decimal allows a difference of less than 0.05 over the whole run.
    expect(await stockService.getCMV()).toBeCloseTo(used, 1);
  },
);
