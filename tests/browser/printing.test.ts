import { tabPath } from '@renderer/pages/Settings/tabs';
import type { Invoke } from '@shared/channels';
import { openPage } from '@tests/support/hub';
import { openRestaurant } from '@tests/support/restaurant';
import { SerialPrinter } from '@tests/support/serial-printer';
import type { Page } from 'puppeteer-core';
import { beforeAll, expect, test } from 'vitest';

const device = new SerialPrinter();
let page: Page;
let ask: Invoke;

beforeAll(async () => {
  const restaurant = await openRestaurant();
  ask = restaurant.ask;
  await ask('cash:open', { pin: '1234' });
  await ask('ai:updateConfig', { global_auto_print: 'all', global_auto_print_kitchen: true });
  await ask('printer:saveSettings', { portPath: device.path });
  page = await openPage(`${restaurant.hub.url}#${tabPath('Impressão')}`);
}, 60_000);

const see = (text: string) => page.locator(`::-p-text(${text})`).wait();

async function sell(): Promise<void> {
  const items = [{ productId: null, productName: 'Pizza', unitPrice: 40, quantity: 1 }];
  const order = { orderType: 'pickup', subtotal: 40, total: 40, paymentMethod: 'pix' } as const;
  expect(await ask('pos:finalize', { order, items })).toMatchObject({ success: true });
}

/** Which papers came out, in their order. */
const papers = () => device.paper.match(/(PEDIDO: |COZINHA )#\d+/g) ?? [];
const PATIENCE = { timeout: 15_000 };

test('sales go on while the printer is gone; each paper comes out once, and later ones once it is back', async () => {
  await device.plugIn();
  await page.locator('::-p-aria([name="Conectar"])').click();
  await see('Impressora conectada!');

  await sell();
  const first = ['PEDIDO: #0001', 'COZINHA #1'];
  await expect.poll(papers, PATIENCE).toEqual(first);

  await sell();
  await expect.poll(papers, PATIENCE).toEqual([...first, 'PEDIDO: #0002']);
  // The kitchen's ticket waits for the receipt to be cut.
  await device.pullOut();
  await sell();
  const bell = await page.waitForSelector('[aria-label^="Notificações"]');
  await bell!.evaluate((button) => (button as HTMLElement).click());
  await see('Pedido #2: Impressora principal nao conectada');
  await see('Pedido #3: Impressora principal nao conectada');

  await device.plugIn();
  await sell();
  await ask('printer:printOrder', { orderId: 2, type: 'kitchen' });
  await expect.poll(papers, PATIENCE).toEqual([...first, 'PEDIDO: #0002', 'PEDIDO: #0004', 'COZINHA #4', 'COZINHA #2']);
}, 60_000);
