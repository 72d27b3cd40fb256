import { setTimeout as sleep } from 'node:timers/promises';

import type { ChannelName, Invoke } from '@shared/channels';
import type { OrderStatus } from '@shared/types/values';
import { formatMoney } from '@shared/utils/money';
import { actionsOn } from '@tests/support/actions';
import { findBarriers } from '@tests/support/axe';
import { type Hub, openPage } from '@tests/support/hub';
import { openRestaurant } from '@tests/support/restaurant';
import type { KeyInput, Page } from 'puppeteer-core';
import { beforeAll, expect, test } from 'vitest';

let hub: Hub;
let page: Page;
let ask: Invoke;
let burgerId: number;
let colaId: number;

beforeAll(async () => {
  ({ hub, ask } = await openRestaurant());
  await ask('restaurant:update', { deliveryFee: 7.5 });
  await fillMenu();
  page = await openPage(hub.url);
  page.setDefaultTimeout(15_000);
}, 60_000);

async function fillMenu(): Promise<void> {
  const { id: categoryId } = await ask('menu:createCategory', { name: 'Lanches' });
  const counted = { categoryId, manageStock: true, stockQuantity: 10 };
  const doneness = { name: 'Ponto da carne', minSelections: 1, required: true };
  const burger = await ask('menu:createProduct', {
    ...counted,
    name: 'X-Açaí',
    price: 24.9,
    extraGroups: [{ ...doneness, items: [{ name: 'Ao ponto' }, { name: 'Bem passada', price: 1.1 }] }],
    extras: [{ name: 'Bacon', price: 5, maxQuantity: 3 }],
  });
  burgerId = burger.id;
  colaId = (await ask('menu:createProduct', { ...counted, name: 'Cola', price: 6.5, needsPreparation: false })).id;
}

const { field, open, press, pressKeys, pressWithControl, see, seeControl, seeFocus, type } = actionsOn(() => page);

/**
 * Presses "Recuperar" in a toast. The pointer is moved over the toast first, so that it neither moves nor disappears.
 */
async function recover(): Promise<void> {
  await page.locator('::-p-aria([name="Recuperar"][role="button"])').hover();
  await press('Recuperar');
}

const SEARCH = 'Buscar produto... (Ctrl+F)';

/** Waits until the named field has the focus without a click, types the text, and presses the keys. */
async function typeInto(name: string, text: string, ...keys: KeyInput[]): Promise<void> {
  await seeFocus(name);
  await type(text, ...keys);
}

const stockOf = async (productId: number) => (await ask('menu:getProduct', productId))?.stockQuantity;
const stock = async () => [await stockOf(burgerId), await stockOf(colaId)];

const loseNextAnswer = (channel: ChannelName) =>
  page.evaluate((lost) => {
    const desktop = window.desktop!;
    const { invoke } = desktop;
    desktop.invoke = async (asked, ...args) => {
      const answer = await invoke(asked, ...args);
      if (asked !== lost) return answer;
      desktop.invoke = invoke;
      throw new Error('Sem resposta');
    };
  }, channel);

async function until(orderId: number, status: OrderStatus): Promise<void> {
  await expect.poll(async () => (await ask('orders:get', orderId))?.status, { timeout: 15_000 }).toBe(status);
}

test('a counter sale can be entered and paid by keyboard', { timeout: 60_000 }, async () => {
  await open('/orders');
  await press('ABRIR CAIXA');
  await typeInto('PIN', '1234', 'Enter');
  await see('Identificado como: Ana');
  await typeInto('Fundo de Troco (R$)', '10000', 'Enter');
  await seeControl('FECHAR CAIXA');

  // The search finds "Açaí" without its accents.
  await press('Novo Pedido');
  await press('Balcão');
  await typeInto(SEARCH, 'acai', 'Enter');
  await see('Selecione pelo menos 1 opção');
  expect(await findBarriers(page)).toEqual([]);
  await pressKeys('ArrowRight', 'Space', 'Tab');
  await typeInto('Bacon', '2', 'Enter');
  await seeControl('Quantidade de X-Açaí');
  await typeInto(SEARCH, 'cola', 'Enter');
  await seeControl('Quantidade de Cola');
  await typeInto(SEARCH, 'cola', 'Enter');
  await see(formatMoney(49));
  await field('Desconto').fill('450');
  expect(await findBarriers(page)).toEqual([]);
  await pressWithControl('Enter');
  await typeInto('Valor Recebido', '5000');
  await see(formatMoney(5.5));
  await pressKeys('Enter', 'Enter');
  await see(`Troco: ${formatMoney(5.5)}`);
  await seeControl('Abrir pedido 1');
  await page.waitForFunction(() => document.activeElement?.textContent === 'Novo Pedido');
  const sold = await ask('orders:list');
  expect(sold).toMatchObject([
    { total: 44.5, discount: 4.5, changeFor: 50, paymentMethod: 'cash', paymentStatus: 'paid' },
  ]);
  expect(await stock()).toEqual([9, 8]);
});

