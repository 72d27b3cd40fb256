/*
 * Tests the 99Food integration from end to end against two local servers, one playing 99Food and
 * one playing the central server. A typical test changes something at the 99Food peer, runs
 * `ordersPolling.poll()` so that the events travel through the central server into ZarnFood, and
 * then compares the database, the announcements and what the peer received. All tests share the
 * servers and one database module, so `beforeEach` resets them and pairs the first store again.
 * `behave` makes a server fail or answer differently, often for a given number of requests.
 */
import type { NineFoodChannels } from '@shared/channels/ninefood';
import {
  categories,
  customers,
  financialRecordItems,
  financialRecords,
  menuSyncQueue,
  orderItemExtras,
  orderItems,
  orders,
  outbox,
  products,
} from '@shared/db/schema';
import { startCentralServer } from '@tests/peers/central-server';
import { startNinefood } from '@tests/peers/ninefood';
import { beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';

/**
 * The servers must run before the modules below are imported. Two stores are needed for the tests
 * in which staff choose a store or pair a different one.
 */
const peer = await startNinefood({ stores: 2 });
const central = await startCentralServer({ accounts: [{}], ninefood: peer });
Object.assign(process.env, { ZARNFOOD_99FOOD_URL: peer.url, ZARNFOOD_CENTRAL_URL: central.url });
// These modules read the addresses when they are loaded, so they are imported only now.
const { db } = await import('@main/db');
const { writeSetting } = await import('@main/db/settings');
const { ipcDispatcher } = await import('@main/ipc/dispatcher');
const { registerNineFoodHandlers } = await import('@main/ipc/ninefood.handlers');
const { recordAnnouncements } = await import('@tests/support/announcements');
const { freshDatabase } = await import('@tests/support/database');
const { cloudAccountService } = await import('../cloud-account.service');
const { menuService } = await import('../menu.service');
const { orderService } = await import('../order.service');
const { ninefood } = await import('./access');
const { ninefoodService } = await import('./ninefood.service');
const { ordersPolling } = await import('./polling');

const account = central.accounts[0]!;
const { shopId, appShopId, name: shopName } = peer.pairing.shops[0]!;

/**
 * Leaves ZarnFood signed in at the central server, but not paired with a store. Also used to play
 * a reinstallation.
 */
async function startOver(): Promise<void> {
  await ordersPolling.poll(); // waits for the end of a poll that the previous test has started
  ordersPolling.stop();
  await freshDatabase();
  cloudAccountService.saveStoreData({ token: account.token });
}

// Undoes what a test may have left at the peer, such as failing order requests or a withdrawn
// permission, and then pairs the first store. The poll fetches events that are still queued from
// earlier tests, and the orders it stores are deleted, so that each test starts without orders.
beforeEach(async () => {
  await startOver();
  peer.behave('/v1/order/*', 'ok');
  peer.pairing.authorise();
  await ninefoodService.connect({ shopId });
  await ordersPolling.poll();
  db.delete(orders).run();
});

const stored = () => db.select().from(orders).all();
const place = (...details: Parameters<typeof peer.orders.placeOrder>) => peer.orders.placeOrder(...details);
const move = (...step: Parameters<typeof peer.orders.move>) => peer.orders.move(...step);

describe('orders', () => {
  test('an order from 99Food is stored with its dishes, extras, totals, payment method, notes and customer', async () => {
    const categoryId = db.insert(categories).values({ name: 'Lanches' }).returning().get().id;
    // The ids are chosen to test how dishes are matched. Id 18 belongs to an ingredient, which
    // isn't sold as a dish, so the line with that id has to be matched by its name instead.
    const menu = [
      { id: 17, name: 'X-Tudo', price: 30 },
      { id: 170, name: 'Suco de laranja', price: 7 },
      { id: 18, name: 'Pão', price: 1, productType: 'ingredient' },
    ] as const;
    db.insert(products)
      .values(menu.map((product) => ({ ...product, categoryId })))
      .run();
    // 99Food's prices are in cents: 1250 is stored as 12.50, and two of them as 25.
    const line = { sku_price: 1250, total_price: 2500, amount: 2, remark: '', sub_item_list: [] };
    // The second line finds dish 170 by its name, although case and a trailing space differ. The
    // third id begins with 17 but isn't a number, so it must not be read as dish 17, and the line
    // is stored without a product.
    const order = place({
      pay_type: 2,
      remark: 'Sem gelo',
      order_items: [
        { ...line, app_item_id: '17', name: 'X-Tudo', sub_item_list: [{ name: 'Ovo', sku_price: 200, amount: 3 }] },
        { ...line, app_item_id: '18', name: 'SUCO DE LARANJA ' },
        { ...line, app_item_id: '17 fatias', name: 'Bolo' },
      ],
    });
    await ordersPolling.poll();

    // Total and subtotal are those that 99Food states, not sums of the lines: the three lines
    // alone would make 75. The payment stays pending, because the customer pays in cash.
    expect(stored()).toMatchObject([
      {
        source: '99food',
        externalId: order.id,
        status: 'new',
        total: 67,
        subtotal: 64,
        discount: 2,
        paymentMethod: 'dinheiro',
        paymentStatus: 'pending',
        notes: `[99FOOD #${order.details.order_index}] Sem gelo`,
        customerId: db.select().from(customers).get()!.id,
      },
    ]);
    expect(db.select().from(orderItems).all()).toMatchObject([
      { productId: 17, unitPrice: 12.5, quantity: 2, subtotal: 25 },
      { productId: 170 },
      { productId: null, productName: 'Bolo' },
    ]);
    expect(db.select().from(orderItemExtras).all()).toMatchObject([{ extraName: 'Ovo', extraPrice: 2, quantity: 3 }]);
  });

  test('if 99Food reports a new order twice, the order is stored and announced only once', async () => {
    place();
    // The central server doesn't learn that the event was handled, so it delivers the same event
    // again in the second poll.
    central.behave('/api/99food/events/ack', 'fail', 1);
    const announced = recordAnnouncements();
    await ordersPolling.poll();
    await ordersPolling.poll();
    expect(stored()).toHaveLength(1);
    expect(announced.filter(({ event }) => event === 'order:new')).toHaveLength(1);
  });

  test('if 99Food can’t send an order’s details yet, the order is stored on the next try, with its latest status', async () => {
    const late = place();
    const other = place();
    // The refusal applies to one request. It hits `late`, because that order was placed first and
    // its details are asked for first.
    peer.behave('/v1/order/order/detail', { status: 200, body: { errno: 10005, errmsg: 'Devagar' } }, 1);
    move(late, 'confirmed');
    await ordersPolling.poll();
    // The refused order doesn't hold up the other one, but the poll counts as failed until both
    // are stored. By the second poll, the order has moved on, so it is stored as confirmed and not
    // as new.
    expect(stored().map(({ externalId }) => externalId)).toEqual([other.id]);
    expect(ninefoodService.getStatus().lastPollSuccess).toBe(false);
    await ordersPolling.poll();
    expect(stored()).toMatchObject([{ externalId: other.id }, { externalId: late.id, status: 'confirmed' }]);
    expect(ninefoodService.getStatus().lastPollSuccess).toBe(true);
  });

  test('an order whose details load slowly doesn’t delay other orders', async () => {
    const [slow, quick] = [place(), place()];
    peer.behave('/v1/order/order/detail', { slow: 500 }, 1);
    // Not awaited yet: the quick order must be stored while the slow one is still loading. The
    // slow one then comes second in the table, although it was placed first.
    const pass = ordersPolling.poll();
    await vi.waitFor(() => expect(stored()).toMatchObject([{ externalId: quick.id }]));
    await pass;
    expect(stored()[1]).toMatchObject({ externalId: slow.id });
  });

  test('if 99Food can’t send an order’s details for a minute, staff are notified once', async () => {
    const order = place();
    peer.behave('/v1/order/order/detail', { status: 200, body: { errno: 20001, errmsg: 'Não encontrado' } }, 4);
    const notices = recordAnnouncements();
    // Time is simulated. The first failure comes at 10 seconds, so the poll at 60 is still within
    // a minute of it, and the one at 80 is 70 seconds after it. The poll at 90 shows that staff
    // aren't notified a second time.
    const clock = vi.spyOn(performance, 'now');
    for (const seconds of [10, 60, 80, 90]) {
      clock.mockReturnValue(seconds * 1000);
      await ordersPolling.poll();
    }
    // Restored before the expectations, so that a failed one doesn't leave the clock standing
    // still for later tests.
    clock.mockRestore();
    const waiting = notices.filter(({ event }) => event === 'notification:new');
    expect(waiting).toMatchObject([{ payload: { message: expect.stringContaining(order.id) } }]);
  });

  test.each([
    ['names no order', {}],
    ['names an old order that 99Food never shows', { orderId: '1', createdAt: '2020-01-01T12:00:00Z' }],
    ['has no date and names an order that 99Food never shows', { orderId: '2' }],
    ['names an order with unreadable details', { orderId: '3' }, { status: 200, body: { errno: 0, data: {} } }],
    ['names an order that 99Food refuses to show', { orderId: '4' }, { status: 404, body: { errno: 20001 } }],
  ])(
    'if ZarnFood can’t process an event from 99Food for several minutes, it drops the event and notifies staff: the event %s',
    async (_what, event, details?) => {
      if (details) peer.behave('/v1/order/order/detail', details, 3);
      // Each case overrides parts of the same new-order event. The central server delivers it in
      // all three polls, as it would for an event that was never acknowledged.
      const events = [{ id: 'x', eventType: 'orderNew', ...event }];
      central.behave('/api/99food/events', { status: 200, body: { success: true, events } }, 3);
      const acknowledged = () => central.requests.filter(({ path }) => path.endsWith('/events/ack')).length;
      const before = acknowledged();
      const notices = recordAnnouncements();
      const clock = vi.spyOn(performance, 'now');
      // The event must survive the polls at 10 and 40 seconds, and is dropped at 700, which is 690
      // seconds after the first try. The check at the start of each round looks at the polls
      // before it, so the acknowledgement can come from the last poll alone.
      for (const seconds of [10, 40, 700]) {
        expect(acknowledged()).toBe(before);
        clock.mockReturnValue(seconds * 1000);
        await ordersPolling.poll();
        // One event that can't be processed must not make the connection to 99Food look broken.
        expect(ninefoodService.getStatus().lastPollSuccess).toBe(true);
      }
      clock.mockRestore();
      expect(acknowledged()).toBe(before + 1);
      expect(notices.filter(({ event }) => event === 'notification:new')).toHaveLength(1);
    },
  );

  test('staff are notified when 99Food cancels an order that ZarnFood doesn’t have', async () => {
    const events = [{ id: 'x', eventType: 'orderCancel', orderId: '9' }];
    central.behave('/api/99food/events', { status: 200, body: { success: true, events } }, 1);
    const announced = recordAnnouncements();
    await ordersPolling.poll();
    expect(announced.map(({ payload }) => payload)).toContainEqual(
      expect.objectContaining({
        type: 'order_cancelled',
        message: 'O pedido 99Food ID: 9 foi cancelado.',
        data: expect.objectContaining({ id: '9', source: '99food' }),
      }),
    );
  });

  test('if 99Food refuses our uploaded menu, staff are notified, and 99Food’s menu is compared with ours again', async () => {
    // Two results arrive together: status 1, which must cause nothing, and status 2, which is the
    // refusal. The single notice expected below covers both.
    const events = [1, 2].map((status) => ({
      id: `x${status}`,
      eventType: 'uploadMenuTaskStatus',
      payload: { data: { taskID: 3458764561058758, status, message: 'failed' } },
    }));
    central.behave('/api/99food/events', { status: 200, body: { success: true, events } }, 1);
    const announced = recordAnnouncements();
    // Emptied so that the queue afterwards holds just what the refusal has added.
    db.delete(menuSyncQueue).run();
    await ordersPolling.poll();
    // The 'listing' entry makes 99Food's menu be matched with ZarnFood's before anything else is sent.
    expect(db.select().from(menuSyncQueue).all()).toMatchObject([{ platform: 'ninefood', entityType: 'listing' }]);
    const notices = announced.filter(({ event }) => event === 'notification:new');
    expect(notices).toMatchObject([
      { payload: { type: 'menu_differs', message: expect.stringContaining('"failed"') } },
    ]);
  });

  test('a delivered order that was paid online is recorded once as money that 99Food owes the restaurant', async () => {
    // Without this setting, the test would depend on a default for recording expected payments.
    ninefoodService.updateSettings({ settings: { autoLaunchReceivables: true } });
    move(place({ pay_type: 4 }), 'delivered');
    await ordersPolling.poll();
    expect(stored()).toMatchObject([{ status: 'delivered' }]);
    expect(db.select().from(financialRecordItems).all()).toMatchObject([{ orderId: stored()[0]!.id }]);
  });

  test('a cash order that 99Food reports as delivered stays open, because its cash isn’t in the register yet', async () => {
    ninefoodService.updateSettings({ settings: { autoLaunchReceivables: true } });
    // Pay type 2 is cash, as in the first test. The order goes no further than "delivering", and
    // no money is expected from 99Food for it.
    move(place({ pay_type: 2, fulfillment_mode: 0 }), 'delivered');
    await ordersPolling.poll();
    expect(stored()).toMatchObject([{ status: 'delivering' }]);
    expect(db.select().from(financialRecordItems).all()).toEqual([]);
  });

  // The columns are the place where orders are accepted, the status expected in ZarnFood, the
  // confirm method and the actions that 99Food should receive.
  test.each([
    ['in ZarnFood', 'confirmed', 2, ['confirm']],
    ['on 99Food’s tablet', 'new', 1, []],
  ] as const)(
    'ZarnFood confirms new 99Food orders by itself unless the shop accepts them on 99Food’s tablet: shop accepts orders %s, status "%s"',
    async (_place, status, method, actions) => {
      // Switched on in both cases, so that the confirm method alone makes the difference.
      writeSetting('global_auto_confirm', true);
      await ninefoodService.setConfirmMethod({ method });
      expect(peer.shop.confirmMethod).toBe(method);
      const order = place();
      await ordersPolling.poll();
      // Messages to 99Food wait in the outbox. Once it is empty, the confirmation has been sent,
      // or there was none to send.
      await vi.waitFor(() => expect(db.select().from(outbox).all()).toEqual([]));
      expect(stored()).toMatchObject([{ status }]);
      expect(order.actions).toEqual(actions);

      // From here, every order request to 99Food fails. A simulated order must get by without
      // them: it is stored with the same status as a real one, and leaves nothing waiting in the
      // outbox.
      peer.behave('/v1/order/*', 'fail');
      expect(ninefoodService.simulateOrder().orderId).toMatch(/^SIM_/);
      expect(stored()[1]).toMatchObject({ status, total: 37, paymentMethod: '99food_online' });
      await vi.waitFor(() => expect(db.select().from(outbox).all()).toEqual([]));
    },
  );

  test('staff aren’t asked to confirm an order that was already accepted on 99Food’s tablet', async () => {
    writeSetting('global_auto_confirm', true);
    // 99Food refuses to confirm an order that is already confirmed. This must neither set the
    // order back to "new" nor bother staff with a request to confirm it by hand.
    const refusal = { status: 200, body: { errno: 20003, errmsg: 'O pedido já está assim' } };
    peer.behave('/v1/order/order/confirm', refusal, 1);
    const announced = recordAnnouncements();
    move(place(), 'confirmed');
    await ordersPolling.poll();
    await vi.waitFor(() => expect(db.select().from(outbox).all()).toEqual([]));
    expect(stored()).toMatchObject([{ status: 'confirmed' }]);
    expect(JSON.stringify(announced)).not.toContain('Confirme o pedido');
  });

  // Such an id is larger than 2^53, so a JavaScript number would round its last digits. The test
  // therefore compares the raw text of the request. The closing brace ensures that no digit or
  // quotation mark follows the id.
  test('an order’s 19-digit id is sent to 99Food as an exact number', async () => {
    const order = place();
    await ninefoodService.updateOrderStatus(order.id, 'confirmed');
    expect(peer.requests.findLast(({ path }) => path.endsWith('/confirm'))!.text).toContain(`"order_id":${order.id}}`);
  });

  // Ids are written into the request as bare numbers, without quotation marks. Text like this one
  // would add a field to the request, so it has to be rejected beforehand.
  test('an order’s new status isn’t sent to 99Food if the order’s id isn’t a number', async () => {
    await expect(ninefoodService.updateOrderStatus('1,"x":1', 'confirmed')).rejects.toThrow('inválido');
  });

  test('99Food is told when an order is confirmed, ready or cancelled, but not when it is being prepared or on its way', async () => {
    const order = place();
    const tell = (status: Parameters<typeof ninefoodService.updateOrderStatus>[1]) =>
      ninefoodService.updateOrderStatus(order.id, status);
    // The five statuses produce three actions: "preparing" and "delivering" are skipped without an
    // error.
    for (const status of ['confirmed', 'preparing', 'ready', 'delivering'] as const) await tell(status);
    await tell('cancelled');
    expect(peer.requests.at(-1)!.body).toMatchObject({ reason_id: 1080, reason: 'Cancelado pelo operador via PDV' });
    expect(order.actions).toEqual(['confirm', 'ready', 'cancel']);
  });

  test('if 99Food refuses a status, updateOrderStatus returns "refusedOrAlreadySet"', async () => {
    const order = place();
    await ninefoodService.updateOrderStatus(order.id, 'cancelled');
    // The refusal is returned and not thrown, so a caller has to look at the result.
    expect(await ninefoodService.updateOrderStatus(order.id, 'delivered')).toBe('refusedOrAlreadySet');
  });
});

describe('disputes', () => {
  // Lets the customer make a request at 99Food, and fetches it into ZarnFood.
  const ask = async (what: 'cancel' | 'refund', order: { id: string }, reason?: string) => {
    peer.orders.askFor(what, order.id, reason);
    await ordersPolling.poll();
  };
  // The id is passed without its "99food-" prefix, because `respondDispute` puts that in front.
  const answer = (what: string, action: 'accept' | 'reject', reason = '') =>
    ninefoodService.respondDispute({ disputeId: what, action, payload: { reason } });

  test('a cancellation request that staff refused stays closed when the central server delivers the same request again', async () => {
    const order = place();
    await ordersPolling.poll();
    // The request stays queued at the central server, and is delivered again by the poll after the
    // refusal. Its `apply_id` is then equal to the stored one, so the dispute isn't reopened.
    central.behave('/api/99food/events/ack', 'fail', 1);
    await ask('cancel', order, 'Demorou');
    expect(stored()).toMatchObject([{ externalCancellationRequested: true, externalCancellationReason: 'Demorou' }]);
    await answer(`cancel-${order.id}`, 'reject', 'Já saiu');
    expect(order.answers).toMatchObject([{ app_shop_id: shopId, order_id: order.id, agree: false, reason: 'Já saiu' }]);
    expect(stored()).toMatchObject([{ status: 'new', externalCancellationRequested: false }]);
    await ordersPolling.poll();
    expect(ninefoodService.countPendingDisputes()).toEqual({ pending: 0, resolvedUnread: 0 });

    // This is a new request with an id of its own. A dispute's id is made of the kind and the
    // order, so the existing dispute is reopened instead of a second one being added. Its three
    // events are the first request, the refusal and the new request.
    await ask('cancel', order);
    const [dispute, ...others] = ninefoodService.listDisputes();
    expect(others).toEqual([]);
    expect(dispute).toMatchObject({ status: 'PENDING', order: { externalId: order.id } });
    expect(ninefoodService.getDispute(dispute!.id)!.events).toHaveLength(3);
    // 99Food cancels the order before staff have answered, which resolves the open dispute. It
    // counts as unread until staff acknowledge it.
    move(order, 'cancelled');
    await ordersPolling.poll();
    expect(ninefoodService.listDisputes()).toMatchObject([{ status: 'RESOLVED' }]);
    expect(stored()).toMatchObject([{ status: 'cancelled', externalCancellationRequested: false }]);
    ninefoodService.acknowledgeDispute(dispute!);
    expect(ninefoodService.countPendingDisputes().resolvedUnread).toBe(0);

    await ask('cancel', order); // this event arrives after the order was cancelled
    expect(ninefoodService.countPendingDisputes().pending).toBe(0);
    expect(stored()[0]!.externalCancellationRequested).toBe(false);
  });

  test.each([
    ['cancellation', 'cancel', 'orderCancelApply'],
    ['refund', 'refund', 'orderRefundApply'],
  ] as const)(
    'a customer’s request that staff have rejected stays closed if 99Food sends the same request a second time: %s',
    async (_request, what, event) => {
      const order = place();
      await ask(what, order, 'Demorou');
      const first = order.applyIds[what]!;
      await answer(`${what}-${order.id}`, 'reject');
      // `BigInt` keeps all digits of the id, which a number might round. The event is new, but its
      // `apply_id` is that of the request already answered.
      peer.orders.sendEvent(order.id, event, { apply_id: BigInt(first) }); // 99Food sends the same request again
      await ordersPolling.poll();
      expect(ninefoodService.countPendingDisputes().pending).toBe(0);
      await ask(what, order);
      await answer(`${what}-${order.id}`, 'accept');
      // The second answer must carry the id of the second request, not the one stored first.
      expect(order.answers).toMatchObject([
        { apply_id: first, agree: false },
        { apply_id: order.applyIds[what], agree: true },
      ]);
    },
  );

  test('staff can reject a cancellation request that 99Food has sent without an id', async () => {
    // Without an `apply_id`, a repeated request can't be recognised, but the dispute is still
    // opened. The answer then goes out without an id, so the peer is told to accept it.
    const events = [{ id: 'x', eventType: 'cancel_request', orderId: '9', payload: { reason: 'Demorou' } }];
    central.behave('/api/99food/events', { status: 200, body: { success: true, events } }, 1);
    await ordersPolling.poll();
    peer.behave('/v1/order/apply/cancel', { status: 200, body: { errno: 0 } }, 1);
    await answer('cancel-9', 'reject');
    expect(ninefoodService.listDisputes()).toMatchObject([{ status: 'REJECTED_BY_MERCHANT', message: 'Demorou' }]);
  });

  // `sendAnswer` looks at `errno` alone, so `askNinefood` has to translate the other spelling.
  // Otherwise this success would be taken for an error, and the request would stay open.
  test('rejecting a cancellation request closes the request, even if 99Food reports success as "error_no: 0" instead of "errno: 0"', async () => {
    const order = place();
    await ask('cancel', order);
    peer.behave('/v1/order/apply/cancel', { status: 200, body: { error_no: 0 } }, 1);
    await answer(`cancel-${order.id}`, 'reject');
    expect(ninefoodService.listDisputes()).toMatchObject([{ status: 'REJECTED_BY_MERCHANT' }]);
  });

  // Both requests concern the same order, but are separate disputes, "cancel-" and "refund-" with
  // the order's id. Closing one must not clear the mark that the other has set on the order.
  test('an order still shows its open cancellation request after a refund request was answered', async () => {
    const order = place();
    await ask('cancel', order, 'Demorou');
    await ask('refund', order, 'Faltou o suco');
    await answer(`refund-${order.id}`, 'reject', 'Foi junto');
    expect(stored()).toMatchObject([{ externalCancellationRequested: true, externalCancellationReason: 'Demorou' }]);
  });

  test('if staff accept a cancellation request, the order isn’t cancelled until 99Food has accepted their answer', async () => {
    const order = place();
    await ordersPolling.poll();
    await ask('cancel', order);
    // Applies to the first answer only. `respondDispute` records an answer after 99Food has taken
    // it, so the refusal leaves dispute and order untouched, and staff can try again.
    peer.behave('/v1/order/apply/*', { status: 200, body: { error_no: 9, error_msg: 'Prazo encerrado' } }, 1);
    await expect(answer(`cancel-${order.id}`, 'accept')).rejects.toThrow('Prazo encerrado');
    expect(stored()[0]!.status).toBe('new');
    await answer(`cancel-${order.id}`, 'accept');
    expect(stored()).toMatchObject([{ status: 'cancelled', externalCancellationRequested: false }]);
  });

  test('accepting a cancellation request fails if ZarnFood doesn’t know the request’s id', async () => {
    const order = place();
    await ordersPolling.poll();
    await ask('cancel', order);
    // The prefix is given here although `respondDispute` adds it, so "99food-99food-cancel-…" is
    // looked up and not found.
    await expect(answer(`99food-cancel-${order.id}`, 'accept')).rejects.toThrow('Disputa não encontrada');
  });

  test('accepting a refund request leaves the order’s status and total unchanged', async () => {
    const order = place();
    await ordersPolling.poll();
    await ask('refund', order);
    const { total } = stored()[0]!;
    await answer(`refund-${order.id}`, 'accept');
    expect(stored()).toMatchObject([{ status: 'new', total, externalCancellationRequested: false }]);
  });

  test('when staff accept the cancellation of a delivered 99Food order, its expected payment is removed from the financial records', async () => {
    ninefoodService.updateSettings({ settings: { autoLaunchReceivables: true } });
    // Two orders are paid online and delivered, and one is cancelled afterwards. This shows that
    // the other order's expected payment remains, with its full amount.
    const [eaten, returned] = [place({ pay_type: 4 }), place({ pay_type: 4 })];
    for (const order of [eaten, returned]) move(order, 'delivered');
    await ask('cancel', returned);
    await answer(`cancel-${returned.id}`, 'accept');
    expect(stored().map(({ status }) => status)).toEqual(['delivered', 'cancelled']);
    expect(db.select().from(financialRecords).all()).toMatchObject([{ amount: stored()[0]!.total }]);
  });
});

describe('the store', () => {
  const COPY = '/api/99food/merchant-tokens';
  // Without an expiry date, the token has to be renewed, and the renewal fails because the
  // permission is withdrawn. After that, the permission is given again, so that the test can pair
  // a store.
  const losePermission = async () => {
    peer.pairing.revoke();
    ninefood.update({ tokenExpiresAt: null });
    expect(await ninefood.ensureValidToken()).toBeNull();
    peer.pairing.authorise();
  };
  // The local pairing is gone after `startOver`, so `autoStart` can find the store only through
  // the central server.
  const reinstall = async () => {
    await startOver();
    await ninefoodService.autoStart();
  };

  test('if the owner has several stores at 99Food, ZarnFood asks which one to pair', async () => {
    const { url } = await ninefoodService.getBindUrl();
    // Plays the owner opening the pairing page in a browser.
    expect((await fetch(url)).ok).toBe(true);
    expect(await ninefoodService.connect()).toMatchObject({
      requiresSelection: true,
      boundShops: peer.pairing.shops.map((shop) => ({ shopId: shop.shopId, name: shop.name })),
    });
    // Once a store is named, the same call completes the pairing. The menu is then marked as
    // waiting to be uploaded.
    expect(await ninefoodService.connect({ shopId })).toEqual({
      success: true,
      connected: true,
      shopId,
      appShopId,
      shopName,
    });
    expect(ninefoodService.getStatus()).toMatchObject({
      connected: true,
      shopId,
      shopName,
      settings: { syncPending: true },
    });
  });

  test('after ZarnFood is reinstalled, its 99Food store is paired again automatically', async () => {
    // The pairing is copied to the central server in the background. Without this wait, the
    // reinstalled program might find nothing there.
    await vi.waitFor(() => expect(account.ninefoodKeeper).toBeTruthy());
    await reinstall();
    expect(ninefoodService.getStatus()).toMatchObject({ connected: true, shopId, appShopId });
  });

  test('if another computer is connected to the 99Food store, a reinstalled ZarnFood connects only after staff ask it to take over', async () => {
    await vi.waitFor(async () => {
      // Repeated, because requests of earlier pairings may still be running, and replace the other computer's mark.
      account.ninefoodKeeper = 'de outro';
      await reinstall();
      expect(ninefoodService.getStatus()).toMatchObject({ connected: false, pairedElsewhere: true });
    });
    // Up to here, ZarnFood just reports that the store is paired elsewhere. Taking over is a step
    // that staff must ask for.
    await ninefoodService.takeOver();
    expect(ninefoodService.getStatus()).toMatchObject({ connected: true, pairedElsewhere: false, shopId, appShopId });
  });

  // The first `autoStart` runs while deleting still fails, and must not pair the store again from
  // the copy that remains. The second can delete that copy, and the third shows that nothing is
  // left to restore.
  test('if staff disconnect a 99Food store while the central server is down, it stays disconnected when the server is back', async () => {
    central.behave(COPY, 'fail');
    ninefoodService.disconnect();
    await ninefoodService.autoStart();
    central.behave(COPY, 'ok');
    await ninefoodService.autoStart(); // now the store can be deleted from the central server
    await ninefoodService.autoStart();
    expect(ninefood.get()).toBeUndefined();
    expect(account.ninefoodShop).toBeUndefined();
  });

  test('a 99Food store stays connected if staff disconnect it while the central server is down, and then connect it again', async () => {
    central.behave(COPY, 'fail');
    ninefoodService.disconnect();
    // The request to delete the copy must have arrived before the central server works again.
    // After that, pairing has to withdraw the pending deletion, or `autoStart` would delete the
    // store that staff have just connected.
    await vi.waitFor(() => expect(central.requests.map(({ method }) => method)).toContain('DELETE'));
    central.behave(COPY, 'ok');
    await ninefoodService.getBindUrl();
    await ninefoodService.connect({ shopId });
    await ninefoodService.autoStart();
    expect(account.ninefoodShop).toBe(shopId);
  });

  test('a 99Food store keeps its settings if 99Food withdraws ZarnFood’s permission and staff pair the store again', async () => {
    ninefoodService.updateSettings({ settings: { commissionFeePercent: '20' } });
    await losePermission();
    await ninefoodService.connect({ shopId });
    expect(ninefoodService.getStatus().settings).toMatchObject({ commissionFeePercent: '20' });
  });

  // The counterpart of the previous test: settings are kept for the same store id, and dropped for
  // a different one.
  test('a newly paired 99Food store doesn’t inherit the commission of the store that ZarnFood lost permission for', async () => {
    ninefoodService.updateSettings({ settings: { commissionFeePercent: '20' } });
    await losePermission();
    await ninefoodService.connect({ shopId: peer.pairing.shops[1]!.shopId });
    expect(ninefoodService.getStatus().settings).not.toHaveProperty('commissionFeePercent');
  });

  test('disconnecting and re-pairing a 99Food store resets its settings in ZarnFood, but leaves the menu at 99Food unchanged', async () => {
    const { catalog } = ninefoodService;
    const categoryId = db.insert(categories).values({ name: 'Pizzas' }).returning().get().id;
    const { id } = db.insert(products).values({ categoryId, name: 'Calabresa', price: 48 }).returning().get();
    await catalog.syncLocalToNinefood();
    ninefoodService.updateSettings({ settings: { commissionFeePercent: '20' } });
    ninefoodService.disconnect();
    const { items } = peer.catalog.menu;
    // While disconnected, the price at 99Food rises from 48 to 52, and a dish is added that
    // ZarnFood doesn't have. Since nothing has changed in ZarnFood, updating the dish must keep
    // 5200, and must not remove the added dish.
    items[0]!.price = 5200;
    items.push({ ...items[0]!, app_item_id: 'x', item_name: 'Só lá' });
    await ninefoodService.connect({ shopId });
    expect(ninefoodService.getStatus().settings).not.toHaveProperty('commissionFeePercent');
    await catalog.updateItem(id);
    expect(peer.catalog.menu.items).toMatchObject([{ item_name: 'Calabresa', price: 5200 }, { item_name: 'Só lá' }]);
  });

  test('after a 99Food store is connected again, 99Food gets the order statuses that changed while the store was disconnected', async () => {
    const placed = [place(), place()];
    await ordersPolling.poll();
    // An empty outbox means that no message is waiting any more, whether it was sent or given up
    // because no store was connected.
    const areTold = () => vi.waitFor(() => expect(db.select().from(outbox).all()).toEqual([]));
    ninefoodService.disconnect();
    for (const { id } of stored()) {
      orderService.updateStatus(id, 'confirmed');
      orderService.updateStatus(id, 'ready');
    }
    await areTold();
    // ZarnFood doesn't know of this confirmation. After reconnecting, it must not be counted
    // twice, and "ready" must still get through.
    placed[1]!.actions.push('confirm'); // this order was confirmed on 99Food's own tablet
    await ninefoodService.connect({ shopId });
    await areTold();
    expect(placed.map(({ actions }) => actions)).toEqual([
      ['confirm', 'ready'],
      ['confirm', 'ready'],
    ]);
  });

  // The columns are what happened, the dish's own 99Food price, the change in ZarnFood, the price
  // listed at 99Food meanwhile, and the price expected in the end. The last two are in cents. In
  // the first row, 48 is uploaded and raised to 50 here, while 99Food still lists 4800, so 5000
  // must win. In the second, only 99Food's price has moved, so 5200 stays. An own price set back
  // to null falls back to the general 48, hence 4800.
  test.each([
    ['raised in ZarnFood', null, { price: 50 }, 4800, 5000],
    ['changed at 99Food', null, {}, 5200, 5200],
    ['changed at 99Food, where the dish already had a price of its own', 45, {}, 4700, 4700],
    ['changed in ZarnFood for 99Food alone', 45, { ninefoodPrice: 44 }, 4500, 4400],
    ['set back to the general price in ZarnFood', 45, { ninefoodPrice: null }, 4500, 4800],
    ['raised in ZarnFood, then two downloads of 99Food’s menu', null, { price: 50 }, 4800, 5000, { downloads: 2 }],
    ['raised in ZarnFood, then the store is paired twice', null, { price: 50 }, 4800, 5000, { pairings: 2 }],
    [
      'raised in ZarnFood, but another store is paired, which keeps its price',
      null,
      { price: 50 },
      4800,
      4800,
      { store: 1 },
    ],
  ] as [string, number | null, object, number, number, { downloads?: number; store?: number; pairings?: number }?][])(
    'if staff change a price while 99Food is disconnected, 99Food has the new price after reconnecting: %s',
    async (_how, ninefoodPrice, change, listedPrice, afterwards, { downloads = 0, store = 0, pairings = 1 } = {}) => {
      const { catalog } = ninefoodService;
      const categoryId = db.insert(categories).values({ name: 'Pizzas' }).returning().get().id;
      const dish = { categoryId, name: 'Calabresa', price: 48, ninefoodPrice };
      const { id } = db.insert(products).values(dish).returning().get();
      await catalog.syncLocalToNinefood();
      ninefoodService.disconnect();
      menuService.updateProduct({ id, ...change });
      // A value that differs from the uploaded price plays a change made at 99Food. An equal one
      // means that nobody has touched it there.
      peer.catalog.menu.items[0]!.price = listedPrice;
      // Repeated pairings and downloads must not make ZarnFood forget which side changed the
      // price. The last row pairs the second store, for which the earlier upload says nothing, so
      // its listed price is kept.
      for (let n = 0; n < pairings; n++) await ninefoodService.connect({ shopId: peer.pairing.shops[store]!.shopId });
      for (let n = 0; n < downloads; n++) await catalog.downloadCatalogFromNinefood({ wipeLocal: false });
      await catalog.updateItem(id);
      expect(peer.catalog.menu.items).toMatchObject([{ price: afterwards }]);
    },
  );

  // An expiry date in the past makes the next `ensureValidToken` renew the token.
  const letTokenExpire = () => ninefood.update({ tokenExpiresAt: new Date(Date.now() - 5000).toISOString() });

  test('the store stays paired with 99Food even if the restaurant’s sign-in at the central server expires', async () => {
    letTokenExpire();
    cloudAccountService.saveStoreData({ token: 'vencido' });
    // No token can be had without a valid sign-in, but that is no reason to delete the pairing:
    // signing in again is enough. Compare the next test, in which 99Food itself withdraws the
    // permission.
    expect(await ninefood.ensureValidToken()).toBeNull();
    expect(ninefood.isActive()).toBe(true);

    cloudAccountService.saveStoreData({ token: account.token });
    expect(await ninefood.ensureValidToken()).toBeTruthy();
  });

  test('if 99Food withdraws ZarnFood’s permission, the pairing with the store is deleted', async () => {
    peer.pairing.revoke();
    letTokenExpire();
    expect(await ninefood.ensureValidToken()).toBeNull();
    expect(ninefood.get()).toBeUndefined();
  });

  test('after ZarnFood is paired with 99Food again, 99Food gets the order confirmations that staff made while access was revoked', async () => {
    const order = place();
    await ordersPolling.poll();
    peer.pairing.revoke();
    letTokenExpire();
    await ninefood.ensureValidToken();
    orderService.updateStatus(stored()[0]!.id, 'confirmed');
    // After one failed attempt, the confirmation is still in the outbox, and it goes out once the
    // store is paired again.
    await vi.waitFor(() => expect(db.select().from(outbox).all()).toMatchObject([{ attempts: 1 }]));
    peer.pairing.authorise();
    await ninefoodService.connect({ shopId });
    await vi.waitFor(() => expect(order.actions).toEqual(['confirm']));
  });

  test('staff can close the store at 99Food and open it again', async () => {
    await ninefoodService.setMerchantStatus({ operation: 'close' });
    expect((await ninefoodService.getMerchantStatus()).status).toMatchObject({ isOpen: false, shopId });
    await ninefoodService.setMerchantStatus({ operation: 'open' });
    expect(peer.shop.isOpen).toBe(true);
  });

  test('a new way of confirming orders isn’t saved in ZarnFood’s settings if 99Food refuses it', async () => {
    peer.behave('/v1/shop/shop/setconfirmmethod', { status: 200, body: { errno: 7, errmsg: 'Indisponível' } });
    await expect(ninefoodService.setConfirmMethod({ method: 1 })).rejects.toThrow('Erro 99Food: [7] Indisponível');
    expect(ninefoodService.getStatus().settings.confirmMethod).toBeUndefined();
  });

  // Sends requests through the dispatcher, as the screens do, so that reading the input and
  // turning errors into answers are tested too.
  const ask = (channel: keyof NineFoodChannels, request?: object) => ipcDispatcher.dispatch(channel, request);
  beforeAll(registerNineFoodHandlers);

  test('a 99Food setting that a screen sends as a number is stored as a number, not as text', async () => {
    await ask('99food:updateSettings', { settings: { commissionFeePercent: 10 } });
    expect(ninefoodService.getStatus().settings.commissionFeePercent).toBe(10);
  });

  test('a request to change 99Food’s menu fails if it doesn’t say which category, dish or option group to change', async () => {
    // The requests come without any content. Errors reach a screen as an answer with `success:
    // false`, not as a rejection. The pattern allows for the different messages of these channels.
    for (const what of ['Category', 'CategoryStatus', 'Item', 'ItemStatus', 'ModifierGroup'] as const)
      expect(await ask(`99food:update${what}`)).toMatchObject({
        success: false,
        error: expect.stringMatching(/não enc|não ativou|not ex/),
      });
  });

  test('a request to save the 99Food settings changes nothing if it contains no settings', async () => {
    const { settings } = ninefoodService.getStatus();
    expect(await ask('99food:updateSettings')).toEqual({ success: true });
    expect(ninefoodService.getStatus().settings).toEqual(settings);
  });

  test('staff can close the store at 99Food only while it is paired with ZarnFood', async () => {
    // Without an operation, the request closes the store.
    expect(await ask('99food:setMerchantStatus')).toEqual({ success: true });
    expect(peer.shop.isOpen).toBe(false);
    ninefoodService.disconnect();
    expect(await ask('99food:setMerchantStatus')).toMatchObject({ error: 'Token de acesso indisponível' });
  });
});
