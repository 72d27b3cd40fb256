import type { Channels, Events } from '@shared/channels';
import type { Product } from '@shared/types/records';
import { findBarriers } from '@tests/support/axe';
import { type Hub, openPage, startHub } from '@tests/support/hub';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

let hub: Hub;
let page: Page;
let pizza: Product;

beforeAll(async () => {
  hub = await startHub();
  page = await openPage(hub.url);
  const account = { email: 'ana@exemplo.com', password: 'segredo' };
  await ask('auth:registerAdmin', { ...account, name: 'Ana', pin: '1234', isRegister: false });
  const { token, user } = await ask('auth:login', account);
  await ask('store:set', 'token', token);
  await ask('store:set', 'user', user);
  await ask('cash:open', { pin: '1234' });
  const { id: categoryId } = await ask('menu:createCategory', { name: 'Pizzas' });
  pizza = await ask('menu:createProduct', { categoryId, name: 'Portuguesa', price: 40 });
  for (let sold = 0; sold < 50; sold++) await sell();
  await page.reload();
  await open('/customers');
  await page.waitForSelector('aside');
}, 60_000);

afterAll(() => hub?.stop());

/** Asks the back end as the screens do. */
const ask = <C extends keyof Channels>(channel: C, ...args: Parameters<Channels[C]>) =>
  page.evaluate(
    (name, given) => (window.desktop!.invoke as (...request: unknown[]) => Promise<unknown>)(name, ...given),
    channel,
    args,
  ) as Promise<Awaited<ReturnType<Channels[C]>>>;

const sell = () =>
  ask('orders:create', {
    order: { source: 'whatsapp', orderType: 'pickup', subtotal: 40, total: 40 },
    items: [{ productId: pizza.id, productName: pizza.name, unitPrice: 40, quantity: 1 }],
    silent: true,
  });

const open = (path: string) => page.evaluate((hash) => void (location.hash = hash), path);
const element = (name: string) => page.locator(`::-p-aria([name="${name}"])`);
const see = (text: string) => page.locator(`::-p-text(${text})`).wait();
const isOn = (name: string) =>
  page.$eval(`[role=switch][aria-label="${name}"]`, (control) => control.getAttribute('aria-checked') === 'true');

/** They may lie over what is pressed next. */
async function closeToasts(): Promise<void> {
  await page.$$eval('[aria-label="Fechar aviso"]', (buttons) =>
    buttons.forEach((each) => (each as HTMLElement).click()),
  );
  await page.waitForFunction(() => !document.querySelector('[data-sonner-toast]'));
}

/** Puts other answers in the back end's place, and lets the test send its events, from the next page with a layout on. */
async function standIn(answers: { [C in keyof Channels]?: ReturnType<Channels[C]> }): Promise<void> {
  await page.evaluate((given) => {
    const desktop = window.desktop!;
    const { invoke, on } = desktop;
    const heard: [string, (payload: never) => void][] = [];
    desktop.invoke = ((channel: keyof Channels, ...args: never) =>
      channel in given ? Promise.resolve(given[channel]) : invoke(channel, ...args)) as typeof invoke;
    desktop.on = (event, callback) => {
      heard.push([event, callback]);
      return on(event, callback);
    };
    Object.assign(window, {
      send: (event: string, payload: never) =>
        heard.filter(([name]) => name === event).forEach(([, callback]) => callback(payload)),
    });
  }, answers);
  await open('/kitchen');
  await page.waitForSelector('aside', { hidden: true });
  await open('/customers');
  await page.waitForSelector('aside');
}

const send = <E extends keyof Events>(event: E, payload: Events[E]) =>
  page.evaluate(
    (name, given) => (window as unknown as { send: (event: string, payload: unknown) => void }).send(name, given),
    event,
    payload,
  );

