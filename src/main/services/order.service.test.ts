/*
 * Checks what happens to an order from its creation through status changes, printing and payment
 * to its refund, by calling `orderService` and then reading back database rows, stock and
 * announcements. Before each test, the setup opens the restaurant for sales, so a cash session is
 * already open, and replaces the printer with a list of what would have been printed. Tests that
 * need an order in a particular state insert it directly into the database and skip the service's
 * own rules. Announcements are recorded from the moment a test asks for them, so the place of that
 * call decides which events it sees. Work that goes on after a service method has returned, such
 * as printing and messages, is waited for with `vi.waitFor`.
 */
import { db, sqlite } from '@main/db';
import { writeRawSetting, writeRequestedSetting, writeSetting } from '@main/db/settings';
import { onAnnounce } from '@main/events';
import { Refusal } from '@main/utils/errors';
import { cashSessions, conversations, customers, messages, orders, restaurants, waiters } from '@shared/db/schema';
import type { OrderStatus } from '@shared/types/values';
import { recordAnnouncements } from '@tests/support/announcements';
import { counterSale, line, openForSales, stockOf, storedLines, storedOrder } from '@tests/support/selling';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import { cashierService } from './cashier.service';
import { ifoodService } from './ifood/ifood.service';
import { orderService } from './order.service';
import { outletOf } from './outlets';
import { printerService } from './printer.service';
import { stockService } from './stock.service';
import './zarnzap.service';

/** A quantity that no order line can be stored with: a database trigger simulates a disk error for it. */
const UNWRITABLE = 77;

/**
 * Set again before each test, so it has no value yet while the `describe` blocks and their tables
 * of cases are being built. Code that runs at that time may only mention it inside a function that
 * is called later.
 */
let restaurant: Awaited<ReturnType<typeof openForSales>>;
/**
 * What the replaced printer was asked for, in order, for example `full #1` for the receipt of
 * order 1 and `kitchen #1` for its kitchen ticket.
 */
let printed: string[];

// The expected ids in the tests, such as `#1` or `[3, 1, 2, 4]`, rely on order numbers that start
// from 1 again in each test.
beforeEach(async () => {
  restaurant = await openForSales();
  // The trigger makes the database itself fail in the middle of an order, after earlier lines may
  // have been written. `ABORT` undoes just the failing statement, so the rows before it disappear
  // only if the service rolls back its whole transaction. `IF NOT EXISTS` allows this to run again
  // on a connection that already has the trigger.
  sqlite.exec(`CREATE TEMP TRIGGER IF NOT EXISTS broken BEFORE INSERT ON order_items WHEN NEW.quantity = ${UNWRITABLE}
    BEGIN SELECT RAISE(ABORT, 'disco com defeito'); END`);
  printed = [];
  // The replacement resolves without an error, so the service takes the print for done. A test
  // that needs a broken printer replaces it once more.
  vi.spyOn(printerService, 'printOnce').mockImplementation(async (order, type) => {
    printed.push(`${type} #${order.id}`);
  });
});
// The spies sit on service objects that all tests here share. Without this, a printer or stock
// service that one test made fail would go on failing in the next.
afterEach(() => vi.restoreAllMocks());

const addCustomer = (phone = '11988887777') => db.insert(customers).values({ name: 'Bia', phone }).returning().get();
/**
 * The table's name is put into the SQL text because SQLite can't bind a name as a parameter.
 * `pluck` returns the bare number instead of a row object.
 */
const rowsOf = (table: string) => sqlite.prepare(`SELECT count(*) FROM ${table}`).pluck().get();

