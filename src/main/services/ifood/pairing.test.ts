/*
 * Runs the pairing code against two servers started here, one playing iFood and one playing the
 * central server. Both live for the whole run, while `beforeEach` gives every test a fresh
 * database with a signed-in account. `pair` goes through the two pairing steps, and the tests then
 * look at three places: the local `integrations` row, the cloud's copy in `account.ifoodSession`,
 * and what iFood received. Tests play "another computer" by emptying the database or by changing
 * the `keeper` mark in the copy. Much of the work runs in the background, so many checks poll with
 * `vi.waitFor`.
 */
import { integrations, menuSyncQueue, orders, outbox } from '@shared/db/schema';
import { startCentralServer } from '@tests/peers/central-server';
import { startIfood } from '@tests/peers/ifood';
import { eq } from 'drizzle-orm';
import { beforeEach, expect, test, vi } from 'vitest';

/**
 * Two stores, because several tests switch from `merchants[0]` to `merchants[1]`, and because a
 * list with a single store would be connected without asking.
 */
const there = await startIfood({ stores: 2 });
const central = await startCentralServer({ accounts: [{}], ifood: there });
Object.assign(process.env, { ZARNFOOD_IFOOD_URL: there.url, ZARNFOOD_CENTRAL_URL: central.url });
// Imported only now, because these modules read the servers' addresses when they are loaded.
const { db } = await import('@main/db');
const { writeSetting } = await import('@main/db/settings');
const { decrypt } = await import('@main/utils/crypto');
const { recordAnnouncements } = await import('@tests/support/announcements');
const { freshDatabase } = await import('@tests/support/database');
const { cloudAccountService } = await import('../cloud-account.service');
const { cloudCopy, copySession, getIntegration, ifood } = await import('./access');
const { ifoodService } = await import('./ifood.service');
const { menuService } = await import('../menu.service');
const { orderService } = await import('../order.service');

const account = central.accounts[0]!;
/**
 * The central server's route for the copied session. Making it fail leaves the other routes
 * working, so a code can still be exchanged while the copy is out of reach.
 */
const COPY = '/api/ifood/merchant-tokens';
const merchantId = there.merchants[0]!.id;

// The two servers outlive a test, so whatever tests change on them has to be put back here: a
// failing route, a leftover copy, tokens that don't name stores. The sign-in token is saved after
// the database is renewed, as the tests also do whenever they call `freshDatabase` themselves.
beforeEach(async () => {
  await freshDatabase();
  central.behave(COPY, 'ok');
  delete account.ifoodSession;
  // While this is true, the access token itself says which store it belongs to, and `pair`
  // connects without asking. With false, `authenticate` has to list the stores, finds two and
  // leaves the choice to staff.
  there.pairing.tokensNameStores = true;
  cloudAccountService.saveStoreData({ token: account.token });
});

/**
 * The spaces around the code check that `authenticate` trims what staff paste. Resolves to `{}`
 * once a store is connected, or to an object with `merchants` if one must be chosen.
 */
async function pair() {
  const { userCode } = await ifoodService.generateUserCode();
  return ifoodService.authenticate({ authorizationCode: ` ${there.pairing.authorise(userCode)} ` });
}
/**
 * The menu changes still queued for iFood. Tests tell by `entityType` which kind of work was kept.
 */
const waiting = () => db.select().from(menuSyncQueue).where(eq(menuSyncQueue.platform, 'ifood')).all();
/**
 * `selectMerchant` sends the copy without waiting for it, so a test that needs the copy must poll
 * until it has arrived.
 */
const isCopied = () => vi.waitFor(() => expect(account.ifoodSession).toMatchObject({ merchantId }));

test('entering iFood’s authorization code connects ZarnFood to the restaurant’s store at iFood', async () => {
  expect(await pair()).toEqual({});
  expect(ifoodService.getStatus()).toMatchObject({ connected: true, merchantId });
});

test('a new installation of ZarnFood restores the pairing with iFood from the cloud', async () => {
  await pair();
  await isCopied();
  // The second round takes the `keeper` mark out of the copy, because a copy that names no keeper
  // must be restored as well.
  for (const keepsMarks of [true, false]) {
    if (!keepsMarks) delete account.ifoodSession!.keeper;
    await freshDatabase();
    cloudAccountService.saveStoreData({ token: account.token });
    await ifoodService.autoStart();
    expect(ifoodService.getStatus()).toMatchObject({ connected: true, merchantId });
  }
});

