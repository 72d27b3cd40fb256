/*
 * Tests the menu service against a real database that is emptied before each test and then gets
 * one category, Pizzas. The tests change the menu through the service and compare what its getters
 * return, or read the tables directly where the getters don't show enough. Many also read
 * `menuSyncQueue`, where the service notes what the web menu, iFood and 99Food must still be told.
 * Creating a product fills this queue too, so tests that compare its exact contents clear it after
 * their preparation.
 */
import { db } from '@main/db';
import { readSetting } from '@main/db/settings';
import {
  categories,
  extraGroupItems,
  integrations,
  menuSyncQueue,
  orderItems,
  orders,
  productExtraGroups,
  products,
  stockMovements,
} from '@shared/db/schema';
import type { NewProduct } from '@shared/schemas/menu';
import { recordAnnouncements } from '@tests/support/announcements';
import { freshDatabase } from '@tests/support/database';
import { eq } from 'drizzle-orm';
import { beforeEach, describe, expect, test, vi } from 'vitest';

import { ifoodService } from './ifood/ifood.service';
import { menuService } from './menu.service';
import { optionGroups } from './menu/option-groups';
import './ninefood/ninefood.service'; // registers 99Food, so that menu changes are marked as unsent

/**
 * Matches whatever number is there. The cast lets it stand in for an id in objects whose type
 * demands a number.
 */
const anyId = expect.any(Number) as number;
/**
 * The category's id is assigned anew before each test, so helpers such as `add` must read it when
 * they are called, not when they are defined.
 */
let pizzas: number;

// Spies are removed first, so that a spy set in one test can't count calls of the next. The
// category can be created only once the new database is ready.
beforeEach(async () => {
  vi.restoreAllMocks();
  await freshDatabase();
  pizzas = menuService.createCategory({ name: 'Pizzas' }).id;
});

/**
 * The given fields come last and replace the defaults, even with invalid values. `add({
 * categoryId: 99 })` therefore reaches the service with category 99.
 */
const add = (product: Partial<NewProduct> = {}) =>
  menuService.createProduct({ categoryId: pizzas, name: 'Margherita', price: 50, ...product });

/**
 * Turns each waiting change into one line, such as "ninefood product 5 delete". Lines keep the
 * order in which the table returns its rows, and some tests depend on that order.
 */
const queued = () =>
  db
    .select()
    .from(menuSyncQueue)
    .all()
    .map((row) => `${row.platform} ${row.entityType} ${row.entityId} ${row.action}`);

/**
 * Writes the row directly, so no login or request takes place. `settings` is JSON text, as the
 * column stores it.
 */
const connect = (provider: 'ifood' | 'ninefood', settings = '{}') =>
  db.insert(integrations).values({ provider, status: 'active', accessToken: 'token', settings }).run();

// A product of type "both" is an ingredient as well as a dish, and it counts as a dish. Insumos
// therefore has one of each: Molho da casa and Farinha.
test('ingredients don’t appear in the list of dishes, and don’t count as dishes of their category', () => {
  const stockRoom = menuService.createCategory({ name: 'Insumos' }).id;
  add({ categoryId: stockRoom, name: 'Farinha', price: 0, productType: 'ingredient' });
  add({
    categoryId: stockRoom,
    name: 'Molho da casa',
    productType: 'both',
    extraGroups: [{ name: 'Pote' }, { name: 'Tampa' }],
  });
  // Extras aren't option groups: this product has one extra, and its `extraGroupCount` is still 0.
  add({ sortOrder: 1, extras: [{ name: 'Borda' }] });

  expect(menuService.getCategories()).toMatchObject([
    { name: 'Pizzas', productCount: 1, ingredientCount: 0 },
    { name: 'Insumos', productCount: 1, ingredientCount: 1 },
  ]);
  const everything = [
    { name: 'Molho da casa', extraGroupCount: 2 },
    { name: 'Margherita', extraGroupCount: 0 },
  ];
  // `toMatchObject` also compares the length of arrays. Farinha would make the list too long, and
  // so would a second row for Molho da casa because of its second option group.
  expect(menuService.getProducts()).toMatchObject(everything);
  expect(menuService.getProducts(stockRoom)).toMatchObject([everything[0]]);
});

