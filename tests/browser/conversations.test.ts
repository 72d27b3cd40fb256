/*
 * Drives a real browser page against a running restaurant hub, with local peers standing in for
 * WhatsApp and the central server, to check how staff and the AI attendant share customer chats.
 * Each check goes in from one side and is observed on another: customer messages enter through the
 * WhatsApp peer, staff act on the page, and results are read from the page, the peer's chat log or
 * the hub through `ask`. The tests share one page, one hub and mostly one chat, so they depend on
 * their order. Pairing comes first, and later tests rely on the chat, cart and AI setting left by
 * earlier ones.
 */
import type { Invoke } from '@shared/channels';
import { startCentralServer } from '@tests/peers/central-server';
import { startWhatsApp } from '@tests/peers/whatsapp';
import { actionsOn } from '@tests/support/actions';
import { findBarriers } from '@tests/support/axe';
import { openPage } from '@tests/support/hub';
import { openRestaurant } from '@tests/support/restaurant';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

const MARINA = '5511987650010';
/**
 * Both peers must be listening before `beforeAll` runs, because their URLs are passed to the hub
 * in its environment. Starting unpaired is what makes the QR code appear in the first test.
 */
const whatsapp = await startWhatsApp({ isPaired: false });
const central = await startCentralServer();
let page: Page;
let ask: Invoke;

beforeAll(async () => {
  const restaurant = await openRestaurant({
    env: { ZARNFOOD_WHATSAPP_URL: whatsapp.url, ZARNFOOD_CENTRAL_URL: central.url },
  });
  ask = restaurant.ask;
  // The delivery fee is set so that an order's total shows whether it was charged: the pickup
  // order below must not include the 6.5.
  await ask('restaurant:update', { aiEnabled: true, deliveryFee: 6.5 });
  await ask('cash:open', { pin: '1234' });
  const { id: categoryId } = await ask('menu:createCategory', { name: 'Cardápio' });
  await ask('menu:createProduct', { categoryId, name: 'Calabresa', price: 47.5 });
  await ask('menu:createProduct', { categoryId, name: 'Guaraná lata', price: 7 });
  page = await openPage(`${restaurant.hub.url}#/settings?tab=WhatsApp`);
  await page.setViewport({ width: 1366, height: 768 });
}, 60_000);

afterAll(() => Promise.all([whatsapp.close(), central.close()]));

/**
 * The page is passed as a function because `page` is still unassigned at this point; it gets its
 * value in `beforeAll`.
 */
const { field, press, see } = actionsOn(() => page);
const message = () => field('Mensagem');

const write = (text: string) => whatsapp.write(MARINA, { text, name: 'Marina' });
/**
 * Includes what the AI attendant and the staff sent alike, since both reach the customer as the
 * restaurant.
 */
const answers = () =>
  whatsapp
    .chatOf(MARINA)
    .filter(({ from }) => from === 'restaurant')
    .map(({ text }) => text);
/**
 * Searches the whole chat so far, so the text must be one that no earlier message contains;
 * otherwise this passes at once without a new answer.
 */
const answered = (text: string) =>
  expect.poll(answers, { timeout: 15_000 }).toContainEqual(expect.stringContaining(text));

test('after staff have paired WhatsApp by QR code, the AI attendant answers customers', async () => {
  await page.locator('img[alt="WhatsApp QR Code"]').wait();
  expect(await findBarriers(page)).toEqual([]);
  whatsapp.scan();
  await see('WhatsApp Conectado!');

  write('Oi');
  await answered('link');
  write('Quero 2 Calabresa');
  await answered('Anotei');
});

