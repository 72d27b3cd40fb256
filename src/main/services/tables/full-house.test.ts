/*
 * Plays a long random evening on three tables through `tablesService` and keeps separate books in
 * cents next to it. After each operation, the paid goods plus the open amount must equal what was
 * ordered and not returned. Two screens keep snapshots of bills that may be stale, so some
 * operations are refused; `attempt` collects those messages, and the end of the test checks their
 * kinds and number. Last, the books are compared with the cash session's sales and with the stored
 * paid orders.
 */
import { db, sqlite } from '@main/db';
import { messageOf } from '@main/utils/errors';
import type { TableOrderDetails } from '@shared/channels/tables';
import { orders } from '@shared/db/schema';
import { remainingQuantity } from '@shared/utils/table-bill';
import { seededChance } from '@tests/support/chance';
import { line, openForSales } from '@tests/support/selling';
import { eq } from 'drizzle-orm';
import { expect, test } from 'vitest';

import { cashierService } from '../cashier.service';
import { tablesService } from '../tables.service';

const OPERATIONS = 1500;
const TABLES = [1, 2, 3];
/**
 * Whole cents keep the sums exact. The rounding is needed because 19.99 * 100 gives
 * 1998.9999999999998 in floating point, which becomes 1999.
 */
const cents = (reais: number) => Math.round(reais * 100);