describe('a product and its options', () => {
  // Gives the product two groups with three options in total, and one extra. Fina has a price for
  // iFood but no general price, so a save that loses the separate price is noticed.
  const withOptions = () =>
    add({
      extraGroups: [
        { name: 'Massa', items: [{ name: 'Fina', ifoodPrice: 2 }, { name: 'Grossa' }] },
        { name: 'Borda', items: [{ name: 'Catupiry', price: 8 }] },
      ],
      extras: [{ name: 'Orégano', maxQuantity: 3 }],
    }).id;

  test('copying a product with its option groups leaves the original as it is', () => {
    const id = withOptions();
    const before = menuService.getProduct(id)!;
    // The groups are passed with the original's ids, as when staff copy a product. If the ids were
    // taken literally, the groups would move to the copy, and the comparison with `before` would
    // fail.
    add({ extraGroups: before.extraGroups.map(({ id: group, name }) => ({ id: group, name })), extras: before.extras });
    // The copy is the next product in a new database, so its id is one higher than the original's.
    expect(menuService.getProduct(id + 1)).toMatchObject({ extraGroups: [{}, {}], extras: [{ name: 'Orégano' }] });
    expect(menuService.getProduct(id)).toEqual(before);
  });

  test('when staff save a product, its removed option groups are deleted and its new ones are added', () => {
    const id = withOptions();
    const [dough, crust] = menuService.getProduct(id)!.extraGroups;
    const [thin, thick] = dough!.items;
    // Without the mode "changes", the list of groups is complete: Borda isn't in it and is
    // deleted. Fields that a listed option leaves out are kept, so Fina's iFood price of 2 is
    // still there under its new name.
    menuService.updateProduct({
      id,
      extraGroups: [
        { id: dough!.id, items: [{ id: thin!.id, name: 'Finíssima' }] },
        // An option with the id of another group's option: it is stored as a new one.
        { name: 'Ponto', items: [{ id: thick!.id, name: 'Grossa', price: 1 }] },
      ],
    });

    const saved = menuService.getProduct(id)!;
    expect(saved.extraGroups).toMatchObject([
      { id: dough!.id, items: [{ id: thin!.id, name: 'Finíssima', ifoodPrice: 2 }] },
      { name: 'Ponto', items: [{ name: 'Grossa', price: 1 }] },
    ]);
    // `extras` wasn't passed at all, which leaves the extras alone. To remove them, the call must
    // pass null, as the one below does.
    expect(saved.extras).toMatchObject([{ name: 'Orégano', maxQuantity: 3 }]);
    // The options of the deleted group must go too. The product no longer shows them, so leftovers
    // could only be found in the table.
    expect(db.select().from(extraGroupItems).where(eq(extraGroupItems.groupId, crust!.id)).all()).toEqual([]);

    menuService.updateProduct({ id, extraGroups: [], extras: null });
    expect(menuService.getProduct(id)).toMatchObject({ extraGroups: [], extras: [] });
  });

  test('changing an option’s general price removes its separate prices for iFood and 99Food, while other changes keep them', () => {
    const own = { price: 5, ifoodPrice: 6, ninefoodPrice: 7 };
    // With null as the separate price, a marketplace has no price of its own for the option, and
    // the general price is left.
    const everywhere = (price: number) => ({ price, ifoodPrice: null, ninefoodPrice: null });
    const create = () => {
      const lists = {
        extraGroups: [{ name: 'Borda', items: [{ name: 'Catupiry', ...own }] }],
        extras: [{ name: 'Mel', ...own }],
      };
      // The product's own 99Food price of 60 is there to show that the rule concerns options and
      // extras. It must survive each of the saves below.
      return menuService.getProduct(add({ ...lists, ninefoodPrice: 60 }).id)!;
    };
    const stored = (id: number) => {
      const { extraGroups, extras, ninefoodPrice } = menuService.getProduct(id)!;
      return [extraGroups[0]!.items[0], extras[0], { ninefoodPrice }];
    };
    // Sends the whole option back with its stored prices, so the separate prices 6 and 7 are part
    // of the request even if just the general price was changed. The service has to compare with
    // the stored option to notice which price is new.
    const save = ({ id, extraGroups: [group], extras: [extra] }: ReturnType<typeof create>, change: object) =>
      menuService.updateProduct({
        id,
        extraGroups: [{ ...group!, items: [{ ...group!.items[0]!, ...change }] }],
        extras: [{ ...extra!, ...change }],
      });

    const dish = create();
    save(dish, { available: false });
    expect(stored(dish.id)).toMatchObject([own, own, { ninefoodPrice: 60 }]);
    // The request contains 9, 6 and 7. The general price differs from the stored 5, so 6 and 7 are
    // dropped although they were sent.
    save(dish, { price: 9 });
    expect(stored(dish.id)).toMatchObject([everywhere(9), everywhere(9), { ninefoodPrice: 60 }]);
    // A second product is needed, because the first one has lost its separate prices by now.
    const { id } = create().extraGroups[0]!.items[0]!;
    // A general price of 5 is sent but equals the stored one. It doesn't count as a change, and 6
    // and 7 stay.
    expect(optionGroups.updateItem({ id, price: 5, available: false })).toMatchObject(own);
    // A separate price that is newly set together with the general price is kept: 99Food gets 10
    // instead of 7, while iFood's 6 is removed.
    expect(optionGroups.updateItem({ id, price: 9, ninefoodPrice: 10 })).toMatchObject({
      ...everywhere(9),
      ninefoodPrice: 10,
    });
  });

  test('saving a change to an option that was deleted meanwhile doesn’t restore the option', () => {
    const id = withOptions();
    const { extraGroups, extras } = menuService.getProduct(id)!;
    const [dough, crust] = [extraGroups[0]!, extraGroups[1]!];
    // Builds a request that touches one option, one whole group and one extra. The same three are
    // first removed and then edited, so each kind of entry is covered.
    const lists = (option: object, group: object, extra: object) => ({
      extraGroups: [
        { id: dough.id, items: [{ id: dough.items[0]!.id, ...option }] },
        { id: crust.id, ...group },
      ],
      extras: [{ id: extras[0]!.id, ...extra }],
    });
    const removed = { removed: true } as const;
    menuService.updateProduct({ id, ...lists(removed, removed, removed) }, 'Ana', 'changes');
    const left = menuService.getProduct(id)!;
    const changes = lists({ name: 'Finíssima' }, { name: 'Bordas' }, { price: 7 });
    // The edits refer to ids that no longer exist. They are passed over without an error, and the
    // new price in the same request is still saved.
    menuService.updateProduct({ id, price: 55, ...changes }, 'Ana', 'changes');
    // Everything but the price must equal the state after the removal. The time of the change is
    // exempt, since the save renews it.
    expect(menuService.getProduct(id)).toEqual({ ...left, price: 55, updatedAt: expect.anything() as string });
  });

  test('if a product is saved with another product’s option group, the product gets a copy of the group', () => {
    const owner = withOptions();
    const before = menuService.getProduct(owner);
    const thief = add({ name: 'Calabresa' }).id;
    // The group arrives with the id of the owner's group and the ids of its options. Without a
    // check of who owns them, this save would rename the owner's group.
    menuService.updateProduct({ id: thief, extraGroups: [{ ...before!.extraGroups[0]!, name: 'Roubado' }] });

    expect(menuService.getProduct(owner)).toEqual(before);
    // The two empty objects demand that both options were copied along with the group.
    expect(menuService.getProduct(thief)!.extraGroups).toMatchObject([{ name: 'Roubado', items: [{}, {}] }]);
  });

  test('if an option group’s minimum is saved above its maximum, the maximum is raised, so that the product can be sold', () => {
    const { id } = add({ extraGroups: [{ name: 'Sabores', minSelections: 2 }] }); // the default maximum is 1
    const group = () => menuService.getProduct(id)!.extraGroups[0]!;
    expect(group()).toMatchObject({ minSelections: 2, maxSelections: 2 });
    // In the mode "changes" only the minimum is sent, so it has to be compared with the stored
    // maximum of 2, which rises to 3.
    menuService.updateProduct({ id, extraGroups: [{ id: group().id, minSelections: 3 }] }, 'Ana', 'changes');
    expect(group()).toMatchObject({ minSelections: 3, maxSelections: 3 });
    // The minimum wins in this direction too: a maximum of 1 is raised to the stored minimum of 3,
    // and the minimum isn't lowered.
    menuService.updateProduct({ id, extraGroups: [{ id: group().id, maxSelections: 1 }] }, 'Ana', 'changes');
    expect(group()).toMatchObject({ minSelections: 3, maxSelections: 3 });
  });

  test('saving only a product’s new name leaves its other fields and its options unchanged', () => {
    const id = withOptions();
    const sold = { stockQuantity: 3, available: false, costPrice: 21.5 };
    // Sets values that differ from those of a new product. A save that filled absent fields with
    // defaults would overwrite them.
    db.update(products).set(sold).where(eq(products.id, id)).run();
    const { extraGroups, extras } = menuService.getProduct(id)!;

    menuService.updateProduct({ id, name: 'Margherita especial' });
    // A group whose `items` is undefined says nothing about its options, so they are kept. The
    // groups themselves are all listed, because a missing one would be deleted.
    menuService.updateProduct({ id, extraGroups: extraGroups.map((group) => ({ ...group, items: undefined })) });
    expect(menuService.getProduct(id)).toMatchObject({ ...sold, name: 'Margherita especial', extraGroups, extras });
  });

  // Each row is tried both as a change to an existing product and as a new product. The last two
  // rows differ: 0 means that no category was chosen, while 99 is one that doesn't exist.
  test.each([
    ['an option without a name', { extraGroups: [{ name: 'Massa', items: [{ price: 2 }] }] }, 'Nome da opção'],
    ['a negative price', { price: -1 }, 'Preço: não pode ser negativo'],
    ['a price that is no number', { price: '12' as unknown as number }, 'Preço: informe um número'],
    ['no category', { categoryId: 0 }, 'Escolha uma categoria'],
    ['a category that is gone', { categoryId: 99 }, 'Esta categoria não existe mais'],
  ])('saving a product with %s is refused, and none of its changes is stored', (_, change, message) => {
    const id = withOptions();
    const before = [menuService.getProducts(), menuService.getProduct(id), queued()];
    // The new name is valid by itself. If the service stored fields before it had checked them
    // all, the name or an entry in the queue would remain, and the comparison with `before` would
    // fail.
    expect(() => menuService.updateProduct({ id, name: 'Outra', ...change })).toThrow(message);
    expect(() => add({ name: 'Nova', ...change })).toThrow(message);
    expect([menuService.getProducts(), menuService.getProduct(id), queued()]).toEqual(before);
  });
});