test('staff can take over a WhatsApp chat from the AI attendant', async () => {
  // Changing only the hash switches the view without reloading the page.
  await page.evaluate(() => (location.hash = '/conversations'));
  await page.locator('section[aria-label="Conversas"] li button').click();
  await see('Quero 2 Calabresa');
  await page.locator('::-p-aria([name="Quantidade de Calabresa"])').wait();
  expect(await findBarriers(page)).toEqual([]);

  await press('Assumir');
  await see('Em atendimento');
  await message().fill('Aqui é a Ana. Mais alguma coisa?');
  await page.keyboard.press('Enter');
  await answered('Aqui é a Ana');
  write('Um guaraná, e vou buscar');
  await see('Um guaraná, e vou buscar');
  // The message is sent and then deleted by the customer, so the chat must show a placeholder in
  // its place.
  whatsapp.remove(MARINA, write('E três sorvetes'));
  await see('[Mensagem apagada]');
});

test('staff can add a product to a customer’s cart in a WhatsApp chat, and then place the order', async () => {
  await press('Adicionar Produto');
  // Typed without the accent on purpose: the search has to find "Guaraná lata" all the same.
  await page.locator('::-p-aria([name="Buscar produto..."])').fill('guarana');
  await page.keyboard.press('Enter');
  await page.locator('::-p-aria([name="Quantidade de Guaraná lata"])').wait();
  await press('Observação');
  await page.keyboard.type('sem cebola'); // not confirmed with Enter
  // Choosing pickup takes the focus out of the note field, and the note must still reach the
  // order, as `items` checks below.
  await page.locator('::-p-aria([name="Retirada"][role="radio"])').click();
  await press('Enviar Resumo ao Cliente');
  await answered('2x Calabresa');
  await press('FINALIZAR PEDIDO');
  await page.locator('::-p-aria([name="Pix"][role="radio"])').click();
  await press('Confirmar Recebimento');
  await see('Carrinho vazio');
  // 2 × 47.5 for the Calabresa plus 7 for the guaraná is 102. With the delivery fee it would be
  // 108.5.
  expect(await ask('orders:list', { includeDetails: true })).toMatchObject([
    {
      source: 'whatsapp',
      orderType: 'pickup',
      total: 102,
      paymentMethod: 'pix',
      // Marina will pay when she picks the order up.
      paymentStatus: 'pending',
      customer: { name: 'Marina' },
      items: [{ quantity: 2, notes: 'sem cebola' }, { quantity: 1 }],
    },
  ]);
});

test('a note that the AI attendant writes while staff have the note’s empty field open isn’t deleted', async () => {
  const burger = { productId: 1, productName: 'Calabresa', unitPrice: 47.5, quantity: 1, extras: [] };
  // Replaces the cart as the AI attendant would, with the note on the first line only.
  // Conversation 1 is Marina's, and the product ids follow the order of creation in `beforeAll`.
  const write = (notes: string) =>
    ask('ai:sessionUpdate', {
      conversationId: 1,
      cart: [
        { ...burger, notes },
        { ...burger, productId: 2 },
      ],
    });
  await write('');
  await press('Observação');
  await write('tenho alergia a cebola');
  // Waits until the page has received the new note while the field is still open. Without this,
  // Escape could close the field before the note arrives, and the case would go untested.
  await page.waitForSelector('[aria-label="Observação"].text-warning');
  await page.keyboard.press('Escape');
  await see('tenho alergia a cebola');
  expect((await ask('ai:sessionGet', 1)).cart[0]!.notes).toBe('tenho alergia a cebola');
});

test('a note that staff are typing is stored when they take another dish out of the customer’s cart with "−"', async () => {
  const burger = { productId: 1, productName: 'Calabresa', unitPrice: 47.5, quantity: 1, extras: [], notes: '' };
  await ask('ai:sessionUpdate', { conversationId: 1, cart: [burger, { ...burger, productId: 2 }] });
  // Two lines at 47.5 make 95, so this shows that the page has the new cart before the note is
  // typed.
  await see('R$ 95,00');
  await press('Observação');
  await page.keyboard.type('bem passada');
  // Index 1 is the second dish. Its quantity is 1, so one press removes the line.
  await (await page.$$('[aria-label="Diminuir"]'))[1]!.click();
  // `toMatchObject` also compares array lengths, so this proves both that the other dish is gone
  // and that the note was stored.
  await expect.poll(async () => (await ask('ai:sessionGet', 1)).cart).toMatchObject([{ notes: 'bem passada' }]);
});

