import { join } from 'node:path';

import type { Invoke } from '@shared/channels';
import type { CreateOrderRequest } from '@shared/channels/orders';
import { ACTIVE_STATUSES } from '@shared/utils/order-flow';
import { actionsOn } from '@tests/support/actions';
import { findBarriers } from '@tests/support/axe';
import { type Hub, openPage } from '@tests/support/hub';
import { openRestaurant } from '@tests/support/restaurant';
import Database from 'better-sqlite3';
import type { Page } from 'puppeteer-core';
import { beforeAll, expect, test } from 'vitest';

let hub: Hub;
let page: Page;
let ask: Invoke;

beforeAll(async () => {
  ({ hub, ask } = await openRestaurant());
  await ask('cash:open', { pin: '1234', initialFloat: 100 });
  page = await openPage(`${hub.url}#/orders`);
  await page.locator('::-p-xpath(//h1[.="Pedidos"])').wait();
}, 60_000);

async function createOrder(order: Partial<CreateOrderRequest['order']> = {}): Promise<number> {
  const items = [{ productId: null, productName: 'Pizza Calabresa', unitPrice: 42.5, quantity: 1 }];
  const sale = { source: 'counter', orderType: 'pickup', subtotal: 42.5, total: 42.5 } as const;
  return (await ask('orders:create', { items, order: { ...sale, ...order } })).orderId;
}

const stored = (id: number) => ask('orders:get', id);
const { press, seeControl, seeToast } = actionsOn(() => page);
/** Waits until the order's card has disappeared from the board. */
const isGone = (id: number) =>
  page.waitForFunction((name) => !document.querySelector(`[aria-label="${name}"]`), {}, `Abrir pedido ${id}`);

test('staff can move a pickup order through all steps on the order board, and take the payment at the end', async () => {
  const id = await createOrder({ externalCustomerName: 'João' });
  if ((await stored(id))?.status === 'new') await press(`CONFIRMAR pedido ${id}`);
  await press(`PREPARAR pedido ${id}`);
  await press(`PRONTO pedido ${id}`);
  await press(`RETIRADO pedido ${id}`);

  await seeControl('Receber Pagamento');
  expect(await findBarriers(page)).toEqual([]);
  await page.locator('::-p-aria([name="Desconto"])').fill('2,50');
  await page.locator('::-p-aria([name="Valor Recebido"])').fill('50,00');
  await page.locator('::-p-text(Troco a devolver)').wait();
  expect(await page.$$eval('[role=dialog] output', (sums) => sums.map(({ textContent }) => textContent))).toEqual([
    expect.stringMatching(/40,00$/),
    expect.stringMatching(/10,00$/),
  ]);
  await page.keyboard.press('Enter');
  await isGone(id);
  expect(await stored(id)).toMatchObject({ status: 'delivered', paymentStatus: 'paid', total: 40, discount: 2.5 });

  await press('Histórico de Pedidos');
  await page.locator(`tr ::-p-text(#${id})`).click();
  await seeControl('Linha do Tempo');
  expect(await findBarriers(page)).toEqual([]);
  await page.keyboard.press('Escape');
  await page.waitForFunction(() => document.querySelectorAll('[role=dialog]').length === 1);
  await page.keyboard.press('Escape');
});

test('an order that staff cancel disappears from the board', async () => {
  const id = await createOrder({ orderType: 'delivery', paymentStatus: 'paid', paymentMethod: 'pix' });
  await press(`Abrir pedido ${id}`);
  await press('Cancelar Pedido');
  await page.locator('::-p-text(devolva R$\u00a042,50 ao cliente)').wait();
  await page.locator('textarea').fill('Cliente desistiu');
  await press('Confirmar Cancelamento');
  await isGone(id);
  expect(await stored(id)).toMatchObject({ status: 'cancelled', cancelReason: 'Cliente desistiu' });
});