// If iFood's item has no code of its own, as in "item::prod", the item's id is shown instead, and
// saving it unchanged must not write it into the middle. Emptying the field removes a plain code,
// but leaves a code with an item's id as it was.
test.each([
  // stored, shown, typed, stored afterwards
  ['item:1073:prod', '1073', '1073', 'item:1073:prod'],
  ['item:1073:prod', '1073', '', 'item:1073:prod'],
  ['item:1073:prod', '1073', '2000', 'item:2000:prod'], // the ids of iFood's item stay
  ['item::prod', 'item', 'item', 'item::prod'],
  ['item:1073', '1073', '2000', 'item:2000:'],
  ['1073', '1073', '2000', '2000'],
  ['1073', '1073', '', ''],
  ['', null, '1073', '1073'],
])(
  'staff see and change only the middle part of a product code such as "item:1073:prod": %j is shown as %j, and typing %j stores %j',
  (stored, shown, typed, after) => {
    const { id } = add({ externalCode: stored });
    expect(menuService.getProduct(id)!.externalCode).toBe(shown);
    expect(menuService.getProducts()[0]!.externalCode).toBe(shown);
    // `updateProduct` returns the code as it is stored, with the ids of iFood's item, whereas the
    // getters above return the part that staff see.
    expect(menuService.updateProduct({ id, externalCode: typed })!.externalCode).toBe(after);
    // Neither a bulk change of the price nor a save without fields may write the shortened code
    // back, or the link to iFood's item would be lost.
    menuService.batchQuickUpdate([{ id, price: 1 }]);
    expect(menuService.updateProduct({ id })!.externalCode).toBe(after);
  },
);

