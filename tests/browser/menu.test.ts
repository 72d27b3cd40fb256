/*
 * Drives the menu page in a browser, from creating the first category to leaving with unsaved
 * changes. The tests share one page, one restaurant and one central server, and later tests build
 * on the data and the screen that earlier ones left, so they must run in this order and a failure
 * can carry over. Steps that staff would take go through the page, while `ask` calls the channels
 * directly to prepare data and to read what was really saved.
 */
import { resolve } from 'node:path';

import { makeSupportModeKey } from '@renderer/stores/support-mode-store';
import type { Invoke } from '@shared/channels';
import { startCentralServer } from '@tests/peers/central-server';
import { actionsOn, isSettled } from '@tests/support/actions';
import { findBarriers } from '@tests/support/axe';
import { openPage } from '@tests/support/hub';
import { openRestaurant } from '@tests/support/restaurant';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

let central: Awaited<ReturnType<typeof startCentralServer>>;
let page: Page;
let ask: Invoke;

// The central server must start first, because the restaurant gets its URL through the
// environment. The page comes last, as it needs the URL of the restaurant's hub.
beforeAll(async () => {
  central = await startCentralServer();
  const restaurant = await openRestaurant({ env: { ZARNFOOD_CENTRAL_URL: central.url } });
  ask = restaurant.ask;
  page = await openPage(`${restaurant.hub.url}#/menu`);
}, 60_000);

afterAll(() => central.close());

/**
 * This runs when the module loads, before beforeAll has assigned `page`. That is why a function is
 * passed in and not the page itself.
 */
const { element, fill, press, see } = actionsOn(() => page);

/**
 * Moves one entry onto another by their "Mover ..." handles, with raw mouse events. Both centres
 * are measured before the button goes down, so the target is where the second entry stood before
 * the drag could shift anything.
 */
async function drag(name: string, ontoName: string) {
  const [from, to] = await Promise.all(
    [name, ontoName].map(async (each) => {
      const handle = await page.waitForSelector(`[aria-label="Mover ${each}"]`);
      const { x, y, width, height } = (await handle!.boundingBox())!;
      return { x: x + width / 2, y: y + height / 2 };
    }),
  );
  await page.mouse.move(from!.x, from!.y);
  await page.mouse.down();
  // The steps make the pointer travel through intermediate positions, so the page gets a series of
  // move events and not a single jump to the target.
  await page.mouse.move(to!.x, to!.y, { steps: 12 });
  await page.mouse.up();
}

/** Reads the whole menu without ids, to compare it before and after an import. */
async function readMenu() {
  const menu = [];
  // The result follows the sequence in which the channels return categories and products, so
  // comparing two results also compares the sequence. A category without products adds no entry.
  for (const { id: categoryId, name: category } of await ask('menu:getCategories')) {
    for (const { id } of await ask('menu:getProducts', categoryId)) {
      const { name, price, ifoodPrice, ninefoodPrice, costPrice, extraGroups } = (await ask('menu:getProduct', id))!;
      const recipe = await ask('stock:getRecipe', id);
      menu.push({
        category,
        product: { name, price, ifoodPrice, ninefoodPrice, costPrice },
        groups: extraGroups.map((group) => ({
          name: group.name,
          atLeast: group.minSelections,
          items: group.items.map((item) => `${item.name} ${item.price}`),
        })),
        recipe: recipe.map(({ ingredient, quantity, unit }) => `${quantity} ${unit} ${ingredient.name}`),
      });
    }
  }
  return menu;
}

/**
 * Asks again on each call, since deleting, importing and dragging can change which category comes
 * first. It throws if there is no category.
 */
const firstCategoryId = async () => (await ask('menu:getCategories'))[0]!.id;

test('if the menu has no category yet, staff must create one before they can add a product', async () => {
  await press('Novo Produto');
  await fill('Nome', 'Pizzas');
  await press('Salvar');
  await see('Categoria criada com sucesso!');
  // The category "Pizzas" stays in the menu, and the following tests put their products into it.
  expect(await ask('menu:getCategories')).toMatchObject([{ name: 'Pizzas' }]);
});

