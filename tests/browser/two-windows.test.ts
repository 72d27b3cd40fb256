import type { Invoke } from '@shared/channels';
import { actionsOn } from '@tests/support/actions';
import { openPage } from '@tests/support/hub';
import { openRestaurant } from '@tests/support/restaurant';
import type { Page } from 'puppeteer-core';
import { beforeAll, expect, test } from 'vitest';

/** The window in which each test edits a record. */
let page: Page;
/** Sends requests as if a second window changed the same record meanwhile. */
let ask: Invoke;

beforeAll(async () => {
  const restaurant = await openRestaurant();
  ask = restaurant.ask;
  page = await openPage(restaurant.hub.url);
}, 60_000);

const { fill, open, openSettings, press, see } = actionsOn(() => page);
const valueOf = (selector: string) => page.$eval(selector, (field) => (field as HTMLInputElement).value);

test('saving the restaurant’s name keeps the phone number and the opening hours that another window has changed meanwhile', async () => {
  const day = { open: '18:00', close: '23:00', active: true };
  const week = Object.fromEntries(['seg', 'ter', 'qua', 'qui', 'sex', 'sab', 'dom'].map((name) => [name, day]));
  await ask('restaurant:update', { name: 'Cantina', addressZip: '01310100', openingHours: JSON.stringify(week) });
  await openSettings('Restaurante');
  await page.locator('input[name=name]').fill('Cantina da Ana');
  await press('Domingo: aberto', 'switch');

  const meanwhile = { ...week, seg: { ...day, active: false } };
  await ask('restaurant:update', { phone: '1133330000', openingHours: JSON.stringify(meanwhile) });
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('input[name=phone]')?.value !== '');
  expect(await valueOf('input[name=name]')).toBe('Cantina da Ana');
  await press('Salvar Dados do Restaurante');
  await see('Configurações do restaurante salvas');

  const saved = (await ask('restaurant:get'))!;
  expect(saved).toMatchObject({ name: 'Cantina da Ana', phone: '1133330000' });
  expect(JSON.parse(saved.openingHours)).toEqual({ ...meanwhile, dom: { ...day, active: false } });
});

test('saving the service fee keeps the delivery fees that another window has changed meanwhile', async () => {
  await ask('digitalMenu:saveDeliveryConfig', { mode: 'fixed', fee: 7, zones: [{ bairro: 'Centro', taxa: 4 }] });
  await openSettings('Operações');
  await fill('Taxa de Serviço (%)', '12');
  await ask('digitalMenu:saveDeliveryConfig', { fee: 9, zones: [{ bairro: 'Savassi', taxa: 6 }] }, 'changes');
  await ask('restaurant:update', { minOrderValue: 20 });
  await press('Salvar Configurações de Operação');
  await see('Configurações de operações e entrega salvas');

  expect(await ask('restaurant:get')).toMatchObject({ serviceFeePercent: 12, minOrderValue: 20, deliveryFee: 9 });
  expect(await ask('digitalMenu:getDeliveryConfig')).toMatchObject({
    fee: 9,
    zones: [{ bairro: 'Centro' }, { bairro: 'Savassi' }],
  });
});

test('a bill shown in one window is updated when the service fee changes in another window', async () => {
  await ask('cash:open', { pin: '1234', initialFloat: 0 });
  await ask('tables:generate', 5);
  const pizza = { productId: null, productName: 'Pizza', unitPrice: 50, quantity: 1 };
  await ask('tables:addOrder', { tableNumber: 5, items: [pizza] });
  await open('/tables');
  await press('Mesa 5, Ocupada, R$\u00a050,00, 0min');
  await page.locator('::-p-text(Fechar Conta)').click();
  await see('Serviço (12%)');
  await ask('restaurant:update', { serviceFeePercent: 10 });
  await see('Serviço (10%)');
  expect(await page.$$eval('[role=dialog]', (dialogs) => dialogs.at(-1)!.textContent)).toContain('55,00');
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
});

