/*
 * Drives the waiters' phone app, the remote till and the hub's own pages in a browser, against one
 * restaurant that is set up once. Steps on a page are checked both by the text that appears there
 * and by asking the hub directly through `ask`. A new phone page is opened before each test, but
 * tables, orders, stock and waiters carry over from one test to the next. The order of the tests
 * therefore matters: some close bills so that a later test finds an empty table, and others build
 * on orders that were left open.
 */
import type { Invoke } from '@shared/channels';
import { actionsOn } from '@tests/support/actions';
import { findBarriers } from '@tests/support/axe';
import { type Hub, openPage } from '@tests/support/hub';
import { openRestaurant } from '@tests/support/restaurant';
import type { Page } from 'puppeteer-core';
import { beforeAll, beforeEach, expect, test } from 'vitest';

/**
 * The maximum size of all scripts of the waiters' app together, in compressed kB. On a slow network, larger scripts
 * would keep waiters waiting.
 */
const MOST_SCRIPT = 30;

let hub: Hub;
let ask: Invoke;
let address: string;
let pizzaId: number;
let page: Page;

beforeAll(async () => {
  ({ hub, ask } = await openRestaurant());
  // The port is asked from the running hub, so the tests don't depend on a fixed one.
  address = `http://127.0.0.1:${(await ask('network:getStatus')).port}`;
  // Waiters can't send orders while no register is open. The 100 in the drawer is part of the
  // expected cash in the first test.
  await ask('cash:open', { pin: '1234', initialFloat: 100 });
  await ask('restaurant:update', { serviceFeePercent: 10 });
  await ask('comanda:addWaiter', { name: 'Rui', pin: '4321' });
  // The tests use tables 1 to 9, so a smaller number would break some of them.
  await ask('tables:generate', 9);
  const { id: categoryId } = await ask('menu:createCategory', { name: 'Pizzas' });
  const counted = { categoryId, manageStock: true, stockQuantity: 50 };
  // Three of these cost 100.05, and 10% of that is 10.005. The half cent makes the first test
  // cover the rounding of the service fee too.
  pizzaId = (await ask('menu:createProduct', { ...counted, name: 'Calabresa', price: 33.35 })).id;
  await ask('menu:createProduct', { ...counted, name: 'Portuguesa', price: 40 });
}, 60_000);

beforeEach(async () => {
  page = await openPhone('/comanda');
});

/**
 * Opens a page with the size and touch input of a small phone. It starts blank, because the script
 * that removes `AbortSignal.timeout` only affects documents that are loaded after it was
 * registered.
 */
async function openPhone(path: string): Promise<Page> {
  const phone = await openPage('about:blank');
  await phone.setViewport({ width: 360, height: 640, isMobile: true, hasTouch: true });
  // Simulate an old iPhone, which has no `AbortSignal.timeout`. The type check doesn't notice if the app uses it.
  await phone.evaluateOnNewDocument(() => Reflect.deleteProperty(AbortSignal, 'timeout'));
  await phone.goto(address + path);
  return phone;
}

/**
 * `page` has no value yet when this line runs, and some tests assign another page later. The
 * function lets the actions use the current one.
 */
const { element, press, see } = actionsOn(() => page);
/**
 * Compares the whole text of a `span` in the button with the number, so a tile isn't chosen
 * because the digit occurs somewhere else in it, such as in an amount.
 */
const pressTable = (number: number) => page.locator(`::-p-xpath(//main//button[span="${number}"])`).click();

/**
 * Enters Rui's PIN on the keypad of the sign-in page. The last test changes this PIN, so tests
 * that call this must run before it.
 */
async function signIn(): Promise<void> {
  for (const digit of '4321') await press(digit);
  await press('Entrar');
}

/**
 * Asks the hub rather than the phone, which shows whether an order has really arrived.
 */
const ordersOf = (tableNumber: number) => ask('tables:getOrders', tableNumber);
const stockOfPizza = async () => (await ask('menu:getProduct', pizzaId))!.stockQuantity;

