import { existsSync, rmSync } from 'node:fs';

import { db } from '@main/db';
import { resolvePhysicalPath, saveImageWithHash } from '@main/utils/media';
import { integrations, menuSyncQueue, products } from '@shared/db/schema';
import type { NewProduct } from '@shared/schemas/menu';
import { startNinefood } from '@tests/peers/ninefood';
import { recordAnnouncements } from '@tests/support/announcements';
import { freshDatabase } from '@tests/support/database';
import { eq } from 'drizzle-orm';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import { encryptTokens } from '../../marketplaces/integration';
import { menuService } from '../../menu.service';
import { optionGroups } from '../../menu/option-groups';
import { restaurantService } from '../../restaurant.service';
import { retryAll } from '../../sync/queued-changes';
import { enqueueMenuMatch } from '../../sync/sync-queue';
import { processPlatform } from '../../sync/sync-worker';
import { ninefood } from '../access';
import { NINEFOOD_BASE_URL, UNREACHABLE } from '../api';
import { ninefoodService } from '../ninefood.service';

const pauses: number[] = [];
// Skips the pauses between the uploads of two photos, and notes how long they would have been.
vi.mock('node:timers/promises', async (importOriginal) => ({
  ...(await importOriginal<typeof import('node:timers/promises')>()),
  setTimeout: async (ms: number) => void pauses.push(ms),
}));

const { catalog } = ninefoodService;
const fetchAnything = globalThis.fetch;
/** Functions that run once when a request is sent to a path, as if staff edited the menu at that moment. */
const meanwhile = new Map<string, () => void>();
let peer: Awaited<ReturnType<typeof startNinefood>>;

beforeEach(async () => {
  await freshDatabase();
  peer = await startNinefood();
  peer.pairing.authorise();
  vi.stubGlobal('fetch', (url: string, request: RequestInit) => {
    const path = new URL(url).pathname;
    meanwhile.get(path)?.();
    meanwhile.delete(path);
    return fetchAnything(url.replace(NINEFOOD_BASE_URL, peer.url), request);
  });
  const { authToken: accessToken, tokenExpiresAt: expiresAt } = peer.pairing.grant()!;
  ninefood.replace({ status: 'active', merchantId: 'loja', ...encryptTokens({ accessToken, expiresAt }) });
});

afterEach(() => {
  vi.restoreAllMocks();
  return peer.close();
});

const addCategory = (name: string, active = true) => menuService.createCategory({ name, active }).id;
const add = (product: Partial<NewProduct> = {}) =>
  menuService.createProduct({ categoryId: 1, name: 'X-Tudo', price: 30, ...product });
const stored = (id: number) => db.select().from(products).where(eq(products.id, id)).get()!;
const itemAt = (id: number | string) => peer.catalog.menu.items.find((item) => item.app_item_id === String(id))!;
const asked = (path: string) => peer.requests.filter((request) => request.path.includes(path));
/** Sends all queued changes to 99Food, without waiting until they are due. */
async function pass(): Promise<void> {
  db.update(menuSyncQueue).set({ scheduledFor: '2026-01-01 00:00:00' }).run();
  await processPlatform('ninefood');
}
const withBread: Partial<NewProduct> = {
  extraGroups: [
    { name: 'Pão', minSelections: 1, required: true, items: [{ name: 'Brioche', price: 2 }] },
    { name: 'Vazio' },
  ],
  extras: [{ name: 'Ovo', price: 2 }],
};