test('an iFood store stays connected to its first computer until staff take the connection over on another one', async () => {
  await pair();
  ifoodService.updateSettings({ settings: { autoConfirm: true, payoutPlan: '1_week' } });
  // Awaited so that `payoutPlan` is in the cloud before the database is emptied; the check after
  // `takeOver` expects it to come back from there.
  await copySession();
  // The row and the mark of the first computer are kept for the last part of the test, which plays
  // that computer again.
  const first = getIntegration()!;
  const keeper = account.ifoodSession!.keeper;
  // Any mark other than this computer's own makes the copy count as held by another computer.
  account.ifoodSession!.keeper = 'de outro';

  await freshDatabase();
  cloudAccountService.saveStoreData({ token: account.token });
  const announced = recordAnnouncements();
  // Started twice on purpose: staff must get a single notification, however often the check finds
  // the store elsewhere.
  await ifoodService.autoStart();
  await ifoodService.autoStart();
  expect(ifoodService.getStatus()).toMatchObject({ connected: false, pairedElsewhere: true });
  expect(announced.filter(({ event }) => event === 'notification:new')).toHaveLength(1);

  // A backup from the other computer was restored here. iFood has cancelled one of its orders since, and doesn't repeat
  // that event.
  const { id: externalId } = Object.assign(there.orders.placeOrder(), { status: 'CANCELLED' });
  db.insert(orders).values({ source: 'ifood', externalId }).run();
  // One second ahead, so that the restore is dated after the order row that was inserted just
  // before.
  writeSetting('backup_restored_at', Date.now() + 1000);
  // Goes through `restoreSession` to `startServing`, which runs the catch-up without awaiting it.
  // The order's new status can therefore arrive after `takeOver` has returned, hence the polling
  // below.
  await ifoodService.takeOver();
  await vi.waitFor(() => expect(db.select().from(orders).get()).toMatchObject({ status: 'cancelled' }));
  expect(ifoodService.getStatus()).toMatchObject({
    connected: true,
    pairedElsewhere: false,
    merchantId,
    // `autoConfirm` is this computer's own setting, not the copied one
    settings: { payoutPlan: '1_week', autoConfirm: false },
  });
  await vi.waitFor(() => expect(account.ifoodSession!.keeper).not.toBe('de outro'));

  // From here the database plays the first computer, which still has its old row but has lost the
  // store to the other one. The empty expiry date forces a renewal, and it is during the renewal
  // that the foreign mark in the copy is noticed.
  account.ifoodSession!.keeper = 'de outro';
  ifood.remove();
  db.insert(integrations)
    .values({ ...first, tokenExpiresAt: null })
    .run();
  expect(await ifoodService.ensureValidToken()).toBeNull();
  expect(ifoodService.getStatus()).toMatchObject({ connected: false, pairedElsewhere: true });
  account.ifoodSession!.keeper = keeper;
});

test('if the central server is unreachable at startup, staff are told later that their iFood store is connected on another computer', async () => {
  // `grant` supplies tokens without a pairing on this computer, so the cloud's copy is the one
  // trace of the store.
  account.ifoodSession = { ...there.pairing.grant(), merchantId, status: 'active', settings: {}, keeper: 'de outro' };
  central.behave(COPY, 'fail');
  // The interval functions alone are faked. Timeouts stay real, so requests to the two servers
  // still run normally.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const announced = recordAnnouncements();
  await ifoodService.autoStart();
  central.behave(COPY, 'ok');
  // Thirty seconds are enough for the check that failed at startup to be repeated. Its request is
  // answered in real time, so real timers return before the wait.
  vi.advanceTimersByTime(30_000);
  vi.useRealTimers();
  await vi.waitFor(() => expect(ifoodService.getStatus().pairedElsewhere).toBe(true));
  expect(announced.filter(({ event }) => event === 'notification:new')).toHaveLength(1);
});