test('a waiter can take a table’s order and payment in the app on their phone', async () => {
  await see('Insira seu PIN para acessar');
  expect(await findBarriers(page)).toEqual([]);
  await signIn();
  await see('0 Ocupadas');
  expect(await findBarriers(page)).toEqual([]);

  await pressTable(5);
  await press('Adicionar');
  for (let unit = 1; unit <= 3; unit++) await press('Adicionar Calabresa');
  expect(await findBarriers(page)).toEqual([]);
  await page.locator('::-p-text(Ver Sacola)').click();
  // Simulate a double press on "Ver Sacola": the second press hits the button that has just appeared in the same place,
  // and must be ignored.
  await page.locator('::-p-text(Enviar para Cozinha)').click();
  // The note can still be entered, so the early press above didn't send the order. The next press
  // on the same button does.
  await page.locator('::-p-aria(Observação de Calabresa)').fill('sem cebola');
  expect(await findBarriers(page)).toEqual([]);
  await press('Enviar para Cozinha');
  await see('Confirmado');

  const [order] = await ordersOf(5);
  // 3 × 33.35 = 100.05. The hub stores the name of the waiter with the order.
  expect(order).toMatchObject({ total: 100.05, externalCustomerName: 'Garçom: Rui', status: 'confirmed' });
  expect(order!.items).toMatchObject([{ quantity: 3, notes: 'sem cebola' }]);
  // The kitchen's page takes the order from `confirmed` through `preparing` to `ready`, which the
  // waiter's phone must then show without being reloaded by the test.
  const kitchen = await openPage(`${hub.url}#/kitchen`);
  const inKitchen = actionsOn(() => kitchen);
  await inKitchen.press('INICIAR PREPARO');
  await inKitchen.press('MARCAR COMO PRONTO');
  await press('Voltar');
  await see('Pronto!');
  await pressTable(5);
  await press('Entregar Pedido');
  await see('Entregue');

  // One of the guests pays at the counter, while the waiter's phone still shows the whole bill.
  await press('Fechar Conta');
  // 100.05 plus a service fee of 10.01, rounded up from 10.005.
  await see('R$ 110,06');
  const counter = await openPage(`${hub.url}#/tables`);
  const atCounter = actionsOn(() => counter);
  await atCounter.see('1 ocupadas');
  // Opens table 5 with the keyboard: its number, then Enter.
  await counter.keyboard.type('5\n');
  await atCounter.press('Fechar Conta');
  await counter.locator('::-p-aria([name="Pix"][role="radio"])').click();
  await counter.locator('::-p-aria(Quantidade de Calabresa)').fill('1');
  // One of the three pizzas: 33.35 plus a service fee of 3.34, rounded up from 3.335.
  await atCounter.see('R$ 36,69');
  await atCounter.press('Confirmar Pagamento');
  // Wait until the hub has booked the payment and two pizzas are left. If the waiter's payment
  // came first, the hub would have no reason to refuse it.
  await expect.poll(async () => (await ordersOf(5))[0]!.total).toBe(66.7);

  // The waiter corrects the last digit later. Pressing the field puts the caret in front of the amount.
  const received = page.locator('::-p-aria(Valor Recebido)');
  // The digits are an amount in cents, so the field shows "200,09".
  await received.fill('20009');
  // Moves the focus away, so that the next click enters the field anew.
  await page.locator('::-p-aria(Desconto)').click();
  await received.click();
  // Wait until the caret is behind the last digit. Before that, Backspace would have nothing to
  // delete.
  await page.waitForFunction(() => (document.activeElement as HTMLInputElement).selectionStart === '200,09'.length);
  // Backspace turns "200,09" into "20,00", and the 0 makes it "200,00". The typed comma changes
  // nothing, because only digits count.
  await page.keyboard.press('Backspace');
  await page.keyboard.type('0,');
  expect(await received.map((field) => (field as HTMLInputElement).value).wait()).toBe('200,00');
  expect(await findBarriers(page)).toEqual([]);
  // The phone still has the total from before the guest paid at the counter. The hub refuses the
  // payment, and the app shows the new total instead of booking too much.
  await press('Finalizar');
  await see('A conta mudou: agora são R$ 66,70. Confira com o cliente.');
  await see('R$ 126,63'); // the change: R$ 200.00 minus the remaining R$ 66.70 and 10% service on them
  // The second press confirms the corrected amount of 73.37, which is 66.70 plus 6.67.
  await press('Finalizar');
  await see('Troco: R$ 126,63');
  await see('0 Ocupadas');
  await see('Limpeza');

  const { session } = (await ask('cash:current'))!;
  // Pix has the guest's 36.69, and cash has 100 + 73.37. Together the two payments make 110.06,
  // the same as the whole bill paid at once, so splitting it has cost no cent.
  expect(await ask('cash:sessionDetails', { sessionId: session.id })).toMatchObject({
    expectedPix: 36.69,
    expectedCash: 173.37, // including the R$ 100.00 that the register was opened with
    totalSales: 110.06,
  });
  expect((await ask('orders:getStats')).today.total).toBe(110.06);
  // Three of the 50 pizzas are gone. Splitting the bill and the refused payment haven't changed
  // the stock again.
  expect(await stockOfPizza()).toBe(47);

  // A paid table waits for cleaning and no longer counts as occupied. This step makes it free.
  await pressTable(5);
  await press('LIBERAR PARA USO');
  await see('Disponível');
});

