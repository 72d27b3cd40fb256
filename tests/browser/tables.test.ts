import type { Invoke } from '@shared/channels';
import { actionsOn } from '@tests/support/actions';
import { findBarriers } from '@tests/support/axe';
import { openPage } from '@tests/support/hub';
import { openRestaurant } from '@tests/support/restaurant';
import type { KeyInput, Page } from 'puppeteer-core';
import { beforeAll, expect, test } from 'vitest';

let page: Page;
let ask: Invoke;

const PIZZA = { productId: null, productName: 'Pizza de calabresa', unitPrice: 30, quantity: 1 };
const CRUST = { name: 'Borda de catupiry', price: 4, quantity: 1 };

beforeAll(async () => {
  const restaurant = await openRestaurant();
  ask = restaurant.ask;
  await ask('restaurant:update', { name: 'Pão & Café', serviceFeePercent: 10 });
  await ask('cash:open', { pin: '1234', initialFloat: 0 });
  const { id: categoryId } = await ask('menu:createCategory', { name: 'Bebidas' });
  await ask('menu:createProduct', { categoryId, name: 'Cola', price: 6.5, needsPreparation: false });
  await ask('tables:generate', 12);
  page = await openPage(restaurant.hub.url);
}, 60_000);

const { element, field, open, press, pressKeys, pressWithControl, see, seeControl, seeFocus } = actionsOn(() => page);

/** Opens a table with the keyboard: its number selects its card, Enter opens it. */
async function goTo(number: KeyInput): Promise<void> {
  await page.waitForSelector('[role=dialog]', { hidden: true });
  await pressKeys(number, 'Enter');
  await page.locator(`[role=dialog] h2 ::-p-text(Mesa ${number})`).wait();
}

test(
  'guests who have paid a part of their bill and then change tables pay only the rest',
  { timeout: 60_000 },
  async () => {
    await open('/tables');
    await seeControl('Mesa 5, Disponível');
    expect(await findBarriers(page)).toEqual([]);
    await goTo('5');
    await press('Novo Pedido');
    await field('Buscar produto... (Ctrl+F)').fill('cola');
    await pressKeys('Enter');
    await seeControl('Quantidade de Cola');
    await pressWithControl('Enter');
    await seeControl('Mesa 5, Ocupada, R$\u00a06,50, 0min');
    await goTo('5');

    // While the table is open on the screen, a waiter adds another order.
    await ask('tables:addOrder', { tableNumber: 5, items: [{ ...PIZZA, extras: [CRUST] }], discount: 3 });
    await see('A conta desta mesa mudou');
    await press('Atualizar');
    await see('Consumo da Mesa (2 itens)');
    expect(await findBarriers(page)).toEqual([]);

    // One guest pays a third of the pizza. The cashier presses the button twice, but only one payment is recorded.
    await press('Fechar Conta');
    await see('R$ 41,25');
    await seeFocus('Valor Recebido');
    await pressKeys('p', 'i', '3', 'ArrowDown', 'Space');
    await see('R$ 9,16');
    expect(await findBarriers(page)).toEqual([]);
    await page.$eval('[role=dialog] [type=submit]', async (button) => {
      (button as HTMLElement).click();
      while (!document.body.textContent.includes('Restam 2 de 3')) await new Promise(requestAnimationFrame);
      (button as HTMLElement).click();
    });
    await see('Restam 2 de 3 partes');
    // The first payment has used up the whole discount.
    await see('R$ 32,09');
    expect((await ask('orders:list')).filter(({ isBillPayment }) => isBillPayment)).toMatchObject([{ total: 9.16 }]);

    await press('Voltar');
    await see('Pago: 1/3');
    await page.locator('li ::-p-text(Cola)').wait();
    await page.focus('[aria-label="Devolver item"]');
    await pressKeys('Enter');
    await press('Confirmar Devolução');
    await see('Informe o motivo da devolução');
    await field('Motivo da Devolução (Obrigatório)').fill('Veio quente');
    expect(await findBarriers(page)).toEqual([]);
    await press('Confirmar Devolução');
    await see('Consumo da Mesa (1 itens)');
    await page.waitForSelector('textarea', { hidden: true });
    await pressWithControl('Enter'); // works although the focused button is gone
    await seeFocus('Valor Recebido');
    await press('Voltar');

    await press('Dividir');
    await see('Cada pessoa paga');
    await pressKeys('Escape'); // closes the table with all its dialogs
    await page.waitForSelector('[role=dialog]', { hidden: true });
    await page.locator('[data-number="5"]').click();
    await press('Transferir');
    await element('7 Livre').click();
    await press('Transferir para Mesa 7');
    await seeControl('Mesa 5, Disponível');

    await goTo('7');
    await press('Fechar Conta');
    await see('R$ 24,94');
    await seeFocus('Valor Recebido');
    await page.keyboard.type('2000');
    await see('Faltam');
    await see('R$ 4,94');
    await field('Valor Recebido').click();
    await page.keyboard.type('3000'); // replaces the first amount
    await see('Troco a devolver');
    await pressKeys('Enter');
    await see('Troco: R$ 5,06');
    await press('Liberar Mesa');
    await seeControl('Mesa 7, Disponível');

    const register = await ask('cash:current', { full: true });
    expect(register).toMatchObject({ totalSales: 34.1, expectedCash: 24.94 });
  },
);

