import { db } from '@main/db';
import { readRawSetting, readSetting, writeRawSetting, writeSetting } from '@main/db/settings';
import { Refusal } from '@main/utils/errors';
import type { ChannelName } from '@shared/channels';
import { menuSyncQueue, restaurants, users } from '@shared/db/schema';
import { startCentralServer } from '@tests/peers/central-server';
import { freshDatabase } from '@tests/support/database';
import bcrypt from 'bcrypt';
import { afterAll, beforeEach, expect, test } from 'vitest';

import { CloudAccountService } from '../services/cloud-account.service';
import { CentralServer } from '../services/cloud/central-server';
import { KeyValueStore } from '../services/store.service';
import { registerAuthHandlers } from './auth.handlers';
import { ipcDispatcher } from './dispatcher';
import { registerLicenseHandlers } from './license.handlers';
import { accessTo } from './register';
import { registerRestaurantHandlers } from './restaurant.handlers';
import { registerStoreHandlers } from './store.handlers';

// Registration has to come before the tests, because both the dispatcher and `accessTo` are asked
// about these channels by name.
registerAuthHandlers();
registerStoreHandlers();
registerRestaurantHandlers();
registerLicenseHandlers();

/**
 * Takes arguments of unknown type, so that tests can send what the channel's types forbid, such as
 * a fee given as text. No window is passed along, so handlers see these requests as coming from
 * elsewhere.
 */
const ask = (channel: ChannelName, ...args: unknown[]) => ipcDispatcher.dispatch(channel, ...args);
/**
 * Reads the row anew at each call, so a test can compare the states before and after a request.
 * Call it only while a row exists: `get()` returns undefined for an empty table, which the `!`
 * hides from the compiler.
 */
const restaurant = () => db.select().from(restaurants).get()!;

/**
 * The token and slug match the licence data that a test below stores; the server knows no other
 * account.
 */
const cloud = await startCentralServer({ accounts: [{ token: 'token', slug: 'cantina' }] });
const cloudAccount = new CloudAccountService(new CentralServer({ baseUrl: cloud.url }));
afterAll(() => cloud.close());
beforeEach(() => freshDatabase());

test('requests about the owner’s account and session are accepted only from this computer, not over the network', () => {
  const channels = ['auth:silentLogin', 'auth:registerAdmin', 'auth:updateProfile', 'auth:changePassword'];
  for (const channel of [...channels, 'store:get', 'store:set', 'store:delete']) {
    // The channel's name is compared along with its access level, so that a failure shows which
    // channel is wrong.
    expect([channel, accessTo(channel)]).toEqual([channel, 'window']);
  }
});

test('staff on another device are allowed to ask ZarnFood whether their session is still valid', () => {
  expect(accessTo('auth:validateToken')).toBe('staff');
});

test('when staff sign in from another device, the computer that runs ZarnFood doesn’t save their e-mail and password', async () => {
  // A cost of 4 is the lowest that bcrypt accepts, which keeps the test fast.
  const passwordHash = await bcrypt.hash('segredo', 4);
  db.insert(users).values({ name: 'Benta', email: 'benta@exemplo.com', passwordHash }).run();
  expect(await ask('auth:login', { email: 'benta@exemplo.com', password: 'segredo' })).toHaveProperty('token');
  // The login handler remembers credentials only if a window sent the request, and `ask` passes
  // none.
  expect(readRawSetting('saved_email')).toBeUndefined();
  // Without credentials, the handler passes empty texts to the service, so the answer is the
  // ordinary refusal and not a TypeError.
  await expect(ask('auth:login')).rejects.toThrow('Usuário não encontrado ou inativo');
});

test('deleting a saved window position keeps the saved e-mail address, which only signing out deletes', async () => {
  writeRawSetting('saved_email', 'benta@exemplo.com');
  await ask('store:set', 'kitchenWindowState', { x: 1 });
  expect(await ask('store:get', 'kitchenWindowState')).toEqual({ x: 1 });
  await ask('store:delete', 'kitchenWindowState');
  expect(readRawSetting('saved_email')).toBe('benta@exemplo.com');
});

