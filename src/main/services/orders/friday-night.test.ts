/*
 * Puts the order, stock and cash services through a long random mix of sales, status changes,
 * payments, rewrites, cash movements and shift changes, and keeps a simple model of what should
 * result. Each operation calls a service and then applies the same change to `sales`, where
 * amounts are whole cents so that the model itself has no rounding errors. Meanwhile event
 * listeners, printing, marketplace requests and some database writes are made to fail. At the end,
 * the stored orders, session totals and customer totals are compared with the model, and the stock
 * with its movements and the stored order lines.
 */
import { db, sqlite } from '@main/db';
import { writeSetting } from '@main/db/settings';
import { onAnnounce } from '@main/events';
import { messageOf } from '@main/utils/errors';
import { customers, orders } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import type { OrderStatus } from '@shared/types/values';
import { roundToCents } from '@shared/utils/money';
import { isStatusAdvance } from '@shared/utils/status.utils';
import { seededChance } from '@tests/support/chance';
import { line, openForSales, storedOrder } from '@tests/support/selling';
import { eq } from 'drizzle-orm';
import { expect, test, vi } from 'vitest';

import { cashierService } from '../cashier.service';
import { ifoodService } from '../ifood/ifood.service';
import { orderService } from '../order.service';
import { printerService } from '../printer.service';
import { stockService } from '../stock.service';

const OPERATIONS = 4000;
const STATUSES: OrderStatus[] = ['confirmed', 'preparing', 'ready', 'delivering', 'delivered', 'cancelled'];
const METHODS = ['cash', 'pix', 'credit', 'debit', 'ifood_online'];

/** The expected state of an order. Amounts are in cents. */
interface Sale {
  lines: number;
  /** The price of all goods, before the discount. */
  goods: number;
  /**
   * What the customer owes: `goods` less the discount, but at least 0. Goods of 3333 with a
   * discount of 99999 give 0, not a negative amount.
   */
  cents: number;
  marketplace: boolean;
  status: OrderStatus;
  /**
   * Null until the order is paid. Whether a sale counts as money received depends on this field
   * and not on its status, except that cancelled sales don't count.
   */
  method: string | null;
  session: number | null;
  customer: number | null;
}

