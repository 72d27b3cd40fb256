/*
 * Runs table and bill operations against a real database and reads the outcome back from order
 * rows, register totals, the audit log and announcements. The first test and the floor group start
 * from an empty database. The bill group opens the shop with seven tables and two dishes, and
 * mostly works on table 5 through small helpers. Item ids are written as plain numbers, so they
 * depend on the order in which a test adds its items, starting at 1.
 */
import { db } from '@main/db';
import type { NewOrderLine } from '@shared/channels/orders';
import type { PayItemsRequest } from '@shared/channels/tables';
import { auditLogs, customers, orderItems, orders, products, tables, waiters } from '@shared/db/schema';
import type { Order, Product } from '@shared/types/records';
import { dayOf } from '@shared/utils/dates';
import { recordAnnouncements } from '@tests/support/announcements';
import { freshDatabase } from '@tests/support/database';
import { line, openForSales, stockOf, storedOrder } from '@tests/support/selling';
import { eq } from 'drizzle-orm';
import { beforeEach, describe, expect, test } from 'vitest';

import { cashierService } from './cashier.service';
import { customerService } from './customer.service';
import { orderService } from './order.service';
import { reportsService } from './reports.service';
import { tablesService } from './tables.service';

/**
 * Has a space and no time zone, the form in which SQLite's CURRENT_TIMESTAMP gives a time.
 */
const past = '2020-01-01 12:00:00';

test('a table is occupied only while it has unpaid orders, whatever status is stored for the table', async () => {
  await freshDatabase();
  db.insert(tables)
    .values([{ number: 1 }, { number: 2, status: 'occupied' }, { number: 3, status: 'reserved' }])
    .run();
  const order = { source: 'counter', orderType: 'table', tableNumber: 1 } as const;
  // The two unpaid orders have times in different forms. Compared as text, the 18:30 one would
  // come first, because a space sorts before "T". So finding 18:00 as the start needs the times to
  // be parsed.
  db.insert(orders)
    .values([
      { ...order, status: 'delivered', total: 10.1, createdAt: '2026-12-25T18:00:00.000Z' },
      { ...order, status: 'ready', total: 20.2, createdAt: '2026-12-25 18:30:00' },
      { ...order, status: 'cancelled', total: 99 },
      { ...order, status: 'delivered', total: 99, tableNumber: 2, paymentStatus: 'paid' },
    ])
    .run();

  // Plain addition of 10.1 and 20.2 gives 30.299999999999997 in JavaScript, so this also checks
  // that the total is rounded to cents.
  const owed = { totalAmount: 30.3, occupiedSince: '2026-12-25T18:00:00.000Z' };
  // Neither order of 99 counts: one is cancelled, the other paid. Table 2 therefore shows as
  // available although "occupied" is stored, while "reserved" is kept for table 3, which has no
  // orders.
  expect(tablesService.list()).toMatchObject([
    { number: 1, status: 'occupied', activeOrderCount: 2, hasReadyOrders: true, ...owed },
    { number: 2, status: 'available', activeOrderCount: 0, totalAmount: 0, occupiedSince: null },
    { number: 3, status: 'reserved' },
  ]);
  // `get` takes the table's id, not its number. They are equal here because the tables were
  // inserted in the order of their numbers. The orders come newest first, again by parsed time.
  expect(tablesService.get(1)).toMatchObject({
    status: 'occupied',
    orders: [{ total: 20.2 }, { total: 10.1 }],
    ...owed,
  });
  expect(tablesService.get(9)).toBeNull();
});

