import { existsSync } from 'node:fs';

import { db } from '@main/db';
import { resolvePhysicalPath, saveImageWithHash } from '@main/utils/media';
import { categories, integrations, menuSyncQueue, products } from '@shared/db/schema';
import type { NewProduct } from '@shared/schemas/menu';
import { startIfood } from '@tests/peers/ifood';
import { recordAnnouncements } from '@tests/support/announcements';
import { freshDatabase } from '@tests/support/database';
import { counterSale, line, storedLines } from '@tests/support/selling';
import { eq } from 'drizzle-orm';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import { cashierService } from '../../cashier.service';
import { betweenExchanges } from '../../marketplaces/catalogue/exchange';
import { encryptTokens } from '../../marketplaces/integration';
import { findProductId } from '../../marketplaces/products';
import { menuService } from '../../menu.service';
import { parseExternalCode } from '../../menu/external-code';
import { optionGroups } from '../../menu/option-groups';
import { orderService } from '../../order.service';
import { stockService } from '../../stock.service';
import { changesFor } from '../../sync/queued-changes';
import { ifood } from '../access';
import { IFOOD_BASE_URL } from '../api';
import { ifoodService } from '../ifood.service';
import { IfoodMenuCache } from './menu-cache';

// Shortens the pauses between retries.
vi.mock('node:timers/promises', async (importOriginal) => {
  const timers = await importOriginal<typeof import('node:timers/promises')>();
  return { ...timers, setTimeout: (ms: number) => timers.setTimeout(Math.min(ms, 50)) };
});

const { catalog } = ifoodService;
const fetchAnything = globalThis.fetch;
let peer: Awaited<ReturnType<typeof startIfood>>;

beforeEach(async () => {
  await freshDatabase();
  peer = await startIfood();
  vi.stubGlobal('fetch', (url: string, request: RequestInit) =>
    fetchAnything(url.replace(IFOOD_BASE_URL, peer.url), request),
  );
  const tokens = { ...peer.pairing.grant(), expiresAt: '2100-01-01T00:00:00Z' };
  ifood.replace({ status: 'active', merchantId: ` ${peer.merchants[0]!.id} `, ...encryptTokens(tokens) });
});

afterEach(() => peer.close());

const CATALOGUE = '/catalog/v2.0/merchants/*';
const addCategory = (name: string, active = true) => menuService.createCategory({ name, active }).id;
const add = (product: Partial<NewProduct> = {}) =>
  menuService.createProduct({ categoryId: 1, name: 'Margherita', price: 50, ...product });
const stored = (id: number) => db.select().from(products).where(eq(products.id, id)).get()!;
const names = (rows: { name: string }[]) => rows.map(({ name }) => name);
const queued = () =>
  db
    .select()
    .from(menuSyncQueue)
    .all()
    .map(({ platform, entityType, entityId }) => `${platform} ${entityType} ${entityId}`);
const itemAt = (name: string) => peer.catalog.items.find((item) => item.name === name)!;
const dishNamed = (name: string) => menuService.getProducts().find((product) => product.name === name)!;

