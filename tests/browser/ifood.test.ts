/*
 * Tests ZarnFood's work with iFood in a browser, against test servers for iFood and the central
 * service. One restaurant and one page serve the whole run, so the order of the tests matters: the
 * first pairs a store, later ones need that connection, and several handle the same dispute one
 * after the other. The tests operate the page through `press`, `fill` and `see`, and use `ask` to
 * prepare data in the back end or check what it stored. Orders and events are created on the iFood
 * server and reach ZarnFood when a poll calls `lookForNews`.
 */
import type { Invoke } from '@shared/channels';
import { startCentralServer } from '@tests/peers/central-server';
import { startIfood } from '@tests/peers/ifood';
import { actionsOn } from '@tests/support/actions';
import { findBarriers } from '@tests/support/axe';
import { openPage } from '@tests/support/hub';
import { openRestaurant } from '@tests/support/restaurant';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

/**
 * With two stores, pairing can't finish by itself, and staff have to choose one.
 */
const ifood = await startIfood({ stores: 2 });
ifood.pairing.tokensNameStores = false;
const central = await startCentralServer({ ifood });
let page: Page;
let ask: Invoke;

beforeAll(async () => {
  const restaurant = await openRestaurant({
    env: { ZARNFOOD_CENTRAL_URL: central.url, ZARNFOOD_IFOOD_URL: ifood.url },
  });
  ask = restaurant.ask;
  page = await openPage(`${restaurant.hub.url}#/settings?tab=iFood`);
}, 60_000);

afterAll(() => Promise.all([ifood.close(), central.close()]));

/**
 * Takes a function instead of the page, because `page` is still unset when this line runs;
 * `beforeAll` assigns it later.
 */
const { element, fill, press, see, seeToast } = actionsOn(() => page);

test('ZarnFood connects to the iFood store that staff choose after entering the code from iFood’s page', async () => {
  await press('GERAR CÓDIGO DO SISTEMA');
  const link = await page.locator('a[href*="/portal"]').waitHandle();
  // The test fetches the portal page outside the browser, as an owner would open it elsewhere, and
  // takes the authorization code from its text.
  const portal = await (await fetch(await link.evaluate(({ href }) => href))).text();
  await element('Authorization Code Manual (Opcional):').fill(/AUT-\w+/.exec(portal)![0]);
  await press('Parear Unidade Agora');
  await see('Selecione a Loja iFood');
  expect(await findBarriers(page)).toEqual([]);
  // The second store is chosen on purpose: a program that simply took the first one would fail the
  // check of `merchantId`.
  const second = ifood.merchants[1]!;
  await see(second.id);
  await page.locator(`::-p-text(${second.id})`).click();
  await see('Disponível para receber pedidos');
  expect(await ask('ifood:status')).toMatchObject({ connected: true, merchantId: second.id });
});

test('a commission that staff are typing stays in its field when another setting changes at the same time', async () => {
  await press('Contas a Receber Automático', 'switch');
  await fill('Taxa de Comissão (%)', '14,5');
  // The back end changes while "14,5" is typed but not yet saved. The "5" typed next must continue
  // that text and give 14,55. If the field had been refreshed with the stored value, the result
  // would be different.
  await ask('ifood:updateSettings', { settings: { autoConfirm: true } });
  await page.keyboard.type('5');
  // Pressing another field takes the focus away from the commission, which saves it. The comma is
  // stored as a point: 14,55 becomes "14.55".
  await press('Taxa Pag. Online (%)', 'textbox');
  await expect.poll(() => ask('ifood:status')).toMatchObject({ settings: { commissionFeePercent: '14.55' } });
  expect(await findBarriers(page)).toEqual([]);
});

test('a typed commission is saved when staff press Enter, or leave the page with a shortcut', async () => {
  await fill('Taxa de Comissão (%)', '12,5\n');
  await expect.poll(() => ask('ifood:status')).toMatchObject({ settings: { commissionFeePercent: '12.5' } });
  await fill('Taxa de Comissão (%)', '13,5');
  // Ctrl+B leaves the settings without a click elsewhere, so the commission has to be saved
  // although the page closes around the field.
  await page.keyboard.down('Control');
  await page.keyboard.press('b');
  await page.keyboard.up('Control');
  await expect.poll(() => ask('ifood:status')).toMatchObject({ settings: { commissionFeePercent: '13.5' } });
  // Returns to the iFood settings, where the next test expects to start.
  await page.evaluate(() => (location.hash = '/settings?tab=iFood'));
});

