/*
 * Checks what a menu from the cloud does to the local database. The tests put rows into a fresh
 * database, pass `restoreFromCloud` an object shaped like a sign-in reply, and read the tables
 * back. A restore replaces the dishes but keeps ingredients, past orders and whatever the cloud
 * doesn't know about a dish that is on both menus. `fillGapsFromCloud` works the other way round:
 * the local menu wins, and the cloud only fills in what is missing.
 */
import { readFileSync } from 'node:fs';

import { db, sqlite } from '@main/db';
import { readSetting } from '@main/db/settings';
import { resolvePhysicalPath } from '@main/utils/media';
import {
  categories,
  integrations,
  menuSyncQueue,
  orderItems,
  orders,
  productExtraGroups,
  productExtras,
  productRecipes,
  products,
  restaurants,
  stockMovements,
} from '@shared/db/schema';
import { freshDatabase } from '@tests/support/database';
import { beforeEach, expect, test } from 'vitest';

import { NINEFOOD } from '../marketplaces/catalogue/marketplaces';
import { matchDishes } from '../marketplaces/catalogue/match-dishes';
import { menuService } from '../menu.service';
import { fillGapsFromCloud, restoreFromCloud } from './restore';

// Some tests rely on ids that start at 1, which rows left by an earlier test would shift.
beforeEach(() => freshDatabase());

const restaurant = () => db.select().from(restaurants).get()!;
/**
 * Builds a reply with a single dish. The fields of `dish` override the defaults, so `{ name:
 * 'Nhoque' }` renames it.
 */
const menu = (dish: object) => ({
  digitalMenuConfig: {},
  digitalMenuCategories: [{ name: 'Massas', products: [{ name: 'Lasanha', price: 38.9, ...dish }] }],
});

test("a new computer gets back the restaurant's details and the whole menu from the cloud", () => {
  const fees = { mode: 'neighborhood', maxRadiusKm: 8, zones: [{ bairro: 'Centro', taxa: 7 }] };
  const picture = Buffer.from('a picture');
  restoreFromCloud({
    digitalMenuConfig: {
      restaurantName: 'Cantina da Benta',
      whatsappNumber: '11999990000',
      restaurantZipCode: '01001-000',
      restaurantCity: 'São Paulo',
      restaurantState: null,
      logoUrl: 'https://exemplo.com/logo.png',
      paymentMethodsJson: '["pix"]',
      deliveryFeesJson: JSON.stringify(fees),
      couponsJson: '[{"code":"MASSA10"}]',
      notificationsJson: 'null',
    },
    digitalMenuCategories: [
      {
        name: 'Massas',
        position: 2,
        active: false,
        products: [
          {
            name: 'Lasanha',
            price: 38.9,
            active: false,
            imageUrl: 'media://images/products/old.png',
            imageBase64: picture.toString('base64'),
            extraGroupsJson:
              '[{"name":"Molho","minSelect":1,"maxSelect":0,"required":true,"items":[{"name":"Branco"}]}]',
            extrasJson: '[{"name":"Queijo","price":4.5,"active":false}]',
          },
        ],
      },
    ],
  });

  // The radius comes from `maxRadiusKm` in the fees. With a fee per neighbourhood there is no
  // single delivery fee, so that column is 0.
  expect(restaurant()).toMatchObject({
    name: 'Cantina da Benta',
    phone: '11999990000',
    addressZip: '01001-000',
    addressCity: 'São Paulo',
    logoPath: 'https://exemplo.com/logo.png',
    acceptedPayments: '["pix"]',
    deliveryRadiusKm: 8,
    deliveryFee: 0,
  });
  expect(readSetting('digital_menu_delivery_config')).toEqual(fees);
  expect(readSetting('digital_menu_coupons')).toEqual([{ code: 'MASSA10' }]);
  // The text 'null' is valid JSON but no list, and it is read back as an empty list.
  expect(readSetting('digital_menu_notifications')).toEqual([]);

  expect(db.select().from(categories).all()).toMatchObject([{ name: 'Massas', sortOrder: 2, active: false }]);
  const lasanha = db.select().from(products).get()!;
  expect(lasanha).toMatchObject({ name: 'Lasanha', price: 38.9, available: false, productType: 'finished' });
  // The embedded picture wins over `imageUrl`, which names a file of the old computer. It is
  // written to disk, and the dish points to the new file.
  expect(readFileSync(resolvePhysicalPath(lasanha.imagePath))).toEqual(picture);
  // A maximum of 0 would make a required group impossible to fill, so it becomes 1 here.
  expect(db.select().from(productExtraGroups).get()).toMatchObject({ minSelections: 1, maxSelections: 1 });
  // The cloud sent no maximum quantity for this extra, which gives 1.
  expect(db.select().from(productExtras).get()).toMatchObject({ price: 4.5, maxQuantity: 1, available: false });
});

