import { mkdtempSync } from 'node:fs';
import { join } from 'node:path';

import { tabPath } from '@renderer/pages/Settings/tab-path';
import { actionsOn } from '@tests/support/actions';
import { openPage, startHub } from '@tests/support/hub';
import { openRestaurant, type Restaurant } from '@tests/support/restaurant';
import { SerialPrinter } from '@tests/support/serial-printer';
import type { Page } from 'puppeteer-core';
import { beforeAll, expect, test } from 'vitest';

const device = new SerialPrinter();
const dataFolder = mkdtempSync(join(process.env.ZARNFOOD_DATA!, 'hub-'));
let restaurant: Restaurant;
let page: Page;

beforeAll(async () => {
  restaurant = await openRestaurant({ dataFolder });
  const { ask } = restaurant;
  await ask('cash:open', { pin: '1234' });
  await ask('ai:updateConfig', { global_auto_print: 'all', global_auto_print_kitchen: true });
  await ask('printer:saveSettings', { portPath: device.path });
  page = await openPage(`${restaurant.hub.url}#${tabPath('Impressão')}`);
}, 60_000);

const { see } = actionsOn(() => page);

async function sell(): Promise<void> {
  const items = [{ productId: null, productName: 'Pizza', unitPrice: 40, quantity: 1 }];
  const order = { orderType: 'pickup', subtotal: 40, total: 40, paymentMethod: 'pix' } as const;
  expect(await restaurant.ask('pos:finalize', { order, items })).toMatchObject({ success: true });
}

/** The headings of the printed receipts and kitchen tickets, in the order in which they were printed. */
const papers = () => device.paper.match(/(PEDIDO: |COZINHA )#\d+/g) ?? [];
const PATIENCE = { timeout: 15_000 };

test('orders that arrive while the printer is off are printed exactly once later, even if ZarnFood restarts meanwhile', async () => {
  await device.plugIn();
  await page.locator('::-p-aria([name="Conectar"])').click();
  await see('Impressora conectada!');

  await sell();
  const first = ['PEDIDO: #0001', 'COZINHA #1'];
  await expect.poll(papers, PATIENCE).toEqual(first);

  await device.pullOut();
  await expect.poll(() => restaurant.ask('printer:status'), PATIENCE).toEqual({ connected: false });
  await sell();
  const bell = await page.waitForSelector('[aria-label^="Notificações"]');
  await bell!.evaluate((button) => (button as HTMLElement).click());
  await see('Cupom #2, cozinha #2: Impressora principal nao conectada');
  await sell();

  await restaurant.hub.kill();
  await device.plugIn();
  const { url } = await startHub({ dataFolder });
  const second = [...first, 'PEDIDO: #0002', 'COZINHA #2', 'PEDIDO: #0003', 'COZINHA #3'];
  await expect.poll(papers, { timeout: 30_000 }).toEqual(second);

  page = await openPage(`${url}#/orders`);
  await page.locator('::-p-text(#2)').click();
  await page.locator('::-p-aria([name="Imprimir Cozinha"])').click();
  await expect.poll(papers, PATIENCE).toEqual([...second, 'COZINHA #2']);
}, 90_000);