test('staff can import iFood’s menu', async () => {
  ifood.catalog.fillWithSample();
  await press('Baixar Catálogo');
  expect(await findBarriers(page)).toEqual([]);
  await press('Apenas Adicionar / Mesclar Novos Itens');
  await seeToast('Cardápio importado do iFood com sucesso!');
  const categories = await ask('menu:getCategories');
  // Allows further categories, because the import was started in the mode that only adds to the
  // existing menu.
  expect(categories.map(({ name }) => name)).toEqual(expect.arrayContaining(['Pizzas', 'Bebidas']));
});

test('uploading our menu adds new dishes to iFood’s menu, except those that iFood doesn’t accept', async () => {
  // Uses the category that the import in the previous test has created.
  const categoryId = (await ask('menu:getCategories')).find(({ name }) => name === 'Pizzas')!.id;
  await ask('menu:createProduct', { categoryId, name: 'Napolitana', price: 48 });
  // The price of 0 makes this the one dish that iFood refuses, which is why the message speaks of
  // one product.
  await ask('menu:createProduct', { categoryId, name: 'Sem preço', price: 0 });
  await press('Subir Catálogo');
  await press('Sim, Subir Novo');
  await page.locator('[role=progressbar]').wait();
  await seeToast('Cardápio enviado, mas o iFood não aceitou 1 produto(s)');
  const names = ifood.catalog.items.map(({ name }) => name);
  // Sorted, so that the order of upload doesn't matter. "Napolitana" is added once, the imported
  // dishes aren't duplicated, and "Sem preço" is missing.
  expect(names.toSorted()).toEqual(['Calabresa', 'Guaraná 2L', 'Margherita', 'Napolitana']);
});

/** Opens the store, so that ZarnFood fetches iFood's new events at once instead of after up to 30 seconds. */
const lookForNews = () => ask('ifood:setMerchantStatus', { operation: 'open' });

/**
 * Opened in the next test and used until the customer's cancellation is accepted, so those tests
 * can't run alone.
 */
let dispute: ReturnType<typeof ifood.orders.openDispute>;

test('staff can enlarge the photo that a customer has sent with a dispute', async () => {
  // Select the test server's first store, because the disputes are opened there. ZarnFood fetches events only for the
  // selected store.
  await ask('ifood:selectMerchant', { merchantId: ifood.merchants[0]!.id });
  const [cold, late] = [ifood.orders.placeOrder(), ifood.orders.placeOrder()];
  dispute = ifood.orders.openDispute(cold.id);
  // The deadline is the present moment, so it has passed by the time the dispute appears on the
  // page.
  const expiresAt = new Date().toISOString();
  ifood.orders.openDispute(late.id, { message: 'Atrasou', handshakeType: 'DELAY', metadata: {}, expiresAt });
  // The comma expression first makes ZarnFood fetch the events and then returns the number of
  // disputes. Each round of the poll repeats both.
  await expect.poll(async () => (await lookForNews(), (await ask('ifood:listDisputes')).length)).toBe(2);

  await page.evaluate(() => (location.hash = '/disputes'));
  await page.locator('button ::-p-text(A pizza chegou fria)').click();
  await page.locator('img[alt="Evidência 1"]').click();
  await page.locator('[role=dialog] img').wait();
  await press('Fechar');
  expect(await findBarriers(page)).toEqual([]);
});

test('staff can still answer a dispute after its deadline, because iFood may accept a late answer', async () => {
  await page.locator('button ::-p-text(Atrasou)').click();
  await page.locator('[role=timer] ::-p-text(0m 00s)').wait();
  await see('PROPOR MAIS TEMPO');
  // Looks for a disabled button with this text. An empty result, after `see` has found the text,
  // means that the button can be pressed.
  expect(await page.$$('button:disabled ::-p-text(PROPOR MAIS TEMPO)')).toEqual([]);
  // Goes back to the first dispute, which the next two tests continue with.
  await page.locator('button ::-p-text(A pizza chegou fria)').click();
});

test('a text that staff have typed for one dispute doesn’t appear in another one', async () => {
  await press('RECUSAR DISPUTA');
  await element('Motivo da recusa').fill('Saiu quente daqui');
  await page.locator('button ::-p-text(Atrasou)').click();
  await see('PROPOR MAIS TEMPO');
  await page.locator('button ::-p-text(A pizza chegou fria)').click();
  await press('RECUSAR DISPUTA');
  expect(await page.$eval('textarea', ({ value }) => value)).toBe('');
  // Closes the refusal without sending it, so the dispute is still unanswered for the next test.
  await press('Cancelar');
});