test('staff see an error if they move an order to its next step after it was cancelled in another window', async () => {
  const id = await createOrder({ orderType: 'delivery' });
  await press(`Abrir pedido ${id}`);
  await seeControl('Linha do Tempo');
  await ask('orders:cancel', { id, reason: 'No outro caixa' });
  await page.locator('::-p-xpath(//button[contains(., "Avançar para")])').click();
  await seeToast('O status deste pedido já tinha mudado. Atualize a tela e confira.');
  await seeControl('Linha do Tempo');
  expect((await stored(id))?.status).toBe('cancelled');
  await page.keyboard.press('Escape');
});

test('if an order’s card has just moved under the mouse pointer, a click on it is ignored, but a key press is not', async () => {
  const older = await createOrder({ status: 'new' });
  const newer = await createOrder({ status: 'new' });
  await seeControl(`CONFIRMAR pedido ${older}`);
  await seeControl(`CONFIRMAR pedido ${newer}`);
  await page.evaluate(async (first) => {
    const button = document.querySelector<HTMLElement>(`[aria-label="CONFIRMAR pedido ${first}"]`)!;
    const { left, top } = button.getBoundingClientRect();
    button.click();
    while (button.isConnected) await new Promise(requestAnimationFrame);
    const under = document.elementFromPoint(left + 5, top + 5)!;
    under.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }));
  }, newer);
  await seeControl(`PREPARAR pedido ${newer}`);
  expect((await stored(older))?.status).toBe('new');
  // A key press is never ignored, even right after the card has moved: it always applies to the focused card.
  await page.focus(`[aria-label="CONFIRMAR pedido ${older}"]`);
  await page.keyboard.press('Enter');
  await seeControl(`PREPARAR pedido ${older}`);
  for (const id of [older, newer]) await ask('orders:cancel', { id, reason: 'Teste' });
  await isGone(older);
  await isGone(newer);
});

/** Creates a delivery order that is paid on delivery, and opens the payment dialog that appears when it is delivered. */
async function openPaymentOnDelivery(): Promise<number> {
  const id = await createOrder({ orderType: 'delivery', status: 'delivering', paymentMethod: 'card_delivery' });
  await press(`Abrir pedido ${id}`);
  await press('Avançar para Entregue');
  await seeControl('Receber Pagamento');
  return id;
}

test('an unpaid delivery order can’t be finished without a payment method', async () => {
  const id = await openPaymentOnDelivery();
  await press('Confirmar Recebimento');
  await seeToast('Escolha a forma de pagamento');
  expect(await stored(id)).toMatchObject({ status: 'delivering', paymentStatus: 'pending' });
  await page.reload();
  await ask('orders:cancel', { id, reason: 'Teste' });
  await isGone(id);
});

test('an order that was just paid in another window can’t be paid again', async () => {
  const id = await openPaymentOnDelivery();
  await ask('orders:pay', { id, paymentMethod: 'pix' });
  await page.locator('::-p-aria([name="Dinheiro"][role="radio"])').click();
  await press('Confirmar Recebimento');
  await seeToast('já foi pago');
  expect(await stored(id)).toMatchObject({ paymentMethod: 'pix' });
  await press(`FINALIZAR pedido ${id}`);
  await isGone(id);
});

test('a new order appears quickly on the order board even if 200 other orders are open', async () => {
  const database = new Database(join(hub.dataFolder, 'restaurante.db'));
  const addOrder = database.prepare(`INSERT INTO orders (source, order_type, status) VALUES ('ifood', 'delivery', ?)`);
  for (let count = 0; count < 200; count++) addOrder.run(ACTIVE_STATUSES[count % ACTIVE_STATUSES.length]);
  database.close();
  const seeCards = (count: number) =>
    page.waitForFunction((wanted) => document.querySelectorAll('article').length === wanted, {}, count);
  await page.reload();
  await seeCards(200);
  expect(await findBarriers(page)).toEqual([]);

  // A new order must appear quickly. The limit is generous, because other tests may slow down this computer.
  const start = Date.now();
  const id = await createOrder({ externalCustomerName: 'Último Cliente' });
  await seeControl(`Abrir pedido ${id}`);
  expect(Date.now() - start).toBeLessThan(10_000);

  await page.locator('input[aria-label^="Buscar por cliente"]').fill('Último');
  await seeCards(1);
  await press('Limpar busca');
  await seeCards(201);
});