test('signing out also deletes the saved e-mail and password', async () => {
  writeRawSetting('saved_email', 'benta@exemplo.com');
  writeRawSetting('saved_password_encrypted', 'x:y');
  await ask('store:delete', 'token');
  await ask('store:delete', 'user');
  // Whether the credentials are gone is checked through the request that would use them. It
  // answers with a failure object and doesn't throw.
  expect(await ask('auth:silentLogin')).toEqual({ success: false, error: 'Sem credenciais salvas' });
});

test('a value in a `KeyValueStore` survives a restart until it is deleted', () => {
  const file = `${process.env.ZARNFOOD_DATA}/janela.json`;
  // Each line creates a new store on the same file, so a value can only come from the disk, as
  // after a restart.
  new KeyValueStore(file).set('user', { name: 'Benta' });
  expect(new KeyValueStore(file).get('user')).toEqual({ name: 'Benta' });
  new KeyValueStore(file).delete('user');
  // Once the key is gone, `get` returns its second argument.
  expect(new KeyValueStore(file).get('user', 'ninguém')).toBe('ninguém');
});

test('a `KeyValueStore` whose file can’t be read starts empty', () => {
  expect(new KeyValueStore('/dev/null').get('user')).toBeUndefined();
});

test('saving the restaurant’s profile changes only the given fields and queues an upload to the web menu', async () => {
  const before = restaurant();
  // Neither `id` nor `unknown` may have an effect: the next line expects the old row with nothing
  // but `aiEnabled` changed.
  await ask('restaurant:update', { aiEnabled: true, id: 7, unknown: 'x' });
  expect(restaurant()).toEqual({ ...before, aiEnabled: true });
  expect(await ask('restaurant:get')).toEqual(restaurant());
  // The array must match in length, too, so the update has queued exactly one upload and reading
  // the profile has queued none.
  expect(db.select().from(menuSyncQueue).all()).toMatchObject([{ platform: 'digital_menu', entityType: 'all' }]);

  // With no row in the table, reading answers undefined, and an update creates the row. The radius
  // of 5 km isn't in the request, so it comes from a default.
  db.delete(restaurants).run();
  expect(await ask('restaurant:get')).toBeUndefined();
  await ask('restaurant:update', { name: 'Cantina' });
  expect(restaurant()).toMatchObject({ name: 'Cantina', deliveryRadiusKm: 5 });
});

// The rows cover a number below zero, a text in place of a number, null, and an object in place of
// a text.
test.each([{ deliveryFee: -1 }, { deliveryFee: '5' }, { serviceFeePercent: null }, { name: { $ne: 1 } }])(
  'an invalid change of the restaurant’s profile is refused and not stored: %j',
  async (fields) => {
    const before = restaurant();
    await expect(ask('restaurant:update', fields)).rejects.toThrow(Refusal);
    expect(restaurant()).toEqual(before);
  },
);

test('saving the delivery rules also changes the fixed fee and the delivery radius in the restaurant’s profile', async () => {
  // Null means that no delivery rules have been saved yet.
  expect(await ask('digitalMenu:getDeliveryConfig')).toBeNull();
  const byDistance = { mode: 'distance', fee: 8, maxRadiusKm: 10 };
  expect(await ask('digitalMenu:saveDeliveryConfig', byDistance)).toEqual({ success: true });
  expect(await ask('digitalMenu:getDeliveryConfig')).toEqual(byDistance);
  // The fee of 8 belongs to the distance rules, so the profile's fixed fee is 0, while
  // `maxRadiusKm` becomes the delivery radius.
  expect(restaurant()).toMatchObject({ deliveryFee: 0, deliveryRadiusKm: 10 });
  // Fixed rules without `maxRadiusKm` set the fee to 6 and leave the radius at 10.
  await ask('digitalMenu:saveDeliveryConfig', { mode: 'fixed', fee: 6 });
  expect(restaurant()).toMatchObject({ deliveryFee: 6, deliveryRadiusKm: 10 });
  // Zero is a valid fee, but -3 is refused. The refusal is an answer with `success: false`, not an
  // exception, and the stored 0 stays.
  await ask('digitalMenu:saveDeliveryConfig', { mode: 'fixed', fee: 0 });
  expect(await ask('digitalMenu:saveDeliveryConfig', { mode: 'fixed', fee: -3 })).toMatchObject({ success: false });
  expect(restaurant().deliveryFee).toBe(0);
});