describe('creating an order', () => {
  // The total of 92 is made of 2 pizzas at R$ 40 and, for each pizza, 2 portions of cheese at R$
  // 3: 80 + 2 × 6. The line's own `subtotal` is 80, because extras aren't included in it. The
  // events are compared as a complete list, so an additional event or another order of events
  // fails the test.
  test('placing an order saves it, takes its dishes out of stock, and notifies all open screens', () => {
    const announced = recordAnnouncements();
    const pizza = restaurant.addProduct({ manageStock: true, stockQuantity: 10 });
    const customer = addCustomer();
    const cheese = { name: 'Queijo', price: 3, quantity: 2 };

    const { orderId } = orderService.createOrder(
      counterSale([{ ...line(pizza, 2), extras: [cheese] }], { customerId: customer.id, status: 'confirmed' }),
    );

    const order = orderService.getOrder(orderId)!;
    expect(order).toMatchObject({ total: 92, status: 'confirmed', cashSessionId: restaurant.session.id });
    expect(order.customer).toMatchObject({ name: 'Bia', totalOrders: 1 });
    expect(order.items).toMatchObject([{ subtotal: 80, needsPreparation: true, extras: [{ extraName: 'Queijo' }] }]);
    expect(stockOf(pizza)).toBe(8);
    expect(announced.map(({ event }) => event)).toEqual(['stock:updated', 'notification:new', 'order:new']);
  });

  // Four things go wrong at once: the notification settings are cut-off JSON, the printer rejects,
  // the stock service throws, and a listener throws at every announcement. None of them may undo
  // the sale or keep `order:new` from being announced.
  test('a new order is stored even if printing it, updating the stock or notifying staff fails', () => {
    writeRawSetting('notifications_config', '{"sounds":');
    writeSetting('global_auto_print', 'all');
    vi.spyOn(printerService, 'printOnce').mockRejectedValue(new Refusal('sem papel'));
    vi.spyOn(stockService, 'processOrderStock').mockImplementation(() => {
      throw new Error('balança');
    });
    const stopListening = onAnnounce(() => {
      throw new Error('janela fechada');
    });
    const announced = recordAnnouncements();

    const pizza = restaurant.addProduct();
    const { orderId } = orderService.createOrder(counterSale([line(pizza)], { status: 'confirmed' }));
    // `restoreAllMocks` doesn't remove this listener, since it is no mock, so the test has to do
    // it itself.
    stopListening();

    expect(storedOrder(orderId).status).toBe('confirmed');
    expect(announced.map(({ event }) => event)).toContain('order:new');
  });

  // The order is refused for three different reasons in turn: a database error at its second line,
  // too little stock, and a closed register. The checks at the end cover all three attempts
  // together, which is why they expect empty tables, the original stock of 3 and no order counted
  // for the customer.
  test('if a new order is refused, nothing is stored, the stock stays the same, and the screens aren’t notified', () => {
    const announced = recordAnnouncements();
    const pizza = restaurant.addProduct({ manageStock: true, stockQuantity: 3 });
    const customer = addCustomer();
    const half = counterSale([line(pizza), line(pizza, UNWRITABLE)], { customerId: customer.id, status: 'confirmed' });
    expect(() => orderService.createOrder(half)).toThrow('disco');

    // The stock rules are switched on only after the first attempt. That attempt asks for 1 + 77
    // pizzas while 3 are in stock, so with these rules it could be refused before it reached the
    // failing insert.
    writeSetting('stock_enabled', true);
    writeSetting('stock_allow_negative', false);
    // Each line asks for 2 pizzas, which the stock of 3 would allow. Only the sum of both lines,
    // 4, is too much, so the check has to add up lines with the same product.
    expect(() => orderService.createOrder(counterSale([line(pizza, 2), line(pizza, 2)]))).toThrow(
      'Estoque insuficiente para os itens: Pizza (Disponível: 3 un, Solicitado: 4 un)',
    );

    cashierService.closeSession({ countedCash: 0, countedCard: 0, countedPix: 0, closedBy: 'Ana' });
    expect(() => orderService.createOrder(counterSale([line(pizza)]))).toThrow('não há uma sessão aberta');

    expect([rowsOf('orders'), rowsOf('order_items'), rowsOf('stock_movements')]).toEqual([0, 0, 0]);
    expect(stockOf(pizza)).toBe(3);
    expect(db.select().from(customers).all()[0]?.totalOrders).toBe(0);
    expect(announced).toEqual([]);
  });

  // An order from the counter is refused in this situation, as the test above shows. An order from
  // WhatsApp opens a new session instead and belongs to it, and `openedBy` names the source of the
  // order.
  test('if the register is closed, an order from WhatsApp opens it, and staff are notified', () => {
    const announced = recordAnnouncements();
    cashierService.closeSession({ countedCash: 0, countedCard: 0, countedPix: 0, closedBy: 'Ana' });
    const { orderId } = orderService.createOrder(counterSale([line(restaurant.addProduct())], { source: 'whatsapp' }));
    expect(cashierService.getCurrentSession()).toMatchObject({
      id: storedOrder(orderId).cashSessionId,
      openedBy: 'Auto: whatsapp',
    });
    expect(announced).toContainEqual({
      event: 'notification:new',
      payload: expect.objectContaining({ type: 'register_opened' }),
    });
  });

  // The stored status, not the one that was sent, decides about the stock: an order that stays
  // `new` leaves all 10 in stock, and the others take 1. A confirmed order without anything to
  // cook skips the kitchen and becomes `ready`, while `delivered` is kept as it is.
  test.each([
    { given: undefined, autoConfirm: false, preparation: true, becomes: 'new', stock: 10 },
    { given: undefined, autoConfirm: true, preparation: true, becomes: 'confirmed', stock: 9 },
    { given: 'confirmed', autoConfirm: false, preparation: false, becomes: 'ready', stock: 9 },
    { given: 'delivered', autoConfirm: false, preparation: false, becomes: 'delivered', stock: 9 },
  ] as const)(
    'a new order that is sent with the status $given is stored as $becomes (automatic confirmation: $autoConfirm, needs cooking: $preparation)',
    (scenario) => {
      writeSetting('global_auto_confirm', scenario.autoConfirm);
      const drink = restaurant.addProduct({
        needsPreparation: scenario.preparation,
        manageStock: true,
        stockQuantity: 10,
      });
      const { orderId } = orderService.createOrder(counterSale([line(drink)], { status: scenario.given }));
      expect(storedOrder(orderId).status).toBe(scenario.becomes);
      expect(stockOf(drink)).toBe(scenario.stock);
    },
  );

  // The sent total of 1 and subtotal of 2 are ignored, but the discount and the delivery fee are
  // used: 40 − 5 + 0.3 = 35.3. The fee is written as a sum because 0.1 + 0.2 gives
  // 0.30000000000000004 in floating point, and the total must still come out in whole cents.
  test("an order's total is calculated from its lines, fees and discount, whatever total the request contains", () => {
    const fields = { total: 1, subtotal: 2, discount: 5, deliveryFee: 0.1 + 0.2 };
    const { orderId } = orderService.createOrder(counterSale([line(restaurant.addProduct())], fields));
    expect(storedOrder(orderId)).toMatchObject({ subtotal: 40, total: 35.3 });
  });

  // 40 − 55 would be −15, and a negative total would mean that the restaurant owes the customer
  // money.
  test('an order with a discount above its value has a total of 0', () => {
    const { orderId } = orderService.createOrder(counterSale([line(restaurant.addProduct())], { discount: 55 }));
    expect(storedOrder(orderId).total).toBe(0);
  });

  // A total is checked even though the service calculates its own: a missing number shows that
  // something went wrong in the sender. `toThrow` with a text only needs that text to occur
  // somewhere in the error's message.
  test('an order with an invalid field, a fraction of a dish or too many lines is refused', () => {
    const pizza = restaurant.addProduct();
    // The loose type `object` lets the test send values that the compiler would otherwise reject,
    // as a browser could do at run time.
    const sell = (fields: object) => orderService.createOrder(counterSale([line(pizza)], fields));
    // A failed calculation in a browser (`NaN`) arrives as null.
    expect(() => sell({ total: null })).toThrow('Total: informe um número');
    expect(() => sell({ discount: -5 })).toThrow('Desconto: não pode ser negativo');
    expect(() => sell({ changeFor: Infinity })).toThrow('Troco para: informe um número');
    expect(() => sell({ status: 'served' })).toThrow('Status do pedido desconhecido');
    expect(() => sell({ createdAt: 'ontem' })).toThrow('Criado em: data inválida');
    expect(() => orderService.createOrder(counterSale([line(pizza, 0.5)]))).toThrow(
      'Quantidade: informe um número inteiro',
    );
    // More than 500 lines are refused, because such an order would fill the kitchen's whole screen.
    expect(() => orderService.createOrder(counterSale(Array(501).fill(line(pizza))))).toThrow(
      'O pedido tem itens demais',
    );
  });

  // No product has the id 999, so the line is stored without a link to a product. The name has to
  // come from the line itself, and the dish is still marked as needing preparation so that the
  // kitchen gets to see it.
  test('a product that was deleted while it was in the cart can still be sold, and the order shows its name', () => {
    const pizza = restaurant.addProduct();
    const { orderId } = orderService.createOrder(counterSale([line({ ...pizza, id: 999 })]));
    expect(orderService.getOrder(orderId)?.items).toMatchObject([
      { productId: null, productName: 'Pizza', needsPreparation: true },
    ]);
  });
});

