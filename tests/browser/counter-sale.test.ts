import type { Channels } from '@shared/channels';
import type { OrderStatus } from '@shared/types/values';
import { formatMoney } from '@shared/utils/money';
import { findBarriers } from '@tests/support/axe';
import { type Hub, openPage, startHub } from '@tests/support/hub';
import type { KeyInput, Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

let hub: Hub;
let page: Page;
let burgerId: number;
let colaId: number;

beforeAll(async () => {
  hub = await startHub();
  page = await openPage(hub.url);
  page.setDefaultTimeout(5_000);
  const account = { email: 'ana@exemplo.com', password: 'segredo' };
  await ask('auth:registerAdmin', { ...account, name: 'Ana', pin: '1234', isRegister: false });
  const { token, user } = await ask('auth:login', account);
  await ask('store:set', 'token', token);
  await ask('store:set', 'user', user);
  await ask('restaurant:update', { deliveryFee: 7.5 });
  await fillMenu();
  await page.reload();
}, 60_000);

afterAll(() => hub?.stop());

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

/** Asks the back end as the screens do. */
const ask = <C extends keyof Channels>(channel: C, ...args: Parameters<Channels[C]>) =>
  page.evaluate(
    (name, given) => (window.desktop!.invoke as (...request: unknown[]) => Promise<unknown>)(name, ...given),
    channel,
    args,
  ) as Promise<Awaited<ReturnType<Channels[C]>>>;

const open = (path: string, on = page) => on.evaluate((hash) => void (location.hash = hash), path);
/** Presses what a toast may lie over for a moment. */
async function press(name: string, on = page): Promise<void> {
  const button = await on.locator(`::-p-aria([name="${name}"][role="button"])`).waitHandle();
  await button.evaluate((element) => (element as HTMLElement).click());
}
const see = (text: string, on = page) => on.locator(`::-p-text(${text})`).wait();
const field = (name: string) => page.locator(`::-p-aria([name="${name}"][role="textbox"])`);

/** Types into whatever has the focus, as a cashier does who never looks for the mouse. */
async function type(text: string, ...keys: KeyInput[]): Promise<void> {
  await page.keyboard.type(text);
  for (const key of keys) await page.keyboard.press(key);
}

async function pressWithControl(key: KeyInput): Promise<void> {
  await page.keyboard.down('Control');
  await page.keyboard.press(key);
  await page.keyboard.up('Control');
}

const stockOf = async (productId: number) => (await ask('menu:getProduct', productId))?.stockQuantity;
const stock = async () => [await stockOf(burgerId), await stockOf(colaId)];

async function until(orderId: number, status: OrderStatus): Promise<void> {
  await expect.poll(async () => (await ask('orders:get', orderId))?.status).toBe(status);
}

test('an evening at the counter ends right to the cent', { timeout: 60_000 }, async () => {
  await open('/orders');
  await press('ABRIR CAIXA');
  await see('Identifique-se');
  await type('1234', 'Enter');
  await see('Identificado como: Ana');
  await type('10000', 'Enter');
  await see('Caixa aberto com sucesso!');

  // By keyboard alone, and without the accent, as it is typed in a hurry.
  await press('Novo Pedido');
  await press('Balcão');
  await see('O carrinho está vazio');
  await type('acai', 'Enter');
  await see('Selecione pelo menos 1 opção');
  expect(await findBarriers(page)).toEqual([]);
  await type('', 'ArrowRight', 'Space', 'Tab');
  await type('2', 'Enter');
  await see('X-Açaí adicionado');
  await type('cola', 'Enter');
  await see('Cola adicionado');
  await type('cola', 'Enter');
  await see(formatMoney(49));
  await field('Desconto').fill('450');
  expect(await findBarriers(page)).toEqual([]);
  await pressWithControl('Enter');
  await type('5000');
  await see(formatMoney(5.5));
  await type('', 'Enter', 'Enter');
  await see('Pedido enviado com sucesso!');
  const sold = await ask('orders:list');
  expect(sold).toMatchObject([
    { total: 44.5, discount: 4.5, changeFor: 50, paymentMethod: 'cash', paymentStatus: 'paid' },
  ]);
  expect(await stock()).toEqual([9, 8]);

  const kitchen = await openPage(`${hub.url}#/kitchen`);
  await see('Bem passada', kitchen);
  await press('INICIAR PREPARO', kitchen);
  await press('MARCAR COMO PRONTO', kitchen);
  await press('RETIRADO pedido 1');
  await until(1, 'delivered');

  // By finger: a drink, which is ready at once, and its customer goes away.
  await open('/pos');
  await page.locator('::-p-text(Cola)').click();
  await press('RECEBER E FINALIZAR');
  await page.locator('::-p-aria([name="Pix"][role="radio"])').click();
  await press('Confirmar Recebimento');
  await press('Abrir pedido 2');
  await press('Cancelar Pedido');
  await press('Confirmar Cancelamento');
  await until(2, 'cancelled');
  expect(await stock()).toEqual([9, 8]);
  expect(await ask('cash:current', { full: true })).toMatchObject({ totalSales: 44.5, expectedCash: 144.5 });

  await ask('cash:saveSettings', { cashBlindMode: false });
  await press('FECHAR CAIXA');
  await type('1234', 'Enter');
  await see('Total Informado');
  await type('14400', 'Enter');
  await press('CONFIRMAR FECHAMENTO');
  await see('Conferência Detalhada');
  await see(formatMoney(-0.5));
  await press('Concluir');
});

test('a refused sale keeps its cart, and one that was left by mistake comes back', async () => {
  await open('/pos?type=delivery');
  await see('O carrinho está vazio');
  await type('cola', 'Enter');
  await field('Cliente para Entrega').fill('11 98765-4321');
  await press('+ CADASTRAR NOVO CLIENTE');
  await field('Nome').fill('José');
  expect(await findBarriers(page)).toEqual([]);
  await field('Endereço (Obrigatório para Entrega)').fill('Rua das Flores, 12');
  await type('', 'Enter');
  await see('Rua das Flores, 12');

  await press('REGISTRAR ENTREGA');
  await press('Confirmar Recebimento');
  await see('não há uma sessão aberta');
  await press('Cancelar');
  await page.waitForSelector('[role=dialog]', { hidden: true });
  await type('', 'Escape');
  await press('Recuperar');
  await see('Rua das Flores, 12');

  await ask('cash:open', { pin: '1234' });
  await press('REGISTRAR ENTREGA');
  await press('Confirmar Recebimento');
  await see('Pedido enviado com sucesso!');
  const [delivery] = await ask('orders:list');
  expect(delivery).toMatchObject({ total: 14, deliveryFee: 7.5, paymentStatus: 'pending', customer: { name: 'José' } });
  expect(delivery!.addressSnapshot).toContain('Rua das Flores, 12');
});