test('the kitchen gets an order only once, even if the waiter’s phone sends it again after a lost response', async () => {
  await signIn();
  await pressTable(6);
  await press('Adicionar');
  await press('Adicionar Portuguesa');
  await page.locator('::-p-text(Ver Sacola)').click();
  await see('Enviar para Cozinha');
  // The cart hasn't been sent yet, so it can only reappear if the phone has stored it.
  await page.reload();
  await see('Portuguesa');

  // The kitchen gets the order, but the response never reaches the phone.
  const network = await page.createCDPSession();
  // At the stage `Response`, the hub has already handled the request when it is paused. Failing it
  // now loses the answer but not the order.
  await network.send('Fetch.enable', { patterns: [{ urlPattern: '*/api/orders', requestStage: 'Response' }] });
  network.on('Fetch.requestPaused', ({ requestId }) => {
    // The `catch` is for a command that is cut off when the session is detached. Its rejection
    // would otherwise be unhandled.
    void network.send('Fetch.failRequest', { requestId, errorReason: 'ConnectionReset' }).catch(() => {});
  });
  await press('Enviar para Cozinha');
  await see('O pedido será enviado assim que a conexão voltar.');
  // The unsent order must survive a reload as well, and be announced on the list of tables after
  // the waiter goes back.
  await page.reload();
  await see('O pedido será enviado');
  await press('Voltar');
  await see('Enviando o pedido da mesa 6');
  // Ends the interception, so the answer to the next attempt gets through. The hub must recognise
  // the repeated order, or there would be two.
  await network.detach();
  await see('Confirmado');
  expect(await ordersOf(6)).toHaveLength(1);
});

test('if a waiter corrects an order while their phone is offline, the kitchen gets only the corrected order', async () => {
  await signIn();
  await pressTable(7);
  await press('Adicionar');
  await press('Adicionar Portuguesa');
  // The phone goes offline before the order is sent, so no attempt can have reached the hub, and
  // the order can be corrected without a risk of a duplicate.
  await page.setOfflineMode(true);
  await page.locator('::-p-text(Ver Sacola)').click();
  await press('Enviar para Cozinha');
  await see('Sem conexão. Tentando de novo…');
  await press('Corrigir');
  await press('Mais Portuguesa');
  await press('Enviar para Cozinha');
  await see('O pedido será enviado');
  // Still nothing at the hub, although the order was sent twice from the waiter's point of view.
  expect(await ordersOf(7)).toEqual([]);
  await page.setOfflineMode(false);
  await see('Confirmado');
  // One order of two pizzas at 40. An extra order of 40 would mean that the first version was sent
  // too.
  expect(await ordersOf(7)).toMatchObject([{ total: 80 }]);
});

test('if a waiter corrects an order that is still being sent, the corrected order can be sent in addition to the first', async () => {
  await signIn();
  await pressTable(3);
  await press('Adicionar');
  await press('Adicionar Portuguesa');
  await page.locator('::-p-text(Ver Sacola)').click();
  const network = await page.createCDPSession();
  // Requests are paused before they leave the phone, and there is no handler that continues them.
  // The order therefore hangs until the session is detached.
  await network.send('Fetch.enable', { patterns: [{ urlPattern: '*/api/orders' }] });
  await press('Enviar para Cozinha');
  await press('Corrigir');
  await press('Mais Portuguesa');
  // Releases the paused request. It still has the single pizza from before the correction, so the
  // hub gets an order of 40, not 80.
  await network.detach();
  await see('já está na cozinha');
  expect(await ordersOf(3)).toMatchObject([{ total: 40 }]);
  await press('Menos Portuguesa');
  // The first order is in the kitchen and can't be replaced, so what is left in the cart goes out
  // as a second order.
  await press('Enviar para Cozinha');
  await expect.poll(() => ordersOf(3)).toHaveLength(2);
});

test('if guests change tables before their order is sent, the waiter chooses which table gets the order', async () => {
  // Gives table 1 guests who can be moved.
  await ask('tables:addOrder', {
    tableNumber: 1,
    items: [{ productId: pizzaId, productName: '', unitPrice: 9, quantity: 1 }],
  });
  await signIn();
  await pressTable(1);
  // Moves the guests without the phone's knowledge and then sends an order for their old table.
  // The hub answers with the new table's number, and the waiter picks table 4 both times: first as
  // the new table, then as the old one.
  const orderAfterMove = async (fromTableNumber: number, toTableNumber: number) => {
    await see('Confirmado');
    await ask('tables:transfer', { fromTableNumber, toTableNumber });
    await press('Adicionar');
    await press('Adicionar Portuguesa');
    await page.locator('::-p-text(Ver Sacola)').click();
    await press('Enviar para Cozinha');
    await see(`os clientes da mesa ${fromTableNumber} passaram para a mesa ${toTableNumber}.`);
    await press('Enviar pedido: mesa 4');
  };
  await orderAfterMove(1, 4);
  await see('Mesa 4');
  // Table 4 has the order that moved with the guests and, in front of it, the new one.
  expect([await ordersOf(1), await ordersOf(4)]).toMatchObject([[], [{ total: 40 }, {}]]);
  await orderAfterMove(4, 1);
  // Both earlier orders have moved on to table 1. The new one stays at table 4, because the waiter
  // chose the table that the guests had left.
  await expect.poll(() => ordersOf(4)).toMatchObject([{ total: 40 }]);
  expect(await ordersOf(1)).toHaveLength(2);
  // Leaves both tables without open orders. A later test expects exactly one order at table 4.
  for (const tableNumber of [1, 4]) await ask('tables:closeBill', { tableNumber, paymentMethod: 'pix' });
});