describe('downloading', () => {
  beforeEach(() => {
    peer.catalog.fillWithSample();
    // iFood lists most photos only with a path, which can't be downloaded. This photo gets a full URL.
    itemAt('Margherita').imagePath = `${peer.url}/${itemAt('Margherita').imagePath}`;
  });

  test('if our menu is empty, downloading iFood’s menu adds its dishes with their options, extras, photos and ids', async () => {
    db.insert(integrations).values({ provider: 'ninefood' }).run();
    const announced = recordAnnouncements();
    expect(await catalog.downloadCatalogFromIfood()).toEqual({ importedCategories: 2, importedProducts: 3 });

    const pizzas = peer.catalog.categories[0]!;
    expect(menuService.getCategories()).toMatchObject([
      { name: 'Pizzas', active: true, ifoodCategoryId: pizzas.id, productCount: 2 },
      { name: 'Bebidas', productCount: 1 },
    ]);
    const [margherita, calabresa] = menuService.getProducts();
    expect(calabresa).toMatchObject({ price: 49.9, ifoodPrice: null, available: false, externalCode: 'PIZ-CAL' });
    expect(menuService.getProduct(margherita!.id)).toMatchObject({
      description: 'Molho, muçarela e manjericão',
      extraGroups: [
        {
          name: 'Borda',
          minSelections: 1,
          required: true,
          items: [{ name: 'Sem borda' }, { name: 'Catupiry', price: 8 }],
        },
      ],
      extras: [{ name: 'Bacon', price: 6, maxQuantity: 3 }],
    });
    const { id, productId } = pizzas.items[0]!;
    expect(stored(margherita!.id).externalCode).toBe(`${id}:${id}:${productId}`);
    expect(existsSync(resolvePhysicalPath(margherita!.imagePath))).toBe(true);
    expect(calabresa!.imagePath).toBeNull();
    expect(queued()).toEqual(['digital_menu all 0', 'ninefood listing 0']);
    expect(announced.at(-1)).toEqual({
      event: 'ifood:syncProgress',
      payload: { provider: 'ifood', inProgress: false, success: true },
    });
  });

  test('merging iFood’s menu into ours keeps our price, photo, code and category for dishes that are on both menus', async () => {
    const [offer, pizzas] = [addCategory('Promoções'), addCategory('Pizzas')];
    const picture = saveImageWithHash(Buffer.from('nossa foto'), 'products');
    const ours = add({ categoryId: offer, name: 'margherita ', price: 45, externalCode: 'M-1', imagePath: picture });
    menuService.updateProduct({ id: ours.id, extraGroups: [{ name: 'Massa', items: [{ name: 'Fina' }] }] });
    const atCounterOnly = add({ categoryId: pizzas, name: 'Calabresa', integrationsAvailable: false });
    const flour = add({ categoryId: pizzas, name: 'Guaraná 2L', productType: 'ingredient' });

    expect(await catalog.downloadCatalogFromIfood()).toEqual({ importedCategories: 1, importedProducts: 1 });
    expect(menuService.getProduct(ours.id)).toMatchObject({
      categoryId: offer,
      name: 'Margherita',
      externalCode: 'M-1',
      price: 45,
      ifoodPrice: 52.9,
      imagePath: picture,
      extraGroups: [{ name: 'Massa', items: [{ name: 'Fina' }] }, { name: 'Borda' }],
    });
    expect(stored(atCounterOnly.id)).toMatchObject({ available: true, ifoodPrice: 49.9 });
    expect(stored(flour.id)).toEqual(flour);

    // The dish is tied to iFood's item now, so it is still matched after the item was renamed.
    itemAt('Margherita').name = 'Margherita da casa';
    db.delete(menuSyncQueue).run();
    expect(await catalog.downloadCatalogFromIfood()).toEqual({ importedCategories: 0, importedProducts: 0 });
    expect(stored(ours.id).name).toBe('Margherita da casa');
  });

  test.each([
    ['when iFood’s menu is downloaded', () => catalog.downloadCatalogFromIfood()],
    ['when the two menus are matched', () => catalog.autoMatchCatalog()],
  ])(
    'a dish is never matched with an iFood item of another name, even if both have the same code: %s',
    async (_how, bring) => {
      const [pizzas] = peer.catalog.categories;
      const listed = ['Alho', 'Atum', 'Bacon', 'Milho', 'Brócolis', 'Frango', 'Portuguesa'];
      pizzas!.items = listed.map((name, place) => ({
        ...pizzas!.items[0]!,
        id: `item ${name}`,
        name,
        externalCode: String(place + 1),
      }));
      peer.catalog.categories = [pizzas!];
      addCategory('Pizzas');
      const ours = ['Alho', 'Atum', 'Bacon', 'Milho', 'Lombo', 'Portuguesa'].map((name) => add({ name }));
      db.update(products).set({ externalCode: '5' }).where(eq(products.name, 'Lombo')).run();
      await bring();
      expect(ours.map(({ id }) => [stored(id).name, parseExternalCode(stored(id).externalCode).itemId])).toEqual(
        ours.map(({ name }) => [name, listed.includes(name) ? `item ${name}` : '']),
      );
    },
  );

  test('merging iFood’s menu into ours keeps a dish’s separate iFood price, even if it equals the general price', async () => {
    addCategory('Pizzas');
    const { id } = add({ name: 'Nhoque', price: 40, ifoodPrice: 45 });
    await catalog.syncProduct(id);
    menuService.updateProduct({ id, price: 45 });
    db.delete(menuSyncQueue).run();
    await catalog.downloadCatalogFromIfood();
    expect(stored(id)).toMatchObject({ price: 45, ifoodPrice: 45 });
  });

  test('a dish sold out in ZarnFood stays off sale after iFood’s menu is downloaded, and is queued for upload to iFood', async () => {
    addCategory('Pizzas');
    const { id } = add({ available: false });
    db.delete(menuSyncQueue).run();
    await catalog.downloadCatalogFromIfood();
    expect(stored(id).available).toBe(false);
    expect(queued()).toContain(`ifood product ${id}`);
  });

  test('two dishes of the same name in different categories are matched with different items at iFood', async () => {
    const small = { ...itemAt('Margherita'), id: 'pequena', productId: 'p2', price: { value: 30 } };
    peer.catalog.categories.push({ id: 'c3', name: 'Brotos', status: 'AVAILABLE', items: [small] });
    await catalog.downloadCatalogFromIfood();
    small.price = { value: 52.9 }; // now the two items differ only in their categories
    db.update(products).set({ externalCode: null }).run();
    expect(await catalog.autoMatchCatalog()).toEqual({ matchedCount: 4 });
    const sizes = menuService.getProducts().filter(({ name }) => name === 'Margherita');
    expect(sizes).toMatchObject([
      { price: 52.9, ifoodPrice: null }, // null: iFood has the general price
      { price: 30, externalCode: 'pequena' },
    ]);
  });

  test('replacing ZarnFood’s menu with iFood’s keeps the recipe of a dish that is on both menus', async () => {
    const [pizzas, pantry] = [addCategory('Pizzas'), addCategory('Insumos')];
    addCategory('Vazia');
    const flour = add({ categoryId: pantry, name: 'Farinha', productType: 'ingredient' });
    const sauce = add({ categoryId: pizzas, name: 'Molho', productType: 'both' });
    const returns = add({ categoryId: pizzas, name: 'Margherita', price: 45, extras: [{ name: 'Orégano' }] });
    const goes = add({ categoryId: pizzas, name: 'Napolitana' });
    stockService.saveProductRecipe(returns.id, [{ ingredientId: flour.id, quantity: 0.3, unit: 'kg' }]);
    cashierService.openSession({ initialFloat: 0, openedBy: 'Ana' });
    orderService.createOrder(counterSale([line(returns), line(goes)]));

    expect(await catalog.downloadCatalogFromIfood({ wipeLocal: true })).toEqual({
      importedCategories: 2,
      importedProducts: 3,
    });
    expect(names(menuService.getCategories())).toEqual(['Pizzas', 'Insumos', 'Bebidas']);
    expect(names(menuService.getProducts())).toEqual(['Margherita', 'Guaraná 2L', 'Calabresa']);
    expect(menuService.getProduct(returns.id)).toMatchObject({
      price: 52.9,
      ifoodPrice: null,
      extras: [{ name: 'Bacon' }],
    });
    expect(stockService.getProductRecipe(returns.id)).toHaveLength(1);
    expect(stored(sauce.id).productType).toBe('ingredient');
    expect(storedLines()).toMatchObject([
      { productId: returns.id, productName: 'Margherita' },
      { productId: null, productName: 'Napolitana' },
    ]);
  });

  test.each([
    ['refuses', () => peer.behave(`${CATALOGUE}/categories`, { status: 403, body: {} }), 'iFood categories error 403'],
    ['breaks off', () => peer.behave(`${CATALOGUE}/categories`, 'rubbish'), 'Não foi possível ler o cardápio'],
    ['lists no catalogue', () => peer.behave(`${CATALOGUE}/catalogs`, { status: 200, body: [] }), 'não encontrado'],
    ['has an empty menu', () => (peer.catalog.categories = []), 'está vazio'],
    ['is not paired', () => ifood.remove(), 'Integração iFood não configurada.'],
  ])(
    'downloading iFood’s menu fails and leaves the menu in ZarnFood unchanged if iFood %s',
    async (_, goWrong, message) => {
      addCategory('Pizzas');
      add();
      const before = menuService.exportCatalog();
      goWrong();
      await expect(catalog.downloadCatalogFromIfood({ wipeLocal: true })).rejects.toThrow(message);
      expect(menuService.exportCatalog()).toBe(before);
    },
  );
});

