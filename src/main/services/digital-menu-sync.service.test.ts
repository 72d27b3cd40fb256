/*
 * Tests both directions of the traffic with the web menu against a simulated central server that
 * runs in the same process. The server must be started and its URL put into the environment before
 * the program's modules are imported. Tests place orders or table calls at the server through
 * `there`, let the program fetch them with `webMenu.poll()`, and then look at the database, the
 * announcements and the requests that the server received. The catalogue tests go the other way:
 * they change the menu locally and inspect what was uploaded. All tests share one server, so
 * `beforeEach` has to empty it as well as the database.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import {
  categories,
  customers,
  orderItemExtras,
  orderItems,
  orders,
  outbox,
  productExtras,
  products,
  restaurants,
  tables,
} from '@shared/db/schema';
import type { OrderStatus } from '@shared/types/values';
import { startCentralServer } from '@tests/peers/central-server';
import sharp from 'sharp';
import { beforeEach, describe, expect, test, vi } from 'vitest';

const central = await startCentralServer({ accounts: [{}] });
Object.assign(process.env, { ZARNFOOD_CENTRAL_URL: central.url });
// Imported only now, because these modules read the server's address when they are loaded.
const { db } = await import('@main/db');
const { readSetting, writeRawSetting, writeSetting } = await import('@main/db/settings');
const { recordAnnouncements } = await import('@tests/support/announcements');
const { freshDatabase } = await import('@tests/support/database');
const { savedSignIn } = await import('./auth/saved-sign-in');
const { cashierService } = await import('./cashier.service');
const { cloudAccountService } = await import('./cloud-account.service');
const { digitalMenuSyncService: webMenu } = await import('./digital-menu-sync.service');
const { readPicture } = await import('./marketplaces/catalogue/pictures');
const { menuService } = await import('./menu.service');
const { optionGroups } = await import('./menu/option-groups');
const { orderService } = await import('./order.service');
const { startOutbox } = await import('./orders/outbox');
const { promotionsService } = await import('./promotions.service');
const { changesFor } = await import('./sync/queued-changes');
const { waiterService } = await import('./waiter.service');

/**
 * The server's side of the web menu: what guests order there, and what has been uploaded to it.
 * `webMenu` is the program's side.
 */
const there = central.webMenu;
/**
 * Counts from the start of the current test, because `beforeEach` empties the list of requests.
 */
const sent = (path: string) => central.requests.filter((request) => request.path === path);
const stored = () => db.select().from(orders).all();
/**
 * Without details, the order is for one Margherita at 50. Given `items` replace that dish, they
 * aren't added to it.
 */
const order = (details: Parameters<typeof there.placeOrder>[0] = {}) =>
  there.placeOrder({ items: [{ localProductId: '1', name: 'Margherita', price: 50, quantity: 1 }], ...details });

async function startOver(): Promise<void> {
  await freshDatabase();
  cloudAccountService.saveStoreData({ token: central.accounts[0]!.token });
}

/** Switches automatic confirmation on. Orders are also ready at once, because their dishes need no preparation. */
function confirmAutomatically(): void {
  writeSetting('global_auto_confirm', true);
  // This changes only the dishes that exist already. A test that adds a dish afterwards and wants
  // its order to be ready at once must set the field itself.
  db.update(products).set({ needsPreparation: false }).run();
}

beforeEach(async () => {
  // The previous test may have removed the token or closed the register, and then the poll
  // couldn't clear the server. The second fresh start removes what that poll has stored.
  await startOver();
  await webMenu.poll(); // fetches the orders that the previous test has left at the server
  await startOver();
  db.insert(categories).values({ id: 1, name: 'Pizzas' }).run();
  db.insert(tables).values({ number: 7 }).run();
  db.insert(products).values({ id: 1, categoryId: 1, name: 'Margherita', price: 50 }).run();
  cashierService.openSession({ initialFloat: 0, openedBy: 'Ana' });
  // Emptied last, so that the requests of the clearing poll aren't counted in the test.
  central.requests.length = 0;
});