test('a dish can’t get the code of another dish', () => {
  add({ name: 'Suco', externalCode: 'X-1' });
  const second = add();
  // The message names the dish that has the code, so that staff can find it.
  expect(() => add({ externalCode: 'X-1' })).toThrow('já é de Suco');
  add({ externalCode: String(second.id) }); // the second dish has no code of its own, so its id is free as a code
  expect(() => menuService.updateProduct({ id: second.id, externalCode: 'X-1' })).toThrow('já é de Suco');
  add({ externalCode: 'X-1', productType: 'ingredient' }); // allowed: ingredients have their suppliers' codes
});

test('staff can’t give a dish a code that another dish already has, even if it equals that other dish’s id', () => {
  const { id } = add({ name: 'Suco' });
  // A dish may have its own id as its code. From then on the code is taken, unlike the id of a
  // dish without a code, which the previous test gives away.
  menuService.updateProduct({ id, externalCode: String(id) });
  expect(() => add({ externalCode: String(id) })).toThrow('já é de Suco');
});

test('if two dishes already have the same code, staff can still change a dish’s price', () => {
  const { id } = add();
  add();
  // Without a `where`, this gives both dishes the same code. It has to be written directly,
  // because the service would refuse the second one.
  db.update(products).set({ externalCode: 'X-1' }).run();
  // The code is sent along but hasn't changed, so it isn't checked again. Otherwise neither dish
  // could be saved until its code was replaced.
  expect(menuService.updateProduct({ id, externalCode: 'X-1', price: 7 })).toMatchObject({ price: 7 });
});