describe("changing an order's status", () => {
  const sell = (fields: object = {}) =>
    orderService.createOrder(counterSale([line(restaurant.addProduct({ manageStock: true }))], fields)).orderId;

  // The steps for 3 pizzas out of 10 are: `new` takes nothing, `preparing` takes 3 and leaves 7,
  // `ready` takes nothing more, and the cancellation gives 3 back. The second cancellation must
  // not give them back again, which would make 13.
  test('an order lowers the stock only once, however often its status changes, and a cancellation raises it again', () => {
    const pizza = restaurant.addProduct({ manageStock: true, stockQuantity: 10 });
    const { orderId } = orderService.createOrder(counterSale([line(pizza, 3)]));
    const stockAfter = (status: OrderStatus) => {
      orderService.updateStatus(orderId, status);
      return stockOf(pizza);
    };
    expect(stockOf(pizza)).toBe(10);
    expect(stockAfter('preparing')).toBe(7);
    expect(stockAfter('ready')).toBe(7);
    expect(stockAfter('cancelled')).toBe(10);
    expect(stockAfter('cancelled')).toBe(10);
  });

  // Both refusals come back as a result with a `code`, not as a thrown error, so a caller has to
  // look at `success`. The recording starts after the sale, because creating the order announces
  // events of its own.
  test('a status change that ZarnFood doesn’t allow leaves the order unchanged and sends no notice to the screens', () => {
    const orderId = sell({ status: 'ready' });
    const announced = recordAnnouncements();
    expect(orderService.updateStatus(orderId, 'confirmed')).toEqual({
      success: false,
      error: 'Status transition not allowed',
      code: 'status_not_allowed',
    });
    expect(orderService.cancelOrder(999, 'engano')).toMatchObject({ success: false, code: 'order_not_found' });
    expect(storedOrder(orderId).status).toBe('ready');
    expect(announced).toEqual([]);
  });

  // The spending grows by the whole total including the delivery fee: 40 + 5.9 = 45.9. The
  // delivery time is stored with a space between date and time and without milliseconds or a time
  // zone.
  test("a delivered order's total is added to the customer's spending", () => {
    const orderId = sell({ customerId: addCustomer().id, deliveryFee: 5.9 });
    expect(orderService.updateStatus(orderId, 'delivered')).toEqual({ success: true });
    expect(storedOrder(orderId).deliveredAt).toMatch(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/);
    expect(orderService.getOrder(orderId)?.customer?.totalSpent).toBe(45.9);
  });

  // `skipExternalSync` marks a status that iFood itself reported. Without it, ZarnFood would send
  // the same cancellation back to iFood.
  const CANCELLED_AT_IFOOD = { reason: 'Cliente desistiu', cancelledBy: 'platform', skipExternalSync: true } as const;

  // The call to iFood fails, but `updateStatus` still returns success, so a lost connection
  // doesn't stop the restaurant's work. The list of calls must hold the delivered order alone,
  // which also proves that the cancelled one was not sent. iFood gets its own id for the order,
  // not the number in our database.
  test('ZarnFood sends an iFood order’s new status to iFood, unless the status came from iFood', async () => {
    const pushed = vi.spyOn(ifoodService, 'updateOrderStatus').mockRejectedValue(new Error('fora do ar'));
    const [reported, delivered] = ['9f8e7d6c-1a2b', '8a1b2c3d-4e5f'].map((externalId) =>
      sell({ source: 'ifood', externalId }),
    );
    orderService.updateStatus(reported!, 'cancelled', CANCELLED_AT_IFOOD);
    expect(orderService.updateStatus(delivered!, 'delivered')).toEqual({ success: true });
    await vi.waitFor(() => expect(pushed.mock.calls).toEqual([['8a1b2c3d-4e5f', 'delivered']]));
  });

  // `displayId` is the first eight characters of iFood's id, `9f8e7d6c`, which is short enough to
  // read on a notice. The notice has a sound of its own, and the status change is announced after
  // it, as the last event.
  test('staff are notified if iFood cancels an order', () => {
    const orderId = sell({ source: 'ifood', externalId: '9f8e7d6c-1a2b' });
    const announced = recordAnnouncements();
    orderService.updateStatus(orderId, 'cancelled', CANCELLED_AT_IFOOD);
    expect(storedOrder(orderId).cancelReason).toBe('Cliente desistiu');
    expect(announced).toContainEqual({
      event: 'notification:new',
      payload: {
        type: 'order_cancelled',
        data: { id: orderId, displayId: '9f8e7d6c', source: 'ifood', cancelledBy: 'platform' },
        sound: 'cancel_order.wav',
      },
    });
    expect(announced.at(-1)).toMatchObject({ event: 'order:statusChanged', payload: { status: 'cancelled' } });
  });

  // The third argument of `cancelOrder` says who cancelled and is passed on to the notice.
  test('if a customer cancels an order, the notice for staff names the customer as the one who cancelled it', () => {
    const orderId = sell({ source: 'whatsapp' });
    const announced = recordAnnouncements();
    orderService.cancelOrder(orderId, 'Mudou de ideia', 'customer');
    expect(announced.map(({ payload }) => payload)).toContainEqual(
      expect.objectContaining({ data: expect.objectContaining({ cancelledBy: 'customer' }) }),
    );
  });

  describe('messages about the status in WhatsApp', () => {
    const READY = '11988887777: Ótimas notícias! Seu pedido está pronto! 📦';
    // Status messages are held back for orders as old as this one. A scheduled order is the
    // exception, because it may have been placed long before the day it is meant for.
    const LONG_AGO = { createdAt: '2026-01-01 12:00:00' };

    /** Opens a chat. `order` stores an order of its customer, and `sent` returns the messages that the customer got. */
    function openChat() {
      // The replaced `sendText` keeps real messages from being sent. `sent` reads its calls at the
      // time it is used, and a call that failed is included too.
      const send = vi.spyOn(outletOf('whatsapp')!, 'sendText').mockResolvedValue(undefined);
      // There is no `where`, so this changes every row of the table. The farewell text is the one
      // that the test about delivered orders expects.
      db.update(restaurants).set({ aiEnabled: true, farewellMessage: 'Volte sempre!' }).run();
      const customerId = addCustomer().id;
      const chat = db.insert(conversations).values({ customerId }).returning().get();
      const sent = () => send.mock.calls.map(([phone, text]) => `${phone}: ${text}`);
      // `fields` comes last, so a test can replace the source or the customer of the order.
      return { send, sent, chat, order: (fields: object = {}) => sell({ source: 'cardapio', customerId, ...fields }) };
    }

    // The order is old, but its delivery is due now, so the message must go out. It is also stored
    // in the customer's chat as sent by `system`, and the test waits for that row because sending
    // goes on after `updateStatus` has returned.
    test('a customer who ordered months ahead gets a WhatsApp message when the order is ready', async () => {
      const { sent, chat, order } = openChat();
      const forToday = { orderTiming: 'SCHEDULED', deliveryDateTime: new Date().toISOString() };
      orderService.updateStatus(order({ ...LONG_AGO, ...forToday }), 'ready');
      await vi.waitFor(() => expect(rowsOf('messages')).toBe(1));
      expect(sent()).toEqual([READY]);
      expect(db.select().from(messages).all()).toMatchObject([{ conversationId: chat.id, sentBy: 'system' }]);
    });

    // Only the first send fails, and that is the goodbye. The status change succeeds all the same,
    // and the chat becomes `resolved` instead of staying open because of a lost connection.
    test('when an order is delivered, the customer’s chat is closed, even if the goodbye message can’t be sent', async () => {
      const { send, sent, order } = openChat();
      send.mockRejectedValueOnce(new Error('sem conexão'));
      expect(orderService.updateStatus(order(), 'delivered').success).toBe(true);
      await vi.waitFor(() => expect(sent()).toEqual(['11988887777: Volte sempre!']));
      expect(db.select().from(conversations).all()).toMatchObject([{ status: 'resolved' }]);
    });

    // The first case uses a recent order, so only the fact that the customer cancelled can hold
    // the message back. The other two use an old order, where its age is the reason.
    test.each([
      // The AI attendant has already answered a customer who cancels in the chat.
      ['the customer has cancelled', {}, (id: number) => orderService.cancelOrder(id, 'Mudou de ideia', 'customer')],
      ['staff cancel an old order', LONG_AGO, (id: number) => orderService.cancelOrder(id, 'Ninguém buscou')],
      ['staff send an old order out', LONG_AGO, (id: number) => orderService.updateStatus(id, 'delivering')],
    ])('the customer gets no WhatsApp message about an order if %s', async (_case, fields, change) => {
      const { sent, order } = openChat();
      expect(change(order(fields)).success).toBe(true);
      // A message about the change above would be sent before this one.
      orderService.updateStatus(order(), 'ready');
      await vi.waitFor(() => expect(rowsOf('messages')).toBe(1));
      expect(sent()).toEqual([READY]);
    });
  });
});