describe('uploading', () => {
  test('an upload to 99Food contains the whole menu, with ZarnFood’s ids, the options, and prices in cents', async () => {
    addCategory('Lanches');
    const off = addCategory('Jantar', false);
    addCategory('Vazia');
    const burger = add({ ...withBread, price: 32.05, description: 'Com tudo' });
    const juice = add({ name: 'Suco', price: 9, ninefoodPrice: 0, integrationsAvailable: false });
    const soup = add({ name: 'Sopa', categoryId: off });
    add({ name: 'Farinha', productType: 'ingredient' });
    await catalog.syncLocalToNinefood();

    const [bread] = menuService.getProduct(burger.id)!.extraGroups;
    const { menu } = peer.catalog;
    expect(menu.categories).toEqual([
      { app_category_id: '1', category_name: 'Lanches', app_item_ids: [burger, juice].map(({ id }) => String(id)) },
    ]);
    expect(menu.items).toHaveLength(4);
    expect(itemAt(burger.id)).toEqual({
      app_item_id: String(burger.id),
      item_name: 'X-Tudo',
      short_desc: 'Com tudo',
      price: 3205,
      is_sold_separately: true,
      status: 1,
      app_modifier_group_ids: [`MG_${bread!.id}`],
    });
    expect(itemAt(juice.id)).toMatchObject({ price: 0, status: 2 });
    expect(itemAt(soup.id)).toMatchObject({ status: 1 });
    expect(itemAt(`SUB_${bread!.items[0]!.id}`)).toMatchObject({ price: 200, is_sold_separately: false });
    expect(menu.modifier_groups).toMatchObject([{ modifier_group_name: 'Pão', is_required: 1, buy_mode: 0 }]);
    expect(ninefoodService.getStatus()).toMatchObject({
      lastSyncAt: expect.any(String),
      settings: { syncPending: false },
    });
  });

  test('if staff change a price while photos or the menu are being uploaded to 99Food, 99Food gets the new price', async () => {
    addCategory('Lanches');
    const imagePath = saveImageWithHash(Buffer.from('foto'), 'products');
    const [one, other] = [add({ imagePath }), add({ imagePath, name: 'Outro' })];
    const setPrice = (price: number) => menuService.updateProduct({ id: one.id, price });
    let later: Promise<void> | undefined;
    meanwhile.set('/v3/image/image/uploadImage', () => setPrice(40));
    meanwhile.set('/v3/item/item/upload', () => {
      expect(stored(one.id).price).toBe(40);
      setPrice(41);
      later = catalog.updateItem(one.id);
    });
    peer.behave('/v3/item/item/upload', { slow: 100 }, 1);
    await catalog.syncLocalToNinefood();
    expect(itemAt(one.id).price).toBe(4000);
    await later;
    expect(itemAt(one.id)).toMatchObject({ price: 4100, head_img: expect.stringContaining(peer.url) });
    expect(itemAt(other.id).head_img).not.toBe(itemAt(one.id).head_img);
    expect(asked('uploadImage')).toHaveLength(2);
    expect(Math.max(...pauses)).toBeGreaterThan(0);
  });

  test('if staff replace a dish’s photo while photos are being uploaded to 99Food, 99Food gets the new photo', async () => {
    addCategory('Lanches');
    const photo = (name: string) => saveImageWithHash(Buffer.from(name), 'products');
    const { id } = add({ imagePath: photo('antiga') });
    meanwhile.set('/v3/image/image/uploadImage', () => menuService.updateProduct({ id, imagePath: photo('nova') }));
    await catalog.syncLocalToNinefood();
    const formerPhoto = itemAt(id).head_img;
    await pass();
    expect(itemAt(id).head_img).not.toBe(formerPhoto);
  });

  test('if 99Food refuses to take a sold-out dish off sale during a menu upload, ZarnFood tries again before the upload ends', async () => {
    addCategory('Lanches');
    const imagePath = saveImageWithHash(Buffer.from('foto'), 'products');
    const [{ id }] = [add(), add({ imagePath }), add({ imagePath })] as const;
    await catalog.syncLocalToNinefood();
    restaurantService.update({ name: 'Outro nome' }); // the photos are uploaded again, under another key
    let now = performance.now();
    vi.spyOn(performance, 'now').mockImplementation(() => (now += 2000)); // as if each photo took two seconds
    meanwhile.set('/v3/image/image/uploadImage', () => {
      for (const path of ['updateItemStatus', 'list'])
        peer.behave(`/v3/item/item/${path}`, { status: 200, body: { errno: 9, errmsg: 'Ocupado' } }, 1);
      menuService.toggleProductAvailability({ id, available: false });
      db.update(menuSyncQueue).set({ scheduledFor: '2026-01-01 00:00:00' }).run();
    });
    let status: number | undefined;
    meanwhile.set('/v3/item/item/upload', () => (status = itemAt(id).status));
    await catalog.syncLocalToNinefood();
    expect(status).toBe(2);
  });

  test('a dish that sells out while photos are uploaded to 99Food goes off sale there without waiting for the menu upload', async () => {
    addCategory('Lanches');
    const imagePath = saveImageWithHash(Buffer.from('foto'), 'products');
    const [{ id }] = [add(), add({ imagePath }), add({ imagePath })] as const;
    await catalog.syncLocalToNinefood();
    peer.catalog.takesTime = true;
    await catalog.syncLocalToNinefood();
    restaurantService.update({ name: 'Outro nome' }); // the photos are uploaded again, under another key
    const sell = (available: boolean) => {
      menuService.updateProduct({ id, price: 40, available });
      db.update(menuSyncQueue).set({ scheduledFor: '2026-01-01 00:00:00' }).run();
    };
    for (const available of [false, true]) sell(available);
    let now = performance.now();
    vi.spyOn(performance, 'now').mockImplementation(() => (now += 2000)); // as if each photo took two seconds
    meanwhile.set('/v3/image/image/uploadImage', () => sell(false));
    let status: number | undefined;
    meanwhile.set('/v3/item/item/upload', () => (status = itemAt(id).status));
    await catalog.syncLocalToNinefood();
    expect(status).toBe(2);
  });

  test('ZarnFood sends a new dish’s "unavailable" status to 99Food only once, even if the photo uploads are slow', async () => {
    addCategory('Lanches');
    const imagePath = saveImageWithHash(Buffer.from('foto'), 'products');
    await catalog.syncLocalToNinefood();
    for (let number = 1; number <= 5; number++) add({ imagePath, available: false });
    let now = performance.now();
    vi.spyOn(performance, 'now').mockImplementation(() => (now += 2000)); // as if each photo took two seconds
    db.update(menuSyncQueue).set({ scheduledFor: '2026-01-01 00:00:00' }).run();
    await catalog.syncLocalToNinefood();
    expect(asked('updateItemStatus')).toHaveLength(5);
  });

  test('a dish keeps its photo at 99Food if the photo’s file is missing on this computer', async () => {
    addCategory('Lanches');
    const imagePath = saveImageWithHash(Buffer.from('foto'), 'products');
    const { id } = add({ imagePath });
    await catalog.syncLocalToNinefood();
    const { head_img: address } = itemAt(id);
    rmSync(resolvePhysicalPath(imagePath));
    await catalog.syncLocalToNinefood();
    expect(itemAt(id).head_img).toBe(address);
    restaurantService.update({ name: 'Outro nome' }); // changes the key under which the photo was uploaded
    await catalog.syncLocalToNinefood();
    expect(itemAt(id).head_img).toBe(address);
  });

  test('if 99Food’s photo server is down, the menu is uploaded without photos, and the next upload adds them', async () => {
    addCategory('Lanches');
    const imagePath = saveImageWithHash(Buffer.from('foto'), 'products');
    const last = Array.from({ length: 9 }, () => add({ imagePath })).at(-1)!;
    peer.behave('/v3/image/*', 'fail');
    await catalog.syncLocalToNinefood();
    expect(itemAt(last.id)).toMatchObject({ item_name: 'X-Tudo' });
    expect(asked('/v3/image/')).toHaveLength(9); // three photos were tried three times each, the others not at all

    peer.behave('/v3/image/*', 'ok');
    const now = performance.now();
    const clock = vi.spyOn(performance, 'now').mockReturnValue(now + 6 * 60_000);
    await catalog.syncLocalToNinefood();
    clock.mockRestore();
    expect(itemAt(last.id).head_img).toContain(peer.url);
  });

  test('if 99Food refuses our uploaded menu, the menu’s changes still count as unsent', async () => {
    ninefood.update({ settings: { syncPending: true } });
    peer.behave('/v3/item/item/upload', { status: 200, body: { errno: 9, errmsg: 'Cardápio inválido' } });
    await expect(catalog.syncLocalToNinefood()).rejects.toThrow('Erro 99Food: [9] Cardápio inválido');
    expect(ninefoodService.getStatus()).toMatchObject({ lastSyncAt: null, settings: { syncPending: true } });
  });
});