test('ingredients and past orders are kept when the menu from the cloud replaces our menu', () => {
  const addCategory = (name: string) => db.insert(categories).values({ name }).returning().get();
  const larder = addCategory('Insumos');
  const drinks = addCategory('Bebidas');
  const insert = (values: typeof products.$inferInsert) => db.insert(products).values(values).returning().get().id;
  const flour = insert({
    categoryId: larder.id,
    name: 'Farinha',
    price: 0,
    productType: 'ingredient',
    stockQuantity: 9,
  });
  // The juice is the dish that the cloud's menu lacks. The rows below refer to it in different
  // ways, to show what its deletion does to each of them.
  const juice = insert({ categoryId: drinks.id, name: 'Suco', price: 8 });
  const dough = insert({ categoryId: larder.id, name: 'Massa', price: 0, productType: 'ingredient' });
  // The juice's recipe must go with the juice, while the dough's recipe links two ingredients and
  // must stay.
  db.insert(productRecipes)
    .values([
      { productId: juice, ingredientId: flour, quantity: 1 },
      { productId: dough, ingredientId: flour, quantity: 2 },
    ])
    .run();
  const movement = { type: 'sale', quantity: 1, previousStock: 1, newStock: 0 } as const;
  // The first movement belongs to the juice and is deleted with it. The second belongs to the
  // flour and only names the juice as its parent, so it stays and loses that reference.
  db.insert(stockMovements)
    .values([
      { ...movement, productId: juice },
      { ...movement, productId: flour, parentProductId: juice },
    ])
    .run();
  db.insert(orders).values({ source: 'counter' }).run();
  db.insert(orderItems).values({ orderId: 1, productId: juice, productName: 'Suco', unitPrice: 8, subtotal: 8 }).run();
  const due = { platform: 'ifood', entityType: 'product', scheduledFor: '2026-12-25' } as const;
  // The waiting upload of the juice would have nothing left to send. The deletion of product 99 is
  // still due and must survive.
  db.insert(menuSyncQueue)
    .values([
      { ...due, entityId: juice, action: 'upsert' },
      { ...due, entityId: 99, action: 'delete' },
    ])
    .run();

  restoreFromCloud({
    digitalMenuConfig: {},
    digitalMenuCategories: [
      { name: 'Insumos', position: 5 },
      { name: 'Sopas', products: [{ name: 'Canja', price: 20 }] },
    ],
  });

  // The category of the same name keeps its id, so its ingredients stay attached, and takes the
  // cloud's position. 'Bebidas' is gone, because its only dish was deleted.
  expect(db.select().from(categories).all()).toMatchObject([
    { id: larder.id, name: 'Insumos', sortOrder: 5 },
    { name: 'Sopas' },
  ]);
  expect(db.select().from(products).all()).toMatchObject([
    { name: 'Farinha', stockQuantity: 9 },
    { name: 'Massa' },
    { name: 'Canja' },
  ]);
  expect(db.select().from(productRecipes).all()).toMatchObject([{ productId: dough, ingredientId: flour }]);
  expect(db.select().from(stockMovements).all()).toMatchObject([{ productId: flour, parentProductId: null }]);
  // The order line holds its own copy of the name and the price, so it stays readable without the
  // product.
  expect(db.select().from(orderItems).get()).toMatchObject({ productId: null, productName: 'Suco', unitPrice: 8 });
  // The juice's upload has become a deletion, and the restore has queued new work for the whole
  // menu and for the listings of both marketplaces.
  expect(db.select().from(menuSyncQueue).all()).toMatchObject([
    { entityId: 99, action: 'delete' },
    { entityId: juice, action: 'delete' },
    { entityType: 'all' },
    { platform: 'ifood', entityType: 'listing' },
    { platform: 'ninefood', entityType: 'listing' },
  ]);
  // SQLite returns one row per broken reference here, so an empty list means that no row points to
  // a deleted one.
  expect(sqlite.pragma('foreign_key_check')).toEqual([]);
});