test('if a new product has an invalid field, pressing "Salvar Produto" opens the tab with that field', async () => {
  await press('Novo Produto');
  await fill('Nome do Produto', 'Margherita');
  // The price field takes digits as cents: typing 5000 gives 50, the price that later tests expect
  // for Margherita.
  await page.locator('input[name=price]').fill('5000');
  await page.locator('[role=tab] ::-p-text(Grupos de Adicionais)').click();
  await press('Novo Grupo');
  // Adding a group moves the focus to its name field. Waiting for that keeps a late focus change
  // from disturbing the steps that follow.
  await page.waitForSelector('[name="extraGroups.0.name"]:focus');
  await element('Obrigatório').click();
  await press('Adicionar Opção');
  await fill('Nome da opção', 'Massa fina');
  // The mistake is that the option group has no name.
  await page.locator('[role=tab] ::-p-text(Informações Básicas)').click();
  // Saving happens on the first tab, while the mistake is on the other one. The next fill doesn't
  // click a tab, so it relies on the form having opened the right one.
  await press('Salvar Produto');
  await see('Nome do grupo obrigatório');
  await fill('Nome do Grupo', 'Massa');
  // An empty number field is refused, not saved as 0.
  await element('Máximo').click({ count: 3 });
  await page.keyboard.press('Backspace');
  await press('Salvar Produto');
  await see('Máximo: informe um número');
  await fill('Máximo', '1');
  expect(await findBarriers(page)).toEqual([]);
  await press('Salvar Produto');
  await see('Produto criado com sucesso!');
});

test('a product’s dialog shows the profit margin that results from its recipe', async () => {
  // One kilogram costs 8, so the 0.25 kg used below costs 2. With a price of 50 that leaves 48,
  // and 48 / 50 is the expected margin of 96.0%.
  const ingredient = { productType: 'ingredient', manageStock: true, stockUnit: 'kg', costPrice: 8 } as const;
  const categoryId = await firstCategoryId();
  await ask('menu:createProduct', { ...ingredient, categoryId, name: 'Farinha de trigo', price: 0 });
  await page.locator('tr ::-p-text(Margherita)').wait();
  await press('Editar produto');
  await press('Configurar Receita');
  // Capital letters are typed on purpose: the search has to find "Farinha de trigo" regardless of
  // case.
  await page.locator('[placeholder^="Digite o nome de um insumo"]').fill('FARINHA');
  await page.locator('[role=dialog] li ::-p-text(Farinha de trigo)').click();
  await fill('Quantidade de Farinha de trigo', '0.25');
  await press('Salvar Ficha Técnica');
  await see('Ficha Técnica (composição) salva com sucesso!');
  await press('Concluir');
  // The margin must already be right in the open dialog, before the product itself is saved.
  await see('96.0%');
  await press('Salvar Produto');
  await see('Produto atualizado com sucesso!');
  // toMatchObject also compares the length of an array, so this shows that the ingredient isn't
  // listed as a product, although it is in the same category.
  expect(await readMenu()).toMatchObject([{ product: { costPrice: 2 }, recipe: ['0.25 kg Farinha de trigo'] }]);
});

test('the button that saves a recipe never covers the focused field', async () => {
  await press('Editar produto');
  await press('Configurar Receita');
  await element('Nota de Farinha de trigo').wait();
  // Tries nine window heights from 480 to 800, because whether the button overlaps the field
  // depends on how much room the dialog has.
  for (let height = 480; height <= 800; height += 40) {
    await page.setViewport({ width: 1280, height });
    // Scrolls the dialog to the top and focuses the field anew, so that the browser has to bring
    // it into view itself. Then it looks up the topmost element 5 pixels inside the field's lower
    // left corner. Anything but the field means that something covers it.
    const isCovered = await page.$eval('[aria-label="Nota de Farinha de trigo"]', (field) => {
      field.closest('[role=dialog] .overflow-y-auto')!.scrollTo(0, 0);
      (field as HTMLElement).blur();
      (field as HTMLElement).focus();
      const { left, bottom } = field.getBoundingClientRect();
      return document.elementFromPoint(left + 5, bottom - 5) !== field;
    });
    expect(isCovered).toBe(false);
  }
  // Leaves both dialogs, so that the next test can start from the product list.
  await press('Concluir');
  await press('Cancelar');
});