describe('single changes', () => {
  let burger: { id: number };
  beforeEach(async () => {
    addCategory('Lanches');
    burger = add(withBread);
    await catalog.syncLocalToNinefood();
    peer.requests.length = 0;
  });

  test('when ZarnFood sends a changed dish to 99Food, it also sends the dish’s changed options', async () => {
    const [bread] = menuService.getProduct(burger.id)!.extraGroups;
    const [brioche] = bread!.items;
    menuService.updateProduct({ id: burger.id, price: 31 });
    await catalog.updateItem(burger.id);
    expect(asked('updateItem').map(({ body }) => body.app_item_id)).toEqual([String(burger.id)]);
    optionGroups.updateItem({ id: brioche!.id, price: 5 });
    await catalog.updateItem(burger.id);
    expect(itemAt(`SUB_${brioche!.id}`).price).toBe(500);
    expect(peer.catalog.menu.modifier_groups[0]!.app_mg_items[0]!.price).toBe(500);
    expect(itemAt(burger.id).price).toBe(3100);
    expect(asked('item/upload')).toEqual([]);
  });

  test('ingredients and empty categories aren’t sent to 99Food', async () => {
    await catalog.updateCategory(addCategory('Sobremesas'));
    await catalog.updateItem(add({ name: 'Farinha', productType: 'ingredient' }).id);
    expect(peer.requests).toEqual([]);
  });

  test('a dish that doesn’t exist can’t be sent to 99Food', async () => {
    await expect(catalog.updateItem(999)).rejects.toThrow('Produto local ID 999 não encontrado.');
  });

  test('a new dish is sent to 99Food by uploading our whole menu', async () => {
    const cake = add({ name: 'Bolo', categoryId: addCategory('Sobremesas') });
    await catalog.updateItem(cake.id);
    expect(itemAt(cake.id).item_name).toBe('Bolo');
    expect(asked('item/upload')).toHaveLength(1);
  });

  test('renaming a category sends only the category to 99Food, not the whole menu', async () => {
    menuService.updateCategory({ id: 1, name: 'Doces' });
    await catalog.updateCategory(1);
    expect(peer.catalog.menu.categories[0]).toMatchObject({ category_name: 'Doces', status: 1 });
    expect(asked('item/upload')).toEqual([]);
  });

  test.each([
    ['99Food refuses the menu', { status: 200, body: { errno: 9, errmsg: 'Cardápio inválido' } }, undefined],
    ['99Food doesn’t answer', 'fail', UNREACHABLE], // the code makes the queue retry soon
  ] as const)(
    'when 99Food refuses a new dish, the error gives 99Food’s reason, even if uploading the whole menu instead also fails: %s',
    async (_how, behaviour, code) => {
      const { id } = add({ name: 'Bolo' });
      peer.behave('/v3/item/item/upload', behaviour);
      const message = expect.stringContaining('Erro 99Food: [10001]') as string;
      await expect(catalog.updateItem(id)).rejects.toMatchObject({ message, code });
    },
  );

  test.each([
    [
      'the menu has a dish without an id',
      { status: 200, body: { errno: 0, data: { items: [{ item_name: 'Combo' }] } } },
    ],
    ['99Food refuses to send the menu', { status: 200, body: { errno: 9, errmsg: 'Fora do ar' } }],
  ])(
    'if 99Food’s menu can’t be read, new dishes reach 99Food only after staff press "Subir Catálogo": %s',
    async (_how, list) => {
      peer.behave('/v3/item/item/list', list);
      menuService.updateProduct({ id: burger.id, price: 33 });
      await pass();
      expect(itemAt(burger.id).price).toBe(3300);
      const { id } = add({ name: 'Bolo' });
      await pass();
      expect(asked('item/upload')).toEqual([]);
      await catalog.syncLocalToNinefood();
      expect(itemAt(id).item_name).toBe('Bolo');
    },
  );

  test('sending 99Food a dish’s new price or a category’s new name keeps the changes that staff made on 99Food’s website', async () => {
    menuService.updateProduct({ id: burger.id, imagePath: saveImageWithHash(Buffer.from('foto'), 'products') });
    await pass();
    const [item, category] = [itemAt(burger.id), peer.catalog.menu.categories[0]!];
    Object.assign(item, { status: 2, head_img: 'https://99food.test/x.jpg', app_modifier_group_ids: ['g'] });
    category.status = 2;
    const before = { ...item };
    peer.behave('/v3/item/item/list', { status: 200, body: { errno: 9, errmsg: 'Fora do ar' } });
    menuService.updateProduct({ id: burger.id, price: 33 });
    menuService.updateCategory({ id: 1, name: 'Sanduíches' });
    await pass();
    expect(item).toEqual({ ...before, price: 3300 });
    expect(category).toMatchObject({ category_name: 'Sanduíches', status: 2 });
  });

  test('changing a dish uploads our whole menu to 99Food if the menu was never uploaded before', async () => {
    peer.catalog.menu.items = [{ ...itemAt(burger.id), item_name: 'De outro' }];
    ninefood.update({ lastSyncAt: null });
    await catalog.updateItem(burger.id);
    expect(asked('updateItem')).toEqual([]);
    expect(itemAt(burger.id).item_name).toBe('X-Tudo');
  });

  test('marking a dish as sold out changes only the dish’s status at 99Food', async () => {
    itemAt(burger.id).item_name = 'De lá';
    const before = { ...itemAt(burger.id) };
    menuService.toggleProductAvailability({ id: burger.id, available: false });
    await pass();
    expect(itemAt(burger.id)).toEqual({ ...before, status: 2 });
  });

  test('if 99Food refuses to take a sold-out dish off sale, only the dish’s status is sent again', async () => {
    itemAt(burger.id).item_name = 'De lá';
    menuService.toggleProductAvailability({ id: burger.id, available: false });
    const refusal = { status: 200, body: { errno: 0, data: { success: [], failed: [String(burger.id)] } } };
    peer.behave('/v3/item/item/updateItemStatus', refusal, 1);
    peer.behave('/v3/item/item/updateItem', { status: 200, body: { errno: 9, errmsg: 'Não' } }, 1);
    await pass();
    expect(itemAt(burger.id).status).toBe(1);
    await pass();
    expect(itemAt(burger.id)).toMatchObject({ item_name: 'De lá', status: 2 });
    expect(db.select().from(menuSyncQueue).where(eq(menuSyncQueue.platform, 'ninefood')).all()).toEqual([]);
  });
});