test('an order is counted, announced and kept under the bell until somebody looks', async () => {
  await sell();
  await see('Novo Pedido #51');
  await element('Expandir menu').click();
  await page.locator('aside a[href="#/orders"] ::-p-text(51)').wait();
  expect(await findBarriers(page)).toEqual([]);
  await page.keyboard.press('Escape');

  await closeToasts();
  await element('Notificações (1 não lidas)').click();
  await see('Notificações Recentes');
  await element('Notificações').wait();
  expect(await findBarriers(page)).toEqual([]);
  await element('Limpar').click();
  await see('Nenhuma notificação');
  await page.keyboard.press('Escape');
});

test('a quick switch shows what the back end has, also after a refusal', async () => {
  await element('Configuração Rápida').click();
  await element('Auto-confirmar Pedidos').click();
  await see('Configuração atualizada');
  expect((await ask('ai:getConfig')).global_auto_confirm).toBe(true);
  expect(await isOn('Auto-confirmar Pedidos')).toBe(true);
  await page.keyboard.press('Escape');

  await closeToasts();
  await standIn({ 'ai:updateConfig': { success: false, error: 'Banco ocupado' } });
  await element('Configuração Rápida').click();
  await element('Auto-confirmar Pedidos').click();
  await see('Erro ao atualizar configuração');
  await page.waitForSelector('[aria-label="Auto-confirmar Pedidos"][aria-checked=true]');
  await page.keyboard.press('Escape');
  await closeToasts();
});

test('the keyboard finds a product and goes there', async () => {
  await page.keyboard.down('Control');
  await page.keyboard.press('k');
  await page.keyboard.up('Control');
  await see('Ponto de Venda');
  expect(await findBarriers(page)).toEqual([]);
  await page.keyboard.press('ArrowUp');
  await page.waitForSelector('[role=option][data-highlighted] ::-p-text(Configurações)');
  await page.keyboard.type('portug');
  await page.waitForSelector('[role=option][data-highlighted] ::-p-text(Portuguesa)');
  await page.keyboard.press('Enter');
  await page.waitForFunction(() => location.hash.startsWith('#/menu'));
});

test('the channels say how they stand, and a pause reaches the back end', async () => {
  await page.locator('header ::-p-text(Cardápio ON)').click();
  await element('Desconectar / Pausar Cardápio').click();
  await see('Cardápio Pausado');
  expect(await ask('digitalMenu:getStatus')).toEqual({ active: false });

  await page.locator('header ::-p-text(iFood OFF)').click();
  await element('Ir para Configurações').click();
  await page.waitForFunction(() => location.hash === '#/settings?tab=iFood');
});

test('a pass of the menu shows until it ends, and a newer one stays', async () => {
  await standIn({});
  await send('ifood:syncProgress', { inProgress: false, success: false });
  await element('Visualizar Erro').click();
  await see('Erro interno desconhecido');
  expect(await findBarriers(page)).toEqual([]);
  await element('Fechar').click();
  await send('ifood:syncProgress', { inProgress: true, current: 3, total: 7 });
  await see('43%');
  // The first pass's row would have left by now.
  await new Promise((resolve) => setTimeout(resolve, 5200));
  await see('3 de 7');
});

test('a team member is only offered to sign out; the administrator changes their name', async () => {
  await element('Perfil de Ana admin').click();
  await page.locator('input[autocomplete=name]').fill('Ana Lima');
  expect(await findBarriers(page)).toEqual([]);
  await element('Salvar Alterações').click();
  await see('Dados atualizados com sucesso!');
  await page.keyboard.press('Escape');
  await element('Perfil de Ana Lima admin').wait();

  await standIn({ 'auth:validateToken': { valid: true, user: { id: 1, name: 'Rui', email: '', role: 'cashier' } } });
  await element('Perfil de Rui cashier').click();
  await element('Desconectar / Sair').wait();
  expect(await page.$('[role=dialog] input')).toBeNull();
  await element('Desconectar / Sair').click();
  await page.waitForFunction(() => location.hash === '#/login');
  expect(await ask('store:get', 'token')).toBeFalsy();
});