describe('orders', () => {
  test('an order from the web menu is stored with its items and extras, and only once if it is sent again', async () => {
    const { id } = order({
      phone: '(55) 99999-1234',
      neighborhood: 'Centro',
      address: 'Rua A, 1',
      items: [
        {
          localProductId: '1',
          name: 'Margherita',
          price: 20,
          quantity: 2,
          extras: [{ name: 'Borda', price: 3, quantity: 2 }],
        },
        { localProductId: '99', name: 'Fora do cardápio', price: 0.1, quantity: 3 },
      ],
      discount: 5,
      couponCode: 'SEXTOU',
      paymentMethod: 'cash',
      paymentChange: 100,
    });
    // As the server never learns that the order has arrived, it sends the order again at the
    // second poll. That is the repetition under test.
    central.behave('/sync/orders/acknowledge', 'fail', 1);
    const announced = recordAnnouncements();
    await webMenu.poll();
    await webMenu.poll();
    await webMenu.poll();

    // The repeated order must be acknowledged, too, although it is already stored. Otherwise the
    // server would go on sending it, and the third poll would cause a third request.
    expect(sent('/sync/orders/acknowledge')).toHaveLength(2);
    // The extra counts as 3 for each pizza, so the subtotal is 2 × (20 + 3) + 3 × 0.1 = 46.3. With
    // the discount of 5 and a delivery fee of 6, the total is 47.3.
    expect(stored()).toMatchObject([
      {
        source: 'cardapio',
        externalId: id,
        status: 'new',
        orderType: 'delivery',
        subtotal: 46.3,
        total: 47.3,
        changeFor: 100,
        addressSnapshot: 'Rua A, 1, Bairro: Centro',
        externalCustomerPhone: '(55) 99999-1234',
        notes: 'Cupom: SEXTOU (-R$ 5.00)',
      },
    ]);
    // No dish has the id 99 or the name of the second item. The item is kept all the same, just
    // without a link to a dish.
    expect(db.select().from(orderItems).all()).toMatchObject([{ productId: 1 }, { productId: null }]);
    // The number of pieces goes into the name, and the stored quantity is 1, so the price of 3
    // isn't doubled.
    expect(db.select().from(orderItemExtras).all()).toMatchObject([
      { extraName: '2x Borda', extraPrice: 3, quantity: 1 },
    ]);
    expect(announced.filter(({ event }) => event === 'order:new')).toHaveLength(1);
  });

  test('a WhatsApp customer without a name gets the name from a web order with the same phone number', async () => {
    order({ phone: '(55) 99999-1234', address: 'Rua A, 1' });
    await webMenu.poll();
    // A customer who has only written by WhatsApp is stored with this placeholder instead of a name.
    db.update(customers).set({ name: 'Cliente WhatsApp' }).run();
    // This is the same number as above with the country code 55 in front and without punctuation.
    // Both spellings must lead to one customer.
    order({ phone: '5555999991234', name: 'Lia', address: 'Rua B' });
    await webMenu.poll();
    const known = { name: 'Lia', phone: '5555999991234', tags: '["web-cardapio"]' };
    // An array in `toMatchObject` must also have the same length, so this fails if a second
    // customer was created.
    expect(db.select().from(customers).all()).toMatchObject([known]);
  });

  // Each row has a rule, the details of the web order, and the fields to compare in the stored
  // order. The dish costs 50. A delivery adds the fee of 6, which gives 56, while takeaway and
  // table orders stay at 50. A discount of 80 may not make the total negative.
  test.each([
    [
      'takeaway has no delivery fee',
      { type: 'TAKE_AWAY' },
      { orderType: 'pickup', deliveryFee: 0, total: 50, addressSnapshot: null },
    ],
    ['a discount above the price makes the order free', { discount: 80 }, { total: 0 }],
    [
      'two amounts in the field for change become a note',
      { paymentChange: '100,00 ou 200' },
      { changeFor: null, notes: 'Troco para: 100,00 ou 200' },
    ],
    [
      'a phone number in the field for change becomes a note',
      { paymentChange: '11988887777' },
      { changeFor: null, notes: 'Troco para: 11988887777' },
    ],
    ['a long name is cut', { name: 'M'.repeat(3000) }, { externalCustomerName: 'M'.repeat(60) }],
    ['without a phone number, no customer is stored', { phone: '', type: 'DELIVERY' }, { customerId: null, total: 56 }],
    [
      'an order from a table is confirmed at once',
      { type: 'TABLE', tableNumber: '7', phone: '' },
      { orderType: 'table', tableNumber: 7, status: 'confirmed', customerId: null, total: 50 },
    ],
  ] as const)('the details of a web order are corrected when it is stored: %s', async (_rule, details, expected) => {
    order(details);
    await webMenu.poll();
    expect(stored()).toMatchObject([expected]);
  });

  test('an item in a web order is stored as the dish with the same name, even if the item has the id of another dish', async () => {
    db.insert(products).values({ id: 2, categoryId: 1, name: 'Calabresa', price: 45 }).run();
    // Both items claim id 1, the Margherita. "Calabresa" is found by its name and becomes dish 2.
    // No dish is called "Outrora", so there the id decides.
    order({ items: ['Calabresa', 'Outrora'].map((name) => ({ localProductId: '1', name, price: 45, quantity: 1 })) });
    await webMenu.poll();
    expect(db.select().from(orderItems).all()).toMatchObject([{ productId: 2 }, { productId: 1 }]);
  });

  test('a web order from a table prints a kitchen ticket, but no receipt, because the guests pay later', async () => {
    // With this setting receipts would be printed as well, so their absence below is due to the
    // order being from a table.
    writeSetting('global_auto_print', 'all');
    writeSetting('global_auto_print_kitchen', true);
    order({ type: 'TABLE', tableNumber: '7' });
    await webMenu.poll();
    // The list must match in length, so a receipt would show up as a third entry. The status entry
    // is there because orders from tables are confirmed at once.
    expect(db.select().from(outbox).all()).toMatchObject([{ kind: 'kitchen' }, { kind: 'status' }]);
  });

  test('a web order waits until the register is opened, and staff are notified of it only once', async () => {
    // The open register is only a condition for accepting orders if the restaurant uses cash
    // control.
    db.update(restaurants).set({ useCashControl: true }).run();
    cashierService.closeSession({ countedCash: 0, countedCard: 0, countedPix: 0, closedBy: 'Ana' });
    const announced = recordAnnouncements();
    order({ name: 'Bia' });
    await webMenu.poll();
    // The order is still at the server and arrives again. It must not cause a second notice.
    await webMenu.poll();
    const notices = announced.flatMap(({ event, payload }) => (event === 'notification:new' ? [payload] : []));
    expect(notices).toMatchObject([{ type: 'order_waiting', message: expect.stringContaining('Bia') }]);
    // The customer isn't stored either: an order that waits leaves nothing behind that a later
    // poll would have to tidy up or could duplicate.
    expect([stored(), db.select().from(customers).all()]).toEqual([[], []]);

    cashierService.openSession({ initialFloat: 0, openedBy: 'Ana' });
    await webMenu.poll();
    expect(stored()).toHaveLength(1);
  });

  test('a web order for an unknown table is stored as soon as staff have added the table', async () => {
    const { id } = order({ type: 'TABLE', tableNumber: '8', name: 'Bia' });
    await webMenu.poll();
    expect(stored()).toEqual([]);
    // The setting maps the order's id to the time at which it was first seen. A precision of -4
    // allows a difference of less than 10,000 / 2 = 5,000 milliseconds.
    expect(readSetting('digital_menu_waiting_orders')).toEqual({ [id]: expect.closeTo(Date.now(), -4) });
    db.insert(tables).values({ number: 8 }).run();
    await webMenu.poll();
    expect(stored()).toMatchObject([{ externalId: id }]);
    // The entry goes away with the waiting, so the setting holds only orders that still can't be
    // stored.
    expect(readSetting('digital_menu_waiting_orders')).toEqual({});
  });

  test('a web order for an unknown table isn’t confirmed automatically if staff add the table only hours later', async () => {
    confirmAutomatically();
    const late = order({ type: 'TABLE', tableNumber: '8', name: 'Bia' });
    // Pretends that the order was first seen 18 hours ago. This has to be written before the poll,
    // which reads it to judge the order's age.
    writeSetting('digital_menu_waiting_orders', { [late.id]: Date.now() - 18 * 60 * 60_000 });
    db.insert(tables).values({ number: 8 }).run();
    // This order is new and comes in the same poll. It is confirmed as usual, so lateness is
    // judged for each order and not for the whole poll.
    order();
    await webMenu.poll();
    expect(stored()).toMatchObject([
      { status: 'new', confirmedAt: null, notes: expect.stringContaining('só recebido agora') },
      { status: 'ready' },
    ]);
  });

  test('a computer that was offline for hours doesn’t automatically confirm the first web orders that it then receives', async () => {
    confirmAutomatically();
    // The web menu's last response came 18 hours ago, because this computer was switched off overnight.
    writeSetting('digital_menu_answered_at', Date.now() - 18 * 60 * 60_000);
    // After the long gap, the program can't count on this order being recent, so staff must
    // confirm it. The poll also renews the time of the last response, and therefore the next order
    // is confirmed automatically.
    order();
    await webMenu.poll();
    order();
    await webMenu.poll();
    expect(stored()).toMatchObject([
      { status: 'new', notes: expect.stringContaining('só recebido agora') },
      { status: 'ready' },
    ]);
  });

  test('a delivery order from the web menu isn’t confirmed automatically while the restaurant has deliveries switched off', async () => {
    confirmAutomatically();
    // The web menu still offers deliveries after the restaurant has switched them off.
    db.update(restaurants).set({ deliveryEnabled: false }).run();
    order({ type: 'DELIVERY' });
    await webMenu.poll();
    // Automatic confirmation would have made the order "ready". It stays "new", and the note tells
    // staff why.
    expect(stored()).toMatchObject([{ status: 'new', notes: expect.stringContaining('entregas estão desativadas') }]);
  });

  test('if staff must check a web order, only their notification says to call the customer, not the note for the kitchen', async () => {
    db.update(restaurants).set({ deliveryEnabled: false }).run();
    const announced = recordAnnouncements();
    order({ type: 'DELIVERY' });
    await webMenu.poll();
    const doubt = 'É para entrega, mas as entregas estão desativadas nas configurações.';
    // The note is compared in full, so it fails if the advice to call the customer gets into the
    // text that the kitchen sees.
    expect(stored()).toMatchObject([{ notes: doubt }]);
    const message = `${doubt} Fale com o cliente antes de confirmar.`;
    expect(announced).toContainEqual({ event: 'notification:new', payload: expect.objectContaining({ message }) });
  });

  test('a web order with an option, a dish or a category that staff have switched off isn’t confirmed automatically, and its note names the dishes', async () => {
    confirmAutomatically();
    db.insert(categories).values({ id: 2, name: 'Almoço', active: false }).run();
    db.insert(products).values({ id: 2, categoryId: 1, name: 'Calabresa', price: 45, needsPreparation: false }).run();
    db.insert(products).values({ id: 3, categoryId: 2, name: 'Feijoada', price: 45 }).run();
    // The three dishes cover three cases. The Calabresa is switched off itself, the Feijoada only
    // through its category, and the Margherita is available but its option "Borda" isn't.
    menuService.toggleProductAvailability({ id: 2, available: false });
    db.insert(productExtras).values({ productId: 1, name: 'Borda', price: 5, available: false }).run();
    const extras = { Margherita: [{ name: 'Borda', price: 5, quantity: 1 }], Calabresa: [], Feijoada: [] };
    const item = { localProductId: '', price: 45, quantity: 1 };
    order({ items: Object.entries(extras).map(([name, chosen]) => ({ ...item, name, extras: chosen })) });
    // The same Margherita without the option is confirmed, so a switched-off option holds up only
    // the orders that contain it.
    order();
    await webMenu.poll();
    // The note names the option together with its dish, because the Margherita alone could be
    // served.
    expect(stored()).toMatchObject([
      { status: 'new', notes: expect.stringContaining(': Margherita com Borda, Calabresa, Feijoada.') },
      { status: 'ready' },
    ]);
  });

  test('each new status of a web order is sent to the web menu once, but a return to an earlier status isn’t sent', async () => {
    order();
    await webMenu.poll();
    const { id } = stored()[0]!;
    startOutbox();
    // This response isn't valid JSON. But its HTTP status means success, so the order's status isn't sent again.
    central.behave('/sync/orders/update-status', { status: 200, body: 'OK' }, 1);
    // The second "confirmed" is the step back. Seven changes are made here, but only five of them
    // may reach the web menu.
    const steps: OrderStatus[] = [
      'confirmed',
      'preparing',
      'confirmed',
      'ready',
      'delivering',
      'delivered',
      'cancelled',
    ];
    for (const status of steps) orderService.updateStatus(id, status);
    // Changes are sent in the background. The requests can be counted only when no entry is left
    // in the outbox.
    await vi.waitFor(() => expect(db.select().from(outbox).all()).toEqual([]));
    const told = sent('/sync/orders/update-status').map(({ body }) => body.status);
    // The second "CONFIRMED" is missing, and so is the cancellation that follows the delivery.
    expect(told).toEqual(['CONFIRMED', 'PREPARING', 'READY', 'DELIVERING', 'DELIVERED']);
  });
});