test('importing a menu keeps the external code that staff typed for a dish, even if another dish’s id is the same', () => {
  const [margherita, calabresa] = [add(), add({ name: 'Calabresa' })];
  const code = String(margherita.id);
  const store = (id: number, externalCode: string) =>
    db.update(products).set({ externalCode }).where(eq(products.id, id)).run();
  store(margherita.id, `item:${code}:prod`);
  store(calabresa.id, code);
  // The file adds nothing, so what changes here comes from how the import treats the codes that
  // are already stored.
  menuService.importCatalog(JSON.stringify({ categories: [], products: [] }));
  expect(menuService.getProduct(calabresa.id)!.externalCode).toBe(code);
  // The getter shows the middle part, which equalled `code` before the import. The two dishes
  // shared a code, and it is the one linked to an iFood item that gives it up.
  expect(menuService.getProduct(margherita.id)!.externalCode).not.toBe(code);
});

test('if one product in a bulk change is invalid, none of the products is changed', () => {
  const [first, second] = [add(), add()];
  db.delete(menuSyncQueue).run();
  // The valid change comes first. It would already be stored when the second one fails, unless
  // both are checked beforehand or undone together.
  expect(() =>
    menuService.batchQuickUpdate([
      { id: first.id, price: 10 },
      { id: second.id, categoryId: 99 },
    ]),
  ).toThrow('Esta categoria não existe mais');
  expect(menuService.getProducts()).toMatchObject([{ price: 50 }, { price: 50 }]);
  expect(queued()).toEqual([]);
});