describe('automatic printing', () => {
  // The first setting is for receipts, which appear as `full` in the list, and the second is for
  // kitchen tickets, which appear as `kitchen`.
  const BOTH = { global_auto_print: 'all', global_auto_print_kitchen: true };
  // Returns a function instead of creating the order at once. The table of cases is built before
  // any setup has run, when there is no restaurant yet, and the settings must be written before
  // the order exists.
  const created = (order: object) => () =>
    orderService.createOrder(counterSale([line(restaurant.addProduct())], { status: 'confirmed', ...order }));
  // `silent` belongs to the sale as a whole, so it is placed beside the order and its lines, not
  // among the order's fields.
  const sold =
    (order: object, silent = false) =>
    () =>
      orderService.finalizeSale({ ...counterSale([line(restaurant.addProduct())], order), silent });
  // The order is stored as `new` first, which must print nothing. If it did, the list would
  // contain more than one receipt and one ticket.
  const confirmed = () => {
    const { orderId } = orderService.createOrder(counterSale([line(restaurant.addProduct())]));
    orderService.updateStatus(orderId, 'confirmed');
  };

  // Two of the cases sell to table 7. This runs after the outer setup, so the row is added to the
  // database that the setup has prepared.
  beforeEach(() => sqlite.exec('INSERT INTO tables (number) VALUES (7)'));

  // Receipts and tickets are decided separately: a table's order or a silent sale loses its
  // receipt but keeps its ticket, and an order that is already `ready` loses its ticket but keeps
  // its receipt. For a sale at the counter, `autoPrintCounter` wins over the general setting in
  // both directions. Three copies mean three separate print calls, all before the ticket.
  test.each([
    ['a new confirmed order prints its receipt and its ticket', BOTH, created({}), ['full #1', 'kitchen #1']],
    ['an order without anything to cook prints no ticket', BOTH, created({ status: 'ready' }), ['full #1']],
    ['an order that staff confirm prints its receipt and its ticket', BOTH, confirmed, ['full #1', 'kitchen #1']],
    ['a sale at the counter prints its receipt and its ticket', BOTH, sold({}), ['full #1', 'kitchen #1']],
    ["a table's order prints no receipt", BOTH, created({ orderType: 'table', tableNumber: 7 }), ['kitchen #1']],
    [
      'if only deliveries should print, a delivery prints its receipt',
      { global_auto_print: 'delivery' },
      created({ orderType: 'delivery' }),
      ['full #1'],
    ],
    [
      'a delivery prints all copies of its receipt, then its ticket',
      { ...BOTH, global_delivery_print_copies: 3 },
      created({ orderType: 'delivery' }),
      ['full #1', 'full #1', 'full #1', 'kitchen #1'],
    ],
    [
      'if only deliveries should print, other orders print no receipt',
      { global_auto_print: 'delivery' },
      created({}),
      [],
    ],
    ['a silent sale prints no receipt', BOTH, sold({}, true), ['kitchen #1']],
    [
      "the counter's own setting can switch its receipts off",
      { ...BOTH, printer_config: { autoPrintCounter: false } },
      sold({}),
      ['kitchen #1'],
    ],
    [
      "the counter's own setting can switch its receipts on",
      { printer_config: { autoPrintCounter: true } },
      sold({ orderType: 'table', tableNumber: 7 }),
      ['full #1'],
    ],
    ['nothing prints if no setting asks for it', {}, sold({}), []],
  ])(
    'an order’s receipt and kitchen ticket print only if the settings ask for them: %s',
    async (_name, settings, act, expected) => {
      for (const [key, value] of Object.entries(settings)) writeRequestedSetting(key, value);
      act();
      // Printing goes on after the sale has returned, and its jobs are finished once the `outbox`
      // table is empty. Comparing earlier could miss a copy. The whole list is compared, so a
      // surplus print fails the test as well.
      await vi.waitFor(() => expect(rowsOf('outbox')).toBe(0));
      expect(printed).toEqual(expected);
    },
  );
});