test('the waiters’ app reports a lost connection if a Wi-Fi login page answers instead of the hub', async () => {
  await ask('tables:addOrder', {
    tableNumber: 9,
    items: [{ productId: pizzaId, productName: '', unitPrice: 9, quantity: 1 }],
  });
  await signIn();
  await pressTable(9);
  await press('Fechar Conta');
  await see('Total a Pagar');
  await page.setRequestInterception(true);
  // Like a login page, this answers with HTML and a status that signals success. The app therefore
  // can't rely on the status alone. Other requests than POST still reach the hub.
  page.on('request', (request) => {
    const answer = { contentType: 'text/html', body: '<h1>Wi-Fi</h1>' };
    void (request.method() === 'POST' ? request.respond(answer) : request.continue());
  });
  await press('Finalizar');
  await see('Sem conexão com o sistema');
  // The order is still unpaid at the hub, so the app must not report the payment as done.
  expect(await ordersOf(9)).toHaveLength(1);
  // Signs out, to try the same with the sign-in of the remote till. It must not store a token from
  // an answer that isn't the hub's.
  await page.evaluate(() => localStorage.clear());
  await page.goto(`${address}/pdvremoto/#/pdvremoto/login`);
  await page.locator('::-p-aria(PIN de Acesso)').fill('4321');
  await page.keyboard.press('Enter');
  await see('Sem conexão com o sistema');
  expect(await page.evaluate(() => localStorage.getItem('zarnfood_token'))).toBeNull();
  // `ask` doesn't go through the intercepted page, so this reaches the hub and empties table 9 for
  // later tests.
  await ask('tables:closeBill', { tableNumber: 9, paymentMethod: 'pix' });
});

test('a waiter’s unsent order isn’t lost when a second browser tab changes another table’s cart', async () => {
  await signIn();
  await pressTable(2);
  await press('Adicionar');
  // A tab in the same browser context shares `localStorage` with the first, including the session
  // and the carts.
  const other = await page.browserContext().newPage();
  await other.goto(`${address}/comanda/table/4/menu`);
  await actionsOn(() => other).see('Portuguesa');
  await page.bringToFront();
  await press('Adicionar Portuguesa');
  // This affects the first tab alone. The second stays online.
  await page.setOfflineMode(true);
  await page.locator('::-p-text(Ver Sacola)').click();
  await press('Enviar para Cozinha');
  await see('O pedido será enviado');
  await other.bringToFront();
  // The second tab stores its cart for table 4 now. If it wrote back the carts as it had loaded
  // them, the order for table 2 would be gone.
  await actionsOn(() => other).press('Adicionar Calabresa');
  // Simulate a phone that closes the first tab to save memory, and loads it again later.
  await page.close();
  page = await other.browserContext().newPage();
  // The new tab knows the order only from the storage, and must send it without the waiter opening
  // table 2.
  await page.goto(`${address}/comanda`);
  await expect.poll(() => ordersOf(2), { timeout: 10_000 }).toMatchObject([{ total: 40 }]);
});

test('a waiter’s cart stays in the open browser tab when another tab deletes the stored cart', async () => {
  await signIn();
  await pressTable(8);
  await press('Adicionar');
  await press('Adicionar Portuguesa');
  await page.evaluate(() => {
    // A tab gets no `storage` event for its own changes. The event `visibilitychange`, which also
    // occurs when a user returns to a tab, gives the app an occasion to read the storage again.
    localStorage.setItem('zarncomanda_carts', '{}');
    document.dispatchEvent(new Event('visibilitychange'));
  });
  await page.locator('::-p-text(Ver Sacola)').setTimeout(5000).click();
  await see('Enviar para Cozinha');
  expect(await page.$$('::-p-aria(Observação de Portuguesa)')).toHaveLength(1);
});