test('restoring an old backup doesn’t disconnect iFood, because ZarnFood gets the newer refresh token from the cloud', async () => {
  await pair();
  const backup = getIntegration()!;
  // Without an expiry date the token counts as due, so the next call renews it and the refresh
  // token in `backup` becomes outdated.
  ifood.update({ tokenExpiresAt: null });
  await ifoodService.ensureValidToken();
  // The cloud's copy holds the refresh token in plain form and the local row holds it encrypted,
  // so the local one is decrypted to compare them. Restoring the backup before the copy is up to
  // date would leave nothing newer to fetch.
  await vi.waitFor(() => expect(account.ifoodSession!.refreshToken).toBe(decrypt(getIntegration()!.refreshToken!)));
  // Puts the outdated row back, again without an expiry date, so that the next call can't simply
  // go on using the stored access token.
  db.update(integrations)
    .set({ ...backup, tokenExpiresAt: null })
    .run();
  expect(await ifoodService.ensureValidToken()).toBeTruthy();
  expect(ifoodService.getStatus().connected).toBe(true);
});

/** Ends the pairing, as if the owner had revoked it at iFood. */
async function losePairing(): Promise<void> {
  there.pairing.revoke();
  // A revoked pairing isn't noticed while the access token still looks current. Clearing the date
  // makes `ensureValidToken` ask for a new one, which is refused.
  ifood.update({ tokenExpiresAt: null });
  expect(await ifoodService.ensureValidToken()).toBeNull();
}

test('sending an order’s status to iFood throws an error after the pairing was lost', async () => {
  await pair();
  const order = there.orders.placeOrder();
  await losePairing();
  // The counterpart is the test of `disconnect` below: there the same call ends quietly, because
  // staff wanted the connection gone. Here they must hear that iFood wasn't told.
  await expect(ifoodService.updateOrderStatus(order.id, 'confirmed')).rejects.toThrow('não está conectado');
});

test('if the owner revokes ZarnFood’s access at iFood, pairing the store again restores the settings that staff chose last', async () => {
  await pair();
  ifoodService.updateSettings({ settings: { autoConfirm: true, payoutPlan: '1_week', autoLaunchReceivables: true } });
  await losePairing();
  // The lost pairing has left no row to hold settings. Once `generateUserCode` has added a waiting
  // row, the same method works again.
  expect(() => ifoodService.updateSettings({ settings: { autoConfirm: false } })).toThrow('não encontrada');
  await ifoodService.generateUserCode();
  ifoodService.updateSettings({ settings: { autoLaunchReceivables: false } });
  // `pair` asks for another user code, which replaces the waiting row. The change made on that row
  // a moment ago must survive this too.
  await pair();
  expect(ifoodService.getStatus().settings).toMatchObject({
    autoConfirm: false,
    payoutPlan: '1_week',
    autoLaunchReceivables: false,
  });
});

test('an order’s status isn’t sent to iFood after staff have disconnected the store', async () => {
  await pair();
  const order = there.orders.placeOrder();
  ifoodService.disconnect();
  await ifoodService.updateOrderStatus(order.id, 'confirmed');
  // The call above resolved instead of throwing, and iFood received no action for the order.
  expect(order.actions).toEqual([]);
});

test('disconnecting an iFood store deletes the store’s settings in ZarnFood', async () => {
  await pair();
  ifoodService.updateSettings({ settings: { payoutPlan: '1_week' } });
  ifoodService.disconnect();
  await pair();
  // Unlike a revoked pairing, a deliberate disconnection leaves no settings for the next pairing
  // to pick up.
  expect(ifoodService.getStatus().settings).toEqual({});
});

test('pairing with iFood can be tried again after a wrong code or a server error', async () => {
  const { userCode } = await ifoodService.generateUserCode();
  // The refusal is thrown before `authenticate` replaces the waiting row, so its code verifier is
  // still there and the same `userCode` can be used at the end.
  await expect(ifoodService.authenticate({ authorizationCode: 'errado' })).rejects.toThrow('recusou');
  // The 1 limits the failure to a single request, so the last attempt gets through without
  // resetting the route.
  central.behave('/api/ifood/token', 'fail', 1);
  const unanswered = ifoodService.authenticate({ authorizationCode: 'errado' });
  await expect(unanswered).rejects.toThrow('Erro na autenticação iFood: Bad Gateway');
  await ifoodService.authenticate({ authorizationCode: there.pairing.authorise(userCode)! });
  expect(ifoodService.getStatus()).toMatchObject({ connected: true, merchantId });
});