test('a guest’s call for the bill is shown to staff only once, even if the web menu sends it again', async () => {
  // The spy still runs the real method. It shows that the repeated call is dropped before it gets
  // to `waiterService`, and not merely left unannounced.
  const addCall = vi.spyOn(waiterService, 'addTableCall');
  there.call('5', { type: 'BILL', paymentMethod: 'pix' });
  // Without an acknowledgement, the server sends the call again at the second poll.
  central.behave('/sync/table-calls/acknowledge', 'fail', 1);
  const announced = recordAnnouncements();
  await webMenu.poll();
  await webMenu.poll();
  expect(announced).toMatchObject([{ event: 'table:call', payload: { tableNumber: '5', type: 'BILL' } }]);
  expect(addCall).toHaveBeenCalledOnce();
});

test('when ZarnFood asks the central server for web orders, it also sends today’s sales figures', async () => {
  // The poll in `beforeEach` has already sent figures, so they are cleared to make sure that the
  // ones below come from this poll.
  there.snapshot = undefined;
  await webMenu.poll();
  // For the two lists, only the number of entries is compared: 24 and 30.
  expect(there.snapshot).toMatchObject({ revenueToday: 0, chartData: { length: 24 }, dailyHistory: { length: 30 } });
});

test('the slug for the web menu’s URL is stored when the central server sends it', async () => {
  await webMenu.poll();
  // `startOver` has saved nothing but the token, so the slug can only come from the server's
  // response.
  expect(cloudAccountService.getStoreData()).toMatchObject({ slug: central.accounts[0]!.slug });
});