describe('a store that had a menu at 99Food before it was paired', () => {
  let announced: ReturnType<typeof recordAnnouncements>;
  const notices = () => announced.filter(({ event }) => event === 'notification:new');
  let calabresa: number;
  let milho: number;
  let soldBefore: boolean;

  beforeEach(async () => {
    addCategory('Pizzas');
    [calabresa, milho] = [add({ name: 'Calabresa', price: 48 }).id, add({ name: 'Milho' }).id];
    const item = { price: 4800, status: 1, is_sold_separately: true };
    peer.catalog.menu = {
      menus: [],
      categories: [{ app_category_id: 'p', category_name: 'Pizzas', app_item_ids: ['a', 'b'] }],
      items: [
        { ...item, app_item_id: 'a', item_name: 'Calabresa' },
        { ...item, app_item_id: 'b', item_name: 'Só lá' },
      ],
      modifier_groups: [],
    };
    announced = recordAnnouncements();
    menuService.toggleProductAvailability({ id: calabresa, available: false });
    db.delete(menuSyncQueue).run(); // as if the dish was switched off before a store was paired
    enqueueMenuMatch('ninefood');
    for (const _pass of [1, 2]) await pass();
    soldBefore = itemAt('a').status === 1;
    menuService.toggleProductAvailability({ id: calabresa, available: true });
    await pass();
  });

  test('ZarnFood sends no new names or prices to 99Food until staff choose which of the two menus to keep', async () => {
    const before = structuredClone(peer.catalog.menu);
    expect(soldBefore).toBe(false);
    menuService.updateProduct({ id: calabresa, price: 60, available: false });
    await pass();
    expect(itemAt('a')).toEqual({ ...before.items[0], status: 2 });
    menuService.updateCategory({ id: 1, active: false });
    await pass();
    expect(peer.catalog.menu.categories[0]).toMatchObject({ app_item_ids: ['a', 'b'], status: 2 });
    menuService.toggleProductAvailability({ id: calabresa, available: true });
    await pass();
    expect(itemAt('a').status).toBe(1);
    menuService.updateProduct({ id: calabresa, name: 'Calabresa da casa' });
    menuService.deleteProduct(calabresa);
    await pass();
    expect(itemAt('a').status).toBe(2);
    expect(asked('/v3/item/item/up').every(({ path }) => path.endsWith('Status'))).toBe(true);
  });

  test('if 99Food has dishes that ZarnFood lacks, staff are asked once which menu to keep, and again after a restart', async () => {
    expect(notices()).toHaveLength(1);
    retryAll();
    await pass();
    expect(notices()).toHaveLength(2);
    expect(ninefoodService.getStatus().isUndecided).toBe(true);
  });

  test('merging 99Food’s menu into ours keeps a dish’s name and price that staff have changed in ZarnFood', async () => {
    menuService.updateProduct({ id: calabresa, ninefoodPrice: 55, name: 'Calabresa da casa' });
    await pass();
    await catalog.downloadCatalogFromNinefood({ wipeLocal: false });
    await pass();
    expect(stored(calabresa)).toMatchObject({ name: 'Calabresa da casa', ninefoodPrice: 55 });
    expect(itemAt(calabresa)).toMatchObject({ item_name: 'Calabresa da casa', price: 5500 });
  });

  test('once 99Food drops the only dish that ZarnFood lacks, staff no longer have to choose which menu to keep', async () => {
    db.update(products).set({ available: false }).where(eq(products.id, calabresa)).run(); // without queueing it
    menuService.updateProduct({ id: milho, price: 41 });
    peer.catalog.menu.items.pop();
    await pass();
    expect(itemAt(calabresa).status).toBe(2);
    expect(ninefoodService.getStatus().isUndecided).toBe(false);
    expect(itemAt(milho).price).toBe(4100);
  });

  test('a sold-out dish goes off sale at 99Food at once, even while ZarnFood is uploading photos to 99Food', async () => {
    await catalog.downloadCatalogFromNinefood();
    const imagePath = saveImageWithHash(Buffer.from('foto'), 'products');
    menuService.updateProduct({ id: milho, imagePath });
    meanwhile.set('/v3/image/image/uploadImage', () => {
      const now = performance.now();
      vi.spyOn(performance, 'now').mockReturnValue(now + 2000); // as if the photo took two seconds
      menuService.toggleProductAvailability({ id: calabresa, available: false });
      db.update(menuSyncQueue).set({ scheduledFor: '2026-01-01 00:00:00' }).run();
    });
    let status: number | undefined;
    meanwhile.set('/v3/item/item/upload', () => (status = itemAt('a').status));
    await pass();
    expect([status, itemAt(calabresa).status]).toEqual([2, 2]);
  });

  /** Gives 99Food's "Calabresa" this id, and pauses the other dish, whose id no dish in ZarnFood has. */
  function renumberMenu(id: number): void {
    const [first, second] = peer.catalog.menu.items;
    Object.assign(first!, { app_item_id: String(id) });
    Object.assign(second!, { app_item_id: '99', status: 2 });
  }

  test('staff aren’t asked which menu to keep if 99Food’s menu came from ZarnFood and its only additional dish is off sale', async () => {
    renumberMenu(calabresa);
    retryAll();
    await pass();
    expect(ninefoodService.getStatus().isUndecided).toBe(false);
  });

  test('staff must choose between ZarnFood’s and 99Food’s menu if 99Food sells a dish that a restored backup lacks', async () => {
    renumberMenu(calabresa);
    itemAt(99).status = 1; // no dish in ZarnFood has had this id since the restore
    retryAll();
    await pass();
    expect(ninefoodService.getStatus().isUndecided).toBe(true);
  });

  test('if another program has replaced the menu at 99Food, staff must choose whether to keep that menu or ZarnFood’s', async () => {
    renumberMenu(calabresa + 1);
    retryAll();
    await pass();
    expect(ninefoodService.getStatus().isUndecided).toBe(true);
  });
});