describe('paying an order', () => {
  // Inserts an order without lines and without a cash session. Its amounts fit together as 40 + 10
  // = 50, and a case that adds a discount or a fee leaves the total at 50, so that paying has to
  // work it out again.
  const store = (fields: Partial<typeof orders.$inferInsert>) =>
    db
      .insert(orders)
      .values({ source: 'counter', subtotal: 40, total: 50, deliveryFee: 10, ...fields })
      .returning()
      .get().id;

  // For our own orders, the total is calculated anew from the columns: 40 + 10 − 5 = 45 with the
  // stored discount, and 50 again if the payment sets it to 0. A discount is kept if the payment
  // doesn't mention it, but a service fee is dropped. A marketplace's total is the starting point
  // instead: its columns would give 45 + 10 = 55, but 45.99 is kept, and a discount of 5.99 makes
  // it 40.
  test.each([
    ['the order’s discount is subtracted', { discount: 5 }, {}, { total: 45, discount: 5 }],
    ['the discount can be removed', { discount: 5 }, { discount: 0 }, { total: 50, discount: 0 }],
    ['a service fee that the payment doesn’t contain is removed', { serviceFee: 4 }, {}, { total: 50, serviceFee: 0 }],
    ['the service fee is rounded to cents', {}, { serviceFee: 4.999 }, { total: 55, serviceFee: 5 }],
    ['a discount above the price makes the total 0', {}, { discount: 99 }, { total: 0 }],
    [
      'the order’s payment method is kept if the payment has none',
      { paymentMethod: 'pix' },
      {},
      { paymentMethod: 'pix', total: 50 },
    ],
    // A marketplace's total may have a rounding error, which is removed when the order is paid.
    [
      'a marketplace’s total is rounded to cents',
      { source: 'ifood', total: 33.989999999999995 },
      { billTotal: 33.989999999999995 },
      { total: 33.99 },
    ],
    // A marketplace's own fees and discounts are included in `total`, but in none of the other columns.
    [
      'a marketplace’s own total is kept',
      { source: 'ifood', subtotal: 45, benefits: 9.01, total: 45.99 },
      { discount: 0 },
      { total: 45.99 },
    ],
    [
      'a discount is subtracted from a marketplace’s total',
      { source: '99food', subtotal: 45, benefits: 9.01, total: 45.99 },
      { discount: 5.99 },
      { total: 40 },
    ],
    // Marketplaces have their own names for payment methods. They are stored as our codes, so the register counts them.
    ['iFood’s "dinheiro" is stored as cash', { source: 'ifood', paymentMethod: 'dinheiro' }, {}, { total: 50 }],
    [
      '99Food’s "cartão (POS)" is stored as credit',
      { source: '99food', paymentMethod: 'cartão (POS)' },
      {},
      { paymentMethod: 'credit' },
    ],
    [
      'a text that names two payment methods is kept',
      { paymentMethod: 'dinheiro + crédito visa' },
      {},
      { paymentMethod: 'dinheiro + crédito visa' },
    ],
  ] as const)(
    'paying an order marks it as paid and stores its payment method and total: %s',
    (_case, fields, payment, expected) => {
      const id = store(fields);
      orderService.payOrder({ id, ...payment });
      // `expected` comes last and replaces these defaults. They say that an order without any
      // payment method counts as cash, and that paying leaves the order's status alone: a `new`
      // order still has to be cooked.
      expect(storedOrder(id)).toMatchObject({
        paymentMethod: 'cash',
        paymentStatus: 'paid',
        status: 'new',
        ...expected,
      });
    },
  );

  // The customer still owes 100 − 60 = 40, but the screen showed 80. The expected text contains a
  // non-breaking space after `R$`, as currency formatting writes it, and an ordinary space there
  // would not match.
  test('a payment is refused if the cashier’s screen shows an outdated total', () => {
    const id = store({ source: 'ifood', total: 100, paidOnline: 60 });
    expect(() => orderService.payOrder({ id, billTotal: 80 })).toThrow('A conta mudou: agora são R$\u00a040,00');
  });

  // The bill of 100 is accepted here although only 40 is still due, because it equals the order's
  // full total. That total stays 100 in the database, and the 60 paid online are left out only
  // where the drawer's cash is worked out.
  test('if part of an order was paid online, only the rest counts as cash in the drawer', () => {
    const id = store({ source: 'ifood', total: 100, paidOnline: 60 });
    orderService.payOrder({ id, paymentMethod: 'cash', billTotal: 100 });
    expect(storedOrder(id).total).toBe(100);
    const expectedCash = () => cashierService.getSessionTotals(restaurant.session.id).expectedCash;
    expect(expectedCash()).toBe(40);
    // A refund by the marketplace may lower the total below the amount paid online: the drawer then expects 0.
    db.update(orders).set({ total: 50 }).run();
    expect(expectedCash()).toBe(0);
  });

  // The stored order belongs to no session. Paying it has to link the money to the session that is
  // open, or the 50 would be missing when the drawer is counted.
  test('cash that a customer pays on delivery is added to the open cash session', () => {
    const id = store({ source: 'ifood' });
    orderService.payOrder({ id, paymentMethod: 'cash' });
    expect(cashierService.getSessionTotals(restaurant.session.id).expectedCash).toBe(50);
  });

  test('an order that is cancelled or doesn’t exist can’t be paid', () => {
    const cancelled = store({ status: 'cancelled' });
    expect(() => orderService.payOrder({ id: cancelled })).toThrow('Pedido cancelado não pode ser pago');
    expect(() => orderService.payOrder({ id: 999 })).toThrow('Pedido não encontrado');
    expect(storedOrder(cancelled).paymentStatus).toBe('pending');
  });
});