test('changing several products at once saves every change and queues the products for upload to the web menu', () => {
  const [first, second] = [add(), add({ ifoodPrice: 60 })];
  db.delete(menuSyncQueue).run();
  // Null removes the separate iFood price, while a field that is left out stays as it is.
  menuService.batchQuickUpdate([
    { id: second.id, ifoodPrice: null },
    { id: first.id, price: 10 },
  ]);
  expect(menuService.getProducts()).toMatchObject([
    { price: 10, ifoodPrice: null },
    { price: 50, ifoodPrice: null },
  ]);
  // The entries follow the order of the request, not that of the ids. No marketplace is connected,
  // so the web menu is the only receiver.
  expect(queued()).toEqual([`digital_menu product ${second.id} upsert`, `digital_menu product ${first.id} upsert`]);
});

test('the products of a category stay sorted as staff have arranged them, and new products come last', () => {
  const [first, second] = [add({ name: 'A' }), add({ name: 'B' })];
  // Product 99 doesn't exist. It is skipped, and the products around it still get their places: B
  // gets 0 and A gets 2.
  menuService.reorderProducts([
    { id: second.id, sortOrder: 0 },
    { id: 99, sortOrder: 1 },
    { id: first.id, sortOrder: 2 },
  ]);
  add({ name: 'C' });
  const elsewhere = menuService.createCategory({ name: 'Doces' }).id;
  const moved = add({ name: 'Moved', categoryId: elsewhere });
  // There are three ways into a category: creating a product, moving it and importing it. With
  // each, the product goes behind those already there.
  menuService.batchQuickUpdate([{ id: moved.id, categoryId: pizzas }]);
  menuService.importSave({ items: [{ categoryName: 'Pizzas', name: 'D', price: 1 }] });
  expect(menuService.getProducts().map(({ name }) => name)).toEqual(['B', 'A', 'C', 'Moved', 'D']);
  expect(queued()).toContain('digital_menu all 0 upsert');
});

describe('deleting', () => {
  test('deleting a category takes its products off sale at 99Food, but keeps them on earlier orders', () => {
    connect('ninefood', '{}');
    const { id } = add({ externalCode: 'item:1073:prod' });
    const order = db.insert(orders).values({ source: 'counter' }).returning().get();
    // The order's item has its own copy of the name and the price, which is why it stays readable
    // without the product.
    db.insert(orderItems)
      .values({ orderId: order.id, productId: id, productName: 'Margherita', unitPrice: 50, subtotal: 50 })
      .run();
    menuService.deleteCategory(pizzas);

    expect(menuService.getCategories()).toEqual([]);
    expect(db.select().from(orderItems).get()).toMatchObject({
      productId: null,
      productName: 'Margherita',
      subtotal: 50,
    });
    expect(queued()).toContain(`ninefood product ${id} delete`);
    // The queued deletion carries the product's code itself, because the product's row is gone
    // when the deletion is sent.
    expect(db.select().from(menuSyncQueue).all()).toContainEqual(
      expect.objectContaining({ entityId: id, action: 'delete', externalCode: 'item:1073:prod' }),
    );
    expect(queued()).toContain(`digital_menu category ${pizzas} delete`);
  });

  test('staff can’t delete a category that contains a purchased ingredient, and the category’s dishes stay on sale', () => {
    add();
    const { id } = add({ name: 'Farinha', productType: 'ingredient' });
    // A recorded purchase is what prevents the deletion. It belongs to the ingredient, but it
    // protects the whole category with its dish.
    db.insert(stockMovements)
      .values({ productId: id, type: 'purchase', quantity: 5, previousStock: 0, newStock: 5 })
      .run();
    const ifood = vi.spyOn(ifoodService.catalog, 'takeOffSale');

    expect(() => menuService.deleteCategory(pizzas)).toThrow('Há estoque ou compras registrados');
    expect(menuService.getCategories()).toMatchObject([{ productCount: 1, ingredientCount: 1 }]);
    // The refusal has to come before iFood is told anything. Otherwise the dish would be off sale
    // there although the category still exists here.
    expect(ifood).not.toHaveBeenCalled();
    expect(queued()).not.toContain(`digital_menu category ${pizzas} delete`);
  });
});