test('downloading iFood’s menu suggests that staff change an item’s code if another item has the same code', async () => {
  peer.catalog.fillWithSample();
  itemAt('Guaraná 2L').externalCode = 'PIZ-CAL';
  const announced = recordAnnouncements();
  await catalog.downloadCatalogFromIfood();
  expect(announced).toContainEqual({
    event: 'notification:new',
    payload: expect.objectContaining({
      message: expect.stringContaining('com Calabresa. Se precisar, dê outro código a Guaraná'),
    }),
  });
  const [guarana, calabresa] = ['Guaraná 2L', 'Calabresa'].map((name) => dishNamed(name).id) as [number, number];
  for (const id of [guarana, calabresa]) await catalog.syncProduct(id);
  expect(itemAt('Calabresa').externalCode).toBe('PIZ-CAL');
  expect(itemAt('Guaraná 2L').externalCode).toBe(String(guarana));
});

test('an item code that staff change in ZarnFood is sent to iFood, even after iFood’s menu was downloaded again', async () => {
  peer.catalog.fillWithSample();
  await catalog.downloadCatalogFromIfood();
  const { id } = dishNamed('Margherita');
  menuService.updateProduct({ id, externalCode: 'PIZ-MAR' });
  await catalog.downloadCatalogFromIfood(); // doesn't bring back the old code
  await catalog.syncProduct(id);
  expect(itemAt('Margherita').externalCode).toBe('PIZ-MAR');
});

test('if the menu was deleted at iFood, uploading it again doesn’t change a dish’s code in ZarnFood', async () => {
  addCategory('Pizzas');
  const { id } = add({ externalCode: 'PIZ-MAR' });
  await catalog.syncLocalToIfood();
  peer.catalog.categories = [];
  await catalog.syncLocalToIfood();
  expect(menuService.getProduct(id)!.externalCode).toBe('PIZ-MAR');
});

test.each([
  ['iFood’s ids are stored with our dishes', false],
  ['iFood’s ids were lost in a restore', true],
])(
  'iFood lists two dishes separately even if staff give one the other’s ZarnFood id as its code: %s',
  async (_, isFromCloud) => {
    addCategory('Pizzas');
    const [margherita, calabresa] = [add(), add({ name: 'Calabresa' })];
    await catalog.syncProduct(calabresa.id);
    if (isFromCloud) db.update(products).set({ externalCode: null }).run();
    const code = String(calabresa.id);
    menuService.updateProduct({ id: margherita.id, externalCode: code });
    expect(findProductId({ code, name: 'Calabresa' })).toBe(calabresa.id);

    await catalog.autoMatchCatalog();
    for (const { id } of [margherita, calabresa]) await catalog.syncProduct(id);
    expect(peer.catalog.items).toHaveLength(2);
    expect(itemAt('Margherita').externalCode).toBe(code);
    const sold = peer.catalog.items.map((item) => findProductId({ code: item.externalCode, name: 'Outro nome' }));
    expect(new Set(sold)).toEqual(new Set([margherita.id, calabresa.id]));
  },
);