describe('after our menu was uploaded', () => {
  const combo = { app_item_id: 'c', item_name: 'Combo', price: 5000, status: 1, is_sold_separately: true };
  let burger: number;
  beforeEach(async () => {
    addCategory('Lanches');
    burger = add(withBread).id;
    await catalog.syncLocalToNinefood();
  });
  const dishes = () =>
    peer.catalog.menu.items.flatMap(({ item_name: name, status, is_sold_separately: isDish }) =>
      isDish ? `${name} ${status}` : [],
    );

  test('a dish that staff delete and then add again is on sale at 99Food', async () => {
    menuService.deleteProduct(burger);
    await pass();
    add({ name: 'X-Tudo' });
    await pass();
    expect(dishes()).toEqual(['X-Tudo 1']);
  });

  test.each([
    ['sold out', (id: number) => menuService.toggleProductAvailability({ id, available: false })],
    ['deleted', (id: number) => menuService.deleteProduct(id)],
  ])('a dish downloaded from 99Food and renamed by staff goes off sale at 99Food when it is %s', async (_how, end) => {
    peer.catalog.menu.items.push({ ...combo });
    peer.catalog.menu.categories[0]!.app_item_ids.push('c');
    await catalog.downloadCatalogFromNinefood();
    const { id } = menuService.getProducts().find(({ name }) => name === 'Combo')!;
    menuService.updateProduct({ id, name: 'Combo da casa' });
    end(id);
    await pass();
    menuService.updateProduct({ id: burger, categoryId: addCategory('Outros') });
    await pass();
    expect(dishes().filter((dish) => dish.startsWith('Combo') && dish.endsWith('1'))).toEqual([]);
    expect(dishes().filter((dish) => dish.startsWith('Combo')).length).toBeLessThan(2);
  });

  test('if staff change a dish’s photo and then sort the menu, 99Food gets the new photo', async () => {
    const shown = new Set();
    for (const [sortOrder, photo] of ['massa', 'massa e molho', 'pronta'].entries()) {
      menuService.updateProduct({ id: burger, imagePath: saveImageWithHash(Buffer.from(photo), 'products') });
      menuService.reorderProducts([{ id: burger, sortOrder: sortOrder + 1 }]);
      await pass();
      shown.add(itemAt(burger).head_img);
    }
    expect(shown.size).toBe(3);
  });

  test('taking a category off sale at 99Food doesn’t take the dish with the same id off sale', async () => {
    const drinks = addCategory('Bebidas');
    const salad = add({ name: 'Salada' }).id;
    add({ name: 'Suco', categoryId: drinks });
    await pass();
    expect(salad).toBe(drinks);
    menuService.updateProduct({ id: burger, price: 31 });
    menuService.updateCategoryStatus({ categoryId: drinks, active: false });
    menuService.updateProduct({ id: salad, price: 33 });
    await pass();
    expect(itemAt(salad)).toMatchObject({ price: 3300, status: 1 });
    const category = () => {
      const { menu } = peer.catalog;
      const { category_name: name, status = 1 } = menu.categories.find(
        (each) => each.app_category_id === String(drinks),
      )!;
      return `${name} ${status}`;
    };
    expect(category()).toBe('Bebidas 2');
    menuService.updateCategory({ id: drinks, name: 'Sucos', active: true });
    await pass();
    expect(category()).toBe('Sucos 1');
  });

  test('an option or category that staff paused at 99Food stays paused when its price or name changes in ZarnFood', async () => {
    const { id: group, items } = menuService.getProduct(burger)!.extraGroups[0]!;
    const brioche = items[0]!.id;
    itemAt(`SUB_${brioche}`).status = 2;
    peer.catalog.menu.categories[0]!.status = 2;
    menuService.updateProduct(
      { id: burger, description: 'Novo', extraGroups: [{ id: group, items: [{ id: brioche, price: 9 }] }] },
      undefined,
      'changes',
    );
    menuService.updateCategory({ id: 1, name: 'Sanduíches' });
    await pass();
    expect(itemAt(`SUB_${brioche}`)).toMatchObject({ status: 2, price: 900 });
    expect(peer.catalog.menu.categories[0]).toMatchObject({ status: 2, category_name: 'Sanduíches' });
    for (const available of [false, true]) optionGroups.updateItem({ id: brioche, available });
    await pass();
    expect(itemAt(`SUB_${brioche}`).status).toBe(1);
  });
});