test('by keyboard, staff take two guests’ payments as typed, and Enter among the items pays nothing', async () => {
  const beers = { ...PIZZA, productName: 'Cerveja', unitPrice: 10, quantity: 4 };
  await ask('tables:addOrder', { tableNumber: 9, items: [PIZZA, beers] });
  await page.locator('[data-number="9"]').click();
  await see('Consumo da Mesa (2 itens)');
  await pressWithControl('Enter');
  await seeFocus('Valor Recebido');
  await page.click('[aria-label="Quantidade de Cerveja"]', { count: 2 });
  await pressKeys('Backspace', '0', ',', '5', 'Enter', 'i', 'Space', 'Enter');
  await pressWithControl('Enter');
  await pressKeys('p', 'Enter');

  await see('R$ 71,50');
  await page.waitForSelector('[role=dialog][aria-busy]', { hidden: true });
  await pressKeys('i', 'd', '2', 'i', 'd');
  await page.keyboard.type('20000');
  await pressKeys('i', 'd', 'Enter'); // the letter must not replace the amount
  await see('Troco: R$ 128,50');
  const payments = (await ask('orders:list')).filter(
    ({ tableNumber, isBillPayment }) => tableNumber === 9 && isBillPayment,
  );
  expect(payments.map(({ paymentMethod, total }) => [paymentMethod, total])).toEqual([
    ['cash', 71.5],
    ['pix', 5.5],
  ]);
  await pressKeys('Escape');
});

test('a table’s order is refused while the register is closed, and can be sent after the register was opened', async () => {
  const closeRegister = () => ask('cash:close', { pin: '1234', countedCash: 0, countedCard: 0, countedPix: 0 });
  await closeRegister();
  await open('/tables');
  await element('Mesa 3, Disponível').click();
  await press('Novo Pedido');
  await see('O caixa está fechado. Abra o caixa para realizar vendas.');
  await seeFocus('PIN');
  await page.keyboard.type('1234\n');
  await press('ABRIR CAIXA AGORA');
  await see('Caixa aberto com sucesso!');
  await press('Novo Pedido');
  await field('Buscar produto... (Ctrl+F)').fill('cola');
  await pressKeys('Enter');
  await seeControl('Quantidade de Cola');

  await closeRegister();
  await pressWithControl('Enter');
  await see('não há uma sessão aberta');
  await open('/orders');
  await see('O pedido da mesa 3 não foi enviado');
  await ask('cash:open', { pin: '1234' });
  await press('Recuperar');
  await seeControl('Quantidade de Cola');
  await pressWithControl('Enter');
  await see('Pedido enviado com sucesso!');
  expect(await ask('tables:getOrders', 3)).toMatchObject([{ total: 6.5 }]);
});

test('a new table can be renamed', async () => {
  await open('/settings?tab=Mesas');
  await press('Adicionar Mesa');
  await press('Editar mesa 13');
  await field('Identificador (Label)').click({ count: 3 });
  await page.keyboard.type('Varanda');
  expect(await findBarriers(page)).toEqual([]);
  await pressKeys('Enter');
  await see('Varanda');
});

test('a table with open orders can’t be removed', async () => {
  await ask('tables:addOrder', { tableNumber: 2, items: [PIZZA] });
  await page.$$eval('[aria-label=Remover]', ([, second]) => (second as HTMLElement).click());
  await page.locator('[role=dialog] ::-p-aria([name="Remover"])').click();
  await see('Mesa possui pedidos abertos');
  expect((await ask('tables:list')).map(({ number }) => number)).toContain(2);
});

test('staff can save the QR codes of chosen tables as pictures in a ZIP file', async () => {
  await press('Gerar QR Codes');
  await press('Nenhuma');
  await press('13');
  expect(await findBarriers(page)).toEqual([]);
  const archive = page.evaluate(
    () =>
      new Promise<string>((found) => {
        URL.createObjectURL = (file) => {
          void (file as Blob).text().then(found);
          return '#';
        };
      }),
  );
  await press('Gerar e Baixar 1 Imagens (ZIP)');
  expect(await archive).toContain('Totens_Mesas_10x15cm/Mesa_13.png');
});

test('a table that staff drag on the map stays at its new place', async () => {
  await open('/tables');
  await element('Mapa').click();
  await press('Editar Layout');
  const handle = await element('Mover a mesa 13').waitHandle();
  const { x, y } = await handle.clickablePoint();
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + 30, y + 200, { steps: 3 });
  await expect.poll(() => handle.clickablePoint()).toEqual({ x: x + 30, y: y + 200 });
  await page.mouse.up();
  expect(await findBarriers(page)).toEqual([]);
  await press('Salvar Layout');
  await seeControl('Editar Layout');
  const table = (await ask('tables:list')).find(({ number }) => number === 13);
  expect(table).toMatchObject({ label: 'Varanda', posX: 390, posY: 360 });
});