describe('uploading', () => {
  test('uploading our menu to iFood replaces the menu there', async () => {
    peer.catalog.fillWithSample();
    const [pizzas, off] = [addCategory('PIZZAS'), addCategory('Doces', false)];
    const picture = saveImageWithHash(Buffer.from('foto'), 'products', '.png');
    add({
      categoryId: pizzas,
      name: 'Margherita',
      ifoodPrice: 55,
      imagePath: picture,
      extraGroups: [
        { name: 'Massa', items: [{ name: 'Fina' }, { name: 'Grossa', available: false }] },
        { name: 'Vazio' },
      ],
      extras: [{ name: 'Bacon', price: 6, maxQuantity: 2 }],
    });
    add({ categoryId: pizzas, name: 'Sem preço', price: 0 });
    add({ categoryId: pizzas, name: 'Só no balcão', integrationsAvailable: false });
    add({ categoryId: off, name: 'Pudim' });
    add({ categoryId: pizzas, name: 'Farinha', productType: 'ingredient' });

    const upload = catalog.syncLocalToIfood();
    await expect(catalog.downloadCatalogFromIfood({ wipeLocal: true })).rejects.toThrow('já está sendo enviado');
    expect(await upload).toEqual({
      publishedProducts: 2,
      refusedProducts: [expect.stringMatching(/Sem preço: Preço inválido \(0\)/)],
    });

    expect(names(peer.catalog.categories)).toEqual(['PIZZAS']);
    expect(peer.catalog.items).toMatchObject([
      {
        name: 'Margherita',
        price: { value: 55 },
        status: 'AVAILABLE',
        imagePath: expect.stringMatching(/^pictures/),
        optionGroups: [
          { name: 'Massa', options: [{ status: 'AVAILABLE' }, { name: 'Grossa', status: 'UNAVAILABLE' }] },
          { name: 'Adicionais', min: 0, max: 2, options: [{ name: 'Bacon', price: { value: 6 } }] },
        ],
      },
      { name: 'Só no balcão', status: 'UNAVAILABLE' },
    ]);
    expect(ifood.get()!.lastSyncAt).toBeTruthy();
  });

  test('uploading our menu to iFood twice doesn’t create duplicate dishes there', async () => {
    addCategory('Pizzas');
    for (const name of ['Margherita', 'Calabresa']) add({ name });
    await catalog.syncLocalToIfood();
    const ids = peer.catalog.items.map(({ id }) => id);
    expect(ids).toHaveLength(2);
    await catalog.syncLocalToIfood();
    expect(peer.catalog.items.map(({ id }) => id)).toEqual(ids);
  });

  test('uploading our menu to iFood doesn’t delete a dish’s photo there if the dish has no photo in ZarnFood', async () => {
    peer.catalog.fillWithSample();
    addCategory('Pizzas');
    const photoAtIfood = itemAt('Margherita').imagePath;
    expect(photoAtIfood).toBeTruthy();
    add();
    await catalog.autoMatchCatalog();
    await catalog.syncLocalToIfood();
    expect(itemAt('Margherita').imagePath).toBe(photoAtIfood);
  });

  test('a photo that staff remove in ZarnFood is also removed at iFood', async () => {
    addCategory('Pizzas');
    const { id } = add({ imagePath: saveImageWithHash(Buffer.from('foto'), 'products') });
    await catalog.syncLocalToIfood();
    expect(itemAt('Margherita').imagePath).toMatch(/^pictures/);
    menuService.updateProduct({ id, imagePath: null });
    await catalog.syncChange(id);
    expect(itemAt('Margherita').imagePath).toBe('');
  });

  test('uploading our menu to iFood replaces a dish’s photo there with the dish’s photo from ZarnFood', async () => {
    peer.catalog.fillWithSample();
    addCategory('Pizzas');
    const photoAtIfood = itemAt('Calabresa').imagePath;
    add({ name: 'Calabresa', imagePath: saveImageWithHash(Buffer.from('foto'), 'products') });
    await catalog.autoMatchCatalog();
    await catalog.syncLocalToIfood();
    expect(itemAt('Calabresa').imagePath).not.toBe(photoAtIfood);
  });

  test('option groups with the same name stay separate after their dish is uploaded to iFood and downloaded again', async () => {
    addCategory('Combos');
    const drink = (name: string) => ({ name: 'Bebida', minSelections: 1, items: [{ name }, { name: 'Água' }] });
    const extraGroups = [drink('Guaraná'), drink('Suco'), { name: 'Adicionais', items: [{ name: 'Ovo' }] }];
    const { id } = add({ extraGroups, extras: [{ name: 'Bacon' }] });
    const choices = ({ extraGroups: groups, extras } = menuService.getProduct(id)!) => [
      ...groups.map(({ name, items }) => [name, ...names(items)].join(' ')),
      ...names(extras),
    ];
    const before = choices();
    await catalog.syncLocalToIfood();
    expect(before).toEqual(['Bebida Guaraná Água', 'Bebida Suco Água', 'Adicionais Ovo', 'Bacon']);
    db.delete(menuSyncQueue).run();
    await catalog.downloadCatalogFromIfood();
    expect(choices()).toEqual(before);
    // A price that is changed in ZarnFood after the download still reaches iFood.
    optionGroups.updateItem({ id: menuService.getProduct(id)!.extraGroups[0]!.items[0]!.id, price: 4 });
    await catalog.syncProduct(id);
    expect(peer.catalog.items[0]!.optionGroups[0]!.options[0]!.price).toEqual({ value: 4 });
    menuService.deleteProduct(id);
    await catalog.downloadCatalogFromIfood();
    expect(choices(menuService.getProduct(menuService.getProducts()[0]!.id)!)).toEqual(before);
  });

  test.each([
    ["iFood's menu can't be read", () => peer.behave(`${CATALOGUE}/categories`, 'rubbish'), 'Não foi possível ler'],
    ['every dish is refused', () => peer.behave(`${CATALOGUE}/items`, { status: 400, body: 'Não' }), 'Nenhum produto'],
  ])(
    'if uploading ZarnFood’s menu to iFood fails, nothing is deleted from iFood’s old menu: %s',
    async (_, goWrong, message) => {
      addCategory('Pizzas');
      const { id } = add({ name: 'Nossa' });
      await catalog.syncLocalToIfood();
      const tie = stored(id).externalCode;
      peer.catalog.categories.push({ id: 'c', name: 'Do portal', status: 'AVAILABLE', items: [] });
      goWrong();
      await expect(catalog.syncLocalToIfood()).rejects.toThrow(message);
      expect(names(peer.catalog.categories)).toEqual(['Pizzas', 'Do portal']);
      expect(names(peer.catalog.items)).toEqual(['Nossa']);
      expect(stored(id).externalCode).toBe(tie);
    },
  );
});