test('when the cloud’s menu replaces this computer’s, a dish that is on both menus keeps its recipe and stock', () => {
  const [pizzas, old] = ['Pizzas', 'Antigas'].map((name) => menuService.createCategory({ name }).id);
  const cheese = menuService.createProduct({
    categoryId: pizzas!,
    name: 'Queijo',
    price: 0,
    productType: 'ingredient',
  });
  // The cloud's dish below has none of these fields, so they can only come from the local row.
  const own = {
    costPrice: 12,
    eanBarcode: '789',
    manageStock: true,
    stockQuantity: 4,
    externalCode: 'item:M1:produto',
  };
  const extraGroups = [
    { name: 'Borda', items: [{ name: 'Catupiry', price: 8, ifoodPrice: 9, imagePath: 'borda.jpg' }] },
  ];
  const dish = { categoryId: old!, name: 'Margherita', price: 50, imagePath: 'foto.jpg', ...own, extraGroups };
  const { id } = menuService.createProduct(dish);
  // The cloud's dish below carries this dish's id but the name of the other one. The name must
  // win, and this dish is then deleted.
  const another = menuService.createProduct({ categoryId: old!, name: 'Só daqui', price: 9 });
  db.insert(productRecipes).values({ productId: id, ingredientId: cheese.id, quantity: 1 }).run();

  const items = [{ name: 'Catupiry', price: 10 }];
  // The space after the name is deliberate: it must not prevent the match.
  const listed = {
    localId: String(another.id),
    name: 'Margherita ',
    price: 55,
    extraGroupsJson: JSON.stringify([{ name: 'Borda', items }]),
  };
  restoreFromCloud({ digitalMenuConfig: {}, digitalMenuCategories: [{ name: 'Pizzas', products: [listed] }] });
  // The dish moves to the cloud's category and takes its price of 55, while its iFood price is 50,
  // the price before the restore. The option is merged in the same way: 10 comes from the cloud,
  // and 9 and the picture from this computer.
  expect(menuService.getProduct(id)).toMatchObject({
    categoryId: pizzas,
    price: 55,
    ifoodPrice: 50,
    imagePath: 'foto.jpg',
    extraGroups: [{ name: 'Borda', items: [{ price: 10, ifoodPrice: 9, imagePath: 'borda.jpg' }] }],
  });
  expect(db.select().from(productRecipes).all()).toHaveLength(1);
  // 'Antigas' disappears because one of its dishes moved and the other was deleted.
  expect(db.select().from(categories).all()).toMatchObject([{ name: 'Pizzas' }]);
  expect(db.select().from(products).all()).toMatchObject([{ name: 'Queijo' }, own]);
});