test('after many random orders, payments and returns, the paid and unpaid amounts add up to the price of all dishes that weren’t returned', async () => {
  // The fixed seed repeats the same sequence on each run, so a failing step can be reproduced.
  const chance = seededChance(20261224);
  const oneOf = <Value>(values: readonly Value[]): Value => values[Math.floor(chance() * values.length)]!;
  const { session, addProduct } = await openForSales();
  // SQLite then doesn't wait for the disk after each of the many writes.
  sqlite.pragma('synchronous = OFF');
  tablesService.generate(TABLES.length);
  const menu = [addProduct({ price: 33.33 }), addProduct({ price: 0.1 }), addProduct({ price: 19.99 })];
  const cheese = { name: 'Queijo', price: 2.35, quantity: 2 };

  /**
   * In cents. `ordered`: all items that weren't returned. `received`: the money of all payments. `payments`: the part
   * of `ordered` that was paid.
   */
  const house = { ordered: 0, received: 0, payments: 0 };
  const refusals: string[] = [];
  /** The bills that the counter and a phone show. They may be out of date, as on real screens. */
  const screens: Record<string, { table: number; bill: TableOrderDetails[] }> = {};

  const look = (side: string) => {
    const table = oneOf(TABLES);
    screens[side] = { table, bill: tablesService.openOrdersOf(table) };
  };
  const linesOn = (side: string) => screens[side]!.bill.flatMap(({ items }) => items);
  // The books are changed after the service call inside `action`, so a refusal skips those lines
  // and leaves `house` as it was.
  const attempt = (action: () => void) => {
    try {
      action();
    } catch (error) {
      refusals.push(messageOf(error));
    }
  };

  const operations = {
    order() {
      const product = oneOf(menu);
      const quantity = oneOf([1, 1, 2, 3]);
      const extras = chance() < 0.3 ? [cheese] : [];
      tablesService.addOrder({ tableNumber: oneOf(TABLES), items: [{ ...line(product, quantity), extras }] });
      // The 470 is the cheese on one dish, 2 * 2.35 = 4.70. Three dishes at 19.99 with cheese add
      // 3 * (1999 + 470) = 7407 cents.
      house.ordered += quantity * (cents(product.price) + (extras.length > 0 ? 470 : 0));
    },
    payItems(side: string) {
      const { table } = screens[side]!;
      const chosen = linesOn(side).filter(() => chance() < 0.6);
      // `Infinity` is cut to what the screen shows as remaining, so it pays the rest of the item.
      // If the screen is stale, that can be more than is really left, and the service refuses it.
      const selectedItems = chosen.map((item) => ({
        orderItemId: item.id,
        quantityToPay: Math.min(oneOf([1, 1 / 2, 0.3333, 0.25, Infinity]), remainingQuantity(item)),
      }));
      if (selectedItems.length === 0) return;
      const [discount, serviceFee] = [oneOf([0, 0, 3.5, 500]), oneOf([0, 1.11])];
      attempt(() => {
        const open = cents(openAmount());
        tablesService.payItems({ tableNumber: table, selectedItems, paymentMethod: 'pix', discount, serviceFee });
        // The goods are measured by how far the open amount falls, not by repeating the service's
        // arithmetic.
        const goods = open - cents(openAmount());
        // A discount of 500 can exceed the goods and the fee. With goods of 1000, a fee of 111 and
        // a discount of 50000 cents, nothing is received, but the goods still count as paid.
        house.received += Math.max(0, goods + cents(serviceFee) - cents(discount));
        house.payments += goods;
      });
    },
    payWhole(side: string) {
      // Skipped in about 70% of the calls, so bills live long enough to be paid in parts.
      if (chance() < 0.7) return;
      const { table } = screens[side]!;
      const serviceFee = oneOf([0, 7.77]);
      attempt(() => {
        const open = cents(openAmount());
        tablesService.closeBill({ tableNumber: table, paymentMethod: 'cash', serviceFee });
        const goods = open - cents(openAmount());
        house.received += goods + cents(serviceFee);
        house.payments += goods;
      });
    },
    divide(side: string) {
      if (chance() < 0.8) return;
      attempt(() => {
        const open = cents(openAmount());
        tablesService.splitBill({ tableNumber: screens[side]!.table, splitCount: oneOf([2, 3, 7]) });
        house.received += open - cents(openAmount());
        house.payments += open - cents(openAmount());
      });
    },
    takeBack(side: string) {
      // Only a line with at least one whole dish left will do, since one dish is returned below.
      const item = linesOn(side).find((each) => remainingQuantity(each) >= 1);
      if (!item) return;
      attempt(() => {
        tablesService.returnItem({ orderItemId: item.id, quantity: 1, reason: 'Frio' });
        const extras = item.extras.length > 0 ? 470 : 0;
        house.ordered -= cents(item.unitPrice) + extras;
      });
    },
    transfer() {
      attempt(() => tablesService.transferBill({ fromTableNumber: oneOf(TABLES), toTableNumber: oneOf(TABLES) }));
    },
  };
  // Declared after the operations that call it, which works because they first run in the loop
  // below.
  const openAmount = () => tablesService.list().reduce((sum, { totalAmount }) => sum + totalAmount, 0);

  for (let count = 0; count < OPERATIONS; count++) {
    const side = oneOf(['balcão', 'celular']);
    // A side that already has a snapshot keeps it in about 40% of the rounds. This is how stale
    // screens arise.
    if (!screens[side] || chance() < 0.6) look(side);
    operations[
      oneOf(['order', 'order', 'payItems', 'payItems', 'payWhole', 'divide', 'takeBack', 'transfer'] as const)
    ](side);
    // `count` stands on both sides so that a failed comparison shows the step at which the books
    // went wrong.
    expect([count, house.payments + cents(openAmount())]).toEqual([count, house.ordered]);
  }

  const expected = /não está mais|maior do que a restante|Nenhum pedido pendente/;
  expect(refusals.filter((text) => !expected.test(text))).toEqual([]);
  // Enough refusals must occur, or the run would not have exercised stale screens.
  expect(refusals.length).toBeGreaterThan(50);
  expect(cents(cashierService.getSessionTotals(session.id).totalSales)).toBe(house.received);
  // The paid orders add up to the items that were paid, so no item is counted in two orders.
  const booked = db.select().from(orders).where(eq(orders.paymentStatus, 'paid')).all();
  // Subtotals are compared because they exclude fees and discounts, just as `house.payments` does.
  expect(cents(booked.reduce((sum, { subtotal }) => sum + subtotal, 0))).toBe(house.payments);
});