describe('the floor', () => {
  beforeEach(freshDatabase);

  test('a new table gets default values for its label, seats, shape and area', () => {
    // Zero seats count as missing and become 4, rather than being stored or refused.
    const { id } = tablesService.create({ number: 3, seats: 0 });
    expect(tablesService.get(id)).toMatchObject({ label: 'Mesa 3', seats: 4, shape: 'square', area: 'Salão' });
  });

  test('a new table is refused if its number is taken or missing', () => {
    tablesService.create({ number: 3 });
    expect(() => tablesService.create({ number: 3 })).toThrow('Já existe a mesa 3');
    // Unlike zero seats, a number of 0 has no default to fall back on and is refused.
    expect(() => tablesService.create({ number: 0 })).toThrow('Informe o número da mesa');
  });

  test('creating all tables up to number 12 adds only those that don’t exist yet', () => {
    tablesService.create({ number: 3 });
    expect(tablesService.generate(12)).toEqual({ created: 11 });
    expect(tablesService.list().at(-1)).toMatchObject({ number: 12, label: 'Mesa 12', posX: 150, posY: 300 });
  });

  test('a table with an open bill can neither be deleted nor get another number', () => {
    // Recording starts before the table is created, so that the announcement of the creation is
    // caught as well.
    const announced = recordAnnouncements();
    const { id } = tablesService.create({ number: 4 });
    expect(announced).toEqual([{ event: 'tables:updated', payload: { tableNumber: 4 } }]);
    // Table 5 is needed further down, where table 4 tries to take its number.
    tablesService.create({ number: 5 });
    const bill = { source: 'counter', orderType: 'table', tableNumber: 4, status: 'delivered', total: 10 } as const;
    db.insert(orders).values(bill).run();
    const refusal = 'Mesa possui pedidos abertos. Feche a conta antes de remover.';
    expect(() => tablesService.delete(id)).toThrow(refusal);
    expect(() => tablesService.change({ id, number: 14 })).toThrow(refusal);
    // Screens send all fields of a table, even if only its position has changed. So the open bill must not prevent a
    // request that repeats the table's present number.
    tablesService.change({ ...tablesService.list()[0]!, posX: 70 });
    expect(tablesService.get(id)).toMatchObject({ number: 4, posX: 70 });

    // Once the order is paid, the open bill no longer blocks the change, so the next refusal can
    // come only from the number being taken. The deletion then succeeds although the paid order
    // still names the table.
    db.update(orders).set({ paymentStatus: 'paid' }).run();
    expect(() => tablesService.change({ id, number: 5 })).toThrow('Já existe a mesa 5');
    tablesService.delete(id);
    expect(tablesService.get(id)).toBeNull();
  });
});