test("two dishes with the same name keep their stock when the cloud's menu replaces this computer's menu", () => {
  const categoryId = menuService.createCategory({ name: 'Massas' }).id;
  const dish = { name: 'Lasanha', price: 38.9 };
  for (const stockQuantity of [4, 7])
    menuService.createProduct({ ...dish, categoryId, manageStock: true, stockQuantity });
  // These dishes have no `localId`, so only the name can match them. Each must claim a different
  // local row: if both took the first one, the stock of 7 would be lost.
  restoreFromCloud({ digitalMenuConfig: {}, digitalMenuCategories: [{ name: 'Massas', products: [dish, dish] }] });
  expect(db.select().from(products).all()).toMatchObject([{ stockQuantity: 4 }, { stockQuantity: 7 }]);
});

test("two dishes with the same name each get their own price when the cloud's menu replaces this computer's menu", () => {
  const categoryId = menuService.createCategory({ name: 'Massas' }).id;
  const [small, large] = [4, 7].map((stockQuantity) =>
    menuService.createProduct({ categoryId, name: 'Lasanha', price: 30, manageStock: true, stockQuantity }),
  );
  // The cloud lists the large dish first. Matching by name and position would give the price of 60
  // to the small one, so `localId` has to decide between equal names.
  const dishes = [
    { localId: String(large!.id), name: 'Lasanha', price: 60 },
    { localId: String(small!.id), name: 'Lasanha', price: 35 },
  ];
  restoreFromCloud({ digitalMenuConfig: {}, digitalMenuCategories: [{ name: 'Massas', products: dishes }] });
  expect(db.select().from(products).all()).toMatchObject([
    { price: 35, stockQuantity: 4 },
    { price: 60, stockQuantity: 7 },
  ]);
});

test('when staff choose this computer’s menu over the cloud’s, dishes without a description or picture get the cloud’s', () => {
  const categoryId = menuService.createCategory({ name: 'Pizzas' }).id;
  const ours = { categoryId, price: 50, description: 'Nossa', imagePath: 'foto.jpg' };
  menuService.createProduct({ ...ours, name: 'Calabresa' });
  menuService.createProduct({ categoryId, price: 50, name: 'Margherita' });
  const there = { description: 'De lá', price: 40, imageBase64: btoa('foto') };
  const dishes = ['Calabresa', 'Margherita', 'Só lá'].map((name) => ({ ...there, name }));
  fillGapsFromCloud({ digitalMenuConfig: {}, digitalMenuCategories: [{ name: 'Pizzas', products: dishes }] });
  // `toMatchObject` also compares the length of the lists, so this proves that 'Só lá' wasn't
  // added. 'Calabresa' keeps its own text and picture, and both prices stay at 50 although the
  // cloud says 40.
  expect(menuService.getProducts()).toMatchObject([
    ours,
    { price: 50, description: 'De lá', imagePath: expect.stringContaining('media://') },
  ]);
});

test('dishes that are restored from the cloud get their old ids back, unless an ingredient now uses the id', () => {
  db.insert(categories).values({ id: 3, name: 'Insumos' }).run();
  db.insert(products).values({ id: 7, categoryId: 3, name: 'Farinha', price: 0, productType: 'ingredient' }).run();
  // The flour already has id 7, so 'Quibe' needs a new one. It must not be given 8, because
  // 'Guaraná', later in the list, still has a claim to that id.
  const dishes = [{ localId: '7', name: 'Quibe' }, { name: 'Suco' }, { localId: '8', name: 'Guaraná' }];
  restoreFromCloud({
    digitalMenuConfig: {},
    digitalMenuCategories: [{ localId: '40', name: 'Lanches', products: dishes }],
  });
  const numbers = db.select().from(products).all();
  // 'Guaraná' gets its 8 back, and the dishes without a usable id follow with 9 and 10.
  expect(numbers.map(({ id, name }) => [id, name])).toEqual([
    [7, 'Farinha'],
    [8, 'Guaraná'],
    [9, 'Quibe'],
    [10, 'Suco'],
  ]);
  // Id 40 was free, so the category gets it back, and its dishes refer to it.
  expect(numbers.at(-1)!.categoryId).toBe(40);
});