test('after "Obrigatório" is switched off for an option group, the product can be sold without an option', async () => {
  expect(await readMenu()).toMatchObject([{ groups: [{ atLeast: 1 }] }]);
  await press('Editar produto');
  await page.locator('[role=tab] ::-p-text(Grupos de Adicionais)').click();
  await element('Obrigatório').click();
  await press('Salvar Produto');
  // No success message is awaited here, so the saved value is polled until the change has arrived.
  await expect.poll(readMenu).toMatchObject([{ groups: [{ atLeast: 0 }] }]);
});

test('in the menu page’s quick-edit mode, staff can change the marketplace prices and the sequence of products', async () => {
  const categoryId = await firstCategoryId();
  // The price of 45 for the second marketplace differs from the normal price on purpose. The
  // adjustment starts from the normal price, so 40 plus 10% gives 44, and the 45 is replaced.
  await ask('menu:createProduct', { categoryId, name: 'Calabresa', price: 40, ninefoodPrice: 45 });
  await page.locator('tr ::-p-text(Calabresa)').wait();
  // Staff may double-click. The second click must not hit "Cancelar", which appears in the same place.
  await page.locator('::-p-aria([name="Edição Rápida"][role="button"])').click({ count: 2 });
  expect(await findBarriers(page)).toEqual([]);
  await press('Reajustar Preços');
  await fill('Valor (%)', '10');
  await press('Aplicar Reajuste');
  await press('Reajustar');
  // At this point the new prices exist in the page alone. They are stored together with the new
  // sequence when "Salvar" is pressed below.
  await see('Preços reajustados em memória!');
  await drag('Calabresa', 'Margherita');
  // Another computer adds a product before the new sequence of the products is saved.
  await ask('menu:createProduct', { categoryId, name: 'Napolitana', price: 52 });
  await press('Salvar');
  await see('Alterações salvas e sincronizadas!');

  // The normal prices stay as they were, and the marketplace prices become 44 and 55. Napolitana
  // was added after the adjustment, so it has no marketplace prices, and it comes after the two
  // products that were dragged into sequence.
  expect(await readMenu()).toEqual([
    {
      category: 'Pizzas',
      product: { name: 'Calabresa', price: 40, ifoodPrice: 44, ninefoodPrice: 44, costPrice: 0 },
      groups: [],
      recipe: [],
    },
    {
      category: 'Pizzas',
      product: { name: 'Margherita', price: 50, ifoodPrice: 55, ninefoodPrice: 55, costPrice: 2 },
      groups: [{ name: 'Massa', atLeast: 0, items: ['Massa fina 0'] }],
      recipe: ['0.25 kg Farinha de trigo'],
    },
    {
      category: 'Pizzas',
      product: { name: 'Napolitana', price: 52, ifoodPrice: null, ninefoodPrice: null, costPrice: 0 },
      groups: [],
      recipe: [],
    },
  ]);
});

test('importing an exported menu brings back the deleted products, but not their options and recipes', async () => {
  // The menu must be read and exported before the deletion, since both are needed afterwards: one
  // to restore from, the other to compare with.
  const menu = await readMenu();
  const file = await ask('menu:exportCatalog');
  await press('Excluir categoria');
  await see('3 produtos e 1 insumo');
  await press('Excluir');
  await see('Selecione uma categoria para ver os produtos');
  expect(await readMenu()).toEqual([]);
  expect(await ask('menu:importCatalog', file)).toEqual({ success: true });
  // The cost price is restored as a plain value. Margherita therefore still has a cost of 2, even
  // though the recipe it came from is gone.
  expect(await readMenu()).toEqual(menu.map((dish) => ({ ...dish, groups: [], recipe: [] })));
});