test('when the server reports a newer version of ZarnFood, its number is stored for the update notice', async () => {
  const announced = recordAnnouncements();
  // Replaces the response to one poll. The number is high enough to be newer than the version
  // under test.
  central.behave('/sync/poll', { status: 200, body: { success: true, versao: '99.1.0' } }, 1);
  await webMenu.poll();
  expect(readSetting('latest_version')).toBe('99.1.0');
  expect(announced).toMatchObject([{ event: 'system:versionKnown' }]);
});

describe('the catalogue', () => {
  async function picture(name: string, width: number, height: number): Promise<string> {
    const folder = join(process.env.ZARNFOOD_DATA!, 'images', 'products');
    mkdirSync(folder, { recursive: true });
    // Noise hardly shrinks when it is saved as a PNG, so the file's size grows with the number of
    // pixels, unlike that of a plain area.
    const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const;
    const bytes = await sharp({ create: { width, height, channels: 3, noise } as never })
      .png()
      .toBuffer();
    writeFileSync(join(folder, name), bytes);
    return `media://images/products/${name}`;
  }

  // The dish goes into category 1 at a price of 9. It is uploaded after the Margherita from
  // `beforeEach`, so the tests below skip the first dish.
  const add = (name: string, fields: object) => menuService.createProduct({ categoryId: 1, name, price: 9, ...fields });

  test('ZarnFood uploads all dishes to the web menu, even those that can’t be ordered online', async () => {
    db.update(restaurants).set({ name: 'Cantina', deliveryRadiusKm: 0 }).run();
    // The two spaces are deliberate: they would be lost if the rules were parsed and written
    // again, so the comparison below proves that the stored text is uploaded unchanged.
    writeRawSetting('digital_menu_delivery_config', '{"mode":"neighborhood",  "zones":[]}');
    promotionsService.saveCoupons([]);
    add('Atum', { integrationsAvailable: false });
    add('Milho', { extraGroups: [{ name: 'Massa', items: [{ name: 'Fina', price: 2 }] }] });
    add('Farinha', { productType: 'ingredient' });
    await webMenu.syncCatalogImmediately();

    expect(there.catalogue).toMatchObject({
      restaurantName: 'Cantina',
      deliveryFeesJson: '{"mode":"neighborhood",  "zones":[]}',
      couponsJson: '[]',
      notificationsJson: null,
    });
    // `others` must be empty because the flour is an ingredient, not a dish, and has no place on
    // the web menu.
    const [, tuna, corn, ...others] = there.catalogue!.categories[0]!.products;
    expect(others).toEqual([]);
    expect(tuna).toMatchObject({ name: 'Atum', active: false, extraGroupsJson: null });
    // The group was created with names and a price only. The limits from 0 to 1 and the two flags
    // are filled in on the way to the web menu.
    expect(JSON.parse(corn!.extraGroupsJson!)).toEqual([
      { name: 'Massa', minSelect: 0, maxSelect: 1, required: false, items: [{ name: 'Fina', price: 2, active: true }] },
    ]);
  });

  test('large dish pictures are shrunk to 512 × 512 pixels before ZarnFood uploads them to the web menu', async () => {
    const [large, small] = [await picture('grande.png', 700, 600), await picture('pequena.png', 20, 20)];
    add('Atum', { imagePath: large });
    add('Milho', { imagePath: small });
    add('Sumida', { imagePath: 'media://images/products/sumida.jpg' }); // this file doesn't exist
    await webMenu.syncCatalogImmediately();
    const [, tuna, corn, lost] = there.catalogue!.categories[0]!.products;
    expect(tuna).toMatchObject({ imageUrl: large });
    const { format, width, height } = await sharp(Buffer.from(tuna!.imageBase64!, 'base64')).metadata();
    // Keeping the proportions would turn 700 × 600 into about 512 × 439. The uploaded picture is
    // square instead.
    expect({ format, width, height }).toEqual({ format: 'jpeg', width: 512, height: 512 });
    // The small picture keeps its format, so it isn't converted like the large one.
    expect((await sharp(Buffer.from(corn!.imageBase64!, 'base64')).metadata()).format).toBe('png');
    // A missing file costs the dish its picture, but neither the dish nor the rest of the upload.
    expect(lost).toMatchObject({ imageBase64: null });
  });

  test('after a restore, the dishes’ lost pictures are downloaded from the cloud before the menu is uploaded', async () => {
    const [large, small, former] = [
      await picture('grande.png', 700, 600),
      await picture('pequena.png', 20, 20),
      await picture('antiga.png', 20, 20),
    ];
    for (const [name, imagePath] of Object.entries({ Atum: large, Milho: small, Calabresa: former })) {
      menuService.createProduct({ categoryId: 1, name, price: 9, imagePath });
    }
    // The first upload puts the pictures on the server, from where they are fetched back later.
    await webMenu.syncCatalogImmediately();
    const shown = () => there.catalogue!.categories[0]!.products.map(({ imageBase64 }) => imageBase64);
    const dishes = there.catalogue!.categories[0]!.products;
    // On the web, the dish has a newer picture than in the restored backup.
    Object.assign(dishes.at(-1)!, { imageUrl: 'media://images/products/nova.png', imageBase64: btoa('nova') });
    const before = shown();

    // Puts the computer in the state after a restore: the dishes still name their pictures, but
    // the files are gone, and the setting says so.
    rmSync(join(process.env.ZARNFOOD_DATA!, 'images'), { recursive: true });
    writeSetting('backup_lacks_pictures', true);
    await expect(webMenu.syncCatalogImmediately()).rejects.toThrow('entre de novo');
    // The refused upload must not have changed anything. Without the files it would have replaced
    // the last copies of the pictures with nothing.
    expect(shown()).toEqual(before);
    const { userId, email, password } = central.accounts[0]!;
    cloudAccountService.saveStoreData({ ...cloudAccountService.getStoreData(), userId });
    // Downloading the pictures takes more than the token: the upload succeeds only after the
    // user's id and the sign-in have been saved.
    savedSignIn.keep(email, password);
    await webMenu.syncCatalogImmediately();
    // This includes the newer picture of the Calabresa, which the older one from the backup must
    // not replace.
    expect(shown()).toEqual(before);
    // The file is called grande.png, but it now holds a JPEG, because the web menu only had the
    // shrunk copy.
    expect(await readPicture(large)).toMatchObject({ type: 'image/jpeg' });
  });

  test('all menu changes that are made during a slow upload are sent together in one more upload', async () => {
    central.behave('/sync/catalog', { slow: 200 }, 1);
    const first = webMenu.syncCatalogImmediately();
    // The changes must come after the first upload has left with the old menu. If they were made
    // earlier, it would already contain them, and a second upload would prove nothing.
    await vi.waitFor(() => expect(sent('/sync/catalog')).toHaveLength(1));
    optionGroups.createGroup({ productId: 1, name: 'Massa' });
    menuService.updateProduct({ id: 1, price: 60 });
    // Two more uploads are requested while the first is still running. They share one request,
    // which makes two in all.
    await Promise.all([first, webMenu.syncCatalogImmediately(), webMenu.syncCatalogImmediately()]);
    expect(there.catalogue!.categories[0]!.products[0]!.price).toBe(60);
    expect(sent('/sync/catalog')).toHaveLength(2);
    // Nothing may stay queued after the second upload, or the same menu would be sent again.
    expect([changesFor('digital_menu'), readSetting('digital_menu_sync_pending')]).toEqual([[], false]);
  });

  test('if the menu can’t be uploaded to the cloud, the upload stays in the queue', async () => {
    central.behave('/sync/catalog', { status: 500, body: { error: 'Disco cheio' } }, 1);
    await expect(webMenu.syncCatalogImmediately()).rejects.toThrow('Disco cheio');
    // Removes the token, so the second attempt fails for another reason than the first.
    cloudAccountService.saveStoreData({});
    await expect(webMenu.syncCatalogImmediately()).rejects.toMatchObject({ code: 'web_menu_not_connected' });
    // Two failed attempts leave one entry, not two, because an entry stands for the whole menu.
    expect(changesFor('digital_menu')).toHaveLength(1);
  });
});

test('an unchanged menu is uploaded again when the web menu is resumed, but not when the program starts', async () => {
  // Uploads the menu first, so that nothing is queued and any later entry comes from the calls
  // below.
  await webMenu.syncCatalogImmediately();
  webMenu.start();
  expect(changesFor('digital_menu')).toEqual([]);
  webMenu.setPollingActive(true);
  // Ends the polling that was just switched on, so that it doesn't run on into the next test.
  webMenu.stop();
  expect(changesFor('digital_menu')).toHaveLength(1);
});

test('if a web order’s status changes while the web menu is paused, the new status is never sent to the web menu', async () => {
  const placed = order();
  await webMenu.poll();
  webMenu.setPollingActive(false);
  expect(readSetting('digital_menu_paused')).toBe(true);
  orderService.updateStatus(stored()[0]!.id, 'confirmed');
  // The change must not linger in the outbox either, from where it could still be sent after the
  // pause.
  await vi.waitFor(() => expect(db.select().from(outbox).all()).toEqual([]));
  expect(placed.statuses).toEqual([]);
});