describe('payments and refunds after a session was closed', () => {
  const counted = { countedCash: 0, countedCard: 0, countedPix: 0, closedBy: 'Ana' };
  // Works for a closed session too, so a test can check that later payments and refunds leave it
  // alone.
  const expected = (sessionId: number) => cashierService.getSessionTotals(sessionId).expectedCash;

  // Money counts where it moves, not where the order was created. The first session ends with 0
  // because the order was still unpaid, and the evening gets the 40. The refund is paid out of the
  // night's drawer, which falls from 100 to 60, while the evening keeps its 40.
  test('if an order is paid or refunded after its cash session was closed, the money counts in the session that is open then', () => {
    const { orderId } = orderService.createOrder(counterSale([line(restaurant.addProduct())]));
    cashierService.closeSession(counted);
    const evening = cashierService.openSession({ initialFloat: 0, openedBy: 'Rui' });
    orderService.payOrder({ id: orderId, paymentMethod: 'cash' });
    expect([expected(restaurant.session.id), expected(evening.id)]).toEqual([0, 40]);

    cashierService.closeSession(counted);
    const night = cashierService.openSession({ initialFloat: 100, openedBy: 'Léo' });
    orderService.cancelOrder(orderId, 'Veio fria');
    expect([expected(evening.id), expected(night.id)]).toEqual([40, 60]);
  });

  // The sale of 40 belongs to the first session and its refund to the second, which has no other
  // card payments, so its card total is −40. Confirming exactly that amount must be possible and
  // leaves a difference of 0.
  test('a manager can confirm a closed cash session even if a refund makes its card total negative', () => {
    const order = { paymentMethod: 'credit', paymentStatus: 'paid' } as const;
    const { orderId } = orderService.createOrder(counterSale([line(restaurant.addProduct())], order));
    cashierService.closeSession(counted);
    const { id: sessionId } = cashierService.openSession({ initialFloat: 0, openedBy: 'Rui' });
    orderService.cancelOrder(orderId, 'Veio fria');
    cashierService.closeSession(counted);
    const { expectedCard: finalCard } = cashierService.getSessionTotals(sessionId);
    const confirmed = cashierService.reconcileSession({ sessionId, finalCard, reconciledBy: 'Ana' });
    expect(confirmed).toMatchObject({ finalCard: -40, finalDifference: 0 });
  });

  // Unlike an order from WhatsApp, a payment doesn't open a session by itself. After the refusal,
  // the order is still unpaid and can be paid once the register is open.
  test('a payment is refused while no cash session is open, and isn’t booked to the last closed session', () => {
    const { orderId: id } = orderService.createOrder(counterSale([line(restaurant.addProduct())]));
    cashierService.closeSession(counted);
    expect(() => orderService.payOrder({ id, paymentMethod: 'cash' })).toThrow('CAIXA_FECHADO');
    expect(storedOrder(id).paymentStatus).toBe('pending');
    expect(expected(restaurant.session.id)).toBe(0);
  });

  test('if cash control is switched off, payments and refunds change no cash session', () => {
    const sell = () => orderService.createOrder(counterSale([line(restaurant.addProduct())])).orderId;
    const [paid, open] = [sell(), sell()];
    orderService.payOrder({ id: paid, paymentMethod: 'cash' });
    cashierService.closeSession(counted);
    // Make the session look as if an earlier version had closed it: those versions didn't store its sales.
    db.update(cashSessions).set({ countedSales: null }).run();
    // This comes after the first payment, which therefore still counts in the session. From here
    // on, a payment is accepted although no session is open, which the test above shows being
    // refused while cash control is on.
    db.update(restaurants).set({ useCashControl: false }).run();
    orderService.payOrder({ id: open, paymentMethod: 'cash' });
    orderService.cancelOrder(paid, 'Veio fria');
    expect(expected(restaurant.session.id)).toBe(40);
  });

  // The second attempt would change the method to cash and lower the total to 1. Since the first
  // payment has already been counted, both values must stay as they were.
  test('a paid order cannot be paid again, even with another method or discount', () => {
    const { orderId: id } = orderService.createOrder(counterSale([line(restaurant.addProduct())]));
    orderService.payOrder({ id, paymentMethod: 'pix' });
    expect(() => orderService.payOrder({ id, paymentMethod: 'cash', discount: 39 })).toThrow('já foi pago');
    expect(storedOrder(id)).toMatchObject({ paymentMethod: 'pix', total: 40 });
  });
});