test('pressing Enter twice on "Remover" takes only one line out of a customer’s cart', async () => {
  const burger = { productId: 1, productName: 'Calabresa', unitPrice: 47.5, quantity: 1, extras: [] };
  const cart = [
    { ...burger, notes: 'sem azeitona' },
    { ...burger, notes: '' },
  ];
  await ask('ai:sessionUpdate', { conversationId: 1, cart });
  await see('sem azeitona');
  await (await page.waitForSelector('[aria-label="Remover"]'))!.focus();
  await page.keyboard.press('Enter');
  // The second Enter has to come after the page has redrawn with one line left, as that is when it
  // could hit the remaining line's button.
  await page.waitForFunction(() => document.querySelectorAll('[aria-label="Remover"]').length === 1);
  await page.keyboard.press('Enter');
  expect((await ask('ai:sessionGet', 1)).cart).toHaveLength(1);
  // Leaves the cart empty for the next test, which adds its own product.
  await press('Remover');
  await see('Carrinho vazio');
});

test('if an order from a WhatsApp chat was stored but staff see an error, trying again doesn’t store it twice', async () => {
  const countBefore = (await ask('orders:list')).length;
  await press('Adicionar Produto');
  await page.locator('::-p-aria([name="Buscar produto..."])').fill('guarana');
  await page.keyboard.press('Enter');
  await page.locator('::-p-aria([name="Retirada"][role="radio"])').click();
  const finish = async () => {
    await press('FINALIZAR PEDIDO');
    await page.locator('::-p-aria([name="Pix"][role="radio"])').click();
    await press('Confirmar Recebimento');
  };

  // The hub creates the order, but the response to the first request is lost.
  await page.evaluate(() => {
    const hub = window.desktop!;
    const { invoke } = hub;
    // Lets the request through and only then throws, so the hub has stored the order while the
    // page sees a failure. The original `invoke` is put back before the throw, so only the first
    // `pos:finalize` fails and the retry gets its answer.
    hub.invoke = async (channel, ...args) => {
      const answer = await invoke(channel, ...args);
      if (channel !== 'pos:finalize') return answer;
      hub.invoke = invoke;
      throw new Error('Sem conexão');
    };
  });
  await finish();
  await see('Erro ao finalizar pedido');
  // Leaving the chat and waiting for it to disappear means the retry starts from a freshly opened
  // view, not from what the failed attempt left on screen.
  await page.evaluate(() => (location.hash = '/kitchen'));
  await page.waitForSelector('section[aria-label="Conversas"]', { hidden: true });
  await page.evaluate(() => (location.hash = '/conversations'));
  await page.locator('section[aria-label="Conversas"] li button').click();
  await finish();
  await see('Carrinho vazio');
  expect(await ask('orders:list')).toHaveLength(countBefore + 1);
});

test('after staff have handed a chat back to the AI attendant, it answers the customer again', async () => {
  const countBefore = answers().length;
  await press('Devolver ao Bot');
  // The customer must write only after the handover has taken effect, or the message could arrive
  // while staff still hold the chat.
  await page.locator('::-p-aria([name="Assumir"])').wait();
  write('Obrigada!');
  // Counts answers instead of matching text, because the wording of the reply isn't fixed.
  await expect.poll(() => answers().length, { timeout: 15_000 }).toBeGreaterThan(countBefore);
});