/**
 * Both tables below use these samples. The partial changes refer to a coupon or notice by its
 * `id`, '1'.
 */
const coupon = { id: '1', code: 'SEXTOU', type: 'fixed', value: 5, active: true };
const notice = { id: '1', title: 'Hoje', message: 'Feijoada', type: 'instant', active: true, createdAt: '2026-01-01' };
const centre = { mode: 'neighborhood', zones: [{ bairro: 'Centro', taxa: 4 }] };

test.each<[ChannelName, ChannelName, object, object]>([
  ['digitalMenu:saveCoupons', 'digitalMenu:getCoupons', [coupon], []],
  ['digitalMenu:saveNotifications', 'digitalMenu:getNotifications', [notice], []],
  ['digitalMenu:saveDeliveryConfig', 'digitalMenu:getDeliveryConfig', centre, { mode: 'fixed', zones: [] }],
])(
  'newly saved coupons, notifications or delivery rules completely replace the old ones: %s',
  async (save, read, first, next) => {
    // Without a third argument, saving replaces everything: after an empty list is saved, the
    // coupon is gone.
    await ask(save, first);
    expect(await ask(save, next)).toEqual({ success: true });
    expect(await ask(read)).toEqual(next);
  },
);

// With 'changes' as third argument, a list entry is merged into the stored entry with the same
// `id`: the coupon becomes inactive but keeps its code SEXTOU and its value 5.
test.each<[ChannelName, ChannelName, object, object]>([
  ['digitalMenu:saveCoupons', 'digitalMenu:getCoupons', [coupon], [{ id: '1', active: false }]],
  ['digitalMenu:saveNotifications', 'digitalMenu:getNotifications', [notice], [{ id: '1', active: false }]],
  ['digitalMenu:saveDeliveryConfig', 'digitalMenu:getDeliveryConfig', centre, { fee: 3 }],
])(
  'saving only the changed fields of a coupon, notification or delivery rule keeps its other fields: %s',
  async (save, read, first, change) => {
    await ask(save, first);
    await ask(save, change, 'changes');
    // Lists are merged inside the entry, delivery rules at the top level: adding `fee: 3` keeps
    // the mode and the zone Centro.
    const changed = Array.isArray(first) ? [{ ...first[0], active: false }] : { ...first, ...change };
    expect(await ask(read)).toMatchObject(changed);
  },
);

test('changing Sunday’s opening hours keeps those of the other days only if the request is marked as a partial change', async () => {
  // The opening hours are stored as one JSON text with a key for each day, so the number of keys
  // shows whether the other days have survived.
  const hours = () => Object.keys(JSON.parse(restaurant().openingHours) as object);
  const sunday = { openingHours: JSON.stringify({ dom: { open: '18:00', close: '23:00', active: true } }) };
  await ask('restaurant:update', sunday, 'changes');
  expect(hours()).toHaveLength(7);
  await ask('restaurant:update', sunday);
  expect(hours()).toEqual(['dom']);
});