test('after an update, the waiters’ app still has the carts and unsent orders that the earlier version stored', async () => {
  await page.evaluate((productId) => {
    const lines = [{ productId, productName: 'Calabresa', unitPrice: 33.35, quantity: 1, notes: '' }];
    // None of the entries has a `state`, unlike the order in the next test. Table 2 has a cart,
    // table 4 an order without an answer, and table 6 a refused order, so the app must tell them
    // apart by their other fields.
    const carts = {
      2: { lines, bill: [] },
      4: { lines, requestId: 'sent-before-the-update', sentAt: Date.now() },
      6: { lines, requestId: 'refused-before-the-update', refusal: 'Produto indisponível' },
    };
    localStorage.setItem('zarncomanda_carts', JSON.stringify(carts));
  }, pizzaId);
  // Loads the app again, because the open page was started before the carts were stored.
  await page.goto(`${address}/comanda/table/2/menu`);
  await signIn();
  await see('Ver Sacola');
  // Sent without any action by the waiter. The cart of table 2 is just offered again.
  await expect.poll(() => ordersOf(4)).toMatchObject([{ total: 33.35 }]);
  await press('O pedido da mesa 6 não foi enviado');
  await see('Produto indisponível');
  await ask('tables:closeBill', { tableNumber: 4, paymentMethod: 'pix' });
});

test('an order that a waiter’s phone couldn’t send last night isn’t sent to the kitchen in the morning', async () => {
  // Table 6 still has an order from an earlier test, so the test compares with this list instead
  // of expecting an empty one.
  const before = await ordersOf(6);
  await page.evaluate((productId) => {
    const lines = [{ productId, productName: 'Calabresa', unitPrice: 33.35, quantity: 1, notes: '' }];
    // Ten hours ago, in milliseconds. The order still counts as being sent, so nothing but its age
    // can stop the app from sending it after the reload.
    const order = { state: 'sending', lines, requestId: 'last-night', sentAt: Date.now() - 10 * 3_600_000 };
    localStorage.setItem('zarncomanda_carts', JSON.stringify({ 6: order }));
  }, pizzaId);
  await page.reload();
  await signIn();
  await press('O pedido da mesa 6 não foi enviado');
  await see('O celular ficou muito tempo sem conexão.');
  expect(await ordersOf(6)).toEqual(before);
});

test('an order belongs to the waiter who entered it, even if it is sent after this waiter has signed out', async () => {
  await ask('comanda:addWaiter', { name: 'Léo', pin: '8765' });
  await signIn();
  await pressTable(9);
  await press('Adicionar');
  await press('Adicionar Portuguesa');
  await page.locator('::-p-text(Ver Sacola)').click();
  // Let only the requests that send orders fail, so that the next waiter can sign in before this order arrives.
  const network = await page.createCDPSession();
  await network.send('Fetch.enable', { patterns: [{ urlPattern: '*/api/orders' }] });
  network.on('Fetch.requestPaused', ({ requestId }) => {
    void network.send('Fetch.failRequest', { requestId, errorReason: 'ConnectionReset' }).catch(() => {});
  });
  await press('Enviar para Cozinha');
  await see('O pedido será enviado');
  await press('Voltar');
  await press('Voltar');
  await press('Sair');
  // The sign-in page still announces the order, so signing out hasn't discarded it.
  await see('Enviando o pedido (mesa 9).');
  for (const digit of '8765') await press(digit);
  await press('Entrar');
  await see('Enviando o pedido da mesa 9');
  // From here on, the order can arrive. Léo is signed in now, so the hub would name him if the app
  // used the current session for it.
  await network.detach();
  await expect.poll(() => ordersOf(9), { timeout: 15_000 }).toMatchObject([{ externalCustomerName: 'Garçom: Rui' }]);
});

test('a waiter can restore a cart that they have just discarded', async () => {
  await signIn();
  await pressTable(8);
  await press('Adicionar');
  await press('Adicionar Calabresa');
  // Leaving the menu discards the cart, and the app offers to undo this.
  await press('Voltar');
  await see('Sacola da mesa 8 descartada');
  await press('Desfazer');
  await see('Enviar para Cozinha');
  expect(await page.$$('::-p-aria(Observação de Calabresa)')).toHaveLength(1);
});

test('an order that the hub has refused stays on the waiter’s phone until the waiter discards it', async () => {
  await signIn();
  await pressTable(8);
  await press('Adicionar');
  await press('Adicionar Calabresa');
  await page.locator('::-p-text(Ver Sacola)').click();
  // The table is deleted while the phone still shows it, which makes the hub refuse the order.
  // Later tests can't use table 8.
  const table = (await ask('tables:list')).find(({ number }) => number === 8);
  await ask('tables:delete', table!.id);
  await press('Enviar para Cozinha');
  await see('Mesa não encontrada');
  await press('Voltar');
  await press('Voltar');
  await see('O pedido da mesa 8 não foi enviado');
  // The table no longer exists, so this notice is the way back to its order.
  await press('O pedido da mesa 8 não foi enviado');
  await press('Descartar o pedido');
  await see('Sua sacola está vazia.');
  expect(await ordersOf(8)).toEqual([]);
});