test('after a restore from the cloud, 99Food’s dishes are matched with ZarnFood’s by name, not by their old ids', () => {
  db.insert(integrations).values({ provider: 'ninefood', lastSyncAt: '2026-12-25T12:00:00Z' }).run();
  const dishes = [{ name: 'Canja' }, { name: 'Suco' }];
  restoreFromCloud({ digitalMenuConfig: {}, digitalMenuCategories: [{ name: 'Sopas', products: dishes }] });
  // The codes run against the local ids: 'Suco' has code 1 here, but the restore stored 'Canja'
  // first. A match by id would swap the two dishes.
  const atNinefood = ['Suco', 'Canja'].map((name, place) => ({
    sourceId: String(place + 1),
    name,
    price: 20,
    isAvailable: true,
    groups: [],
  }));
  const { tied, found } = matchDishes([{ name: 'Sopas', products: atNinefood }], NINEFOOD, { codesMayBeOurIds: true });
  // Pairs from both lists count, because the test is about who is matched with whom, not about how
  // certain the match is.
  expect([...tied, ...found].map(([listed, dish]) => [listed.name, dish.name])).toEqual([
    ['Suco', 'Suco'],
    ['Canja', 'Canja'],
  ]);
});

test('a restore from the cloud keeps our dishes if the cloud has stored no menu', () => {
  restoreFromCloud(menu({}));
  // A missing list means that nothing is stored in the cloud, unlike the empty list in the next
  // test, which does delete the dishes.
  restoreFromCloud({ digitalMenuConfig: {} });
  expect(db.select().from(products).all()).toHaveLength(1);
});

test('restoring an empty menu from the cloud deletes the dishes on this computer', () => {
  restoreFromCloud(menu({}));
  restoreFromCloud({ digitalMenuConfig: {}, digitalMenuCategories: [] });
  expect(db.select().from(products).all()).toEqual([]);
});

test('if the cloud has several delivery fees, restoring from the cloud takes the first one', () => {
  restoreFromCloud({ digitalMenuConfig: { deliveryFeesJson: '[{"taxa":6.5},{"taxa":9}]' } });
  expect(restaurant().deliveryFee).toBe(6.5);
});

test('a dish whose option groups are damaged in the cloud is restored without them, but with its extras', () => {
  // The groups' JSON breaks off in the middle. Each field is read separately, so the extras
  // survive, and an extra without a price costs 0.
  restoreFromCloud(menu({ extraGroupsJson: '[{"name":', extrasJson: '[{"name":"Queijo"}]' }));
  expect(db.select().from(productExtraGroups).all()).toEqual([]);
  expect(db.select().from(productExtras).all()).toMatchObject([{ name: 'Queijo', price: 0 }]);
});

test('if a restore from the cloud fails halfway, the restaurant and the menu stay as they were', () => {
  restoreFromCloud(menu({}));
  // Makes inserting a product fail inside the restore, as a full disk would.
  sqlite.exec("CREATE TEMP TRIGGER full BEFORE INSERT ON products BEGIN SELECT RAISE(ABORT, 'disco cheio'); END");
  // The new name matters: a second 'Lasanha' would match the existing row and might need no
  // insert, so the trigger wouldn't fire.
  const changed = { ...menu({ name: 'Nhoque' }), digitalMenuConfig: { restaurantName: 'Outro' } };
  expect(() => restoreFromCloud(changed)).toThrow('disco cheio');
  sqlite.exec('DROP TRIGGER full');
  // The restaurant's name is still empty and the old dish is still there, so the restore was
  // rolled back as a whole.
  expect([restaurant().name, db.select().from(products).get()?.name]).toEqual(['', 'Lasanha']);
});