// Each row turns the same rules into one of the two older forms: the JSON text itself, or an
// object that holds this text.
test.each<[string, (rules: object) => unknown]>([
  ['a text', (rules) => JSON.stringify(rules)],
  ['a text under "value"', (rules) => ({ value: JSON.stringify(rules) })],
])('delivery rules that an older version of ZarnFood has stored can still be read: %s', async (_form, store) => {
  const rules = { mode: 'neighborhood', zones: [{ bairro: 'Centro', taxa: 7 }] };
  // Writes the setting directly, because the older form has to be in the database without passing
  // through the save request.
  writeSetting('digital_menu_delivery_config', store(rules));
  expect(await ask('digitalMenu:getDeliveryConfig')).toEqual(rules);
  // Rules without a mode are unusable, so they are read as null, as if none had been saved.
  writeSetting('digital_menu_delivery_config', store({ fee: 7 }));
  expect(await ask('digitalMenu:getDeliveryConfig')).toBeNull();
});

test('the web menu is reported as active until staff pause it, and as inactive afterwards', async () => {
  expect(await ask('digitalMenu:getStatus')).toMatchObject({ active: true });
  await ask('digitalMenu:setStatus', { active: false });
  expect(await ask('digitalMenu:getStatus')).toMatchObject({ active: false });
  // The setting holds the opposite of `active`, so a database without it counts as active.
  expect(readSetting('digital_menu_paused')).toBe(true);
});

test('without a cloud account, a new web menu address is refused, and no request is sent', async () => {
  // This JSON text breaks off in the middle. Unreadable licence data must count as no account and
  // not cause an exception.
  writeRawSetting('license_data', '{"token":');
  expect(await cloudAccount.updateSlug('Açaí & Cia')).toMatchObject({ success: false });
  // The list of requests must still be empty, so tests that reach the shared server have to stay
  // below this one.
  expect([await ask('license:getSlug'), cloud.requests]).toEqual([{ slug: null, userId: null, address: null }, []]);
});

test('a new web menu address is stored only if the cloud accepts it', async () => {
  writeSetting('license_data', { token: 'token', slug: 'cantina', userId: 'conta-1', plan: 'anual' });
  // The name is turned into a slug: lower case, no accents, and a single hyphen in place of the
  // ampersand and its spaces.
  expect(await cloudAccount.updateSlug('Açaí & Cia')).toEqual({ success: true, slug: 'acai-cia' });
  expect(await ask('license:getSlug')).toEqual({
    slug: 'acai-cia',
    userId: 'conta-1',
    address: `${process.env.ZARNFOOD_MENU_URL}/cardapio/acai-cia`,
  });

  // This answer reports success but names no slug, so the stored acai-cia stays and is returned,
  // although Outro was requested.
  cloud.behave('/sync/update-slug', { status: 200, body: { success: true } });
  expect(await cloudAccount.updateSlug('Outro')).toEqual({ success: true, slug: 'acai-cia' });
  cloud.behave('/sync/update-slug', { status: 500, body: { error: 'Nome já usado' } });
  expect(await cloudAccount.updateSlug('Outro')).toEqual({ success: false, error: 'Nome já usado' });
  // Neither the refused change nor the accepted one may lose the other licence fields, such as the
  // token and plan.
  expect(readSetting('license_data')).toMatchObject({ token: 'token', slug: 'acai-cia', plan: 'anual' });
});

test('if the server refuses a support appointment, the error message shows the server’s reason, or a general text if it gives none', async () => {
  expect(await cloudAccount.scheduleSupport('a@b.c', '11', 'Homologação iFood')).toEqual({ success: true });
  expect(await cloudAccount.scheduleSupport('a@b.c', '', '')).toEqual({ success: false, error: 'Informe um telefone' });
  // Status 200 alone isn't enough: without `success` in the body, the appointment counts as
  // refused, and the general text fills in for the absent reason.
  cloud.behave('/support/schedule', { status: 200, body: {} });
  const error = 'Erro ao agendar suporte no servidor.';
  expect(await cloudAccount.scheduleSupport('a@b.c', '11', '')).toEqual({ success: false, error });
});