test('if the owner has several iFood stores, staff choose which one to connect', async () => {
  there.pairing.tokensNameStores = false;
  const { merchants } = await pair();
  // The empty object matches any store, so of the second one merely its presence is checked.
  expect(merchants).toMatchObject([{ id: merchantId, address: 'Rua das Flores, 1' }, {}]);
  expect(ifoodService.getStatus()).toMatchObject({ connected: false, pendingMerchant: true });
  ifoodService.selectMerchant({ merchantId: ` ${merchantId} ` });
  expect(ifoodService.getStatus()).toMatchObject({ connected: true, merchantId });
  // Pairing again while a store is connected asks for the choice again; the earlier store isn't
  // taken over silently.
  await expect(pair()).resolves.toHaveProperty('merchants');
});

test('an iFood store that staff disconnect while the central server is down stays disconnected when the server is back', async () => {
  await pair();
  await isCopied();
  central.behave(COPY, 'fail');
  ifoodService.disconnect();
  // The copy is still in the cloud and can't be deleted yet. This start must not take it for a
  // store to restore.
  await ifoodService.autoStart();
  central.behave(COPY, 'ok');
  await ifoodService.autoStart(); // now the server deletes its copy
  expect(getIntegration()).toBeUndefined();
  expect(account.ifoodSession).toBeUndefined();
  // With the copy gone and the removal dealt with, one more start must not bring the store back
  // either.
  await ifoodService.autoStart();
  expect(getIntegration()).toBeUndefined();
});

test('if iFood refuses an access token that hasn’t expired yet, the request fails, but the next request gets a new token', async () => {
  await pair();
  // The expiry date stored here still lies in the future, so the 401 is the first sign that the
  // token no longer works. It fails the request at hand and makes the next one fetch a new token.
  there.pairing.expireAccessTokens();
  const { id: externalOrderId } = there.orders.placeOrder();
  const askReasons = () => ifoodService.getCancellationReasons({ externalOrderId });
  await expect(askReasons()).rejects.toThrow('401');
  expect(await askReasons()).toHaveLength(3);
});

/**
 * Dates the expiry five seconds back, so that the next `ensureValidToken` has to renew the token.
 */
const expire = () => ifood.update({ tokenExpiresAt: new Date(Date.now() - 5000).toISOString() });

test('the store stays paired with iFood if ZarnFood’s sign-in at the central server expires', async () => {
  await pair();
  expire();
  cloudAccountService.saveStoreData({ token: 'vencido' });
  // The route is tried both failing and working. In neither case has iFood itself ended the
  // pairing, so the row with its refresh token must stay.
  for (const behaviour of ['fail', 'ok'] as const) {
    central.behave(COPY, behaviour);
    expect(await ifoodService.ensureValidToken()).toBeNull();
    expect(getIntegration()).toBeDefined();
  }

  cloudAccountService.saveStoreData({ token: account.token });
  // The same row is renewed after a new sign-in, so the owner needn't enter a code again.
  expect(await ifoodService.ensureValidToken()).toBeTruthy();
});

test('the pairing with iFood ends when the owner withdraws ZarnFood’s permission at iFood', async () => {
  await pair();
  there.pairing.revoke();
  expire();
  // This time iFood itself refuses the renewal, and that does remove the row, in contrast to the
  // failed sign-in above.
  expect(await ifoodService.ensureValidToken()).toBeNull();
  expect(getIntegration()).toBeUndefined();
});

test('the cloud’s copy of the pairing with iFood is ignored if this computer’s pairing is newer', async () => {
  // Leaves the row at `pending_merchant`. An active store would make `lookForStore` return at
  // once, before it compares the dates this test is about.
  there.pairing.tokensNameStores = false;
  await pair();
  const here = getIntegration();
  // An expiry in 2020 is earlier than that of the tokens just received, so the copy loses the
  // comparison.
  account.ifoodSession = { merchantId, status: 'active', accessToken: 'velho', tokenExpiresAt: '2020-01-01T00:00:00Z' };
  await ifoodService.autoStart();
  expect(getIntegration()).toEqual(here);
});