test('an automatic menu upload to 99Food doesn’t undo the changes that staff have made on 99Food’s own page', async () => {
  addCategory('Lanches');
  const [burger, juice] = [add(withBread), add({ name: 'Suco' })];
  await catalog.syncLocalToNinefood();
  const { menu } = peer.catalog;
  const combo = { app_item_id: 'c', item_name: 'Combo', price: 5000, status: 1, is_sold_separately: true };
  const drink = {
    ...combo,
    app_item_id: 'd',
    item_name: 'Lata',
    is_sold_separately: false,
    app_modifier_group_ids: [],
  };
  const group = {
    ...menu.modifier_groups[0]!,
    app_modifier_group_id: 'g',
    modifier_group_name: 'Bebida',
    app_mg_items: [{ app_item_id: 'd', price: 0 }],
  };
  menu.items.push({ ...combo, app_modifier_group_ids: ['g'] }, drink);
  menu.modifier_groups.push(group);
  menu.categories[0]!.app_item_ids.push('c');
  Object.assign(itemAt(burger.id), { status: 2, head_img: 'https://99food.test/x.jpg' });
  itemAt(burger.id).app_modifier_group_ids!.push('g');
  const before = structuredClone(menu);

  menuService.reorderProducts([juice, burger].map(({ id }, sortOrder) => ({ id, sortOrder })));
  await pass();
  const byId = (items: { app_item_id: string }[]) =>
    items.toSorted((one, other) => one.app_item_id.localeCompare(other.app_item_id));
  expect(asked('item/upload')).toHaveLength(2);
  expect(byId(peer.catalog.menu.items)).toEqual(byId(before.items));
  expect(peer.catalog.menu.modifier_groups).toEqual(before.modifier_groups);
  expect(peer.catalog.menu.categories[0]!.app_item_ids).toEqual([String(juice.id), String(burger.id), 'c']);

  menuService.updateProduct({ id: burger.id, price: 33 });
  await pass();
  expect(itemAt(burger.id)).toEqual({
    ...before.items.find((item) => item.app_item_id === String(burger.id)),
    price: 3300,
  });
  menuService.toggleProductAvailability({ id: burger.id, available: true });
  await pass();
  expect(itemAt(burger.id).status).toBe(1);
});