test('staff can propose a refund to the customer, but none above the amount that iFood allows', async () => {
  await press('PROPOR REEMBOLSO');
  // 20,01 is more than this dispute allows, and only the warning appears. The 15,90 entered next
  // replaces it and is accepted.
  await element('Valor da Proposta (R$)').fill('20,01');
  await see('Valor acima do permitido');
  await fill('Valor da Proposta (R$)', '15,90');
  await press('Confirmar Proposta');
  await seeToast('Proposta de reembolso enviada!');
  await see('Aguardando resposta do cliente');
  // iFood gets the amount in cents and as a text: 15,90 becomes "1590". The list of answers must
  // hold exactly this one, so the refused amount was never sent.
  const amount = { value: '1590', currency: 'BRL' };
  expect(dispute.answers).toEqual([{ action: 'alternative', body: { type: 'REFUND', metadata: { amount } } }]);
});

test('staff can still accept a customer’s cancellation request after the customer has refused the refund that staff offered instead', async () => {
  ifood.orders.settleDispute(dispute.id, 'REJECTED');
  // The 1 is ZarnFood's own number for the first dispute, whereas `dispute.id` is the one that
  // iFood uses.
  await expect
    .poll(async () => (await lookForNews(), (await ask('ifood:getDispute', 1))?.status))
    .toMatch(/REJECTED_BY/);
  await see('O cliente recusou sua proposta. Envie uma nova proposta');
  await press('ACEITAR (SELECIONAR MOTIVO)');
  await press('Outros Motivos', 'radio');
  // Delays one answer by 1.5 seconds. Without the delay, the response could arrive before the test
  // sees the buttons disabled.
  ifood.behave(`/order/v1.0/disputes/${dispute.id}/accept`, { slow: 1500 }, 1);
  await press('Confirmar Aceite');
  // Closes the form while the acceptance is still on its way, which brings the buttons for another
  // answer back into view.
  await press('Cancelar');
  await page.waitForSelector('button:disabled ::-p-text(RECUSAR DISPUTA)'); // no second answer while one is being sent
  await seeToast('Resposta enviada com sucesso!');
  // The next dispute must not open by itself, or staff might press one of its buttons by mistake.
  await see('Seleção de Negociação');
  // Accepting the customer's request must also cancel the order in ZarnFood, and only that one
  // order.
  expect((await ask('orders:list', { search: '', status: ['cancelled'] })).length).toBe(1);
});

test('if iFood asks for the customer’s delivery code, an order can’t be marked as delivered without it', async () => {
  const order = ifood.orders.placeOrder();
  ifood.orders.sendEvent(order.id, 'DELIVERY_DROP_CODE_REQUESTED', { handshakeValidationType: 'CODE' });
  // ZarnFood gives orders its own ids, so the order is found by `externalId`, where iFood's id is
  // kept. `stored` reads it afresh at each call.
  const stored = async () => (await ask('orders:list', {})).find(({ externalId }) => externalId === order.id);
  await expect
    .poll(async () => (await lookForNews(), await stored()))
    .toMatchObject({ handshakeValidationType: 'CODE' });
  const { id } = (await stored())!;
  // The order is moved on in the back end, so that the orders page offers the button that finishes
  // a delivery.
  await ask('orders:updateStatus', { id, status: 'delivering' });

  await page.evaluate(() => (location.hash = '/orders'));
  await press(`FINALIZAR pedido ${id}`);
  await element('Código').click();
  // The line break presses Enter, which submits the code. The wrong code must leave the order in
  // "delivering".
  await page.keyboard.type('0000\n');
  await see('Código inválido');
  expect((await stored())?.status).toBe('delivering');
  // The field still has the focus, so staff can correct the code.
  for (let digit = 0; digit < 4; digit++) await page.keyboard.press('Backspace');
  await page.keyboard.type(`${order.deliveryCode}\n`);
  await seeToast('Código de entrega validado com sucesso!');
  await expect.poll(async () => (await ask('orders:get', id))?.status).toBe('delivered');
});

test('an order returns to the kitchen display if iFood refuses its cancellation', async () => {
  const order = ifood.orders.placeOrder();
  const stored = async () => (await ask('orders:list', {})).find(({ externalId }) => externalId === order.id);
  await expect.poll(async () => (await lookForNews(), (await stored())?.status)).toBe('confirmed');
  const { id } = (await stored())!;
  await page.evaluate(() => (location.hash = '/kitchen'));
  // A card with a button means that the kitchen still works on the order. The same wait at the end
  // shows that the order has really come back.
  await page.locator(`#pedido-${id} button`).wait();

  ifood.orders.refusesCancellations = true;
  // ZarnFood marks the order as cancelled before iFood has decided. The refusal arrives later as
  // an event, and fetching it restores "confirmed".
  await ask('orders:cancel', { id, reason: 'Acabou a massa' });
  await page.locator(`#pedido-${id} ::-p-text(PEDIDO CANCELADO)`).wait();
  await expect.poll(async () => (await lookForNews(), (await stored())?.status)).toBe('confirmed');
  await page.locator(`#pedido-${id} button`).wait();
});