test('products that the AI reads from photos of a menu are saved after staff have checked them', async () => {
  await press('Importar com IA');
  const area = await page.locator('[role=dialog] label').filter(isSettled).waitHandle();
  // Waiting for the file chooser has to begin before the tap, otherwise the chooser could open
  // unnoticed and the wait would time out.
  const [chooser] = await Promise.all([page.waitForFileChooser(), area.tap()]);
  await chooser.accept([resolve(import.meta.dirname, '../../src/renderer/public/logo-icon.png')]);
  await press('Analisar com IA');
  await press('Excluir Calabresa');
  await page.keyboard.press('Escape'); // must not close the dialog, because the corrections would be lost
  expect(await findBarriers(page)).toEqual([]);
  // The number in the button counts what is left after Calabresa was removed from the results.
  await press('Salvar 2 Itens');
  await see('2 itens importados com sucesso!');
  // Opens the category that the import brought. It stays selected for the tests that follow, and
  // its single product has no photo yet.
  await page.locator('::-p-text(Bebidas)').click();
  await see('Guaraná lata');
  expect(await findBarriers(page)).toEqual([]);
});

test('support staff can unlock their tools with ten clicks on “Analisar com IA” and a security code', async () => {
  // Makes sure that the tool is hidden at first, so that finding it at the end proves the
  // unlocking.
  expect(await page.$$('::-p-aria([name="Gerar Imagens IA"])')).toEqual([]);
  await press('Importar com IA');
  const button = await page.waitForSelector('::-p-aria([name="Analisar com IA"][role="button"])');
  const { x, y } = await button!.clickablePoint();
  // Mouse clicks at a fixed point go out at once, whereas a locator would first wait for the
  // button to be enabled.
  for (let presses = 0; presses < 10; presses++) await page.mouse.click(x, y);
  await fill('Digite a chave de segurança dinâmica de 6 dígitos:', makeSupportModeKey());
  await press('Confirmar');
  await element('Gerar Imagens IA').wait();
});

test('products without a photo get one from the AI when ZarnFood’s support staff press "Gerar Imagens"', async () => {
  await press('Gerar Imagens IA');
  await see('Custo estimado: R$\u00a00,25');
  await press('Gerar Imagens');
  await see('1 imagem(ns) gerada(s) com sucesso!');
  await press('Salvar');
  await see('Alterações salvas e sincronizadas!');
  const drinks = (await ask('menu:getCategories')).find(({ name }) => name === 'Bebidas')!;
  expect(await ask('menu:getProducts', drinks.id)).toMatchObject([
    { imagePath: expect.stringMatching(/^media:/) as string },
  ]);
});

test('a list of a thousand products renders only the visible ones, and staff can scroll to the last one', async () => {
  // sortOrder keeps the products in numeric sequence. Sorted by name, "Produto 999" would be last
  // and not "Produto 1000", which is looked for at the bottom of the list.
  const products = Array.from({ length: 1000 }, (_, index) => ({
    categoryId: 1,
    name: `Produto ${index + 1}`,
    price: 10,
    sortOrder: index,
  }));
  await ask('menu:importCatalog', JSON.stringify({ categories: [{ id: 1, name: 'Estoque antigo' }], products }));
  await page.reload();
  await page.locator('::-p-text(Estoque antigo)').click();
  await see('Produto 1');
  // Elements with data-index are the rendered rows. The limit leaves room for rows just outside
  // the visible part, but is far below 1000.
  expect((await page.$$('[data-index]')).length).toBeLessThan(40);

  await page.$eval('[aria-label="Produtos"]', (table) => table.scrollTo(0, table.scrollHeight));
  await see('Produto 1000');
  expect((await page.$$('[data-index]')).length).toBeLessThan(40);
  // The page itself doesn't scroll, only the table.
  expect(await page.evaluate(() => document.documentElement.scrollHeight - innerHeight)).toBe(0);
});