test('uploading our menu with the button "Subir Catálogo" deletes the dishes that staff have added on 99Food’s own page', async () => {
  addCategory('Lanches');
  const [burger, juice] = [add(), add({ name: 'Suco' })];
  await catalog.syncLocalToNinefood();
  const { menu } = peer.catalog;
  const combo = { app_item_id: 'c', item_name: 'Combo', price: 5000, status: 1, is_sold_separately: true };
  menu.items.push({ ...combo, app_modifier_group_ids: [] });
  menu.categories[0]!.app_item_ids.push('c');
  await catalog.syncLocalToNinefood();
  expect(itemAt('c')).toBeUndefined();

  // 99Food goes on listing the deleted dish for a while. The next upload must not add it again.
  menu.items.push({ ...combo, app_modifier_group_ids: [] });
  menuService.reorderProducts([burger, juice].map(({ id }, sortOrder) => ({ id, sortOrder })));
  await pass();
  expect(asked('item/upload')).toHaveLength(3);
  expect(itemAt('c')).toBeUndefined();
});

test('while 99Food is processing a new menu, the dishes on its old menu stay unchanged', async () => {
  addCategory('Lanches');
  const { id } = add({ available: false });
  peer.catalog.fillWithSample();
  peer.catalog.menu.items[0]!.app_item_id = String(id);
  peer.catalog.takesTime = true;
  await catalog.syncLocalToNinefood();
  const before = structuredClone(peer.catalog.menu);
  await pass();
  expect(peer.catalog.menu).toEqual(before);
});

test('after ZarnFood’s menu has replaced 99Food’s, the next upload doesn’t bring the old dishes back', async () => {
  addCategory('Lanches');
  add();
  peer.catalog.fillWithSample();
  peer.catalog.takesTime = true;
  peer.behave('/v3/item/item/list', { status: 200, body: { errno: 9, errmsg: 'Fora do ar' } });
  await catalog.syncLocalToNinefood();
  peer.behave('/v3/item/item/list', 'ok');
  add({ name: 'Suco' });
  await pass();
  for (const _upload of [1, 2]) peer.catalog.processUpload();
  expect(peer.catalog.menu.items.map(({ item_name: name }) => name)).toEqual(['X-Tudo', 'Suco']);
});