describe("an order from a waiter's phone", () => {
  /** Two pizzas for R$ 40 each, with cheese for R$ 3. The phone sends a wrong price for the pizza. */
  const pizzas = () => ({
    ...line(restaurant.addProduct(), 2),
    unitPrice: 0.01,
    extras: [{ name: 'Queijo', price: 3, quantity: 1 }],
  });
  const addWaiter = (name: string, pin: string) => db.insert(waiters).values({ name, pin }).returning().get().id;
  // Passed as the second argument, this tells the service that the order comes from a waiter's
  // phone. Calls without it keep the prices and dates that they are given, which other tests here
  // rely on.
  const phoneOf = (waiterId: number) => ({ isOnNetwork: true, waiterId });

  // The phone of Ana claims to be Rui and names another source, an unknown session and an old
  // date. The waiter is taken from the caller's details, not from the order, and the remaining
  // claims are replaced as well.
  test('ZarnFood itself sets the waiter, cash session and date of an order, whatever the waiter’s phone sends', () => {
    const [ana, rui] = [addWaiter('Ana', '1'), addWaiter('Rui', '2')];
    const claims = { source: 'ifood', waiterId: rui, cashSessionId: 99, createdAt: '2020-01-01 00:00:00' } as const;
    const stored = storedOrder(orderService.createOrder(counterSale([pizzas()], claims), phoneOf(ana)).orderId);
    expect(stored).toMatchObject({ source: 'counter', waiterId: ana, cashSessionId: restaurant.session.id });
    expect(stored.createdAt).not.toMatch(/^2020/);
  });

  // The total is 2 × 40 + 2 × 3 = 86. With the price of 0.01 that the phone sends, it would be
  // 6.02.
  test('an order from a waiter’s phone gets the menu’s prices, whatever prices the phone sends', () => {
    const { orderId } = orderService.createOrder(counterSale([pizzas()]), phoneOf(addWaiter('Ana', '1')));
    expect(storedOrder(orderId).total).toBe(86);
  });

  // The link to a chat decides the source here: the claimed `ifood` is ignored, and the order
  // doesn't become a `counter` order as it would without a chat.
  test('an order that a waiter enters in a customer’s WhatsApp chat is stored as a WhatsApp order', () => {
    const { id: conversationId } = db.insert(conversations).values({ customerId: addCustomer().id }).returning().get();
    const inChat = counterSale([pizzas()], { source: 'ifood', conversationId });
    const { orderId } = orderService.finalizeSale(inChat, phoneOf(addWaiter('Ana', '1')));
    expect(storedOrder(orderId).source).toBe('whatsapp');
  });

  // 6.02 is the sum that the phone's own prices give. The service compares it with 86 and refuses
  // the sale before any line is stored, so the waiter can tell the customer the right price first.
  test('an order is refused if the waiter’s phone still shows an old price', () => {
    const sale = { ...counterSale([pizzas()]), billTotal: 6.02 };
    expect(() => orderService.finalizeSale(sale, phoneOf(addWaiter('Ana', '1')))).toThrow('86,00');
    expect(storedLines()).toEqual([]);
  });

  // An order from a chat counts as a WhatsApp order, and those may open the register by
  // themselves. A waiter's phone must not gain that ability by naming a chat, so the sale is
  // refused with and without one.
  test('a waiter’s phone can’t send an order while the register is closed, not even an order for a WhatsApp chat', () => {
    cashierService.closeSession({ countedCash: 0, countedCard: 0, countedPix: 0, closedBy: 'Ana' });
    const { id: conversationId } = db.insert(conversations).values({ customerId: addCustomer().id }).returning().get();
    const ana = phoneOf(addWaiter('Ana', '1'));
    for (const chat of [{}, { conversationId }]) {
      expect(() => orderService.finalizeSale(counterSale([pizzas()], chat), ana)).toThrow('sessão aberta');
    }
  });
});

test('dishes that are taken off an order, or whose order is cancelled, go back into stock', () => {
  const pizza = restaurant.addProduct({ manageStock: true, stockQuantity: 10 });
  const soda = restaurant.addProduct({ name: 'Soda', manageStock: true, stockQuantity: 10 });
  const { orderId } = orderService.createOrder(counterSale([line(pizza, 4)], { status: 'confirmed' }));

  // The new list replaces the old one completely. The 4 pizzas go back, from 6 to 10, and the 2
  // sodas are taken, from 10 to 8. The cancellation then returns just the sodas, because the
  // pizzas no longer belong to the order.
  orderService.updateOrderFull(orderId, { order: {}, items: [line(soda, 2)] });
  expect([stockOf(pizza), stockOf(soda)]).toEqual([10, 8]);
  orderService.cancelOrder(orderId, 'engano');
  expect([stockOf(pizza), stockOf(soda)]).toEqual([10, 10]);
});

// The first attempt fails at its second line, when the discount and the first pizza may already be
// written. The total of 80 shows that the discount of 1 was undone too.
test('if an order’s new list of dishes is refused, the order and the stock stay unchanged', () => {
  const pizza = restaurant.addProduct({ manageStock: true, stockQuantity: 10 });
  const soda = restaurant.addProduct({ name: 'Soda', manageStock: true, stockQuantity: 10 });
  const { orderId } = orderService.createOrder(counterSale([line(soda, 2)], { status: 'confirmed' }));

  expect(() =>
    orderService.updateOrderFull(orderId, {
      order: { discount: 1 },
      items: [line(pizza), line(pizza, UNWRITABLE)],
    }),
  ).toThrow('disco');
  writeSetting('stock_enabled', true);
  writeSetting('stock_allow_negative', false);
  // The order's own 2 sodas count as available while it is being changed: 8 in stock + 2 = 10. So
  // 10 would be allowed, and 11 is one too many.
  expect(() => orderService.updateOrderFull(orderId, { order: {}, items: [line(soda, 11)] })).toThrow('Disponível: 10');
  expect(storedLines()).toMatchObject([{ productName: 'Soda', quantity: 2 }]);
  expect(storedOrder(orderId).total).toBe(80);
  expect([stockOf(pizza), stockOf(soda)]).toEqual([10, 8]);
});