test('a message that can’t be sent stays in the chat, with the reason, until staff send it again', async () => {
  whatsapp.drop();
  // Until the hub has noticed the lost connection, the message might not fail in the way this test
  // needs.
  await expect.poll(() => ask('zarnzap:getSessionStatus')).not.toMatchObject({ status: 'CONNECTED' });
  await message().fill('Seu pedido está pronto');
  await page.keyboard.press('Enter');
  await see('Não enviada:');
  // This draft is never sent. It has to survive leaving the chat and the resending of the failed
  // message, which the last line checks.
  await message().fill('Pode vir');
  await page.evaluate(() => (location.hash = '/orders'));
  await page.locator('::-p-text(Novo Pedido)').wait();

  whatsapp.restore();
  await expect.poll(() => ask('zarnzap:getSessionStatus'), { timeout: 15_000 }).toMatchObject({ status: 'CONNECTED' });
  await page.evaluate(() => (location.hash = '/conversations'));
  await press('Tentar novamente');
  await answered('Seu pedido está pronto');
  await page.waitForFunction(() => !document.body.innerText.includes('Não enviada'));
  // Compares the exact text and counts it, so a message delivered twice would fail here.
  expect(answers().filter((text) => text === 'Seu pedido está pronto')).toHaveLength(1);
  expect(await page.$eval('textarea', ({ value }) => value)).toBe('Pode vir');
});

test('when staff send a file in a chat, the message that they were writing stays in the message field', async () => {
  await message().fill('Pode vir');
  // The wait for the file chooser has to start before the click that opens it, so both run
  // together.
  const [chooser] = await Promise.all([page.waitForFileChooser(), press('Anexar arquivo')]);
  // Attaches this test file itself, which is sure to exist.
  await chooser.accept([import.meta.filename]);
  await page.locator('::-p-aria([name="Legenda (opcional)"])').fill('A nota');
  await page.keyboard.press('Enter');
  await answered('A nota');
  expect(await page.$eval('textarea', ({ value }) => value)).toBe('Pode vir');
});

test('a chat opens at its first unread message', async () => {
  await ask('restaurant:update', { aiEnabled: false });
  for (let number = 1; number <= 20; number++)
    whatsapp.write('5511987650011', { text: `Linha ${number}`, name: 'Rui' });
  // Waits until the hub has counted all 20 messages, so that the chat isn't opened while some are
  // still arriving.
  await expect
    .poll(async () => (await ask('conversations:list'))[0], { timeout: 15_000 })
    .toMatchObject({ unreadCount: 20 });
  await page.locator('section[aria-label="Conversas"] li ::-p-text(Rui)').click();
  await page.waitForFunction(() => {
    const messages = document.querySelector('ol[aria-label="Mensagens"]')!;
    // "Linha 10" to "Linha 19" also start with "Linha 1", but `find` returns the earliest in the
    // list, which is the first message.
    const first = [...messages.children].find(({ textContent }) => textContent.startsWith('Linha 1'));
    const distance = first && first.getBoundingClientRect().top - messages.parentElement!.getBoundingClientRect().top;
    // The first message must lie within 100 pixels below the top edge of the list's container. If
    // it isn't rendered yet, `distance` is undefined and the wait goes on.
    return distance !== undefined && distance > 0 && distance < 100;
  });
});

test('while the AI attendant is off, no chat is labelled as answered by it', async () => {
  await ask('restaurant:update', { aiEnabled: false });
  await see('Em aberto');
  const chats = await page.$eval(
    'section[aria-label="Conversas"]',
    (list) => (list.parentElement as HTMLElement).innerText,
  );
  // Matches "bot" only as a whole word, so "botão" would pass, but "robô" anywhere, in either
  // case.
  expect(chats).not.toMatch(/\bbot\b|robô/i);
});

// Ends with the WhatsApp session disconnected, so tests that need the connection have to come
// before this one.
test('pressing "Desconectar Sessão" removes the warning that the WhatsApp connection was lost', async () => {
  whatsapp.unlink();
  await see('WhatsApp desconectado desde');
  await page.evaluate(() => (location.hash = '/settings?tab=WhatsApp'));
  await press('Desconectar Sessão');
  await expect
    .poll(() => page.$eval('body', ({ innerText }) => innerText))
    .not.toContain('WhatsApp desconectado desde');
});