describe('the switches of the menu page', () => {
  test('when staff switch off a category, iFood is told about the category first, and about its products afterwards', () => {
    connect('ninefood');
    connect('ifood');
    const { id } = add();
    // Removes the entries from creating the category and the product, so that only those of the
    // switch are compared.
    db.delete(menuSyncQueue).run();

    menuService.updateCategoryStatus({ categoryId: pizzas, active: false });

    expect(menuService.getCategories()).toMatchObject([{ active: false }]);
    // Switching off the category also makes its products unavailable, which is why they are queued
    // as well.
    expect(menuService.getProducts()).toMatchObject([{ available: false }]);
    // The category is queued before its products: once it is off at a marketplace, none of them can be ordered there.
    const places = ['digital_menu', 'ifood', 'ninefood'];
    expect(queued()).toEqual([
      ...places.map((place) => `${place} category ${pizzas} upsert`),
      ...places.map((place) => `${place} product ${id} upsert`),
    ]);
    expect(() => menuService.updateCategoryStatus({ categoryId: 99, active: false })).toThrow('não encontrada');
  });
});

describe('a menu read from photos', () => {
  test('importing a menu from photos puts each product into its category, and creates missing categories', () => {
    menuService.importSave({
      items: [
        { categoryName: 'Pizzas', name: 'Napolitana', price: 52 },
        { categoryName: 'pizzas', name: 'Broto', price: 30 },
        { categoryName: 'pizzas', name: 'Água', description: 'Sem gás', price: 5, needsPreparation: false },
      ],
    });
    // Names are compared exactly, so "pizzas" isn't the existing Pizzas. Its category is created
    // once, for the first of its two products, and the second one joins it.
    expect(menuService.getCategories()).toMatchObject([
      { name: 'Pizzas', productCount: 1 },
      { name: 'pizzas', productCount: 2, sortOrder: 99, active: true },
    ]);
    expect(menuService.getProducts()).toMatchObject([
      { name: 'Napolitana', needsPreparation: true, available: true },
      { name: 'Broto' },
      { name: 'Água', description: 'Sem gás', needsPreparation: false },
    ]);
  });

  test.each([
    [{ price: null as unknown as number }, 'Preço'],
    [{ name: '' }, 'Há um item sem nome'],
    [{ categoryName: '' }, 'Há um item sem categoria'],
  ])('if one product of a menu that was read from photos is invalid, no product is imported: %j', (gap, message) => {
    // The complete product is imported together with a copy in which one field is spoiled, so each
    // case has a valid item before the invalid one.
    const pudding = { categoryName: 'Doces', name: 'Pudim', price: 12 };
    expect(() => menuService.importSave({ items: [pudding, { ...pudding, ...gap }] })).toThrow(message);
    // The one category is Pizzas. Doces, which the valid item needs, must not have been created
    // either.
    expect(menuService.getCategories()).toHaveLength(1);
  });
});