describe('single products', () => {
  beforeEach(() => void addCategory('Pizzas'));

  test('a new dish that is sent three times at once becomes one item at iFood', async () => {
    const { id } = add();
    await Promise.all([1, 2, 3].map(() => betweenExchanges('ifood', () => catalog.syncProduct(id))));
    const [item, ...others] = peer.catalog.items;
    expect(others).toEqual([]);
    expect(stored(id).externalCode).toBe(`${item!.id}:${id}:${item!.productId}`);
  });

  test('a dish can be taken off sale and put back on sale at iFood, even if its description is too long for iFood', async () => {
    const { id } = add();
    await catalog.syncProduct(id);
    menuService.updateProduct({ id, description: 'a'.repeat(501) });
    for (const available of [false, true]) {
      menuService.toggleProductAvailability({ id, available });
      await expect(catalog.syncProduct(id)).rejects.toThrow('excedeu 500');
      expect(peer.catalog.items[0]!.status).toBe(available ? 'AVAILABLE' : 'UNAVAILABLE');
    }
  });

  test('if a dish’s description is too long for iFood, iFood still gets the dish’s new price', async () => {
    const { id } = add();
    await catalog.syncProduct(id);
    const tooLong = 'a'.repeat(501);
    db.update(products).set({ description: tooLong }).run(); // as if it came from another marketplace's menu
    db.delete(menuSyncQueue).run();
    menuService.reorderProducts([{ id, sortOrder: 7 }]);
    menuService.updateProduct({ id, price: 60 });
    await catalog.syncChange(id);
    expect(peer.catalog.items).toMatchObject([{ index: 0, price: { value: 60 } }]);

    menuService.updateProduct({ id, price: 70, description: 'b'.repeat(501) });
    await expect(catalog.syncChange(id)).rejects.toThrow('excedeu 500');
    expect(peer.catalog.items).toMatchObject([{ index: 0, price: { value: 70 } }]);
    peer.catalog.items[0]!.price = { value: 49, originalValue: 70 }; // staff discount the dish on iFood's page
    await expect(catalog.syncChange(id)).rejects.toThrow('excedeu 500');
    expect(peer.catalog.items).toMatchObject([{ price: { value: 49 } }]);
  });

  test.each([
    ['its item was deleted: the whole dish is sent', () => (peer.catalog.categories[0]!.items = []), 'PUT'],
    [
      'iFood refuses the price alone: the whole dish is sent',
      () => peer.behave(`${CATALOGUE}/items/price`, { status: 400 }, 1),
      'PUT',
    ],
    [
      'iFood is busy at first: the price is sent again',
      () => peer.behave(`${CATALOGUE}/items/price`, { status: 429 }, 1),
      'PATCH',
    ],
  ])('a new price reaches iFood even if %s', async (_why, goWrong, method) => {
    const { id } = add();
    await catalog.syncProduct(id);
    peer.requests.length = 0;
    menuService.updateProduct({ id, price: 60 });
    goWrong();
    await catalog.syncChange(id).catch(() => catalog.syncChange(id));
    expect(itemAt('Margherita').price).toEqual({ value: 60 });
    const sent = peer.requests.filter(({ path }) => /items(\/price)?$/.test(path));
    expect(sent.at(-1)!.method).toBe(method);
  });

  test('when two changes to a dish are sent one after the other, the second doesn’t undo the first at iFood', async () => {
    const { id } = add();
    await catalog.syncProduct(id);
    const menuCache = new IfoodMenuCache();
    for (const change of [{ price: 60, available: false }, { name: 'Margherita da casa' }]) {
      db.delete(menuSyncQueue).run();
      await menuCache.read();
      menuService.updateProduct({ id, ...change });
      await catalog.syncChange(id, menuCache);
    }
    expect(peer.catalog.items).toMatchObject([
      { name: 'Margherita da casa', price: { value: 60 }, status: 'UNAVAILABLE' },
    ]);
  });

  test('uploading three new dishes to iFood downloads iFood’s menu only once, even if that download is slow', async () => {
    const [send, now] = [globalThis.fetch, performance.now()];
    const clock = vi.spyOn(performance, 'now').mockReturnValue(now);
    let reads = 0;
    vi.stubGlobal('fetch', async (url: string, request: RequestInit) => {
      const answer = await send(url, request);
      if (url.includes('include_items')) clock.mockReturnValue(now + 6000 * ++reads);
      return answer;
    });
    peer.catalog.categories = [{ id: 'p', name: 'Pizzas', status: 'AVAILABLE', items: [] }];
    const menuCache = new IfoodMenuCache();
    for (const name of ['Alho', 'Atum', 'Bacon']) await catalog.syncChange(add({ name }).id, menuCache);
    clock.mockRestore();
    expect([names(peer.catalog.items), reads]).toEqual([['Alho', 'Atum', 'Bacon'], 1]);
  });

  test('if iFood’s response to a new dish is lost, sending the dish again doesn’t create a second item', async () => {
    const { id } = add();
    const send = globalThis.fetch;
    vi.stubGlobal('fetch', async (url: string, request: RequestInit) => {
      const answer = await send(url, request);
      if (request.method === 'PUT') throw new TypeError('fetch failed');
      return answer;
    });
    await expect(catalog.syncProduct(id)).rejects.toThrow('O iFood não respondeu');
    vi.stubGlobal('fetch', send);
    await catalog.syncProduct(id);
    expect(peer.catalog.items).toHaveLength(1);
  });

  test('if a dish and its category were deleted at iFood, sending the dish again creates both', async () => {
    const { id } = add({ extraGroups: [{ name: 'Massa', items: [{ name: 'Fina' }] }] });
    await catalog.syncProduct(id);
    peer.catalog.categories = [];
    const [group] = menuService.getProduct(id)!.extraGroups;
    optionGroups.updateItem({ id: group!.items[0]!.id, available: false });
    await catalog.syncProduct(id);
    expect(peer.catalog.categories).toMatchObject([
      { name: 'Pizzas', items: [{ optionGroups: [{ options: [{ name: 'Fina', status: 'UNAVAILABLE' }] }] }] },
    ]);
  });

  /** Sells out the option of a dish that iFood already has. Returns the dish's id. */
  async function sellOutOption(): Promise<number> {
    const { id } = add({ extraGroups: [{ name: 'Massa', items: [{ name: 'Fina' }] }] });
    await catalog.syncProduct(id);
    optionGroups.updateItem({ id: menuService.getProduct(id)!.extraGroups[0]!.items[0]!.id, available: false });
    return id;
  }

  test('if iFood is busy, ZarnFood repeats its request to take a dish’s sold-out option off sale', async () => {
    const id = await sellOutOption();
    peer.behave(`${CATALOGUE}/options/status`, { status: 429 }, 1);
    await catalog.syncProduct(id);
    expect(peer.catalog.items[0]!.optionGroups[0]!.options[0]!.status).toBe('UNAVAILABLE');
  });

  test('sending a dish to iFood fails if iFood doesn’t respond to the request to take a sold-out option off sale', async () => {
    const id = await sellOutOption();
    peer.behave(`${CATALOGUE}/options/status`, 'fail');
    await expect(catalog.syncProduct(id)).rejects.toThrow('O iFood não respondeu');
  });

  test('if a dish’s price changes while its photo is being uploaded, iFood gets the new price', async () => {
    const { id } = add({ imagePath: saveImageWithHash(Buffer.from('foto'), 'products') });
    peer.behave(`${CATALOGUE}/image/upload`, { slow: 200 });
    const publishing = catalog.syncProduct(id);
    await vi.waitFor(() => expect(peer.requests.some(({ path }) => path.endsWith('/upload'))).toBe(true));
    menuService.updateProduct({ id, price: 60 });
    await publishing;
    expect(peer.catalog.items).toMatchObject([{ price: { value: 60 } }]);
  });

  test('if ZarnFood has stored a wrong iFood id for a dish, the next upload corrects it without creating a duplicate', async () => {
    const { id } = add();
    await catalog.syncProduct(id);
    const [item] = peer.catalog.items;
    db.update(products)
      .set({ externalCode: `outro:${id}:${item!.productId}` })
      .run();
    await catalog.syncProduct(id);
    expect(peer.catalog.items).toHaveLength(1);
    expect(stored(id).externalCode).toBe(`${item!.id}:${id}:${item!.productId}`);
  });
});