test('typing 0 as a dish’s quantity takes only this dish out of the cart', async () => {
  await open('/pos');
  await typeInto(SEARCH, 'cola', 'Enter');
  await seeControl('Quantidade de Cola');
  await typeInto(SEARCH, 'acai', 'Enter');
  await see('Selecione pelo menos 1 opção');
  await pressKeys('ArrowRight', 'Space', 'Enter');
  await typeInto(SEARCH, ''); // waits until the closed dialog has returned the focus
  await field('Quantidade de Cola').click({ count: 3 });
  await pressKeys('0', 'Tab');
  await page.waitForSelector('[aria-label="Quantidade de Cola"]', { hidden: true });
  expect(await page.$('[aria-label="Quantidade de X-Açaí"]')).not.toBeNull();
  await open('/orders');
});

test('an order from the counter can be prepared in the kitchen and then handed to the customer', async () => {
  const kitchen = await openPage(`${hub.url}#/kitchen`);
  const inKitchen = actionsOn(() => kitchen);
  await inKitchen.see('Bem passada');
  await inKitchen.press('INICIAR PREPARO');
  await inKitchen.press('MARCAR COMO PRONTO');
  await press('RETIRADO pedido 1');
  await until(1, 'delivered');
  expect(await stock()).toEqual([9, 8]); // the goods left the stock when they were sold, and not a second time
});

test('a cancelled sale changes neither the stock nor the register’s sums', async () => {
  await open('/pos');
  // Search for the name only in the products' cards, because a toast about the last sale may contain it, too.
  await page.locator('[data-tile] ::-p-text(Cola)').click();
  await seeControl('Quantidade de Cola');
  await press('RECEBER E FINALIZAR');
  await page.locator('::-p-aria([name="Pix"][role="radio"])').click();
  await press('Confirmar Recebimento');
  await press('Abrir pedido 2');
  await press('Cancelar Pedido');
  await press('Confirmar Cancelamento');
  await until(2, 'cancelled');
  expect(await stock()).toEqual([9, 8]);
  expect(await ask('cash:current', { full: true })).toMatchObject({ totalSales: 44.5, expectedCash: 144.5 });
});

test('staff who close the register see how much cash is missing', async () => {
  await ask('cash:saveSettings', { cashBlindMode: false });
  await press('FECHAR CAIXA');
  await typeInto('PIN', '1234', 'Enter');
  await typeInto('Dinheiro em Mãos (R$)', '14400', 'Enter');
  await press('CONFIRMAR FECHAMENTO');
  await see('Conferência Detalhada');
  await see(formatMoney(-0.5));
  await press('Concluir');
  expect(await ask('cash:history')).toMatchObject([{ difference: -0.5 }]);
});

test('an unfinished delivery sale shows the customer’s current address when staff reopen it', async () => {
  await open('/pos?type=delivery');
  await typeInto(SEARCH, 'cola', 'Enter');
  await seeControl('Quantidade de Cola');
  await pressWithControl('Enter');
  await typeInto('Cliente para Entrega', '11 98765-4321');
  await press('+ CADASTRAR NOVO CLIENTE');
  await field('Nome').fill('José');
  expect(await findBarriers(page)).toEqual([]);
  await field('Endereço (Obrigatório para Entrega)').fill('Rua das Flores, 12');
  await pressKeys('Enter');
  await see('Rua das Flores, 12');
  await press('Trocar cliente');
  await page.keyboard.type('98765');
  await page.locator('li ::-p-text(José)').click();

  await press('REGISTRAR ENTREGA');
  await press('Confirmar Recebimento');
  await see('não há uma sessão aberta');
  await press('Cancelar');
  await page.waitForSelector('[role=dialog]', { hidden: true });
  await pressKeys('Escape');
  const { id } = (await ask('customers:list', { search: 'José' })).data[0]!;
  await ask('customers:update', { id, addresses: JSON.stringify([{ street: 'Rua Nova, 7', default: true }]) });
  await recover();
  await see('Rua Nova, 7');
});

