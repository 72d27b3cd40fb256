import { mkdtempSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import { userDataFolder } from '@main/config/paths';
import Database from 'better-sqlite3';
import { expect, test, vi } from 'vitest';

import { startCentralServer } from './peers/central-server';
import { startWhatsApp } from './peers/whatsapp';
import { seededChance } from './support/chance';
import { startHub } from './support/hub';
import { connect, openRestaurant } from './support/restaurant';

const CUSTOMERS = Number(process.env.EVENING_CUSTOMERS ?? 200);
// The limit is in milliseconds and grows with the crowd: 200 customers give 40,000 + 40,000, which
// is 80 seconds. The polling loops below have no limit of their own, so a missing answer ends the
// test here.
vi.setConfig({ testTimeout: 40_000 + CUSTOMERS * 200 });

const DELIVERY_FEE = 6.5;
const MENU = { Calabresa: 47.5, Margherita: 49.9, Portuguesa: 54.9, 'Guaraná lata': 7 };

test('if 200 customers order on WhatsApp at once, each order is correct and each answer is sent once, even if connections break', async () => {
  const chance = seededChance(7);
  const whatsapp = await startWhatsApp({ chance });
  const central = await startCentralServer();
  const dataFolder = mkdtempSync(join(userDataFolder, 'evening-'));
  const { hub, ask } = await openRestaurant({
    dataFolder,
    env: { ZARNFOOD_WHATSAPP_URL: whatsapp.url, ZARNFOOD_CENTRAL_URL: central.url, LOG_LEVEL: 'silent' },
  });
  await ask('restaurant:update', { aiEnabled: true, deliveryFee: DELIVERY_FEE });
  const { id: categoryId } = await ask('menu:createCategory', { name: 'Cardápio' });
  for (const [name, price] of Object.entries(MENU)) await ask('menu:createProduct', { categoryId, name, price });
  central.behave('/api/ai/chat', { slow: 700 });
  whatsapp.loseAnswers(0.05);

  const answers = (phone: string) => whatsapp.chatOf(phone).filter(({ from }) => from === 'restaurant').length;
  const conversationOf = async (phone: string) =>
    (await ask('conversations:list', { limit: CUSTOMERS })).find(({ customerPhone }) => customerPhone === phone)!;

  /** Plays one customer. Resolves to the order and the status of the chat that are expected at the end. */
  async function visit(index: number) {
    const phone = `55119${80_000_000 + index}`;
    const say = (text: string) => whatsapp.write(phone, { text, name: `Cliente ${index}` });
    async function sayAndWait(text: string) {
      // Counted before writing. If it were read afterwards, a fast answer would already be
      // included and the loop would wait for another one.
      const before = answers(phone);
      say(text);
      while (answers(phone) === before) await wait(50);
    }
    // Picks from the first three entries only, so the drink must stay last in MENU. A draw of 0.5
    // gives index 1, the Margherita. These draws happen before the first `await`, so the customers
    // make them in the order of their index.
    const [dish, price] = Object.entries(MENU)[Math.floor(chance() * 3)]!;
    const count = 1 + Math.floor(chance() * 3);
    const isPickup = chance() < 0.3;

    await wait(chance() * 1000);
    say('Oi, boa noite');
    while (answers(phone) < 2) await wait(50); // the greeting and the link
    // Customers 0, 10, 20 and so on ask for a person. They expect no order, and a chat that stays
    // transferred even after another message.
    if (index % 10 === 0) {
      await sayAndWait('Quero falar com um atendente');
      say('Alô?');
      return { phone, order: undefined, status: 'transferred' };
    }
    if (index % 10 === 1) {
      say(`Quero ${count} ${dish}`);
      const { id } = await conversationOf(phone);
      await ask('conversations:transferToHuman', id);
      say('Confirmo, pix, vou buscar'); // the AI attendant may be thinking about the dish, and must not order it now
      // A rejected request counts as not sent, so the loop tries again after 200 ms until sending
      // succeeds.
      const isSent = () =>
        ask('conversations:sendMessage', { conversationId: id, content: 'Aqui é a Ana!' }).catch(() => false);
      while (!(await isSent())) await wait(200);
      return { phone, order: undefined, status: 'active' };
    }
    // Half of the customers write their next message without waiting for an answer.
    if (chance() < 0.5) say(`Quero ${count} ${dish}`);
    else await sayAndWait(`Quero ${count} ${dish}`);
    say('e 2 guaraná lata');
    await sayAndWait(isPickup ? 'Vou buscar, dinheiro' : 'Rua das Flores, 12, cartão de débito');
    // The order is confirmed only once the newest message in the chat is the summary. After
    // several quick messages, an earlier answer may still be the last one.
    while (!whatsapp.chatOf(phone).at(-1)!.text.startsWith('Anotei')) await wait(50);
    say('Confirmo');
    while (!whatsapp.chatOf(phone).some(({ text }) => text.startsWith('Pedido anotado'))) await wait(50);
    // Two Margheritas for delivery: 99.80 + 14.00 + 6.50 = 120.30, so the text is "2 Margherita, 2
    // Guaraná lata: 120.30 debit". It must have the same form as the text built from the stored
    // order below.
    const due = count * price + 2 * MENU['Guaraná lata'] + (isPickup ? 0 : DELIVERY_FEE);
    const order = `${count} ${dish}, 2 Guaraná lata: ${due.toFixed(2)} ${isPickup ? 'cash' : 'debit'}`;
    return { phone, order, status: 'bot' };
  }

  // Not awaited yet, so that the connection cuts below fall into the running conversations.
  const visits = Promise.all(Array.from({ length: CUSTOMERS }, (_, index) => visit(index)));
  for (let cut = 0; cut < 3; cut++) {
    await wait(1500);
    whatsapp.drop();
    await wait(400);
    whatsapp.restore();
    await ask('zarnzap:getSessionStatus'); // the screen's header asks this regularly, which starts a new connection
  }
  const expected = await visits;
  const written = expected.flatMap(({ phone }) => whatsapp.chatOf(phone).filter(({ from }) => from === 'customer'));
  const countReceived = async () =>
    (await ask('conversations:list', { limit: CUSTOMERS })).reduce((sum, { unreadCount }) => sum + unreadCount, 0);
  // Some customers finish without waiting for an answer to their last message, so the hub may
  // still be receiving. The unread counts of all chats must add up to the number of messages
  // written.
  while ((await countReceived()) < written.length) await wait(50);

  const orders = await ask('orders:list', { limit: 10_000, includeDetails: true });
  const conversations = await ask('conversations:list', { limit: CUSTOMERS });
  const found = conversations.map(({ customerId, customerPhone: phone, status }) => {
    const taken = orders
      .filter((order) => order.customerId === customerId)
      .map(({ items, total, paymentMethod }) => {
        const lines = items!.map(({ quantity, productName }) => `${quantity} ${productName}`).join(', ');
        return `${lines}: ${total.toFixed(2)} ${paymentMethod}`;
      });
    // A second order turns the text into an array, which can't equal the expected string, so a
    // doubled order fails the comparison. Without an order the value is undefined, as expected for
    // chats with staff.
    return { phone, order: taken.length > 1 ? taken : taken[0], status };
  });
  const byPhone = (a: { phone: string | null }, b: { phone: string | null }) => a.phone!.localeCompare(b.phone!);
  expect(found.toSorted(byPhone)).toEqual(expected.toSorted(byPhone));

  const database = new Database(join(dataFolder, 'restaurante.db'), { readonly: true });
  const read = (query: string) => database.prepare(query).pluck().all() as string[];
  const sorted = (texts: string[]) => texts.toSorted((a, b) => a.localeCompare(b));
  const received = read("SELECT substr(external_id, instr(external_id, '/') + 1) FROM messages WHERE direction = 'in'");
  expect(sorted(received)).toEqual(sorted(written.map(({ id }) => id)));
  const OF_CHATS = 'FROM messages JOIN conversations ON conversations.id = conversation_id';
  // The stored answers are exactly those that the customers got, each once. Chats that staff took over are left out: an
  // answer of the AI attendant may have arrived there although WhatsApp reported an error, and then it isn't stored.
  const said = () => read(`SELECT content ${OF_CHATS} WHERE direction = 'out' AND status <> 'active'`);
  const heard = expected
    .filter(({ status }) => status !== 'active')
    .flatMap(({ phone }) => whatsapp.chatOf(phone).filter(({ from }) => from === 'restaurant'));
  // Some of the last answers are stored only after a retry.
  await vi.waitFor(() => expect(sorted(said())).toEqual(sorted(heard.map(({ text }) => text))), 10_000);
  expect(read(`SELECT content ${OF_CHATS} WHERE awaits_answer AND status = 'bot'`)).toEqual([]);
  await hub.stop();
  await Promise.all([whatsapp.close(), central.close()]);
});

test('a WhatsApp customer’s order is placed despite power cuts, and no status message is sent twice', async () => {
  const whatsapp = await startWhatsApp();
  const central = await startCentralServer();
  // Every start of the hub gets the same options, so each one continues with the data that the
  // killed one left behind.
  const options = {
    dataFolder: mkdtempSync(join(userDataFolder, 'night-')),
    env: { ZARNFOOD_WHATSAPP_URL: whatsapp.url, ZARNFOOD_CENTRAL_URL: central.url, LOG_LEVEL: 'silent' },
  };
  const { hub, ask } = await openRestaurant(options);
  await ask('restaurant:update', { aiEnabled: true });
  const { id: categoryId } = await ask('menu:createCategory', { name: 'Cardápio' });
  await ask('menu:createProduct', { categoryId, name: 'Calabresa', price: 47.5 });
  const phone = '5511980000001';
  const heard = () => whatsapp.chatOf(phone).flatMap(({ from, text }) => (from === 'restaurant' ? text : []));
  whatsapp.write(phone, { text: 'Oi' });
  const asked = (times: number) =>
    vi.waitFor(
      () => expect(central.requests.filter(({ path }) => path === '/api/ai/chat')).toHaveLength(times),
      10_000,
    );
  // The greeting's request must have arrived before the next behavior is set. Otherwise the
  // greeting could be the request that hangs, and not the order.
  await asked(1);

  central.behave('/api/ai/chat', 'hang', 1);
  whatsapp.write(phone, { text: '2 Calabresa, vou buscar, pix, confirmo' });
  await asked(2);
  // The kill comes while the AI request for the order is hanging. The customer writes nothing
  // more, so the next hub has to answer from what was already stored.
  await hub.kill();
  const second = await startHub(options);
  await vi.waitFor(() => expect(heard().at(-1)).toContain('Pedido anotado'), 15_000);
  const askAgain = await connect(second);
  const [order, ...others] = await askAgain('orders:list');
  // Two Calabresas at 47.50 make 95, with no delivery fee because the customer picks them up. The
  // empty rest shows that the restart didn't place the order twice.
  expect([order?.total, others]).toEqual([95, []]);

  whatsapp.loseAnswers(1);
  await askAgain('orders:updateStatus', { id: order!.id, status: 'ready' });
  await vi.waitFor(() => expect(heard().at(-1)).toContain('está pronto'), 10_000);
  // By now the customer has the text, but WhatsApp's confirmation was lost on the way back. The
  // third hub must find out that the message arrived without delivering it again.
  await second.kill();
  whatsapp.loseAnswers(0);
  const third = await startHub(options);
  const askLast = await connect(third);
  const kept = async () => (await askLast('conversations:getMessages', { conversationId: 1 })).at(-1)!.content;
  // Counting comes only after the message is in the stored chat; counting earlier could miss a
  // second copy sent during the restart.
  await vi.waitFor(async () => expect(await kept()).toContain('está pronto'), 10_000);
  expect(heard().filter((text) => text.includes('está pronto'))).toHaveLength(1);
  await third.stop();
  await Promise.all([whatsapp.close(), central.close()]);
});