describe('many products at once', () => {
  let [margherita, calabresa] = [0, 0];

  beforeEach(async () => {
    addCategory('Pizzas');
    margherita = add({ ifoodPrice: 55 }).id;
    calabresa = add({ name: 'Calabresa', integrationsAvailable: false }).id;
    await Promise.all([catalog.syncProduct(margherita), catalog.syncProduct(calabresa)]);
    db.delete(menuSyncQueue).run();
  });

  const states = () => Object.fromEntries(peer.catalog.items.map(({ name, status }) => [name, status]));

  test('takeOffSale() takes a dish off sale at iFood only if the dish was deleted in ZarnFood', async () => {
    const { externalCode } = stored(margherita);
    await catalog.takeOffSale(externalCode);
    expect(states().Margherita).toBe('AVAILABLE');
    menuService.deleteProduct(margherita);
    await catalog.takeOffSale(externalCode);
    expect(states().Margherita).toBe('UNAVAILABLE');
    await catalog.takeOffSale('sumiu:1:');
  });

  test('merging iFood’s menu into ours keeps our changes that iFood hasn’t received yet', async () => {
    menuService.updateProduct({ id: margherita, price: 60, ifoodPrice: null, available: false });
    menuService.updateCategory({ id: 1, name: 'Pizzas da casa' });
    itemAt('Margherita').description = 'Com manjericão';
    await catalog.downloadCatalogFromIfood();
    const kept = { price: 60, ifoodPrice: null, available: false };
    expect(stored(margherita)).toMatchObject({ ...kept, description: 'Com manjericão' });
    expect(names(db.select().from(categories).all())).toEqual(['Pizzas da casa']);
  });

  test('a dish that is deleted and created again has its new price at iFood', async () => {
    for (const id of [margherita, calabresa]) menuService.deleteProduct(id);
    const again = add({ price: 65 }).id;
    await catalog.syncChange(again);
    expect(stored(again)).toMatchObject({ price: 65, ifoodPrice: null });
    expect(peer.catalog.items.find(({ externalCode }) => externalCode === String(again))!.price).toEqual({ value: 65 });
  });

  test.each([
    [
      'taking 10% off the iFood price',
      { adjustmentType: 'percentage', value: -10, target: 'ifood' },
      { price: 50, ifoodPrice: 49.5 },
      49.5,
    ],
    ['adding R$ 2 to the general price', { adjustmentType: 'fixed', value: 2 }, { price: 52, ifoodPrice: 55 }, 55],
    [
      'taking R$ 80 off the iFood price, which stops at R$ 0.01',
      { adjustmentType: 'fixed', value: -80, target: 'ifood' },
      { price: 50, ifoodPrice: 0.01 },
      0.01,
    ],
    [
      'replacing the iFood price by the general price',
      { adjustmentType: 'equalize' },
      { price: 50, ifoodPrice: null },
      50,
    ],
  ] as const)(
    'adjusting a dish’s general price leaves its iFood price unchanged, and the other way round: %s',
    async (_, adjustment, prices, charged) => {
      expect(await catalog.adjustProductsPrices({ productIds: [margherita], ...adjustment })).toEqual({
        success: true,
      });
      const isNews = charged !== 55;
      expect(queued()).toEqual([
        `digital_menu product ${margherita}`,
        ...(isNews ? [`ifood product ${margherita}`] : []),
      ]);
      expect(stored(margherita)).toMatchObject(prices);
      expect(itemAt('Margherita').price).toEqual({ value: charged });
    },
  );

  test('a price adjustment without a value is refused', () => {
    expect(() => catalog.adjustCategoryPrices({ categoryId: 1, adjustmentType: 'fixed' })).toThrow('Valor');
    expect(stored(margherita).price).toBe(50);
  });

  const waiting = () => queued().filter((change) => change.startsWith('ifood'));

  test('after a category is switched off and on, iFood sells its dishes again, except those that staff keep off marketplaces', async () => {
    await catalog.updateCategoryStatus({ categoryId: 1, active: false });
    expect([peer.catalog.categories[0]!.status, states().Margherita]).toEqual(['UNAVAILABLE', 'UNAVAILABLE']);
    await catalog.updateCategoryStatus({ categoryId: 1, active: true });
    expect(peer.catalog.categories[0]!.status).toBe('AVAILABLE');
    expect(states()).toEqual({ Margherita: 'AVAILABLE', Calabresa: 'UNAVAILABLE' });
  });

  test('if iFood refuses to switch off a category, its dishes go off sale in ZarnFood and the change is queued for iFood', async () => {
    peer.behave(`${CATALOGUE}/categories/*`, { status: 403, body: {} }, 1);
    const refused = catalog.updateCategoryStatus({ categoryId: 1, active: false });
    await expect(refused).rejects.toThrow('Erro ao atualizar status da categoria no iFood: Forbidden');
    expect([stored(margherita).available, states().Margherita]).toEqual([false, 'AVAILABLE']);
    expect(waiting()).toHaveLength(3);
  });

  test('a dish that staff take off sale in ZarnFood is off sale at iFood at once', async () => {
    itemAt('Margherita').externalCode = 'PIZ-MAR';
    expect(await catalog.adjustProductsStatus({ productIds: [margherita], active: false })).toEqual({ success: true });
    expect(states().Margherita).toBe('UNAVAILABLE');
    expect(waiting()).toEqual([`ifood product ${margherita}`]);
    menuService.updateProduct({ id: calabresa, price: 51 });
    // Margherita is sent last, because iFood has just received its new status.
    expect(changesFor('ifood').map(({ entityId }) => entityId)).toEqual([calabresa, margherita]);
  });

  test('a dish waiting to be taken off sale at iFood keeps its place in the queue when its price changes', async () => {
    menuService.updateProduct({ id: margherita, available: false });
    menuService.updateProduct({ id: calabresa, price: 51 });
    await catalog.adjustProductsPrices({
      productIds: [margherita],
      adjustmentType: 'fixed',
      value: 2,
      target: 'ifood',
    });
    expect(changesFor('ifood').map(({ entityId }) => entityId)).toEqual([margherita, calabresa]);
  });

  test.each([
    ['each has the other’s code', () => [calabresa, margherita]],
    ['both have the code of the dish that stays on sale', () => [calabresa, calabresa]],
    ['both have a code that no dish has in ZarnFood', () => ['PIZ', 'PIZ']],
  ])(
    'taking one dish off sale at iFood leaves another on sale, even if their codes are mixed up: %s',
    async (_, codesAtIfood) => {
      const [codeOfMargherita, codeOfCalabresa] = codesAtIfood().map(String);
      Object.assign(itemAt('Margherita'), { externalCode: codeOfMargherita, status: 'AVAILABLE' });
      Object.assign(itemAt('Calabresa'), { externalCode: codeOfCalabresa, status: 'AVAILABLE' });
      expect(await catalog.adjustProductsStatus({ productIds: [margherita], active: false })).toEqual({
        success: true,
      });
      await catalog.syncChange(margherita);
      expect(states()).toEqual({ Margherita: 'UNAVAILABLE', Calabresa: 'AVAILABLE' });
    },
  );

  test.each([
    [
      'one of two is refused',
      'batch/*',
      { batchStatus: 'COMPLETED', failureCount: 1 },
      'recusou a mudança de 1 produto',
    ],
    ['both are refused', 'products/status', undefined, 'Erro ao atualizar status em lote: Forbidden'],
  ])(
    'if iFood refuses to take dishes off sale, staff see an error, and ZarnFood will send the change again: %s',
    async (_, path, body, error) => {
      peer.behave(`${CATALOGUE}/${path}`, { status: body ? 200 : 403, body });
      const answer = await catalog.adjustProductsStatus({ productIds: [margherita, calabresa], active: false });
      expect(answer).toEqual({ success: false, error: expect.stringContaining(error) });
      expect(waiting()).toHaveLength(2);
    },
  );

  test('a dish that staff change while iFood is taking it off sale is queued to be sent to iFood again', async () => {
    const off = { productIds: [margherita], active: false };
    const batch = catalog.adjustProductsStatus(off);
    menuService.updateProduct({ id: margherita, available: true });
    db.delete(menuSyncQueue).run(); // as if iFood had got the change before the batch
    await batch;
    expect(waiting()).toEqual([`ifood product ${margherita}`]);

    // If iFood takes too long, the batch's result is awaited in the background.
    peer.behave(`${CATALOGUE}/batch/*`, 'fail', 10);
    expect(await catalog.adjustProductsStatus(off)).toMatchObject({ success: false });
    menuService.updateProduct({ id: margherita, available: true });
    db.delete(menuSyncQueue).run();
    await vi.waitFor(() => expect(waiting()).toEqual([`ifood product ${margherita}`]));
  });

  test('if a dish gets another dish’s code during a change at iFood, the dish is sent to iFood again', async () => {
    const another = catalog.adjustProductsStatus({ productIds: [margherita], active: false });
    await vi.waitFor(() => expect(peer.requests.at(-1)!.method).toBe('PATCH'), { interval: 1 });
    menuService.updateProduct({ id: margherita, externalCode: 'M' });
    menuService.updateProduct({ id: calabresa, externalCode: String(margherita), integrationsAvailable: true });
    db.delete(menuSyncQueue).run();
    await another;
    expect(waiting()).toEqual([`ifood product ${calabresa}`]);
  });

  test('if a dish is deleted while iFood is putting it on sale, the deletion is queued for iFood', async () => {
    const { externalCode } = stored(margherita);
    const onSale = catalog.adjustProductsStatus({ productIds: [margherita], active: true });
    menuService.deleteProduct(margherita);
    db.delete(menuSyncQueue).run();
    await onSale;
    expect(db.select().from(menuSyncQueue).all()).toMatchObject([{ action: 'delete', externalCode }]);
  });

  test('if a category is switched on again while iFood is switching it off, the category is queued to be sent again', async () => {
    const off = catalog.updateCategoryStatus({ categoryId: 1, active: false });
    menuService.updateCategory({ id: 1, active: true });
    db.delete(menuSyncQueue).run();
    await off;
    expect(waiting()).toContain('ifood category 1');
  });

  test.each([
    ['staff have disconnected iFood', false, { success: true }],
    ['the pairing with iFood was lost', true, { success: false, error: 'Integração iFood não configurada.' }],
  ])(
    'staff can take a dish off sale in ZarnFood, and the change is queued for iFood, even if %s',
    async (_, isLost, answer) => {
      ifood.remove({ isLost });
      expect(await catalog.adjustProductsStatus({ productIds: [margherita], active: false })).toEqual(answer);
      await catalog.updateCategoryStatus({ categoryId: 1, active: false });
      expect(stored(margherita).available).toBe(false);
      expect(waiting()).toContain(`ifood product ${margherita}`);
    },
  );
});