// A repeated request, for example after a lost answer, gets the first order's id back instead of
// an error. Without a request id, two equal sales are two orders, since a customer may well buy
// the same thing twice.
test('a sale that is sent twice with the same request id creates one order', () => {
  const sale = {
    order: { requestId: 'a1', total: 10 },
    items: [{ productId: null, productName: 'Suco', unitPrice: 10, quantity: 1 }],
  };
  const { orderId } = orderService.finalizeSale(sale);
  expect(orderService.finalizeSale(sale).orderId).toBe(orderId);
  expect(orderService.finalizeSale({ ...sale, order: { total: 10 } }).orderId).not.toBe(orderId);
});

test('an order for a table marks the table as occupied', () => {
  sqlite.exec('INSERT INTO tables (number) VALUES (7)');
  const announced = recordAnnouncements();
  const pizza = restaurant.addProduct();
  orderService.finalizeSale({ order: { orderType: 'table', tableNumber: 7, total: 40 }, items: [line(pizza)] });
  expect(sqlite.prepare('SELECT status FROM tables').pluck().get()).toBe('occupied');
  // The table's event comes last, when the order is already stored, so a screen that reloads the
  // table on this event finds it occupied.
  expect(announced.at(-1)).toEqual({ event: 'tables:updated', payload: { tableNumber: 7 } });
  expect(storedOrder(1)).toMatchObject({ source: 'counter', status: 'confirmed', paymentStatus: 'pending' });
});

describe('listing orders', () => {
  // Inserts directly, so a test can choose dates and statuses freely. An order without a date
  // counts as created now.
  const store = (fields: Partial<typeof orders.$inferInsert>) =>
    db
      .insert(orders)
      .values({ source: 'counter', ...fields })
      .run();

  // Orders are listed from the newest to the oldest. As text, `T` sorts after a space, so order 2
  // would wrongly come before orders 1 and 3. Both ends of the range are included, whichever
  // format they are written in: order 2 lies exactly on the start and order 1 exactly on the end.
  test('the list of orders is sorted and filtered by time, even if the dates are stored in different formats', () => {
    store({ createdAt: '2026-12-25 18:30:00' });
    store({ createdAt: '2026-12-25T18:00:00.000Z' }); // compared as text, this would be the newest
    store({ createdAt: '2026-12-25 19:00:00' });
    store({ createdAt: '2026-12-24T23:59:59.999Z' });
    const ids = (filters: object) => orderService.listOrders(filters).map(({ id }) => id);
    expect(ids({})).toEqual([3, 1, 2, 4]);
    expect(ids({ dateRange: { start: '2026-12-25 18:00:00', end: '2026-12-25T18:30:00.000Z' } })).toEqual([1, 2]);
    expect(ids({ page: 2, limit: 3 })).toEqual([4]);
  });

  test('the list of orders shows how many lines each order has, or the lines themselves on request', () => {
    orderService.createOrder(counterSale([line(restaurant.addProduct())]));
    expect(orderService.listOrders({})).toMatchObject([{ itemsCount: 1 }]);
    const [detailed] = orderService.listOrders({ includeDetails: true });
    expect(detailed?.items).toHaveLength(1);
    expect(detailed).not.toHaveProperty('itemsCount');
  });

  // Order 1 is older than the 61 others, so it is found only if the filters are applied before the
  // list is cut into pages. The search ignores accents, capitals and spaces at the end, so `bía `
  // finds Bia.
  test("orders can be found by status, number or customer's name", () => {
    const bia = addCustomer();
    store({ status: 'ready', customerId: bia.id, createdAt: '2020-01-01 00:00:00' });
    for (let count = 0; count < 60; count++) store({ status: 'delivered', externalCustomerName: 'Rui' });
    store({ status: 'new' });

    expect(orderService.listOrders({ status: ['new', 'ready'] })).toMatchObject([
      { id: 62, itemsCount: 0, customer: null },
      { id: 1, itemsCount: 0, customer: { name: 'Bia' } },
    ]);
    expect(orderService.listOrders({ search: 'bía ' }).map(({ id }) => id)).toEqual([1]);
    expect(orderService.listOrders({ search: '62' }).map(({ id }) => id)).toEqual([62]);
  });

  // With the newest first, a limit of 3 would return 4, 3 and 2 and drop order 1, which still has
  // to be cooked. `readyLast` puts the ready orders behind the others, so the limit cuts off order
  // 2, the oldest ready one.
  test('if a bakery never marks its sales as handed over, the order board leaves out the oldest of them, and no other order', () => {
    store({ status: 'confirmed' });
    for (let count = 0; count < 3; count++) store({ status: 'ready' });
    const board = orderService.listOrders({ status: ['confirmed', 'ready'], readyLast: true, limit: 3 });
    expect(board.map(({ id }) => id)).toEqual([1, 4, 3]);
  });

  // Months count from 0, so 5 is June. The dates are made in local time and stored in UTC, so the
  // day's limits have to be converted as well. An order at exactly midnight belongs to the new
  // day. In floating point, 10.1 + 10.2 is 20.299999999999997, so the sum has to be rounded to
  // give 20.3.
  test('today’s order statistics count every order since local midnight, including cancelled ones', () => {
    store({ total: 10.1, createdAt: new Date(2026, 5, 3, 0, 0, 0).toISOString() });
    store({ total: 10.2, createdAt: new Date(2026, 5, 3, 23, 59, 59).toISOString(), status: 'cancelled' });
    store({ total: 99, createdAt: new Date(2026, 5, 2, 23, 59, 59).toISOString() });
    expect(orderService.getStats(new Date(2026, 5, 3, 12))).toEqual({ today: { count: 2, total: 20.3 } });
  });

  // The first note is stored without a line break in front of it, although the order had no notes
  // before.
  test("each note is added as a new line to the order's notes", () => {
    store({});
    orderService.addNote(1, 'sem cebola');
    orderService.addNote(1, 'troco para 50');
    expect(storedOrder(1).notes).toBe('sem cebola\ntroco para 50');
  });
});
