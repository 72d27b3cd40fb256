/*
 * Tests the kitchen display, mostly with orders that are created and changed directly in the back
 * end, as if by another device. The tests share one hub and one page, on which the display stays
 * open from the first test on, so they take most of their orders out of the queue before they end.
 * `openWithoutEvents` opens a second display that hears nothing from the hub, to show how the
 * display copes when it has to find changes by itself.
 */
import type { Invoke } from '@shared/channels';
import type { OrderStatus } from '@shared/types/values';
import { actionsOn, isSettled } from '@tests/support/actions';
import { findBarriers } from '@tests/support/axe';
import { type Hub, openPage } from '@tests/support/hub';
import { openRestaurant } from '@tests/support/restaurant';
import type { Page } from 'puppeteer-core';
import { beforeAll, expect, test } from 'vitest';

let hub: Hub;
let page: Page;
let ask: Invoke;

beforeAll(async () => {
  ({ hub, ask } = await openRestaurant());
  // No cash register is opened in these tests, so its control is switched off before the first
  // sale.
  await ask('restaurant:update', { useCashControl: false });
  page = await openPage(hub.url);
}, 60_000);

/**
 * Creates the order as "confirmed", which puts it straight into the kitchen's queue, and returns
 * its id for `cardOf`, `move` and `statusOf`.
 */
async function sell(productName: string): Promise<number> {
  const items = [{ productId: null, productName, unitPrice: 40, quantity: 1 }];
  const order = { source: 'counter', orderType: 'pickup', status: 'confirmed', subtotal: 40, total: 40 } as const;
  return (await ask('orders:create', { order, items })).orderId;
}

const move = (id: number, status: OrderStatus) => ask('orders:updateStatus', { id, status });
const statusOf = async (id: number) => (await ask('orders:get', id))?.status;
const openKitchen = (on: Page) => actionsOn(() => on).open('/kitchen');
const see = (on: Page, text: string) => actionsOn(() => on).see(text);
const cardOf = (id: number) => `#pedido-${id}`;

test('on the kitchen display, a double click on an order’s button moves the order only one step', async () => {
  await openKitchen(page);
  await see(page, 'Nenhum pedido na fila');
  const id = await sell('Pizza');
  await see(page, 'Novo pedido recebido!');
  await see(page, '1 pedidos ativos');
  expect(await findBarriers(page)).toEqual([]);

  const other = await sell('Lasanha');
  // A locator searches anew for each action, so it still finds the button after the card has been
  // drawn again with another label.
  const button = page.locator(`${cardOf(id)} button`);
  const otherButton = page.locator(`${cardOf(other)} button`);
  // "Lasanha" came last, so by the time its button has settled, the one of the earlier order has
  // had longer to do so.
  await otherButton.filter(isSettled).wait();
  await button.click({ count: 2, delay: 100 });
  await see(page, 'MARCAR COMO PRONTO');
  // This press is ignored, because the button has just got another meaning. The other order's button reacts at once.
  await button.click();
  await otherButton.click();
  await expect.poll(() => statusOf(other)).toBe('preparing');
  // The double click and the extra press together moved the order from "confirmed" to "preparing"
  // only, one step for three clicks.
  expect(await statusOf(id)).toBe('preparing');
  // Once settled, both buttons accept a click again. Both orders become ready and leave the queue.
  for (const each of [button, otherButton]) await each.filter(isSettled).click();
  await see(page, 'Nenhum pedido na fila');
  expect(await statusOf(id)).toBe('ready');
});

test('an order that is cancelled during preparation stays on the kitchen display, marked as cancelled', async () => {
  const id = await sell('Lasanha');
  // The card must be on the display before the cancellation, because a display keeps only an order
  // that it was already showing.
  await page.locator(cardOf(id)).wait();
  await move(id, 'cancelled');
  await see(page, `Pedido #${String(id).padStart(4, '0')} foi CANCELADO no POS!`);
  await page.locator(`${cardOf(id)} ::-p-text(PEDIDO CANCELADO)`).wait();
  expect(await page.$$('article button')).toEqual([]);
});

test('a cancelled order doesn’t appear twice on the kitchen display when an outdated order list arrives late', async () => {
  const cancelled = await sell('Nhoque');
  await page.locator(cardOf(cancelled)).wait();
  // Lets order lists be read from the hub at once but holds back their delivery until the
  // "release" event. A list that was read before the cancellation then arrives after it.
  await page.evaluate(() => {
    const bridge = window.desktop!;
    const { invoke } = bridge;
    const held = new Promise((resolve) => addEventListener('release', resolve, { once: true }));
    bridge.invoke = (async (channel, ...args) => {
      const answer = await invoke(channel, ...args);
      if (channel === 'orders:list') await held;
      return answer;
    }) as typeof invoke;
  });
  // The new order makes the display load the list again, and that answer is now held.
  const other = await sell('Ravioli');
  await see(page, 'recebido');
  await move(cancelled, 'cancelled');
  await page.locator(`${cardOf(cancelled)} ::-p-text(PEDIDO CANCELADO)`).wait();
  await page.evaluate(() => dispatchEvent(new Event('release')));
  // This card can only come from the held list, so its appearance proves that the outdated list
  // has been applied before the cards are counted.
  await page.locator(cardOf(other)).wait();
  expect(await page.$$eval(cardOf(cancelled), (cards) => cards.length)).toBe(1);
  await move(other, 'cancelled');
});

/** Opens a kitchen display that isn't told about changes, as if its connection for events were broken. */
async function openWithoutEvents(): Promise<Page> {
  const tablet = await openPage(hub.url);
  // Replaced before the kitchen opens, because the display subscribes at that point. `on` has to
  // return a function, since callers expect one for unsubscribing.
  await tablet.evaluate(() => (window.desktop!.on = () => () => {}));
  await openKitchen(tablet);
  return tablet;
}

test('the kitchen display shows new orders even if the hub’s live notifications don’t reach it', async () => {
  const tablet = await openWithoutEvents();
  await see(tablet, 'Nenhum pedido na fila');
  const id = await sell('Risoto');
  // Without events, the display must ask for the orders itself, so the wait is longer than for a
  // notification.
  await expect.poll(async () => (await tablet.$$(cardOf(id))).length, { timeout: 15_000 }).toBe(1);
  await move(id, 'delivered');
});

test('staff see an error if they press an order’s button on the kitchen display after the order was delivered', async () => {
  const id = await sell('Risoto');
  const tablet = await openWithoutEvents();
  await tablet.locator(cardOf(id)).wait();
  // The tablet doesn't hear of the delivery, so its card still offers the button for a confirmed
  // order.
  await move(id, 'delivered');
  await tablet.locator(`${cardOf(id)} button`).click();
  await see(tablet, 'Erro ao avançar o pedido: O status deste pedido já tinha mudado. Atualize a tela e confira.');
  await see(tablet, 'Nenhum pedido na fila');
  // The late press was refused: the order didn't go back to an earlier status.
  expect(await statusOf(id)).toBe('delivered');
});