test('if staff raise a price by a percentage and then type another price, the typed price is saved', async () => {
  const pizza = (await ask('menu:getProducts', await firstCategoryId()))[0]!;
  // Give the product a photo with a web URL, as after a restore from the cloud.
  await ask('menu:updateProduct', { id: pizza.id, imagePath: `${central.url}/foto.png` });
  await page.reload();
  await element(`Selecionar ${pizza.name}`).click();
  // The request arriving at the central server proves that the page loads a photo from a web URL.
  await expect.poll(() => central.requests.some(({ path }) => path === '/foto.png')).toBe(true);

  await press('Reajustar');
  await fill('Valor (%)', '12.5');
  await press('Aplicar Reajuste');
  await press('Reajustar');
  await see('Preços reajustados em memória!');
  // Raising by 12.5% is multiplying by 1.125. A price of 52 would become 58.5, which the dialog
  // shows as "58,50".
  const adjusted = pizza.price * 1.125;
  await press('Editar produto');
  // The dialog shows the adjusted price, which isn't saved yet.
  const typed = await page.waitForSelector('input[name=ifoodPrice]');
  expect(await typed!.evaluate((input) => (input as HTMLInputElement).value)).toBe(
    adjusted.toLocaleString('pt-BR', { minimumFractionDigits: 2 }),
  );
  await typed!.click({ count: 3 });
  await page.keyboard.type('9900');
  await press('Salvar Produto');
  await see('Produto atualizado com sucesso!');
  // The typed 9900 is saved as 99, while the other marketplace price keeps the adjusted value, so
  // saving the dialog stores that one too.
  expect(await ask('menu:getProduct', pizza.id)).toMatchObject({ ifoodPrice: 99, ninefoodPrice: adjusted });
  // Nothing is left to save, so the adjustment can't replace the typed price later.
  await page.waitForSelector('::-p-xpath(//button[. = "Salvar" and @disabled])');
});

test('if staff delete all digits of a product’s price for 99Food, the product has no such price, instead of one of 0', async () => {
  await press('Editar produto');
  await page.locator('input[name=ninefoodPrice]').click({ count: 3 });
  await page.keyboard.type('4900');
  // Four presses remove the four digits just typed and leave the field empty. The previous test
  // saved a price here, so null can't be a leftover.
  for (let digit = 0; digit < 4; digit++) await page.keyboard.press('Backspace');
  await press('Salvar Produto');
  const [product] = await ask('menu:getProducts', await firstCategoryId());
  await expect.poll(() => ask('menu:getProduct', product!.id)).toMatchObject({ ninefoodPrice: null });
});

test('a category that staff drag to a new place in the menu stays there', async () => {
  // Compares the first two categories by name, so the menu needs at least two. Both names are read
  // before the drag, and afterwards they must come back swapped.
  const namesOfTwo = async () => (await ask('menu:getCategories')).slice(0, 2).map(({ name }) => name);
  const [first, second] = await namesOfTwo();
  await press('Edição Rápida');
  await drag(first!, second!);
  await press('Salvar');
  await expect.poll(namesOfTwo).toEqual([second, first]);
});

test('a tap on the right part of a category opens the category, and doesn’t press its invisible "Excluir categoria"', async () => {
  // Picks a category that isn't open: its button has no aria-current. With the open one, the
  // heading would be there before the tap and prove nothing.
  const entry = (await page.waitForSelector('li:has(> button:not([aria-current]))'))!;
  const name = await entry.$eval('[title]', (text) => text.getAttribute('title'));
  const { x, y, width, height } = (await entry.boundingBox())!;
  // Taps 50 pixels from the right edge, at half the height. A touch has no hover that could reveal
  // the delete button beforehand.
  await page.touchscreen.tap(x + width - 50, y + height / 2);
  await expect.poll(() => page.$(`h2[title="${name}"]`), { timeout: 10_000 }).not.toBeNull();
});

test('leaving the menu page with an unsaved change asks whether to save it', async () => {
  const { id: categoryId } = (await ask('menu:getCategories'))[0]!;
  const { id, name } = (await ask('menu:getProducts', categoryId))[0]!;
  // Reloading discards whatever the earlier tests left open or unsaved, so the switch below is the
  // one pending change.
  await page.reload();
  await element(`${name}: ativo`).click();
  await page.locator('a[href="#/orders"]').click();
  await see('O cardápio tem alterações que não foram salvas');
  await press('Salvar');
  // The product was active, so false shows that "Salvar" in the question stored the change before
  // it was lost by leaving.
  await expect.poll(async () => (await ask('menu:getProduct', id))!.available).toBe(false);
});