test('if a dish’s price depends on a required option, the waiter’s phone says that the cashier must enter the order', async () => {
  const categoryId = (await ask('menu:getProduct', pizzaId))!.categoryId;
  const { id } = await ask('menu:createProduct', { categoryId, name: 'Açaí com Frutas e Granola', price: 0 });
  // With at least one selection required and a price of 0 for the dish itself, the price comes
  // from the option: 25 for 500 ml.
  const size = await ask('menu:createExtraGroup', { productId: id, name: 'Tamanho', minSelections: 1 });
  await ask('menu:createExtraItem', { groupId: size.id, name: '500 ml', price: 25 });
  await signIn();
  await pressTable(9);
  await press('Adicionar');
  await press('Adicionar Açaí com Frutas e Granola');
  const text = 'Peça ao caixa para lançar Açaí com Frutas e Granola: há opções para escolher.';
  const notice = await page.locator(`::-p-text(${text})`).waitHandle();
  const hiddenHeight = await notice.evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight);
  expect(hiddenHeight).toBeLessThanOrEqual(0); // the phone shows the text to its end
  // No cart is offered, so the dish wasn't added at a price of 0.
  expect(await page.$$('::-p-text(Ver Sacola)')).toEqual([]);
});

test('a waiter whose session has expired must enter the PIN, and then sees the page that they wanted to open', async () => {
  await page.evaluate(() => localStorage.setItem('zarnfood_token', 'expired'));
  await page.goto(`${address}/comanda/table/9/menu`);
  await see('Sessão expirada');
  await signIn();
  await see('Novo Pedido — Mesa 9');
  // The address has stayed the same during the sign-in.
  expect(new URL(page.url()).pathname).toBe('/comanda/table/9/menu');
});

test('if a waiter opens a table with a double tap, the second tap doesn’t mark an order as served', async () => {
  const items = [{ productId: pizzaId, productName: '', unitPrice: 33.35, quantity: 1 }];
  // The two names just make the loop run twice. Both orders are the same.
  for (const _ of ['main course', 'dessert']) await ask('tables:addOrder', { tableNumber: 2, items });
  await signIn();
  const tile = (await page.waitForSelector('::-p-xpath(//main//button[span="2"])'))!;
  const { x, y, height } = (await tile.boundingBox())!;
  // Clicks near the lower left corner of the tile. The pointer stays there, so the taps below hit
  // whatever the next page shows at this point.
  await page.mouse.click(x + 20, y + height - 12);
  await see('Entregar Pedido');
  // The browser passes these counts on as the second and third click of a series, as in a fast
  // double or triple tap.
  for (const clickCount of [2, 3]) {
    await page.mouse.down({ clickCount });
    await page.mouse.up({ clickCount });
    await element('Entregar Pedido').wait();
  }
  await press('Voltar');
  await see('Ocupadas');
  expect((await ordersOf(2)).every(({ status }) => status === 'confirmed')).toBe(true);
});

/** Taps on the named controls, ten times per second. `detail` is the count that the phone gives to each of the taps. */
async function tapQuickly(detail: number, ...names: string[]): Promise<void> {
  // Replaces `detail` for the events of the page, so the app sees the count of the simulated phone
  // instead of Chrome's own.
  await page.evaluate((reported) => {
    Object.defineProperty(UIEvent.prototype, 'detail', { get: () => reported });
  }, detail);
  // Finds the places before the first tap. Searching between the taps would slow them down, and a
  // control may be gone after the first one.
  const controls = await Promise.all(names.map((name) => page.waitForSelector(`::-p-aria([name="${name}"])`)));
  const places = await Promise.all(controls.map((control) => control!.clickablePoint()));
  const screen = await page.createCDPSession();
  // Set the time of each tap, because a busy computer may send them more slowly.
  let timestamp = Date.now() / 1000;
  for (const place of places) {
    await screen.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [place], timestamp });
    timestamp += 0.05;
    // The end of a touch lists the fingers that are still on the screen: none.
    await screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [], timestamp });
    timestamp += 0.05;
  }
}

test('a waiter can tap the PIN quickly on Android, which counts taps on neighbouring keys as a double tap', async () => {
  // Each tap is reported as the second of a double tap. If the keypad ignored such taps, no digit
  // would arrive.
  await tapQuickly(2, '4', '3', '2', '1');
  await expect.poll(() => page.$eval('output', ({ textContent }) => textContent)).toBe('4 dígitos');
});