describe('a bill', () => {
  let pizza: NewOrderLine;
  let juice: NewOrderLine;

  beforeEach(async () => {
    // Runs before each test, so quantities paid or returned in one test don't affect the next.
    const { addProduct } = await openForSales();
    tablesService.generate(7);
    const cheese = { name: 'Queijo', price: 2.5, quantity: 2 };
    pizza = { ...line(addProduct({ price: 30 })), extras: [cheese] }; // R$ 35.00 with its two portions of cheese
    juice = line(addProduct({ name: 'Suco', price: 10 }), 3);
  });

  // Returns the id of the order, not of its items. Item ids go on counting across orders: if the
  // first order has two items, the item of the next order is number 3.
  const order = (items: NewOrderLine[], tableNumber = 5) => tablesService.addOrder({ tableNumber, items }).orderId;
  // Without other values this pays for no items by pix at table 5. The request is spread last, so
  // a test can replace any of these fields.
  const pay = (request: Partial<PayItemsRequest>) =>
    tablesService.payItems({ tableNumber: 5, selectedItems: [], paymentMethod: 'pix', ...request });
  // A payment for items is stored as an order of its own, so right after `pay` the highest id
  // belongs to the payment. This finds only the last one if `pay` has created several.
  const payment = (): Order =>
    storedOrder(
      Math.max(
        ...db
          .select()
          .from(orders)
          .all()
          .map(({ id }) => id),
      ),
    );
  // Needs an open register session, so it can't be used after a test has closed the register.
  const drawer = () => cashierService.getSessionTotals(cashierService.getCurrentSession()!.id);
  // The list is sorted by table number and the setup creates tables 1 to 7, so index 4 is table 5.
  const tableFive = () => tablesService.list()[4]!;

  test('when one of three pizzas is paid or returned, the table’s bill falls by the pizza’s price with its extras', () => {
    // One pizza costs 30 + 2 × 2.5 = 35, so three make 105.
    const orderId = order([{ ...pizza, quantity: 3 }]);
    expect(tableFive()).toMatchObject({ status: 'occupied', totalAmount: 105 });

    expect(pay({ selectedItems: [{ orderItemId: 1, quantityToPay: 1 }] })).toEqual({ fullyPaid: false });
    expect(payment()).toMatchObject({ subtotal: 35, total: 35, isBillPayment: true, paymentMethod: 'pix' });
    // Both rounds carry the same `requestId`, so the second has no effect. The bill falls from 105
    // to 70 by the payment and to 35 by one return; a second return would leave 0.
    for (const _ of ['sent', 'sent again']) {
      tablesService.returnItem({ orderItemId: 1, quantity: 1, reason: 'Veio fria', requestId: 'd1' });
    }
    expect(tableFive()).toMatchObject({ totalAmount: 35 });

    expect(pay({ selectedItems: [{ orderItemId: 1, quantityToPay: 1 }], paymentMethod: 'cash' })).toEqual({
      fullyPaid: true,
    });
    expect(tableFive()).toMatchObject({ status: 'cleaning', totalAmount: 0, activeOrderCount: 0 });
    // Paid and returned quantities are taken out of the order, which ends at 0. The money is found
    // in the two payment orders instead, so the register counts 35 twice and nothing a third time.
    expect(storedOrder(orderId)).toMatchObject({ status: 'delivered', paymentStatus: 'paid', total: 0 });
    expect(drawer()).toMatchObject({ expectedCash: 35, expectedPix: 35, totalSales: 70 });
    // The return is logged once, so the repeated request leaves no trace in the log either.
    expect(
      db
        .select()
        .from(auditLogs)
        .all()
        .map(({ details }) => details),
    ).toEqual([
      'Pago 1x Pizza da Mesa 5',
      'Pagamento parcial Mesa 5: R$ 35.00 recebido via pix',
      'Cancelou 1x Pizza da Mesa 5. Motivo: Veio fria',
      'Pago 1x Pizza da Mesa 5',
      'Pagamento parcial Mesa 5: R$ 35.00 recebido via cash',
    ]);
  });

  test('guests who pay only a part of a table’s bill can use the discount of the whole table', () => {
    const items = [juice]; // R$ 30.00 in each of the two orders
    tablesService.addOrder({ tableNumber: 5, items, discount: 4 });
    tablesService.addOrder({ tableNumber: 5, items, discount: 2 });
    expect(tablesService.get(5)).toMatchObject({ totalAmount: 54, discount: 6 });

    // The guests use 5 of the 6, more than the 4 given on the order they pay for. They pay 30 − 5
    // + 3 = 28. The other order keeps 30 less the last 1, which is 29; the service fee doesn't
    // lower the bill.
    pay({ selectedItems: [{ orderItemId: 1, quantityToPay: 3 }], discount: 5, serviceFee: 3 });
    expect(payment()).toMatchObject({ subtotal: 30, discount: 5, serviceFee: 3, total: 28 });
    expect(tablesService.get(5)).toMatchObject({ totalAmount: 29, discount: 1 });

    // A discount of 50 for a payment of 10 is lowered to 10, so that the total is 0 and not negative.
    pay({ selectedItems: [{ orderItemId: 2, quantityToPay: 1 }], discount: 50 });
    expect(payment()).toMatchObject({ discount: 10, total: 0 });
    // The remaining discount of 1 is used up too, so the two juices left cost their full 20.
    expect(tablesService.get(5)).toMatchObject({ totalAmount: 20, discount: 0 });
  });

  test('if a guest pays just the service fee, the register counts the money, and the table’s bill stays the same', () => {
    order([juice]);
    // The discount also applies to a fee without items: 8 − 1 = 7. The bill has no discount of its
    // own here, so nothing on it changes.
    expect(pay({ serviceFee: 8, discount: 1 })).toEqual({ fullyPaid: false });
    expect(payment()).toMatchObject({ subtotal: 0, total: 7, isBillPayment: true });
    expect(drawer()).toMatchObject({ expectedPix: 7, totalSales: 7 });
    expect(tableFive().totalAmount).toBe(30);
  });

  test('if the same payment or order is sent twice by mistake, it counts only once', () => {
    order([juice]);
    const request = { selectedItems: [{ orderItemId: 1, quantityToPay: 3 }], requestId: 'a1' };
    // After the first payment the table owes nothing, so a second one without the same `requestId`
    // would be refused. With it, the caller gets the first answer again.
    expect([pay(request), pay(request)]).toEqual([{ fullyPaid: true }, { fullyPaid: true }]);
    const again = { tableNumber: 5, items: [juice], requestId: 'b2' };
    expect(tablesService.addOrder(again)).toEqual(tablesService.addOrder(again));
    // Only the payment counts as a sale: the order that was sent twice is stored once and still
    // unpaid.
    expect(drawer().totalSales).toBe(30);
    expect(tableFive()).toMatchObject({ activeOrderCount: 1, totalAmount: 30 });
  });

  // Item 2 is the juice with a quantity of 3, and item 3 belongs to table 6. The cast lets the
  // request without a quantity past the type check, so that the check at run time is reached.
  test.each([
    ['more than remains', { selectedItems: [{ orderItemId: 2, quantityToPay: 3.02 }] }, 'maior do que a restante (3)'],
    ['a quantity of 0', { selectedItems: [{ orderItemId: 2, quantityToPay: 0 }] }, 'deve ser maior que zero'],
    ['a negative quantity', { selectedItems: [{ orderItemId: 2, quantityToPay: -1 }] }, 'deve ser maior que zero'],
    ['no quantity', { selectedItems: [{ orderItemId: 2 } as never] }, 'Quantidade a pagar'],
    ['an unknown item', { selectedItems: [{ orderItemId: 99, quantityToPay: 1 }] }, 'Item 99 não encontrado'],
    [
      'an item of another table',
      { selectedItems: [{ orderItemId: 3, quantityToPay: 1 }] },
      'Suco não está mais na conta',
    ],
    ['an unknown payment method', { paymentMethod: 'fiado' }, 'Escolha a forma de pagamento'],
  ])(
    'a refused payment changes no stored data and sends no update to the screens: %s',
    (_case, request: Partial<PayItemsRequest>, refusal) => {
      order([pizza, juice]);
      order([juice], 6);
      const stored = () => [db.select().from(orders).all(), db.select().from(orderItems).all(), drawer().totalSales];
      const before = stored();
      // Starts after the orders are placed, because their own announcements would otherwise be in
      // the list.
      const announced = recordAnnouncements();
      // A valid item comes first in each request. If items were booked one by one without undoing
      // them on an error, this pizza would already be paid when the bad item is refused, and the
      // stored rows would differ.
      const good = { orderItemId: 1, quantityToPay: 1 };
      expect(() => pay({ ...request, selectedItems: [good, ...(request.selectedItems ?? [])] })).toThrow(refusal);
      expect(stored()).toEqual(before);
      expect(announced).toEqual([]);
    },
  );

  test('a dish that is already paid can be neither paid again nor returned', () => {
    order([juice]);
    expect(tablesService.closeBill({ tableNumber: 5, paymentMethod: 'cash' })).toEqual({
      totalPaid: 30,
      orderCount: 1,
    });
    // The two operations are refused for different reasons: a payment finds no unpaid order at the
    // table, while a return finds that the item has left the bill.
    expect(() => pay({ selectedItems: [{ orderItemId: 1, quantityToPay: 3 }] })).toThrow('Nenhum pedido pendente');
    expect(() => tablesService.returnItem({ orderItemId: 1, quantity: 1, reason: 'Frio' })).toThrow('não está mais');
    expect(() => tablesService.closeBill({ tableNumber: 5, paymentMethod: 'cash' })).toThrow('Nenhum pedido pendente');
    expect(drawer()).toMatchObject({ expectedCash: 30, totalSales: 30 });
  });

  test('while the register is closed, payments for a table are refused and the table’s bill stays open', () => {
    order([juice]);
    cashierService.closeSession({ countedCash: 0, countedCard: 0, countedPix: 0, closedBy: 'Ana' });
    expect(() => pay({ selectedItems: [{ orderItemId: 1, quantityToPay: 1 }] })).toThrow('CAIXA_FECHADO');
    expect(() => tablesService.closeBill({ tableNumber: 5, paymentMethod: 'cash' })).toThrow('CAIXA_FECHADO');
    // Checks the bill rather than the register totals, since there is no current session to read
    // them from.
    expect(tableFive().totalAmount).toBe(30);
  });

  test('if a discount is larger than the newest order on a table’s bill, the rest is deducted from the older order', () => {
    // Array elements are evaluated from left to right, so the pizza is the older order and the
    // juice the newer one.
    const [older, newer] = [order([pizza]), order([{ ...juice, quantity: 1 }])];
    const closing = { tableNumber: 5, paymentMethod: 'debit', discount: 15, serviceFee: 4 };
    // The bill is 35 + 10 − 15 + 4 = 34. The whole service fee goes on the newest order, which
    // makes it 14 and lets it take 14 of the discount. The last 1 comes off the pizza: 35 − 1 =
    // 34.
    expect(tablesService.closeBill(closing)).toEqual({ totalPaid: 34, orderCount: 2 });
    expect(storedOrder(newer)).toMatchObject({ total: 0, discount: 14, serviceFee: 4, status: 'delivered' });
    expect(storedOrder(older)).toMatchObject({ total: 34, discount: 1, paymentMethod: 'debit', paymentStatus: 'paid' });
    order([pizza]);
    // The discount is limited to what is owed, 35 + 4 = 39, so the total stops at 0.
    expect(tablesService.closeBill({ ...closing, discount: 1000 }).totalPaid).toBe(0);
  });

  test('when three guests split a bill of R$ 10.00, their payments add up to exactly R$ 10.00', () => {
    order([{ ...juice, quantity: 1 }]);
    const split = { tableNumber: 5, splitCount: 3, payments: [{ method: 'cash' }, { method: 'pix' }] };
    // `splitAmount` is the rounded share, and three of them make only 9.99. The missing cent is
    // added to the pix payment.
    expect(tablesService.splitBill(split)).toEqual({ grandTotal: 10, splitAmount: 3.33, splitCount: 3 });
    // Only two methods are given for three guests, and the share without one counts as cash here:
    // 2 × 3.33 = 6.66.
    expect(drawer()).toMatchObject({ expectedCash: 6.66, expectedPix: 3.34, totalSales: 10 });
    expect(tableFive().status).toBe('cleaning');
  });

  test('when guests move to an occupied table, their bill is added to the bill of that table', () => {
    order([juice]);
    order([pizza], 7);
    tablesService.transferBill({ fromTableNumber: 5, toTableNumber: 7 });
    // A table whose bill moves away is available at once, whereas a paid table goes to "cleaning"
    // first.
    expect(tableFive()).toMatchObject({ status: 'available', totalAmount: 0 });
    // The two orders stay separate on the new table: 30 for the juice and 35 for the pizza.
    expect(tablesService.list()[6]).toMatchObject({ status: 'occupied', totalAmount: 65, activeOrderCount: 2 });
    expect(() => tablesService.transferBill({ fromTableNumber: 7, toTableNumber: 99 })).toThrow('Mesa não encontrada');
  });

  test('returning all items of an order cancels the order and notifies the kitchen', () => {
    const orderId = order([{ ...juice, quantity: 1 }]);
    const announced = recordAnnouncements();
    tablesService.returnItem({ orderItemId: 1, quantity: 1, reason: 'Desistiu' });
    expect(storedOrder(orderId)).toMatchObject({ status: 'cancelled', itemCancelledAlert: true, total: 0 });
    // The array must match in length and order, so this also fixes the sequence of the
    // announcements. The status announced is "item_cancelled", although the order itself is stored
    // as "cancelled".
    expect(announced).toMatchObject([
      { event: 'order:statusChanged', payload: { orderId, status: 'item_cancelled', tableNumber: 5 } },
      { event: 'item:cancelled', payload: { productName: 'Suco', quantity: 1, reason: 'Desistiu' } },
      { event: 'tables:updated', payload: { tableNumber: 5 } },
      {
        event: 'notification:new',
        payload: { title: 'Item Cancelado - Mesa 5', message: '1x Suco cancelado. Motivo: Desistiu' },
      },
    ]);
  });

  test('an order that guests pay before it is cooked stays on the kitchen’s list until a cook marks it as ready', () => {
    const toPrepare = () => orderService.listOrders({ toPrepare: true }).map(({ id }) => id);
    const served = order([{ ...juice, quantity: 1 }]);
    // Delivered before the bill is closed, so this order has left the kitchen's list and mustn't
    // return when it is paid.
    orderService.updateStatus(served, 'delivered');
    const coffee = order([juice]);
    tablesService.closeBill({ tableNumber: 5, paymentMethod: 'cash' });
    const dessert = order([{ ...juice, quantity: 1 }]);
    // Pays the dessert by item rather than by closing the bill. Both ways must keep the dish on
    // the list, and the payment order created here must not appear there as something to cook.
    pay({ selectedItems: [{ orderItemId: 3, quantityToPay: 1 }] });
    db.update(orders)
      .set({ createdAt: new Date(Date.now() - 40 * 60_000).toISOString() }) // the kitchen may take 40 minutes
      .run();
    expect(toPrepare()).toEqual([dessert, coffee]);

    expect(orderService.updateStatus(coffee, 'ready')).toEqual({ success: true });
    expect(toPrepare()).toEqual([dessert]);
    // A repeated "ready" is reported in the result instead of being thrown.
    expect(orderService.updateStatus(coffee, 'ready')).toMatchObject({ success: false });
    db.update(orders).set({ createdAt: past }).run(); // an hour after the order, the kitchen's list no longer shows it
    expect(toPrepare()).toEqual([]);
  });

  test('a customer’s total spending doesn’t include a dish that was returned before the bill was paid', () => {
    const guest = db.insert(customers).values({ phone: '1' }).returning().get();
    const spent = () => db.select().from(customers).get()!.totalSpent;
    const served = order([juice]);
    // The order was added without a customer, so the link is written directly. Later payments take
    // the customer over from the order.
    db.update(orders).set({ customerId: guest.id }).run();
    pay({ selectedItems: [{ orderItemId: 1, quantityToPay: 1 }] });
    expect(spent()).toBe(10);
    orderService.updateStatus(served, 'delivered');
    // Delivery adds what is still unpaid: 10 from the payment plus 20 left on the order.
    expect(spent()).toBe(30);
    tablesService.returnItem({ orderItemId: 1, quantity: 1, reason: 'Frio' });
    pay({ selectedItems: [{ orderItemId: 1, quantityToPay: 1 }] });
    // The return took off 10. Paying for another juice only moves 10 from the order to a payment,
    // so the sum stays at 20.
    expect(spent()).toBe(20);
    // Three rows exist by now, one order and two payments, but payments don't count as orders.
    // Recalculating from the rows must agree with the running total.
    expect(customerService.recalculateStats(guest.id)).toEqual({ totalOrders: 1, totalSpent: 20 });
    expect(orderService.getStats().today).toEqual({ count: 1, total: 20 });
  });

  test('a table’s payment for several orders is split into a separate payment for each combination of customer and waiter', () => {
    const [ana, rui] = ['Ana', 'Rui'].map((name) => db.insert(waiters).values({ name, pin: '' }).returning().get().id);
    const [bia, leo] = ['1', '2'].map((phone) => db.insert(customers).values({ phone }).returning().get().id);
    // Leo appears with two waiters and Ana with two customers, so grouping by only one of the two
    // would merge payments that must stay separate.
    const people = [
      { waiterId: ana!, customerId: bia! },
      { waiterId: ana!, customerId: leo! },
      { waiterId: rui!, customerId: leo! },
    ];
    for (const { waiterId, customerId } of people) {
      const { orderId: id } = tablesService.addOrder({ tableNumber: 5, items: [juice] }, { waiterId });
      db.update(orders).set({ customerId }).where(eq(orders.id, id)).run();
    }
    const selectedItems = [
      { orderItemId: 1, quantityToPay: 3 },
      { orderItemId: 2, quantityToPay: 1 },
      { orderItemId: 3, quantityToPay: 1 },
    ];
    pay({ selectedItems, discount: 0.02, serviceFee: 4.01 });
    const payments = db.select().from(orders).where(eq(orders.isBillPayment, true)).all();
    // The fee and discount are shared in proportion to 30, 10 and 10, and the shares must add up
    // to exactly 4.01 and 0.02. Rounding each discount share alone would give 0.01, 0 and 0 and
    // lose a cent.
    expect(payments).toMatchObject([
      { ...people[0], subtotal: 30, serviceFee: 2.41, discount: 0.01, total: 32.4 },
      { ...people[1], subtotal: 10, serviceFee: 0.8, discount: 0.01, total: 10.79 },
      { ...people[2], subtotal: 10, serviceFee: 0.8, discount: 0, total: 10.8 },
    ]);
    expect(
      db
        .select()
        .from(customers)
        .all()
        .map(({ totalSpent }) => totalSpent),
    ).toEqual([32.4, 21.59]);
  });

  test('a payment is refused if the bill’s total or discount has changed since the cashier’s screen showed it', () => {
    tablesService.addOrder({ tableNumber: 5, items: [juice], discount: 6 });
    // `discount` is what this payment uses and `billDiscount` what the screen showed for the whole
    // bill. Half the juice costs 15, less 6 makes 9.
    const [half, shown] = [[{ orderItemId: 1, quantityToPay: 1.5 }], { discount: 6, billDiscount: 6, total: 9 }];
    // The text contains a no-break space after "R$", so an ordinary space wouldn't match.
    expect(() => pay({ selectedItems: half, ...shown, total: 8.99 })).toThrow('agora são R$\u00a09,00');
    pay({ selectedItems: half, ...shown });
    // The first payment used up the discount of 6, so the same request now shows an outdated bill.
    expect(() => pay({ selectedItems: half, ...shown })).toThrow('desconto da conta mudou');

    // 15 is right for the half still unpaid, until the next order adds 30.
    const close = { tableNumber: 5, paymentMethod: 'cash', billTotal: 15 };
    order([juice]);
    expect(() => tablesService.closeBill(close)).toThrow('agora são R$\u00a045,00');
    expect(tablesService.closeBill({ ...close, billTotal: 45 })).toEqual({ totalPaid: 45, orderCount: 2 });
  });

  test('if a coupon is worth more than its order, the rest isn’t subtracted from the table’s other orders or the service fee', () => {
    order([juice]);
    // Written directly to the table to get a discount above the subtotal. The excess of 10 must
    // not reach the rest of the bill: 30 + 0 + 3 = 33, not 23.
    db.insert(orders)
      .values({ source: 'counter', orderType: 'table', tableNumber: 5, subtotal: 20, discount: 30, total: 0 })
      .run();
    const { totalPaid } = tablesService.closeBill({ tableNumber: 5, paymentMethod: 'cash', serviceFee: 3 });
    expect([totalPaid, drawer().expectedCash]).toEqual([33, 33]);
  });

  test('when a table’s order is cancelled, drinks that the guests have paid for or sent back aren’t returned to stock', async () => {
    // Must come before the order, so that the five juices are taken from the stock of 10.
    db.update(products).set({ manageStock: true, stockQuantity: 10 }).run();
    const id = order([{ ...juice, quantity: 5 }]);
    pay({ selectedItems: [{ orderItemId: 1, quantityToPay: 3 }] });
    tablesService.returnItem({ orderItemId: 1, quantity: 1, reason: 'Quente' });
    orderService.cancelOrder(id, 'Foram embora');
    // Ordering left 5 in stock. Of the five juices, three are paid and one was sent back, so
    // cancelling returns only one: 5 + 1 = 6.
    expect(stockOf({ id: juice.productId! } as Product)).toBe(6);
    const today = dayOf(new Date());
    const sold = await reportsService.topProducts({ startDate: today, endDate: today, limit: 5 });
    // The three paid juices still count as sold, although the order they came from is cancelled.
    expect(sold).toMatchObject([{ productName: 'Suco', quantity: 3, revenue: 30 }]);
  });
});