test('when three new dishes are sent to iFood at once, their category is created there only once', async () => {
  addCategory('Pizzas');
  const ids = ['A', 'B', 'C'].map((name) => add({ name }).id);
  await Promise.all(ids.map((id) => betweenExchanges('ifood', () => catalog.syncProduct(id))));
  const made = peer.requests.filter(({ method, path }) => method === 'POST' && path.endsWith('/categories'));
  expect(made).toHaveLength(1);
  expect(db.select().from(categories).get()!.ifoodCategoryId).toBe(peer.catalog.categories[0]!.id);
});

test('dishes that weren’t uploaded to iFood because their category was off are queued when staff switch it on', async () => {
  const [lunch, pizzas] = [addCategory('Almoço'), addCategory('Pizzas')];
  const soup = add({ categoryId: lunch, name: 'Sopa' });
  add({ categoryId: pizzas });
  menuService.updateCategory({ id: lunch, active: false });
  await catalog.syncLocalToIfood();
  db.delete(menuSyncQueue).run();
  menuService.updateCategory({ id: lunch, active: true });
  expect(queued()).toContain(`ifood product ${soup.id}`);
});

test('switching off an empty category leaves iFood’s category of that name on sale, which may hold another category’s dishes', async () => {
  peer.catalog.fillWithSample();
  const [empty, ours] = [addCategory('Pizzas', false), addCategory('Tradicionais')];
  add({ categoryId: ours });
  await catalog.autoMatchCatalog();
  await catalog.updateCategoryStatus({ categoryId: empty, active: false });
  menuService.updateCategory({ id: empty, name: 'Antigas' });
  await catalog.syncCategory(empty);
  expect(peer.catalog.categories[0]).toMatchObject({ name: 'Pizzas', status: 'AVAILABLE' });

  // Once our category has a dish, switching it also switches iFood's category of the same name.
  menuService.updateCategory({ id: empty, name: 'Pizzas' });
  await catalog.syncProduct(add({ categoryId: empty, name: 'Nova' }).id);
  await catalog.syncCategory(empty);
  expect(peer.catalog.categories[0]).toMatchObject({ name: 'Pizzas', status: 'UNAVAILABLE' });
});

test('if iFood doesn’t know the stored id of our category, ZarnFood finds the category at iFood by its name', async () => {
  add({ categoryId: addCategory('Pizzas') });
  db.update(categories).set({ ifoodCategoryId: 'a da outra loja' }).run();
  peer.catalog.categories = [{ id: 'p', name: 'PIZZAS', status: 'AVAILABLE', items: [] }];
  menuService.updateCategory({ id: 1, active: false });
  await catalog.syncCategory(1);
  expect(peer.catalog.categories).toMatchObject([{ status: 'UNAVAILABLE' }]);
});

test('switching off the category "BEBIDAS" leaves the category "Bebidas" on sale at iFood', async () => {
  for (const name of ['Bebidas', 'BEBIDAS']) await catalog.syncProduct(add({ categoryId: addCategory(name) }).id);
  menuService.updateCategoryStatus({ categoryId: 2, active: false });
  await catalog.syncCategory(2);
  expect(peer.catalog.categories.map(({ name, status }) => [name, status])).toEqual([
    ['Bebidas', 'AVAILABLE'],
    ['BEBIDAS', 'UNAVAILABLE'],
  ]);
});