test.each([
  [8, ['Portuguesa']],
  [25, []], // after a second, a tap counts again, or else the button would seem dead
])('quick taps on "−" remove only one dish per second, even on iPhones: %i taps', async (taps, left) => {
  await signIn();
  await pressTable(7);
  await press('Adicionar');
  await press('Adicionar Calabresa');
  await press('Adicionar Portuguesa');
  await page.locator('::-p-text(Ver Sacola)').click();
  await element('Menos Calabresa').wait();
  // iPhones count each tap as the first.
  await tapQuickly(1, ...Array<string>(taps).fill('Menos Calabresa'));
  expect(await page.$$eval('main h2', (dishes) => dishes.map(({ textContent }) => textContent))).toEqual(left);
});

test('a waiter can mark two orders of a table as served in quick succession', async () => {
  // Includes the orders that earlier tests have left at table 2.
  for (const { id } of await ordersOf(2)) await ask('orders:updateStatus', { id, status: 'ready' });
  await page.setViewport({ width: 320, height: 900 });
  await signIn();
  await pressTable(2);
  await see('Pronto (Servir!)');
  const [first, second] = await page.$$('::-p-aria([name="Entregar Pedido"])');
  // Measured before the first order is served, for the comparison below.
  const place = await second!.boundingBox();
  await first!.click(); // ignored, because the page has only just appeared
  await element('Entregar Pedido').wait();
  // The pointer is still on the first button. This tap counts although it is reported as a second
  // click, because the button has been there for a while.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await see('Entregue');
  await second!.click();
  // The second button must not move when the first order changes, or a quick tap would miss it or
  // hit another order.
  expect(await second!.boundingBox()).toEqual(place);
  await expect.poll(() => first!.isVisible()).toBe(false);
  await expect.poll(async () => (await ordersOf(2)).filter(({ status }) => status === 'delivered').length).toBe(2);
});

test.each(['/comanda/', '/pdvremoto/', 'the hub’s window'])(
  'ZarnFood’s pages show pictures from iFood’s website, but none from unknown websites: %s',
  async (path) => {
    const viewer = await openPage(path.startsWith('/') ? address + path : hub.url);
    await viewer.setRequestInterception(true);
    // Both websites deliver the same picture without any real network traffic. A difference in the
    // result can therefore only come from what ZarnFood's page allows.
    const picture = { contentType: 'image/svg+xml', body: '<svg xmlns="http://www.w3.org/2000/svg"/>' };
    viewer.on('request', (request) => {
      void (request.url().endsWith('/prato.svg') ? request.respond(picture) : request.continue());
    });
    const shows = (host: string) =>
      viewer.evaluate(async (src) => {
        const image = Object.assign(new Image(), { src });
        // `decode` rejects if the picture couldn't be loaded, which becomes `false`.
        return image.decode().then(
          () => true,
          () => false,
        );
      }, `${host}/prato.svg`);
    expect([await shows('https://static.ifood.com.br'), await shows('https://example.org')]).toEqual([true, false]);
  },
);

test(`the waiters’ phone app loads less than ${MOST_SCRIPT} kB of scripts`, async () => {
  // Starts on another page, so that the recording is on before the app requests its first script.
  page = await openPhone('/status');
  const network = await page.createCDPSession();
  await network.send('Network.enable');
  const scripts = new Map<string, number>();
  // The type of a file is known when its response starts, but its size only when it has loaded.
  // The request's id connects the two events.
  network.on('Network.responseReceived', ({ type, requestId }) => type === 'Script' && scripts.set(requestId, 0));
  network.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => {
    if (scripts.has(requestId)) scripts.set(requestId, encodedDataLength);
  });
  await page.goto(`${address}/comanda`);
  await signIn();
  await see('Ocupadas');
  const sizes = [...scripts.values()];
  // A script that is still loading counts as 0 and would make the sum too small.
  expect(Math.min(...sizes)).toBeGreaterThan(0);
  expect(sizes.reduce((sum, size) => sum + size) / 1000).toBeLessThan(MOST_SCRIPT);
});

test('staff who want to move guests to another table see which tables have just become occupied', async () => {
  const order = (tableNumber: number) =>
    ask('tables:addOrder', {
      tableNumber,
      items: [{ productId: pizzaId, productName: '', unitPrice: 9, quantity: 1 }],
    });
  await order(1);
  await page.goto(`${address}/pdvremoto/#/tables`);
  await page.locator('::-p-aria(PIN de Acesso)').fill('4321');
  await page.keyboard.press('Enter');
  await see('Gestão de Salão');
  await page.locator('[data-number="1"]').click();
  await see('Consumo da Mesa');
  // The page is already open, so it must learn of this order before it lists the destinations.
  await order(2);
  await press('Transferir');
  await see('Selecione o destino');
  // The text of the tile is its number and its status, without a space between them. Table 1, from
  // which the guests move, isn't offered.
  expect(await page.$eval('[role=dialog] [data-tile]', (tile) => tile.textContent)).toBe('2Ocupada');
});