describe('downloading', () => {
  beforeEach(() => peer.catalog.fillWithSample());

  test('if our menu is empty, downloading 99Food’s menu imports all dishes and option groups', async () => {
    peer.catalog.menu.items.push({ ...itemAt('suco'), app_item_id: 'agua', item_name: 'Água' });
    expect(await catalog.downloadCatalogFromNinefood()).toEqual({ importedCategories: 2, importedProducts: 4 });
    const [burger, salad, water] = menuService.getProducts();
    expect(menuService.getProduct(burger!.id)).toMatchObject({
      price: 25,
      description: 'Pão, carne e queijo',
      extraGroups: [
        { name: 'Pão', required: true, items: [{ name: 'Brioche' }, { name: 'Australiano', price: 3 }] },
        { name: 'Adicionais', maxSelections: 3, items: [{ name: 'Bacon', price: 3.5 }, { name: 'Ovo' }] },
      ],
      extras: [],
    });
    expect(salad!.available).toBe(false);
    expect(water).toMatchObject({ name: 'Água', categoryId: burger!.categoryId });
    expect(existsSync(resolvePhysicalPath(burger!.imagePath))).toBe(true);
  });

  test('99Food keeps its option groups when its menu is downloaded to ZarnFood and then uploaded again', async () => {
    await catalog.downloadCatalogFromNinefood();
    await catalog.syncLocalToNinefood();
    expect(peer.catalog.menu.modifier_groups.map((group) => group.modifier_group_name)).toEqual(['Pão', 'Adicionais']);
  });

  test('deleting a downloaded option group in ZarnFood also removes it from the dish at 99Food', async () => {
    await catalog.downloadCatalogFromNinefood();
    const { id, extraGroups } = menuService.getProduct(menuService.getProducts()[0]!.id)!;
    menuService.updateProduct({ id, extraGroups: extraGroups.slice(0, 1) });
    await pass();
    expect(itemAt(id).app_modifier_group_ids).toEqual([`MG_${extraGroups[0]!.id}`]);
  });

  test('a dish from 99Food is matched with the ZarnFood dish that has the same id, or otherwise the same name', async () => {
    const id = addCategory('Lanches');
    const [byNumber, other, byName] = [add(), add({ name: 'Outro' }), add({ name: 'Suco de Laranja', price: 8 })];
    const flour = add({ name: 'X-Salada', productType: 'ingredient' });
    itemAt('x-burguer').app_item_id = String(byNumber.id);
    itemAt('x-salada').app_item_id = `${other.id} especial`;
    peer.catalog.menu.categories[0]!.app_item_ids = [String(byNumber.id), `${other.id} especial`];
    menuService.updateCategory({ id, active: false });
    ninefood.update({ lastSyncAt: new Date().toISOString() });
    db.delete(menuSyncQueue).run();
    expect(await catalog.downloadCatalogFromNinefood({ wipeLocal: false })).toEqual({
      importedCategories: 1,
      importedProducts: 1,
    });
    expect(stored(byNumber.id)).toMatchObject({ name: 'X-Burguer', price: 30, ninefoodPrice: 25 });
    expect(stored(byName.id)).toMatchObject({ price: 8, ninefoodPrice: 7 });
    expect(stored(other.id)).toEqual(other);
    expect(stored(flour.id)).toEqual(flour);
    expect(menuService.getCategories()[0]!.active).toBe(false);
  });

  test('downloading 99Food’s menu doesn’t overwrite a ZarnFood dish that has the same id as a 99Food dish by chance', async () => {
    addCategory('Lanches');
    const mine = add();
    peer.catalog.menu.categories[1]!.app_category_id = '40';
    itemAt('x-burguer').app_item_id = String(mine.id);
    itemAt('x-salada').app_item_id = '70';
    peer.catalog.menu.categories[0]!.app_item_ids = [String(mine.id), '70'];
    await catalog.downloadCatalogFromNinefood();
    expect(stored(mine.id)).toEqual(mine);
    expect(stored(70).name).toBe('X-Salada');
    expect(menuService.getCategories().map((category) => category.id)).toEqual([1, 40]);
  });

  test.each([
    ['99Food’s menu replaced ZarnFood’s', true],
    ['99Food’s menu was added to ZarnFood’s', false],
  ])(
    'a price that staff change in ZarnFood after downloading 99Food’s menu still reaches 99Food: %s',
    async (_how, wipeLocal) => {
      enqueueMenuMatch('ninefood');
      await catalog.downloadCatalogFromNinefood({ wipeLocal });
      const { id, extraGroups } = menuService.getProduct(menuService.getProducts()[0]!.id)!;
      const option = extraGroups[0]!.items[1]!.id;
      menuService.updateProduct({ id, price: 30 });
      await catalog.downloadCatalogFromNinefood({ wipeLocal: false }); // a second time, before our menu is uploaded
      for (const price of [31, 32, 33]) {
        menuService.updateProduct({ id, price });
        optionGroups.updateItem({ id: option, price: price - 20 });
        await catalog.updateItem(id);
        expect([id, `SUB_${option}`].map((item) => itemAt(item).price)).toEqual([price * 100, (price - 20) * 100]);
      }
    },
  );

  test('if 99Food has no minimum and maximum for an option group, downloading its menu keeps the limits set in ZarnFood', async () => {
    addCategory('Lanches');
    const limits = { minSelections: 2, maxSelections: 4 };
    const { id } = add({ name: 'X-Burguer', extraGroups: [{ name: 'Pão', ...limits, required: true }] });
    Object.assign(peer.catalog.menu.modifier_groups[0]!, { quantity_min_permitted: 0, quantity_max_permitted: 0 });
    await catalog.downloadCatalogFromNinefood();
    expect(menuService.getProduct(id)!.extraGroups[0]).toMatchObject({ name: 'Pão', ...limits, required: false });
  });

  test('the first menu upload to 99Food overwrites only the option prices that staff changed after connecting the store', async () => {
    addCategory('Lanches');
    const items = [
      { name: 'Brioche', price: 1 },
      { name: 'Australiano', price: 1 },
    ];
    const { id } = add({ name: 'X-Burguer', extraGroups: [{ name: 'Pão', items }] });
    enqueueMenuMatch('ninefood');
    const [brioche, australian] = menuService.getProduct(id)!.extraGroups[0]!.items;
    optionGroups.updateItem({ id: brioche!.id, price: 2 });
    await catalog.syncLocalToNinefood();
    expect([brioche, australian].map((option) => itemAt(`SUB_${option!.id}`).price)).toEqual([200, 300]);
  });

  test('our menu isn’t replaced with 99Food’s menu if 99Food’s is empty or can’t be read', async () => {
    addCategory('Massas');
    add({ name: 'Nhoque' });
    const before = menuService.getProducts();
    const replace = () => catalog.downloadCatalogFromNinefood({ wipeLocal: true });
    peer.behave('/v3/item/item/list', { status: 200, body: { errno: 9, errmsg: 'Fora do ar' } }, 1);
    await expect(replace()).rejects.toThrow('Fora do ar');
    for (const data of [{}, null]) {
      // 99Food's menu counts as empty only after two empty answers.
      peer.behave('/v3/item/item/list', { status: 200, body: { errno: 0, data } }, 2);
      await expect(replace()).rejects.toThrow('O cardápio do 99Food está vazio');
    }
    expect(menuService.getProducts()).toEqual(before);
  });

  test('after ZarnFood takes over 99Food’s menu, it queues a check for differences between the new menu and iFood’s', async () => {
    addCategory('Massas');
    const kept = add({ name: 'X-Burguer', extras: [{ name: 'Ovo', price: 2 }] });
    add({ name: 'Nhoque' });
    db.insert(integrations).values({ provider: 'ifood', status: 'active', accessToken: 'x', merchantId: 'm' }).run();
    db.delete(menuSyncQueue).run();
    const imported = await catalog.downloadCatalogFromNinefood({ wipeLocal: true });
    expect(imported).toEqual({ importedCategories: 2, importedProducts: 3 });
    const forIfood = db.select().from(menuSyncQueue).where(eq(menuSyncQueue.platform, 'ifood')).all();
    expect(forIfood.map(({ entityType }) => entityType)).toEqual(['listing']);
    const names = menuService.getProducts().map(({ name }) => name);
    expect(names.toSorted()).toEqual(['Suco de Laranja', 'X-Burguer', 'X-Salada']);
    expect(menuService.getProduct(kept.id)!.extras).toMatchObject([{ name: 'Ovo' }]);
  });
});
