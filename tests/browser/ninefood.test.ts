import type { Invoke } from '@shared/channels';
import { startCentralServer } from '@tests/peers/central-server';
import { startNinefood } from '@tests/peers/ninefood';
import { actionsOn } from '@tests/support/actions';
import { findBarriers } from '@tests/support/axe';
import { openPage } from '@tests/support/hub';
import { openRestaurant } from '@tests/support/restaurant';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

const ninefood = await startNinefood({ stores: 2 });
const central = await startCentralServer({ ninefood });
let page: Page;
let ask: Invoke;

beforeAll(async () => {
  const restaurant = await openRestaurant({
    env: { ZARNFOOD_CENTRAL_URL: central.url, ZARNFOOD_99FOOD_URL: ninefood.url },
  });
  ask = restaurant.ask;
  page = await openPage(`${restaurant.hub.url}#/settings?tab=99Food`);
}, 60_000);

afterAll(() => Promise.all([ninefood.close(), central.close()]));

const { press, see, seeToast } = actionsOn(() => page);

test('an owner who has two stores at 99Food chooses the one to pair with ZarnFood', async () => {
  await press('CONECTAR COM 99FOOD');
  const link = await page.locator('a[href*="/autorizar"]').waitHandle();
  expect(await findBarriers(page)).toEqual([]);
  await fetch(await link.evaluate(({ href }) => href));
  await press('CONFIRMAR VINCULAÇÃO');
  await see('Lojas encontradas na sua conta 99Food:');
  expect(await findBarriers(page)).toEqual([]);
  const { name, shopId } = ninefood.pairing.shops[1]!;
  await press(`Vincular Loja ${name}`);
  await seeToast(`Loja ${name} conectada com sucesso!`);
  await see('Disponível para receber pedidos');
  expect(await ask('99food:status')).toMatchObject({ connected: true, shopId });
});

test('if 99Food refuses a changed setting, staff see the reason and can try again', async () => {
  ninefood.behave('/v1/shop/shop/setconfirmmethod', { status: 200, body: { errno: 7, errmsg: 'Indisponível' } }, 1);
  await press('Tablet Oficial (BAPP)');
  await seeToast('Erro ao alterar método de confirmação: Erro 99Food: [7] Indisponível');
  await press('Tablet Oficial (BAPP)');
  await seeToast('Método alterado para: App (BAPP)');
  await page.reload();
  await page.locator('[aria-pressed=true] ::-p-text(Tablet Oficial)').wait();
  expect(await findBarriers(page)).toEqual([]);
});

test('staff can import 99Food’s menu', async () => {
  ninefood.catalog.fillWithSample();
  await press('Baixar Catálogo');
  await press('Apenas Adicionar / Mesclar Novos Itens');
  await seeToast('Catálogo baixado com sucesso! 2 categorias e 3 produtos importados/atualizados.');
  await see('Nunca sincronizado');
  expect(await ask('menu:getCategories')).toHaveLength(2);
});

test('a new dish reaches 99Food when staff repeat a failed upload of the menu', async () => {
  ninefood.behave('/v3/item/item/upload', { status: 200, body: { errno: 9, errmsg: 'Em manutenção' } });
  const categoryId = (await ask('menu:getCategories')).find(({ name }) => name === 'Lanches')!.id;
  await ask('menu:createProduct', { categoryId, name: 'Misto Quente', price: 12.9 });
  await press('Subir Catálogo');
  await press('Sim, Subir Novo');
  await seeToast('Erro 99Food: [9] Em manutenção');
  ninefood.behave('/v3/item/item/upload', 'ok');
  await press('Subir Catálogo');
  await press('Sim, Subir Novo');
  await seeToast('Cardápio sincronizado na 99Food com sucesso (API v3)!');
  await page.locator('dd ::-p-text(/20)').wait();
  const dishes = ninefood.catalog.menu.items.filter((item) => item.is_sold_separately);
  expect(dishes.map(({ item_name: name, price }) => [name, price])).toContainEqual(['Misto Quente', 1290]);
});

test('staff can refuse a customer’s refund request', async () => {
  const order = ninefood.orders.placeOrder();
  ninefood.orders.askFor('refund', order.id, 'Faltou o suco');
  // Open the store, so that ZarnFood fetches 99Food's events at once instead of after up to ten seconds.
  await ask('99food:setMerchantStatus', { operation: 'open' });
  await page.evaluate(() => (location.hash = '/disputes'));
  await page.locator('button ::-p-text(Faltou o suco)').click();
  await press('RECUSAR DISPUTA');
  await page.locator('textarea').fill('O suco foi junto');
  await press('Confirmar Recusa');
  await seeToast('Resposta enviada com sucesso!');
  expect(order.answers).toMatchObject([{ order_id: order.id, agree: false, reason: 'O suco foi junto' }]);
  expect(await ask('99food:countPendingDisputes')).toEqual({ pending: 0, resolvedUnread: 0 });
});