test('if the connection breaks during a sale, trying again creates no second order, even if a price has changed meanwhile', async () => {
  await ask('cash:open', { pin: '1234' });
  await loseNextAnswer('pos:finalize');
  await press('REGISTRAR ENTREGA');
  await press('Confirmar Recebimento');
  await see('Sem resposta');
  await ask('menu:updateProduct', { id: colaId, price: 7 });
  await press('Cancelar');
  await page.waitForSelector('[role=dialog]', { hidden: true });
  await pressKeys('Escape');
  await recover();
  await see('Rua Nova, 7');
  await press('REGISTRAR ENTREGA');
  await press('Confirmar Recebimento');
  await seeControl('Abrir pedido 3');
  const [delivery] = await ask('orders:list');
  expect(delivery).toMatchObject({ id: 3, total: 14, deliveryFee: 7.5, paymentStatus: 'pending' });
  expect(delivery!.customer!.name).toBe('José');
  expect(delivery!.addressSnapshot).toContain('Rua Nova, 7');
});

test('staff who leave the sale page while an order is being sent still see the message that it was sent', async () => {
  await ask('tables:generate', 1);
  await open('/pos?mode=table&table=1&origin=/tables');
  await typeInto(SEARCH, 'cola', 'Enter');
  await seeControl('Quantidade de Cola');
  const isTold = see('Pedido enviado com sucesso!');
  await page.evaluate(() => {
    (document.querySelector('[title="Ctrl+Enter"]') as HTMLElement).click();
    dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
    location.hash = '/customers';
  });
  await isTold;
  await seeControl('Novo Cliente');
  expect(await page.evaluate(() => [location.hash, document.body.innerText.includes('Recuperar')])).toEqual([
    '#/customers',
    false,
  ]);
  expect(await ask('tables:getOrders', 1)).toHaveLength(1);
});

test('if a notification moves under the mouse pointer just before a click, the click doesn’t close it', async () => {
  await open('/pos?mode=table&table=1&origin=/tables');
  await typeInto(SEARCH, 'cola', 'Enter');
  await seeControl('Quantidade de Cola');
  await pressKeys('Escape');
  await see('O pedido da mesa 1 não foi enviado');
  await open('/pos');
  await page.waitForSelector('[data-tile]');
  const cross = (await page.$('[data-sonner-toast]:has([data-action]) [data-close-button]'))!;
  const placeBefore = await cross.evaluate((button) => button.getBoundingClientRect().left);
  const strayPress = cross.evaluate(async (button, before) => {
    while (button.getBoundingClientRect().left === before) await new Promise(requestAnimationFrame);
    button.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1 }));
  }, placeBefore);
  await pressWithControl('Enter');
  await strayPress;
  await recover();
  await seeControl('Quantidade de Cola');
  expect(await page.evaluate(() => location.hash)).toContain('table=1');
});

test('staff can’t confirm a payment by accident with a double click or by holding the Enter key', async () => {
  await open('/pos');
  await page.locator('[data-tile] ::-p-text(Cola)').click();
  await seeControl('Quantidade de Cola');
  await page.focus('::-p-xpath(//button[contains(., "RECEBER E FINALIZAR")])');
  for (let held = 0; held < 1000; held += 50) {
    await page.keyboard.down('Enter');
    await sleep(50);
  }
  await page.keyboard.up('Enter');
  const confirm = await page.waitForSelector('[role=dialog] button[type=submit]');
  const pressAfter = (ms: number) =>
    confirm!.evaluate((button, passed) => {
      let isTaken = false;
      button.closest('form')!.addEventListener('submit', () => (isTaken = true), { once: true });
      button.closest<HTMLElement>('[data-moved-at]')!.dataset.movedAt = String(performance.now() - passed);
      button.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1 }));
      return isTaken;
    }, ms);
  expect([await pressAfter(600), await pressAfter(800)]).toEqual([false, true]);
});