test('after 4000 random operations, some of which fail, no order is lost, and stock and cash match the orders', async () => {
  // Choices and injected failures all draw from this one generator, so an additional draw anywhere
  // changes everything that happens after it.
  const chance = seededChance(20261225);
  // Values listed several times are drawn more often: from [0, 0, 0, 150, 99999], 0 comes up three
  // times in five. The list mustn't be empty, or the result is undefined despite the type.
  const oneOf = <Value>(values: readonly Value[]): Value => values[Math.floor(chance() * values.length)]!;
  const reais = (cents: number) => cents / 100;

  const { addProduct } = await openForSales({ initialFloat: 100 });
  sqlite.pragma('synchronous = OFF');
  const cheese = addProduct({ name: 'Queijo', productType: 'ingredient', manageStock: true, stockQuantity: 50 });
  const menu = [
    addProduct({ name: 'Pizza', price: 33.33, manageStock: true, stockQuantity: 100 }),
    addProduct({ name: 'Refrigerante', price: 0.1, manageStock: true, needsPreparation: false, stockQuantity: 7 }),
    addProduct({ name: 'Café', price: 4.35, needsPreparation: false }),
    addProduct({ name: 'Esfiha', price: 19.99, manageStock: true }),
  ];
  // Selling an Esfiha also uses up cheese, in fractions: three of them take 0.3. Such sums aren't
  // exact in binary, so the stock checks below round to six decimals.
  stockService.saveProductRecipe(menu[3]!.id, [{ ingredientId: cheese.id, quantity: 0.1 }]);
  const guests = ['1', '2', '3'].map((phone) => db.insert(customers).values({ phone }).returning().get().id);
  for (const key of ['global_auto_print', 'global_auto_print_kitchen'] as const) writeSetting(key, true);

  // Notifications, printing and requests to the marketplace fail at random. Two database triggers also make some stock
  // movements and some sales fail.
  const failSometimes = () => {
    if (chance() < 0.2) throw new Error('falha');
  };
  onAnnounce(failSometimes);
  vi.spyOn(printerService, 'printOnce').mockImplementation(async () => failSometimes());
  // Fails in both possible ways: by throwing before there is a promise, and by returning a
  // rejected one. A caller that handles only one of them would let the error reach the order.
  vi.spyOn(ifoodService, 'updateOrderStatus').mockImplementation(() => {
    failSometimes();
    return Promise.reject(new Error('fora do ar'));
  });
  // The first trigger spares the pizza, so an order with several products can fail after some of
  // its movements were written. The second stops a sale at an extra, when the order and its lines
  // are already inserted, so the sale must be rolled back as a whole.
  sqlite.exec(`
    CREATE TEMP TABLE faults (stock INTEGER);
    INSERT INTO faults VALUES (0);
    CREATE TEMP TRIGGER broken_shelf BEFORE INSERT ON stock_movements
      WHEN (SELECT stock FROM faults) AND NEW.product_id <> ${menu[0]!.id} BEGIN SELECT raise(ABORT, 'estante'); END;
    CREATE TEMP TRIGGER broken_sale BEFORE INSERT ON order_item_extras
      WHEN NEW.extra_name = 'falha' BEGIN SELECT raise(ABORT, 'venda'); END`);
  const breakShelf = sqlite.prepare('UPDATE faults SET stock = ?');

  const sales = new Map<number, Sale>();
  /** Orders whose stock may be wrong, because one of their stock movements failed. */
  const miscounted = new Set<number>();
  let shelfBroken = false;
  /** The sales of each closed session in cents, as they were when it was closed. */
  const countedSales = new Map<number, number>();
  const totalsOf = (session: number) => cashierService.getSessionTotals(session);
  // Counts paid sales that aren't cancelled, whatever their other status. `counts` narrows this
  // further, for example to one session.
  const centsOfPaid = (counts: (sale: Sale) => boolean = () => true) =>
    [...sales.values()]
      .filter((sale) => sale.method && sale.status !== 'cancelled' && counts(sale))
      .reduce((sum, { cents }) => sum + cents, 0);
  // Picks among the 60 newest sales, so that orders are often changed several times while they are
  // still open. It needs at least one sale.
  const pickSale = () => oneOf([...sales.keys()].slice(-60));
  // One to three lines of one to three pieces. The same product can be drawn twice and then stays
  // two separate lines, which is why the model counts lines and not products.
  const cart = () => Array.from({ length: 1 + Math.floor(chance() * 3) }, () => line(oneOf(menu), oneOf([1, 2, 3])));
  // Each price is rounded to cents before it is multiplied, because 4.35 * 100 is slightly less
  // than 435 in floating point.
  const centsOf = (items: ReturnType<typeof cart>) =>
    items.reduce((sum, { unitPrice, quantity }) => sum + Math.round(unitPrice * 100) * quantity, 0);

  const operations = {
    sell() {
      const items = cart();
      const subtotal = centsOf(items);
      const marketplace = chance() < 0.2;
      // A marketplace's total includes its own fee of 1.23, and its discounts are already deducted.
      const goods = marketplace ? subtotal + 123 : subtotal;
      const discount = marketplace ? 0 : oneOf([0, 0, 0, 150, 99999]);
      const method = chance() < 0.6 ? oneOf(METHODS) : null;
      const customer = chance() < 0.3 ? oneOf(guests) : null;
      const breaks = chance() < 0.1;
      // The extra goes on the last line, so that all earlier lines are written before the sale
      // fails.
      if (breaks) items.at(-1)!.extras = [{ name: 'falha', price: 1, quantity: 1 }];
      const sale = {
        order: {
          source: marketplace ? ('ifood' as const) : undefined,
          externalId: marketplace ? 'pedido' : null,
          subtotal: reais(subtotal),
          discount: reais(discount),
          // Calculated as on the screens, including their rounding errors.
          total: goods / 100 - discount / 100,
          paymentMethod: method,
          customerId: customer,
        },
        items,
      };
      // A broken shelf isn't an accepted reason for a refusal, and neither is a lack of stock:
      // only the faulty extra may stop a sale. The drink starts with 7 pieces and must still be
      // sold once they are gone.
      const refusal = refusalOf(() => orderService.finalizeSale(sale));
      expect(refusal).toBe(breaks ? 'venda' : undefined);
      if (breaks) return;
      const orderId = Number(sqlite.prepare('SELECT max(id) FROM orders').pluck().get());
      // For a marketplace's order, the marketplace's total counts and not the sum of the lines.
      if (marketplace)
        db.update(orders)
          .set({ total: reais(goods) })
          .where(eq(orders.id, orderId))
          .run();
      // The first status and the session are taken from the database and not predicted. From here
      // on, the model tracks them itself.
      const { status, cashSessionId } = storedOrder(orderId);
      if (shelfBroken) miscounted.add(orderId);
      sales.set(orderId, {
        lines: items.length,
        goods,
        cents: Math.max(0, goods - discount),
        marketplace,
        status,
        method,
        session: cashSessionId,
        customer,
      });
    },
    move() {
      const id = pickSale();
      const sale = sales.get(id)!;
      const status = oneOf(STATUSES);
      const allowed = isStatusAdvance(sale.status, status);
      // A change that isn't allowed is reported as `success: false` and not thrown. An allowed one
      // must succeed even if the stock movement, the ticket or the marketplace request fails.
      expect(orderService.updateStatus(id, status).success).toBe(allowed);
      if (allowed) sale.status = status;
      if (shelfBroken) miscounted.add(id);
    },
    pay() {
      const id = pickSale();
      const sale = sales.get(id)!;
      const method = oneOf(METHODS);
      const discount = oneOf([0, 100, 101, 99999]);
      const refusal = refusalOf(() => orderService.payOrder({ id, paymentMethod: method, discount: reais(discount) }));
      // A cancelled order that was already paid meets both conditions. The message about the
      // cancellation is then expected, because it comes first in the `||` below.
      const isCancelled = sale.status === 'cancelled' && 'Pedido cancelado não pode ser pago';
      const isPaid = sale.method !== null && 'Este pedido já foi pago';
      expect(refusal).toBe(isCancelled || isPaid || undefined);
      if (refusal) return;
      const session = cashierService.getCurrentSession()!.id;
      // The discount given at payment replaces the one from the sale, so the amount is worked out
      // from `goods` again. An order of 3333 sold with a discount of 150 and paid with 101 costs
      // 3232, not 3082.
      Object.assign(sale, { method, session, cents: Math.max(0, sale.goods - discount) });
    },
    rewrite() {
      const id = pickSale();
      const sale = sales.get(id)!;
      // Cancelled orders aren't skipped. Rewriting one must not take stock for its new lines,
      // which the pizza check at the end would reveal.
      if (sale.method || sale.marketplace || sale.status === 'delivered') return;
      const items = cart();
      const goods = centsOf(items);
      const order = { subtotal: reais(goods), total: reais(goods), discount: 0 };
      orderService.updateOrderFull(id, { order, items });
      if (shelfBroken) miscounted.add(id);
      Object.assign(sale, { lines: items.length, goods, cents: goods });
    },
    moveCash() {
      const type = oneOf(['cashin', 'cashout'] as const);
      // Amounts run from 0 to 49.99. Several withdrawals can exceed the cash in the drawer, so the
      // expected cash may become negative.
      const { id } = cashierService.addMovement({ type, amount: reais(Math.floor(chance() * 5000)) }, 'Ana');
      if (chance() < 0.2) cashierService.cancelMovement({ id, reason: 'engano' });
    },
    changeShift() {
      if (chance() < 0.9) return;
      const { id } = cashierService.getCurrentSession()!;
      const { expectedCard, expectedCash, expectedPix, totalExpected } = totalsOf(id);
      // Nobody can count less than nothing, so a negative expectation is counted as 0. The shift
      // then closes with a surplus, which the next check expects as the difference.
      const [countedCash, countedCard, countedPix] = [expectedCash, expectedCard, expectedPix].map((reais) =>
        Math.max(0, reais),
      ) as [number, number, number];
      const closed = cashierService.closeSession({ countedCash, countedCard, countedPix, closedBy: 'Ana' });
      expect(closed.difference).toBe(roundToCents(countedCash + countedCard + countedPix - totalExpected));
      // Stored now, because a later cancellation changes `sales` but must not change the totals of
      // a closed session.
      countedSales.set(
        id,
        centsOfPaid((sale) => sale.session === id),
      );
      // A new session is opened at once, because payments and cash movements rely on there being a
      // current one.
      cashierService.openSession({ initialFloat: 100, openedBy: 'Rui' });
    },
  };
  // Sales and status changes each make up three tenths of the operations. A shift change is drawn
  // once in ten and then skipped nine times in ten, so 4000 operations give about 40 sessions.
  const frequent = [
    'sell',
    'sell',
    'sell',
    'move',
    'move',
    'move',
    'pay',
    'rewrite',
    'moveCash',
    'changeShift',
  ] as const;

  // The other operations need an existing order, and one sale in ten fails on purpose, so a single
  // attempt might not be enough.
  while (sales.size === 0) operations.sell();
  for (let count = 0; count < OPERATIONS; count++) {
    shelfBroken = chance() < 0.05;
    breakShelf.run(shelfBroken ? 1 : 0);
    operations[oneOf(frequent)]();
  }

  // No order is lost, duplicated or stored without some of its lines.
  const stored = orderService.listOrders({ limit: OPERATIONS, includeDetails: true });
  // Reversed to match the map, which lists the sales in the order in which they were made.
  const summary = stored.map(({ id, total, status, items }) => [id, total, status, items?.length]).toReversed();
  expect(summary).toEqual([...sales].map(([id, { cents, status, lines }]) => [id, reais(cents), status, lines]));
  expect(sqlite.pragma('foreign_key_check')).toEqual([]);

  // Each product's stock is its initial stock plus its movements, and each order has taken the stock for its lines.
  const sum = (query: string, ...values: unknown[]) =>
    Math.round(
      Number(
        sqlite
          .prepare(query)
          .pluck()
          .get(...values) ?? 0,
      ) * 1e6,
    ) / 1e6;
  const counted: [Product, number][] = [
    [cheese, 50],
    [menu[0]!, 100],
    [menu[1]!, 7],
  ];
  // Miscounted orders are no exception here: if a movement fails, the product's quantity must stay
  // unchanged too.
  for (const [{ id }, initial] of counted) {
    const moved = sum('SELECT sum(quantity) FROM stock_movements WHERE product_id = ?', id);
    expect(sum('SELECT stock_quantity FROM products WHERE id = ?', id)).toBeCloseTo(initial + moved, 6);
  }
  // Compares the pizzas on each order's lines with those its movements took. Lines of 2 and 1 need
  // movements of -3 in total, and after a cancellation they must add up to 0. `total` gives 0
  // instead of null for orders without pizza.
  const pizzas = sqlite.prepare(`
    SELECT orders.id, iif(status = 'cancelled', 0, total(quantity)) AS sold,
      (SELECT -total(quantity) FROM stock_movements AS taken WHERE order_id = orders.id AND taken.product_id = ${menu[0]!.id}) AS taken
    FROM orders LEFT JOIN order_items AS line ON line.order_id = orders.id AND line.product_id = ${menu[0]!.id}
    GROUP BY orders.id`);
  const wrong = (pizzas.all() as { id: number; sold: number; taken: number }[]).filter(
    ({ id, sold, taken }) => sold !== taken && !miscounted.has(id),
  );
  expect(wrong).toEqual([]);
  // Keeps the exception above from hiding too much: most orders must really have been checked.
  expect(miscounted.size).toBeLessThan(sales.size / 2);

  const sessions = sqlite.prepare('SELECT id FROM cash_sessions').pluck().all() as number[];
  expect(sessions.length).toBeGreaterThan(5);

  // Closed sessions keep their sales. Orders that were cancelled afterwards were refunded in a later session.
  for (const [session, total] of countedSales) expect(totalsOf(session).totalSales).toBe(reais(total));
  const returned = sum("SELECT total(amount) FROM cash_movements WHERE description LIKE 'Estorno%'");
  expect(returned).toBeGreaterThan(0);
  // A sale of 33.33 that is cancelled in a later session remains in the first session's total, so
  // its refund is subtracted here. The model counts it as 0.
  const received = sessions.reduce((all, session) => all + totalsOf(session).totalSales, 0) - returned;
  expect(roundToCents(received)).toBe(reais(centsOfPaid()));

  for (const guest of guests) {
    const theirs = [...sales.values()].filter(({ customer }) => customer === guest);
    // Every order counts towards `totalOrders`, even a cancelled one, but only delivered ones
    // count as spent. One delivered for 19.99 and one cancelled give 2 orders and 19.99.
    const spent = theirs.reduce((cents, { status, cents: each }) => cents + (status === 'delivered' ? each : 0), 0);
    const { totalOrders, totalSpent } = db
      .select()
      .from(customers)
      .all()
      .find(({ id }) => id === guest)!;
    expect({ totalOrders, totalSpent }).toEqual({ totalOrders: theirs.length, totalSpent: reais(spent) });
  }
});

/**
 * Returns the error's message, or undefined if the action succeeds. It catches only what is thrown
 * directly, not a rejected promise.
 */
function refusalOf(action: () => unknown): string | undefined {
  try {
    action();
    return undefined;
  } catch (error) {
    return messageOf(error);
  }
}