test('staff at a remote till can’t change a table’s order while the till is still sending it to the hub', async () => {
  page = await openPage(`${address}/pdvremoto/#/pos?mode=table&table=9&origin=/tables`);
  await page.locator('::-p-aria(PIN de Acesso)').fill('4321');
  await page.keyboard.press('Enter');
  // Earlier tests have left orders at table 9, so the test counts from here.
  const before = await ordersOf(9);
  await page.locator('::-p-text(Calabresa)').click();
  await see('Calabresa adicionado');
  const network = await page.createCDPSession();
  // Holds back the till's requests until the session is detached, which leaves time to press a
  // button while the order is on its way.
  await network.send('Fetch.enable', { patterns: [{ urlPattern: '*/kitchen-ipc' }] });
  await press('ENVIAR PARA MESA');
  await press('Aumentar');
  await see('O pedido já está sendo enviado');
  await network.detach();
  await see('Gestão de Salão');
  // Exactly one more order: the refused change hasn't caused a second one.
  expect(await ordersOf(9)).toHaveLength(before.length + 1);
});

test('in a browser, the kitchen display shows new orders after staff have entered their PIN', async () => {
  const order = (productName: string) =>
    ask('tables:addOrder', { tableNumber: 9, items: [{ productId: null, productName, unitPrice: 10, quantity: 1 }] });
  await order('Caldo');
  await page.goto(`${address}/pdvremoto/#/kitchen`);
  await page.locator('::-p-aria(PIN de Acesso)').fill('4321');
  await page.keyboard.press('Enter');
  await see('Caldo');
  // The display is open now, so this order must appear without a reload.
  await order('Salada');
  await see('Novo pedido recebido!');
  await expect.poll(() => page.$eval('body', ({ textContent }) => textContent)).toContain('Salada');
});

test('a waiter who uses ZarnFood in a browser can’t open the settings, and sees no links to them', async () => {
  const refused: string[] = [];
  page = await openPage('about:blank');
  page.on('response', (response) => {
    // Collects the content of refused requests. The list must stay empty, so the pages may not
    // even ask for data that a waiter isn't allowed to see.
    if (!response.ok() && response.url().includes('/api/')) refused.push(response.request().postData() ?? '');
  });
  await page.goto(`${address}/pdvremoto/#/kitchen`);
  await page.locator('::-p-aria(PIN de Acesso)').fill('4321');
  await page.keyboard.press('Enter');
  await see('MONITOR DE COZINHA');
  // Opens the settings by their address, because there is no link to press. The app shows the page
  // for a new order instead.
  await page.evaluate(() => (location.hash = '#/settings'));
  await see('Novo Pedido');
  for (const path of ['/pos', '/tables', '/customers']) {
    await page.evaluate((hash) => void (location.hash = hash), path);
    // Wait until the page has content. On an empty page, the check for the missing link would
    // prove nothing.
    await page.locator('main h1, main input').wait();
    expect(await page.$$('[aria-label="Configurar mesas"]')).toEqual([]);
  }
  expect(await page.$$('nav a[href$="/settings"], nav a[href$="/reports"]')).toEqual([]);
  await press('Buscar (Ctrl+K)');
  // The search has results now, so a missing entry for the settings isn't just a slow list.
  await see('Ponto de Venda');
  expect(await page.$$('[role=option] ::-p-text(Configurações)')).toEqual([]);
  await page.keyboard.press('Escape');
  expect(refused).toEqual([]);
});

test('a waiter whose PIN was changed must sign in again, and then returns to the page that was open', async () => {
  await page.goto(`${address}/pdvremoto/#/customers`);
  await page.locator('::-p-aria(PIN de Acesso)').fill('4321');
  await page.keyboard.press('Enter');
  await page.locator('::-p-xpath(//h1[.="Clientes"])').wait();
  const rui = (await ask('comanda:listWaiters')).find(({ name }) => name === 'Rui');
  await ask('comanda:updateWaiter', { id: rui!.id, data: { pin: '5678' } });
  // Typing in the search field makes the page ask the hub, which no longer accepts the session, so
  // the PIN is requested.
  await page.locator('main input').fill('Ana');
  await page.locator('::-p-aria(PIN de Acesso)').fill('5678');
  await page.keyboard.press('Enter');
  await expect.poll(() => new URL(page.url()).hash, { timeout: 10_000 }).toBe('#/customers');
});