test('after staff switch to another iFood store, a dish that is already on that store’s menu isn’t added again', async () => {
  await pair();
  const categoryId = menuService.createCategory({ name: 'Pizzas' }).id;
  const { id } = menuService.createProduct({ categoryId, name: 'Margherita', price: 50 });
  const calabresa = menuService.createProduct({ categoryId, name: 'Calabresa', price: 45, ifoodPrice: 47 });
  // Puts Margherita on the first store's menu, so that the dish is tied to an item id which means
  // nothing at the second store.
  await ifoodService.catalog.syncChange(id);
  there.catalog.fillWithSample(); // the menu of the other store
  ifoodService.selectMerchant({ merchantId: there.merchants[1]!.id });
  // The sample menu already has a Margherita. The dish must be tied to that item, so the count
  // below stays at one.
  await ifoodService.catalog.syncChange(id);
  expect(there.catalog.items.filter(({ name }) => name === 'Margherita')).toHaveLength(1);
  // The 47 set above belonged to the first store; the second store's menu has this dish at 49.90.
  expect(menuService.getProduct(calabresa.id)!.ifoodPrice).toBe(49.9); // the other store's own price
  expect(waiting()).toMatchObject([{ entityType: 'listing' }]);
});

// Each case gives its name, the `entityType` values expected in the queue, and how the store is
// chosen. The price change stays queued as `product` if the same store returns. For another store
// it is dropped, and one `listing` entry remains.
test.each<[string, string[], (stores: string[]) => Promise<void>]>([
  ['the same store', ['product'], async ([same]) => ifoodService.selectMerchant({ merchantId: same! })],
  ['another store', ['listing'], async ([, other]) => ifoodService.selectMerchant({ merchantId: other! })],
  [
    'another store, taken over from another computer',
    ['listing'],
    async ([, other]) => {
      ifoodService.disconnect();
      // Awaited so that the deletion of the old copy is over before the next line stores a new
      // one, which a late deletion would remove.
      await cloudCopy.tryRemoval();
      account.ifoodSession = { ...there.pairing.grant(), merchantId: other, status: 'active', settings: {} };
      await ifoodService.takeOver();
    },
  ],
])(
  'menu changes that staff make while iFood is disconnected are sent only if the same iFood store is paired again: %s',
  async (_what, expected, choose) => {
    there.pairing.tokensNameStores = false;
    // An earlier test may have filled this menu, and the server isn't restarted in between.
    there.catalog.categories = [];
    await pair();
    ifoodService.selectMerchant({ merchantId });
    const categoryId = menuService.createCategory({ name: 'Pizzas' }).id;
    const { id } = menuService.createProduct({ categoryId, name: 'Margherita', price: 50 });
    await ifoodService.catalog.syncChange(id);
    // Empties the queue, so that what is found at the end stems from the disconnected time or from
    // pairing again.
    db.delete(menuSyncQueue).run();
    ifoodService.disconnect();
    menuService.updateProduct({ id, price: 60 });
    await pair();
    await choose(there.merchants.map((store) => store.id));
    expect(ifoodService.getStatus().connected).toBe(true);
    expect(waiting().map(({ entityType }) => entityType)).toEqual(expected);
  },
);

test('when iFood is paired again, ZarnFood sends it the missed status changes, except those of old or cancelled orders', async () => {
  await pair();
  const [cooked, known, old] = [there.orders.placeOrder(), there.orders.placeOrder(), there.orders.placeOrder()];
  for (const { id: externalId } of [cooked, known]) db.insert(orders).values({ source: 'ifood', externalId }).run();
  db.insert(orders).values({ source: 'ifood', externalId: old.id, createdAt: '2026-01-01 12:00:00' }).run();
  // An empty `outbox` means that the queued status changes have been dealt with, whether or not
  // iFood was told.
  const areTold = () => vi.waitFor(() => expect(db.select().from(outbox).all()).toEqual([]));
  ifoodService.disconnect();
  for (const { id } of db.select().from(orders).all()) {
    // Two changes per order, so that the check at the end also covers their order: `confirm` has
    // to come before `startPreparation`.
    orderService.updateStatus(id, 'confirmed');
    orderService.updateStatus(id, 'preparing');
  }
  // While disconnected, a status change is dropped without an error, so the `outbox` empties
  // although iFood hears nothing. Waiting here ensures that what iFood receives later comes from
  // pairing again.
  await areTold();
  // iFood cancels this order while the store is disconnected, so ZarnFood learns of it after the
  // new pairing and must then send nothing for it.
  there.orders.sendEvent(known.id, 'CANCELLED');
  await pair();
  await areTold();
  expect([cooked, known, old].map(({ actions }) => actions)).toEqual([['confirm', 'startPreparation'], [], []]);
});