test('if two windows each switch off a different coupon, both coupons stay off', async () => {
  const coupon = { type: 'fixed', value: 5, minOrder: 0, maxDiscount: 0, description: '', active: true } as const;
  await ask('digitalMenu:saveCoupons', [
    { ...coupon, id: '1', code: 'SEXTOU' },
    { ...coupon, id: '2', code: 'NATAL' },
  ]);
  await openSettings('Cardápio Digital');
  await see('2 de 2 ativos');
  await ask('digitalMenu:saveCoupons', [{ id: '1', active: false }], 'changes');
  await see('1 de 2 ativos');
  await page.locator('::-p-xpath(//tr[contains(., "NATAL")]//button[. = "Ativo"])').click();
  await see('0 de 2 ativos');
  expect((await ask('digitalMenu:getCoupons')).map(({ active }) => active)).toEqual([false, false]);
});

test('a team member who was deactivated in one window stays inactive when another window renames them', async () => {
  const added = await ask('comanda:addWaiter', { name: 'Rui', pin: '4321' });
  if (!added.success) throw new Error(added.error);
  await openSettings('Equipe & Comanda');
  await press('Editar Rui');
  await fill('Nome do Colaborador', 'Rui Lima');
  await ask('comanda:updateWaiter', { id: added.id, data: { active: false } });
  await press('Salvar Acesso');
  await see('Membro da equipe atualizado');
  expect((await ask('comanda:listWaiters')).at(-1)).toMatchObject({ name: 'Rui Lima', active: false });
});

test('saving the register’s settings doesn’t undo a change to the cash report’s settings that was made in another window', async () => {
  await openSettings('Caixa');
  await press('Modo Cego no Fechamento', 'switch');
  await ask('cash:saveSettings', { cashReportConfig: { showChannels: true } });
  await press('Salvar Configurações');
  await see('Configurações salvas!');
  expect(await ask('cash:getSettings')).toMatchObject({
    cashBlindMode: false,
    cashReportConfig: { showChannels: true, showExpenses: true },
  });
});

test('saving a dish’s description keeps the price and the options that another window has changed meanwhile', async () => {
  const { id: categoryId } = await ask('menu:createCategory', { name: 'Pizzas' });
  const { id } = await ask('menu:createProduct', {
    categoryId,
    name: 'Calabresa',
    price: 40,
    extraGroups: [{ name: 'Massa', items: [{ name: 'Fina', price: 0 }] }],
  });
  await open('#/menu');
  await press('Editar produto');
  await fill('Descrição', 'Com cebola');
  await ask('menu:updateProduct', { id, price: 45, extraGroups: [{ name: 'Borda', items: [] }] }, 'changes');
  await press('Salvar Produto');
  await see('Produto atualizado com sucesso!');
  expect(await ask('menu:getProduct', id)).toMatchObject({
    description: 'Com cebola',
    price: 45,
    extraGroups: [{ name: 'Massa', items: [{ name: 'Fina' }] }, { name: 'Borda' }],
  });
});

test('when a customer’s address is changed in another window, an open delivery sale shows the new address at once', async () => {
  const [old, current] = ['Rua Velha', 'Rua Nova'].map((street) => ({ street, number: '1' }));
  const { id } = await ask('customers:create', { phone: '11987654321', name: 'Bia', addresses: JSON.stringify([old]) });
  await open('#/pos?type=delivery');
  await fill('Cliente para Entrega', 'Bia');
  await page.locator('li ::-p-text(Bia)').click();
  await see('Rua Velha');
  await ask('customers:update', { id, addresses: JSON.stringify([current]) });
  await see('Rua Nova');
  expect(await page.$$('::-p-text(Rua Velha)')).toEqual([]);
});

test('if the customer of an open delivery sale is deleted in another window, staff must choose a customer again', async () => {
  const [customer] = (await ask('customers:list', { search: 'Bia' })).data;
  await ask('customers:delete', customer!.id);
  expect(await page.waitForSelector('::-p-aria([name="Cliente para Entrega"][role="textbox"])')).toBeTruthy();
});