describe('the catalogue as a file', () => {
  test('importing an exported menu puts every product back into its category, although the ids are new', () => {
    const drinks = menuService.createCategory({ name: 'Bebidas', active: false }).id;
    const { id } = add({ externalCode: 'item:1:prod', ninefoodPrice: 55, extras: [{ name: 'Orégano' }] });
    add({ categoryId: drinks, name: 'Guaraná', price: 7, needsPreparation: false });
    // These columns are filled directly, so that the comparison also covers values that no form
    // field sets here.
    const stock = { avgCostPrice: 4.5, lastStockUpdate: '2026-01-02 03:04:05' };
    db.update(products).set(stock).where(eq(products.id, id)).run();
    const file = menuService.exportCatalog();
    expect(Object.keys(JSON.parse(file) as object)).toEqual(['categories', 'products']);
    // The expected rows come from the tables, not from the file. A column that the export forgets
    // therefore shows up as a difference.
    const exported = [db.select().from(categories).all(), db.select().from(products).all()] as const;

    menuService.deleteCategory(pizzas);
    menuService.deleteCategory(drinks);
    menuService.createCategory({ name: 'Outra' });
    menuService.importCatalog(file);

    // Outra was created before the import and comes first, so it is skipped.
    const [, newPizzas, newDrinks] = menuService.getCategories();
    expect([newPizzas, newDrinks]).toMatchObject(exported[0].map((category) => ({ ...category, id: anyId })));
    const [margherita, guarana] = exported[1].map((product) => ({ ...product, id: anyId }));
    // The products must refer to the new ids of their categories. The import has to translate the
    // ids in the file, since the old categories are gone.
    expect(db.select().from(products).all()).toMatchObject([
      { ...margherita, categoryId: newPizzas!.id },
      { ...guarana, categoryId: newDrinks!.id },
    ]);
  });

  // In the third case the product refers to category 1, but the file contains only 7. A category
  // must be found in the file itself, whatever ids the database has.
  test.each([
    ['text that isn’t JSON', '{"categories": ['],
    ['no lists of categories and products', '{}'],
    [
      'a product whose category is missing',
      { categories: [{ id: 7, name: 'A' }], products: [{ categoryId: 1, name: 'X', price: 1 }] },
    ],
    ['a product without a price', { categories: [{ id: 7, name: 'A' }], products: [{ categoryId: 7, name: 'X' }] }],
  ])('importing a menu from a file with %s is refused, and nothing from the file is saved', (_, file) => {
    expect(() => menuService.importCatalog(typeof file === 'string' ? file : JSON.stringify(file))).toThrow(
      'Falha na importação: formato inválido',
    );
    // Category A is valid in the last two cases, yet it isn't stored, because one bad product
    // makes the whole file fail.
    expect(menuService.getCategories()).toHaveLength(1);
  });
});

describe('single option groups and options', () => {
  test('when a product’s options change, the product is marked to be sent to the web menu and 99Food again', () => {
    connect('ninefood', '{"shopId":"7"}');
    const { id: productId } = add();
    // Recording starts after the product was created, so announcements from its creation aren't
    // counted.
    const announced = recordAnnouncements();

    const group = optionGroups.createGroup({ productId, name: 'Massa' });
    const item = optionGroups.createItem({ groupId: group.id, name: 'Fina' });
    expect(optionGroups.updateGroup({ id: group.id, maxSelections: 2 })).toMatchObject({
      name: 'Massa',
      maxSelections: 2,
    });
    expect(optionGroups.updateItem({ id: item.id, price: 3 })).toMatchObject({ name: 'Fina', price: 3 });
    optionGroups.deleteItem(item.id);
    optionGroups.deleteGroup(group.id);
    // The group is already gone. Deleting it again must neither throw nor count as another change.
    optionGroups.deleteGroup(group.id);

    expect(db.select().from(productExtraGroups).all()).toEqual([]);
    // The version counts the changes: the product itself, and six of its options. The second deletion changed nothing.
    const isProduct = eq(menuSyncQueue.entityType, 'product');
    // Repeated changes of a product share one row per platform and raise its version, instead of
    // adding rows: 1 for the creation and 6 for the options make 7.
    expect(db.select().from(menuSyncQueue).where(isProduct).all()).toMatchObject([
      { platform: 'digital_menu', entityId: productId, version: 7 },
      { platform: 'ninefood', entityId: productId, version: 7 },
    ]);
    expect(readSetting('digital_menu_sync_pending')).toBe(true);
    // Six changes lead to a single announcement of 99Food's status.
    expect(announced.filter(({ event }) => event === '99food:statusChanged')).toHaveLength(1);
    // The mark for unsent changes is added to the stored settings, and the shop's id beside it
    // must survive.
    expect(JSON.parse(db.select().from(integrations).get()!.settings)).toEqual({ shopId: '7', syncPending: true });
  });
});
