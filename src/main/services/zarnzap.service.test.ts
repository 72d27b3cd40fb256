import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import type { AiSession } from '@shared/channels/ai';
import {
  aiSessions,
  aiUsageLogs,
  conversations,
  customers,
  messages,
  orderItemExtras,
  orders,
  outbox,
  productExtras,
} from '@shared/db/schema';
import { startCentralServer } from '@tests/peers/central-server';
import { startWhatsApp } from '@tests/peers/whatsapp';
import { and, eq } from 'drizzle-orm';
import { afterAll, afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

const whatsapp = await startWhatsApp();
const central = await startCentralServer({ accounts: [{ token: 'token' }] });
process.env.ZARNFOOD_WHATSAPP_URL = whatsapp.url;
process.env.ZARNFOOD_CENTRAL_URL = central.url;

// Imported only now, because these modules read the addresses above when they are loaded.
const { db } = await import('@main/db');
const { userDataFolder } = await import('@main/config/paths');
const { writeSetting } = await import('@main/db/settings');
const { openForSales, line } = await import('@tests/support/selling');
const { recordAnnouncements } = await import('@tests/support/announcements');
const { changeSession, getSession, writeSession } = await import('./ai/session');
const { conversationService } = await import('./conversation.service');
const { customerService } = await import('./customer.service');
const { menuService } = await import('./menu.service');
const { orderService } = await import('./order.service');
const { restaurantService } = await import('./restaurant.service');
const { attend, checkInactivity } = await import('./whatsapp/attendance');
const { sendMenu } = await import('./whatsapp/menu-photos');
const { zarnZapService } = await import('./zarnzap.service');

const PHONE = '5511987654321';
let restaurant: Awaited<ReturnType<typeof openForSales>>;
/** The customer's phone number. Each test uses a new one, because the stand-in for WhatsApp keeps all chats. */
let phone = PHONE;

beforeEach(async () => {
  restaurant = await openForSales();
  restaurantService.update({ name: 'Cantina', aiEnabled: true, deliveryFee: 6 });
  writeSetting('license_data', { token: 'token', slug: 'cantina' });
  phone = String(Number(phone) + 1);
  zarnZapService.start();
  await isStatus('CONNECTED');
});
// Waits for late answers. Otherwise they would be stored in the next test's database, in which chats have the same ids.
afterEach(() => isQuiet());
afterAll(() => Promise.all([whatsapp.close(), central.close()]));

const heard = (from = phone) =>
  whatsapp.chatOf(from).flatMap((message) => (message.from === 'restaurant' ? message.text : []));
const chat = (from = phone) => {
  const customer = db.select().from(customers).where(eq(customers.phone, from)).get()!;
  return db.select().from(conversations).where(eq(conversations.customerId, customer.id)).get()!;
};
const isStatus = (status: string) => vi.waitFor(() => expect(zarnZapService.getSessionStatus()).toBe(status), 5000);
const stored = () => db.select().from(messages).all();
/** Waits until the AI attendant has answered all messages that are for it. */
const isQuiet = () =>
  vi.waitFor(() => {
    const waiting = db
      .select({ text: messages.content })
      .from(messages)
      .innerJoin(conversations, eq(conversations.id, messages.conversationId))
      .where(and(eq(messages.awaitsAnswer, true), eq(messages.isForStaff, false), eq(conversations.status, 'bot')));
    expect(waiting.all()).toEqual([]);
  }, 5000);

const hoursAgo = (hours: number) => new Date(Date.now() - hours * 60 * 60_000).toISOString();

function letHoursPass(hours: number): void {
  const then = hoursAgo(hours);
  db.update(conversations).set({ lastMessageAt: then }).run();
  db.update(aiSessions).set({ lastActivityAt: then }).run();
  db.update(messages).set({ sentAt: then }).run();
}

/** Sets the AI model's next replies. */
function answerWith(reply: object, times = 1): void {
  const response = { text: JSON.stringify({ message: 'Certo!', ...reply }) };
  central.behave('/api/ai/chat', { status: 200, body: { success: true, response } }, times);
}

async function greet(from = phone, name = 'Bia'): Promise<number> {
  whatsapp.write(from, { text: 'Oi', name });
  await vi.waitFor(() => expect(heard(from)).toHaveLength(2), 5000);
  await isQuiet();
  return chat(from).id;
}

/** Sends a message from the customer and waits for the answer. */
async function say(text: string): Promise<string | undefined> {
  const before = heard().length;
  whatsapp.write(phone, { text });
  await vi.waitFor(() => expect(heard().length).toBeGreaterThan(before), 5000);
  await isQuiet();
  return heard().at(-1);
}

describe('messages from customers', () => {
  test('a new customer who writes two messages is greeted only once', async () => {
    const announced = recordAnnouncements();
    whatsapp.write(phone, { text: 'Oi', name: 'Bia' });
    whatsapp.write(phone, { text: 'Boa noite' });
    await vi.waitFor(() => expect(heard()).toHaveLength(3), 5000);
    await isQuiet();
    const [hello, link, answer] = heard();
    expect(hello).toContain('Me chamo Atendente Virtual e sou o assistente virtual do Cantina');
    expect(link).toContain('/cardapio/cantina');
    expect(answer).toBe('Olá! O que você gostaria de pedir?');
    expect(chat()).toMatchObject({ status: 'bot', unreadCount: 2, externalId: `${phone}@s.whatsapp.net` });
    expect(announced.filter(({ event }) => event === 'message:received')).toHaveLength(5);
  });

  test('a new customer who writes on WhatsApp gets the photos of the menu, except one whose file is missing', async () => {
    mkdirSync(join(userDataFolder, 'menu_images'), { recursive: true });
    writeFileSync(join(userDataFolder, 'menu_images', 'a.jpg'), 'foto');
    writeSetting('ai_menu_images', ['menu_images/gone.jpg', 'secrets.json', 'menu_images/a.jpg']);
    whatsapp.write(phone, { text: 'Oi' });
    await vi.waitFor(() => expect(heard()).toHaveLength(4), 5000);
    const [, follows, photo] = whatsapp.chatOf(phone).filter(({ from }) => from === 'restaurant');
    expect([follows!.text, photo!.file?.mimetype]).toEqual(['Segue o nosso cardápio:', 'image/jpeg']);
  });

  test('if a power cut interrupts the greeting of a new customer, only the missing messages are sent after the restart', async () => {
    const id = await greet();
    const [question, , link] = stored();
    db.delete(messages).where(eq(messages.id, link!.id)).run();
    db.update(aiSessions).set({ state: '{}' }).run();
    db.update(messages).set({ awaitsAnswer: true }).where(eq(messages.id, question!.id)).run();
    attend(id);
    await isQuiet();
    expect(heard().slice(2)).toEqual([link!.content]);
  });

  test('a customer who writes again after a sale gets an ordinary reply in the chat, not the welcome message', async () => {
    const id = await greet();
    conversationService.clearSession(id); // as the screen does after a sale
    expect(await say('Obrigada!')).toBe('Olá! O que você gostaria de pedir?');
  });

  test('a known customer is greeted by name in a new chat', async () => {
    conversationService.resolve(await greet());
    whatsapp.write(phone, { text: 'Obrigada!' });
    await vi.waitFor(() => expect(heard()).toHaveLength(5), 5000);
    expect(heard()[2]).toBe('Olá Bia! 👋 Que bom falar com você novamente!');
  });

  test('if a customer’s first WhatsApp message is a complete order, ZarnFood greets the customer and then places the order', async () => {
    restaurant.addProduct();
    whatsapp.write(phone, { text: '1 Pizza, pix, vou buscar, confirmo' });
    await vi.waitFor(() => expect(heard()).toHaveLength(3), 5000);
    expect(heard()[2]).toContain('Pedido anotado');
    expect(db.select().from(orders).all()).toMatchObject([{ total: 40, paymentMethod: 'pix' }]);
  });

  test('messages that a customer sends while the AI attendant prepares an answer are answered together', async () => {
    await greet();
    central.requests.length = 0;
    central.behave('/api/ai/chat', { slow: 200 }, 1);
    whatsapp.write(phone, { text: 'um' });
    await vi.waitFor(() => expect(central.requests).toHaveLength(1));
    whatsapp.write(phone, { text: 'dois' });
    whatsapp.write(phone, { text: 'três' });
    await vi.waitFor(() => expect(heard()).toHaveLength(4), 5000);
    expect(central.requests.map(({ body }) => body.userMessage)).toEqual(['um', 'dois\ntrês']);
  });

  test('if a customer deletes an edited WhatsApp message, both versions leave the chat and the AI attendant answers neither', async () => {
    restaurant.addProduct();
    await greet();
    central.requests.length = 0;
    central.behave('/api/ai/chat', { slow: 200 }, 1);
    const wrong = whatsapp.write(phone, { text: '2 Pizza' });
    whatsapp.write(phone, { id: `${wrong}/1`, text: 'Corrigindo: 3 Pizza' });
    await vi.waitFor(() => expect(central.requests).toHaveLength(1));
    const announced = recordAnnouncements();
    whatsapp.remove(phone, wrong);
    const deleted = { event: 'message:updated', payload: { content: '[Mensagem apagada]' } };
    await vi.waitFor(() => expect(announced).toMatchObject([deleted, deleted]));
    expect(await say('2 Pizza')).toContain('Anotei 2 Pizza');
    expect(heard()).toHaveLength(3);
    expect(JSON.stringify(central.requests.at(-1)!.body)).not.toContain('3 Pizza');
    expect(chat().unreadCount).toBe(4);
  });

  test('a customer who deletes the message that confirmed their order is still told that the order was placed', async () => {
    restaurant.addProduct();
    await greet();
    whatsapp.behave('/messages', 'fail', 1);
    whatsapp.write(phone, { text: '1 Pizza' });
    const confirmed = whatsapp.write(phone, { text: 'Pix, vou buscar, confirmo' });
    await vi.waitFor(() => expect(db.select().from(orders).all()).toHaveLength(1), 5000);
    whatsapp.remove(phone, confirmed);
    await vi.waitFor(() => expect(heard().at(-1)).toContain('Pedido anotado'), 5000);
    await isQuiet(); // wait until the answer is stored, too
    expect(stored().at(-2)!.content).toBe('[Mensagem apagada]');
  });

  test('if a customer deletes a photo right after sending it, the chat shows "[Mensagem apagada]" instead of the photo', async () => {
    await greet();
    const file = { mimetype: 'image/jpeg', base64: Buffer.from('uma pizza').toString('base64') };
    central.behave('/api/ai/transcribe', { slow: 200 }, 1);
    central.requests.length = 0;
    const seen = whatsapp.write(phone, { file });
    await vi.waitFor(() => expect(central.requests).toHaveLength(1));
    whatsapp.remove(phone, seen);
    whatsapp.behave('/files/*', 'fail', 3);
    const lost = whatsapp.write(phone, { file });
    await vi.waitFor(() => expect(whatsapp.requests.map(({ path }) => path)).toContain(`/files/${lost}`));
    const announced = recordAnnouncements();
    whatsapp.remove(phone, lost);
    const given = { event: 'message:received', payload: expect.objectContaining({ content: '[Mensagem apagada]' }) };
    await vi.waitFor(() => expect(announced).toContainEqual(given), 5000);
    expect(announced.filter(({ event }) => event === 'notification:new')).toEqual([]);
    expect(stored().filter(({ content }) => content === '[Mensagem apagada]')).toHaveLength(2);
    expect(chat().status).toBe('bot');
  });

  test('a customer’s photo is stored together with a description that the AI has written', async () => {
    await greet();
    const file = { mimetype: 'image/jpeg', base64: Buffer.from('uma pizza').toString('base64') };
    whatsapp.behave('/files/*', 'fail', 1); // the first download fails, and is tried again
    whatsapp.write(phone, { id: '../../secrets', text: 'Quero esta', file });
    await vi.waitFor(() => expect(heard()).toHaveLength(3), 5000);
    const photo = stored().findLast(({ direction }) => direction === 'in')!;
    expect(photo.content).toBe('Quero esta\n[Imagem enviada pelo cliente]: uma pizza');
    expect(photo.mediaPath).toMatch(/^media.[0-9a-f]{32}\.jpg$/);
    expect(existsSync(join(userDataFolder, photo.mediaPath!))).toBe(true);
  });

  test('a chat is handed to staff if the customer’s voice note can’t be downloaded', async () => {
    await greet();
    whatsapp.write(phone, { file: { mimetype: 'audio/ogg' } }); // the stand-in for WhatsApp has no content for this file
    await vi.waitFor(() => expect(chat().status).toBe('transferred'), 5000);
    const voiceNote = stored().findLast(({ direction }) => direction === 'in');
    expect(voiceNote).toMatchObject({ content: '🎵 Áudio', mediaPath: null });
  });

  test('messages from WhatsApp groups are ignored', async () => {
    whatsapp.write('123-456@g.us', { text: 'Oi' });
    await greet();
    expect(db.select().from(conversations).all()).toHaveLength(1);
  });

  test('a chat is handed to staff if the customer wants their data deleted', async () => {
    const announced = recordAnnouncements();
    whatsapp.write(phone, { text: 'Excluir meus dados' });
    await vi.waitFor(() => expect(stored()).toHaveLength(1));
    expect(chat().status).toBe('transferred');
    const notice = announced.find(({ payload }) => (payload as { type?: string }).type === 'hand_over');
    expect(notice?.payload).toMatchObject({ message: expect.stringContaining('EXCLUIR MEUS DADOS') });
    expect(heard()).toEqual([]);
  });

  test('if a customer who asked for deletion of their data writes again, staff handle the chat, not the AI attendant', async () => {
    await greet();
    whatsapp.write(phone, { text: 'EXCLUIR MEUS DADOS' });
    whatsapp.write(phone, { text: 'Obrigada' });
    await vi.waitFor(() => expect(stored().at(-1)!.content).toBe('Obrigada'));
    expect(chat().status).toBe('transferred');
  });

  test('a message that arrives hours late is handed to staff, but the AI attendant answers the customer’s next message', async () => {
    await greet();
    whatsapp.write(phone, { text: 'Abrem hoje?', writtenAt: Date.parse(hoursAgo(5)) });
    await vi.waitFor(() => expect(chat().status).toBe('transferred'));
    expect(await say('Oi?')).toBe('Olá! O que você gostaria de pedir?');
  });

  test('if staff answer a message that arrived hours late, the customer’s next message goes to staff, not to the AI attendant', async () => {
    const id = await greet();
    whatsapp.write(phone, { text: 'E sábado?', writtenAt: Date.parse(hoursAgo(4)) });
    await vi.waitFor(() => expect(chat().status).toBe('transferred'));
    await conversationService.sendMessage({ conversationId: id, content: 'Sábado também!' });
    whatsapp.write(phone, { text: 'Uma pizza, então' });
    await vi.waitFor(() => expect(stored().at(-1)!.content).toBe('Uma pizza, então'));
    expect(chat().status).toBe('transferred');
  });

  test('after staff have taken a chat over, a customer’s message that arrives hours late doesn’t bring the AI attendant back', async () => {
    conversationService.transferToHuman(await greet());
    whatsapp.write(phone, { text: 'E sábado?', writtenAt: Date.parse(hoursAgo(4)) });
    whatsapp.write(phone, { text: 'Oi?' });
    await vi.waitFor(() => expect(stored().at(-1)!.content).toBe('Oi?'));
    expect(chat().status).toBe('active');
  });

  test('if staff are the first to answer a new customer, the AI attendant doesn’t greet the customer', async () => {
    whatsapp.write(phone, { text: 'Abrem sábado?', writtenAt: Date.parse(hoursAgo(2)) });
    await vi.waitFor(() => expect(chat()?.status).toBe('transferred'));
    await conversationService.sendMessage({ conversationId: chat().id, content: 'Sim! A que horas?' });
    whatsapp.write(phone, { text: 'Às 20h' });
    await vi.waitFor(() => expect(stored()).toHaveLength(3));
    await isQuiet();
    expect(heard()).toEqual(['Sim! A que horas?']);
  });

  test('after a customer asks to talk to staff, the AI attendant doesn’t answer until staff give the chat back to the attendant', async () => {
    await greet();
    await say('Veio errado, quero um atendente');
    whatsapp.write(phone, { text: 'Alô?', writtenAt: Date.parse(hoursAgo(5)) });
    whatsapp.write(phone, { text: 'Tem alguém?' });
    await vi.waitFor(() => expect(stored().at(-1)!.content).toBe('Tem alguém?'));
    // `sentAt` is the time when the message was written, not when it arrived.
    expect(Date.now() - Date.parse(stored().at(-2)!.sentAt)).toBeGreaterThan(4 * 60 * 60_000);
    expect([chat().status, conversationService.countUnread()]).toEqual(['transferred', 4]);
    conversationService.returnToBot(chat().id);
    await isQuiet();
    // "Alô?" is hours old, so the AI attendant doesn't answer it.
    expect(central.requests.at(-1)!.body.userMessage).toBe('Tem alguém?');
  });

  test('the AI attendant never places an order that a customer confirmed while the attendant was off', async () => {
    const pizza = restaurant.addProduct();
    const id = await greet();
    changeSession(id, { cart: [line(pizza)] });
    restaurantService.update({ aiEnabled: false });
    whatsapp.write(phone, { text: 'Confirmo' });
    await vi.waitFor(() => expect(stored().at(-1)!.content).toBe('Confirmo'));
    restaurantService.update({ aiEnabled: true });
    const announced = recordAnnouncements();
    whatsapp.write(phone, { text: 'Alô, confirmo', writtenAt: Date.now() - 10_000 });
    await vi.waitFor(() => expect(stored().at(-1)).toMatchObject({ content: 'Alô, confirmo', isForStaff: true }));
    const notice = announced.find(({ event }) => event === 'notification:new');
    expect(notice?.payload).toMatchObject({ data: { conversation: { isAttended: false } } });
    conversationService.markAsRead(id);
    await say('Obrigado');
    expect([getSession(id).cart, db.select().from(orders).all()]).toEqual([[], []]);
    await say('É isso');
    expect(JSON.stringify(central.requests.at(-1)!.body)).not.toContain('onfirmo');
  });

  test('once the AI attendant is switched on again, it answers the next message in a chat that had been handed to staff', async () => {
    restaurant.addProduct();
    restaurantService.update({ aiEnabled: false });
    const base64 = Buffer.from('Abrem hoje?').toString('base64');
    whatsapp.write(phone, { file: { mimetype: 'audio/ogg', base64 } });
    await vi.waitFor(() => expect(heard()).toHaveLength(2), 5000);
    restaurantService.update({ aiEnabled: true });
    await vi.waitFor(async () => {
      letHoursPass(0.5);
      await checkInactivity();
      expect(chat().handOverReason).toBe('unread');
    });
    expect(await say('1 Pizza, pix, vou buscar, confirmo')).toContain('Pedido anotado');
    // The AI model sees the words of the earlier voice note, and that staff may have answered it.
    expect(JSON.stringify(central.requests.at(-1)!.body)).toMatch(/pode já ter respondido.*Abrem hoje\?/);
    expect([chat().status, chat().handOverReason]).toEqual(['bot', null]);
  });

  test('after a backup is restored, a WhatsApp message written before the restore goes to staff, not to the AI attendant', async () => {
    writeSetting('backup_restored_at', Date.now());
    whatsapp.write(phone, { text: 'Confirmo', writtenAt: Date.now() - 10_000 });
    await vi.waitFor(() => expect(stored()).toHaveLength(1));
    expect([chat().status, stored()[0]!.awaitsAnswer]).toEqual(['transferred', false]);
    whatsapp.write(phone, { text: 'Alô?' });
    await vi.waitFor(() => expect(stored()).toHaveLength(4)); // two messages and the greeting
    expect(chat()).toMatchObject({ status: 'transferred', handOverReason: 'restored' });
  });

  test('a customer’s WhatsApp name is stored without control characters and with at most 60 characters', async () => {
    const names = ['\u202Eaib\n', ' \u0000 ', 'M'.repeat(5000)];
    names.forEach((name, index) => whatsapp.write(`${phone}${index}`, { text: 'Oi', name }));
    await vi.waitFor(() => expect(stored().filter(({ direction }) => direction === 'in')).toHaveLength(3));
    const known = db.select().from(customers).all();
    expect(known.map(({ name }) => name)).toEqual(['aib', 'Cliente WhatsApp', 'M'.repeat(60)]);
  });

  test('a known customer who writes on WhatsApp is recognised, no matter how staff have typed the phone number', async () => {
    const known = [`${phone.slice(2)}`, '(62) 99812-3456'].map(
      (each) => db.insert(customers).values({ phone: each, name: 'Ana' }).returning().get().id,
    );
    whatsapp.write(phone, { text: 'Oi' });
    whatsapp.write('556298123456', { text: 'Oi' }); // WhatsApp's address lacks the ninth digit
    await vi.waitFor(() => expect(stored().filter(({ direction }) => direction === 'in')).toHaveLength(2));
    expect(
      db
        .select()
        .from(conversations)
        .all()
        .map(({ customerId }) => customerId),
    ).toEqual(known);
    await vi.waitFor(() => expect(heard('556298123456')[0]).toContain('Que bom falar com você novamente!'), 5000);
  });
});

describe('a changed phone number', () => {
  let order: { id: number; customerId: number | null };
  let conversationId: number;
  let newPhone: string;

  beforeEach(async () => {
    const { id: productId } = restaurant.addProduct();
    conversationId = await greet();
    const address = { street: 'Rua das Flores', number: '12' };
    answerWith({
      action: 'PLACE_ORDER',
      orderData: { items: [{ productId }], orderType: 'delivery', address, paymentMethod: 'pix' },
    });
    await say('Uma pizza');
    order = db.select().from(orders).all().at(-1)!;
    newPhone = phone.replace(/^5511/, '5521');
    customerService.update({ id: order.customerId!, phone: newPhone.replace(/^55/, '0') });
  });

  test('after staff have changed a customer’s phone number, messages about the customer’s order go to the new number', async () => {
    orderService.updateStatus(order.id, 'ready');
    await vi.waitFor(() => expect(heard(newPhone)).toEqual([expect.stringContaining('está pronto')]), 5000);
  });

  test('a message from a customer’s old phone number can’t cancel the customer’s order', async () => {
    answerWith({ action: 'CANCEL_ORDER', message: 'Que pedido?' });
    whatsapp.write(phone, { text: 'Cancela', name: 'Rui' });
    await vi.waitFor(() => expect(heard().at(-1)).toBe('Que pedido?'), 5000);
    await isQuiet();
    const holder = db.select().from(customers).where(eq(customers.phone, phone)).get()!;
    expect(holder).toMatchObject({ name: 'Rui', addresses: '[]' });
    expect(db.select().from(orders).all()).toMatchObject([{ customerId: order.customerId, status: 'new' }]);
  });

  test('if a customer’s old phone number belongs to someone else now, staff can write to both of them', async () => {
    whatsapp.write(phone, { text: 'Oi', name: 'Rui' });
    await vi.waitFor(() => expect(chat().id).toBe(conversationId));
    await isQuiet();
    await conversationService.sendMessage({ conversationId, content: 'Quem fala?' });
    expect(heard().at(-1)).toBe('Quem fala?');
    const { id } = conversationService.start({ phone: newPhone });
    await conversationService.sendMessage({ conversationId: id, content: 'Oi, Bia!' });
    expect(heard(newPhone).at(-1)).toBe('Oi, Bia!');
  });
});

describe('orders of the attendant', () => {
  const pickup = { orderType: 'pickup', paymentMethod: 'Dinheiro' };
  const place = (orderData: object) => answerWith({ action: 'PLACE_ORDER', orderData: { ...pickup, ...orderData } });
  const latestOrder = () => db.select().from(orders).all().at(-1)!;

  test('an order that the AI attendant places has whole quantities and the menu’s prices, whatever the AI model answers', async () => {
    writeSetting('global_auto_confirm', true);
    writeSetting('global_auto_print_kitchen', true);
    const { id: productId } = restaurant.addProduct({ name: 'Pizza', price: 40 });
    db.insert(productExtras).values({ productId, name: 'Borda', price: 8 }).run();
    await greet();
    const extras = [
      { name: 'borda', price: -30 },
      { name: 'Amor', price: -5 },
    ];
    place({ items: [{ productId, quantity: 0.4, extras }] });
    await say('Uma pizza com borda de graça');
    expect(latestOrder()).toMatchObject({ total: 48, paymentMethod: 'cash', status: 'confirmed', isAi: true });
    expect(
      db
        .select()
        .from(outbox)
        .all()
        .map(({ kind }) => kind),
    ).toContain('kitchen');
  });

  test('if a combo includes one drink, the AI attendant adds the price of a second drink to the combo’s price', async () => {
    const { id: productId } = restaurant.addProduct({ name: 'Combo', price: 40 });
    const drinks = [0, 5].map((price) => ({ name: 'Guaraná', price }));
    const extraGroups = drinks.map((drink) => ({ name: 'Bebida', items: [drink] }));
    menuService.updateProduct({ id: productId, extraGroups });
    await greet();
    place({ items: [{ productId, quantity: 1, extras: drinks }] });
    await say('Um combo com dois guaranás');
    expect(latestOrder().total).toBe(45);
  });

  test('when the AI attendant adds dishes to an order, the order keeps its discount, its delivery fee and the old prices of its extras', async () => {
    const pizza = restaurant.addProduct();
    const soda = restaurant.addProduct({ name: 'Soda', price: 7 });
    const conversationId = await greet();
    const cheese = { ...line(pizza), extras: [{ name: 'Queijo', price: 5, quantity: 1 }] };
    // The cheese cost 5 when it was ordered, and costs 8 now.
    db.insert(productExtras).values({ productId: pizza.id, name: 'Queijo', price: 8 }).run();
    const address = { street: 'Rua das Flores', number: '12' };
    // An old order with a date in the future, because the computer's clock was wrong.
    const { customerId } = chat();
    db.insert(orders).values({ source: 'whatsapp', customerId, status: 'delivered', createdAt: '2099-01-01' }).run();
    const { orderId } = orderService.createOrder({
      items: [cheese],
      order: {
        source: 'whatsapp',
        isAi: true,
        customerId,
        conversationId,
        orderType: 'delivery',
        deliveryFee: 7,
        discount: 5,
      },
    });
    await say('Obrigado'); // with this message the chat's cart gets the order's dishes
    expect(getSession(conversationId)).toMatchObject<Partial<AiSession>>({
      cart: [{ extras: cheese.extras }] as never,
    });
    place({
      orderType: 'delivery',
      address,
      items: [
        { productId: pizza.id, extras: cheese.extras },
        { productId: soda.id, quantity: 2 },
      ],
    });
    await say('Mais duas sodas');
    expect(latestOrder()).toMatchObject({ id: orderId, subtotal: 59, total: 61 });
  });

  test('the AI attendant says that an order can’t be changed if it became ready while the attendant was answering', async () => {
    restaurant.addProduct();
    await greet();
    await say('1 Pizza, pix, vou buscar, confirmo');
    central.behave('/api/ai/chat', { slow: 150 }, 1);
    whatsapp.write(phone, { text: 'Confirmo' });
    await vi.waitFor(() => expect(central.requests.at(-1)!.body.userMessage).toBe('Confirmo'));
    orderService.updateStatus(latestOrder().id, 'ready');
    await vi.waitFor(() => expect(heard()).toContainEqual(expect.stringContaining('não pode mais ser alterado')), 5000);
    expect(db.select().from(orders).all()).toMatchObject([{ status: 'ready', total: 40 }]);
  });

  test('if a customer changes a confirmed order in the chat, a notification tells staff what has changed', async () => {
    const items = [restaurant.addProduct(), restaurant.addProduct()].map(({ id }) => ({ productId: id }));
    await greet();
    const announced = recordAnnouncements();
    const told = () =>
      announced.flatMap(({ payload }) => /order_to_check.*(Mudou: [^.]+)/.exec(JSON.stringify(payload))?.[1] ?? []);
    const order = { orderType: 'delivery', address: { street: 'Rua A', number: '1' }, items };
    place(order);
    await say('Duas pizzas');
    orderService.updateStatus(latestOrder().id, 'confirmed');
    place({ ...order, items: items.toReversed() }); // only the order of the dishes differs
    await say('Confirmo');
    expect(told()).toEqual([]);
    place({ ...order, address: { street: 'Rua B', number: '2' }, changeFor: 100 });
    await say('É na Rua B, e com troco para 100');
    expect(told()).toEqual(['Mudou: entrega, pagamento']);
  });

  test('a customer who orders another dish in a new chat gets it added to their unfinished order', async () => {
    const [pizza, soda] = [restaurant.addProduct(), restaurant.addProduct({ name: 'Soda', price: 7 })];
    const earlier = await greet();
    place({ items: [{ productId: pizza.id }], changeFor: 100 });
    await say('Uma pizza, vou buscar');

    conversationService.resolve(earlier);
    db.update(orders)
      .set({ createdAt: hoursAgo(4) })
      .run();
    await say('Oi');
    const { id } = conversationService.start({ phone });
    conversationService.transferToHuman(id);
    conversationService.clearSession(id);
    changeSession(id, { state: { greeted: true, orderData: { items: [] } }, cart: [] });
    changeSession(id, { cart: [line(soda)] });
    changeSession(id, { state: { greeted: true, orderData: { items: [] } } }); // another screen still has the old state
    conversationService.returnToBot(id);
    answerWith({ action: 'PLACE_ORDER' });
    await say('Confirmo');
    const ordered = { orderType: 'pickup', total: 47, paymentMethod: 'cash', changeFor: 100 };
    expect(db.select().from(orders).all()).toMatchObject([ordered]);
    // A screen that doesn't show the order yet tries to change the cart.
    expect(() => changeSession(id, { state: { orderData: { items: [] } } })).toThrow('já anotou este pedido');
  });

  test('when a customer orders again the next day, a second order is placed, and yesterday’s undelivered order isn’t changed', async () => {
    const { id: productId } = restaurant.addProduct();
    const id = await greet();
    place({ items: [{ productId }] });
    await say('Uma pizza');
    db.update(orders)
      .set({ createdAt: hoursAgo(24) })
      .run();
    expect(getSession(id).cart).toEqual([]);
    place({ items: [{ productId }] });
    await say('Uma pizza');
    expect(db.select().from(orders).all()).toMatchObject([{ total: 40 }, { total: 40 }]);
  });

  test('if the AI attendant answers a message again after a power cut, it doesn’t place the same order twice', async () => {
    const [tea, cake] = ['Chá', 'Bolo'].map((name) => restaurant.addProduct({ name, price: 5 }));
    const id = await greet();
    const orderedBefore = async (items: object[]) => {
      place({ items });
      await say('Confirmo');
      const asked = stored().findLast(({ direction }) => direction === 'in')!;
      return () => db.update(messages).set({ awaitsAnswer: true }).where(eq(messages.id, asked.id)).run();
    };
    await orderedBefore([{ productId: tea!.id }]);
    const forgetAnswer = await orderedBefore([{ productId: tea!.id }, { productId: cake!.id }]);
    orderService.updateStatus(latestOrder().id, 'ready');
    forgetAnswer();
    place({ items: [{ productId: cake!.id }] });
    attend(id);
    await isQuiet();
    expect(db.select().from(orders).all()).toMatchObject([{ total: 10 }]);
    expect(heard().at(-1)).toContain('já consta como "pronto"');
  });

  test('after staff correct a customer’s address, the customer’s order gets the new address, even if the AI model repeats the old one', async () => {
    restaurant.addProduct({ name: 'Pizza' });
    const at = (number: string) => ({ street: 'Rua das Flores', number });
    const [wrong, better, right] = [at('12'), at('21'), at('210')];
    const { id } = customerService.register({ phone, name: 'Bia', addresses: JSON.stringify([wrong]) });
    await greet();
    central.behave('/api/ai/chat', { slow: 150 }, 1);
    whatsapp.write(phone, { text: '1 Pizza' });
    await vi.waitFor(() => expect(central.requests.at(-1)!.body.userMessage).toBe('1 Pizza'));
    customerService.update({ id, name: 'Bianca', addresses: JSON.stringify([better]) });
    await vi.waitFor(() => expect(heard().at(-1)).toContain('Anotei 1 Pizza'), 5000);
    await isQuiet();
    customerService.update({ id, addresses: JSON.stringify([right]) });
    expect(getSession(chat().id).state.orderData?.address).toMatchObject(right);
    place({ orderType: 'delivery' });
    await say('Confirmo');
    expect(JSON.parse(latestOrder().addressSnapshot!)).toMatchObject(right);
    expect(customerService.get(id)).toMatchObject({ name: 'Bianca', addresses: JSON.stringify([right]) });
  });

  test('a customer can ask the AI attendant about an order from an earlier chat', async () => {
    const { id: productId } = restaurant.addProduct();
    const conversationId = await greet();
    place({ items: [{ productId }] });
    await say('Uma pizza');
    conversationService.clearSession(conversationId);
    conversationService.resolve(conversationId);
    answerWith({ message: 'Está no forno!' });
    whatsapp.write(phone, { text: 'Cadê meu pedido?' });
    await vi.waitFor(() => expect(heard().at(-1)).toBe('Está no forno!'), 5000);
  });

  test('a customer can’t cancel an order that is on its way', async () => {
    const { id: productId } = restaurant.addProduct();
    await greet();
    place({ items: [{ productId }] });
    await say('Uma pizza');
    db.update(orders).set({ status: 'delivering' }).run();
    answerWith({ action: 'CANCEL_ORDER' });
    expect(await say('Está demorando, cancela')).toContain('não pode mais ser cancelado');
    expect(latestOrder().status).toBe('delivering');
  });

  test('when a customer cancels an order in the chat, the chat’s cart is emptied', async () => {
    const { id: productId } = restaurant.addProduct();
    const conversationId = await greet();
    place({ items: [{ productId }] });
    await say('Uma pizza');
    expect(getSession(conversationId).state.orderData?.orderId).toBe(latestOrder().id);
    db.update(orders).set({ status: 'preparing' }).run();
    answerWith({ action: 'CANCEL_ORDER', message: 'Cancelado!' });
    whatsapp.write(phone, { text: 'Cancela' });
    await vi.waitFor(() => expect(heard()).toContain('Cancelado!'), 5000);
    expect([latestOrder().status, getSession(conversationId).cart]).toEqual(['cancelled', []]);
    expect(getSession(conversationId).state.orderData?.orderId).toBeNull();
  });

  test('once an order is delivered, staff can fill a new cart in the same chat', async () => {
    const pizza = restaurant.addProduct();
    const conversationId = await greet();
    place({ items: [{ productId: pizza.id }] });
    await say('Uma pizza');
    conversationService.transferToHuman(conversationId);
    orderService.updateStatus(latestOrder().id, 'delivered');
    writeSession(conversationId, { cart: [line(pizza, 2)] });
    expect(getSession(conversationId)).toMatchObject({ cart: [{ quantity: 2 }], state: { greeted: true } });
    expect(getSession(conversationId).state.orderData).toBeUndefined();
  });

  test('a chat in which a customer orders twice is closed only when both orders have been delivered', async () => {
    const { id: productId } = restaurant.addProduct();
    await greet();
    place({ items: [{ productId }] });
    await say('Uma pizza');
    orderService.updateStatus(latestOrder().id, 'ready');
    answerWith({ orderData: { paymentMethod: 'Dinheiro' } });
    await say('Quero pedir de novo, em dinheiro');
    orderService.updateStatus(latestOrder().id, 'delivered');
    expect(chat().status).toBe('bot');
    place({ items: [{ productId }] });
    await say('Confirmo');
    orderService.updateStatus(latestOrder().id, 'delivered');
    expect([latestOrder().id, chat().status]).toEqual([2, 'resolved']);
  });

  test('a customer’s chat stays open after a delivery if its cart already contains the customer’s next order', async () => {
    const pizza = restaurant.addProduct();
    const conversationId = await greet();
    place({ items: [{ productId: pizza.id }] });
    await say('Uma pizza');
    writeSession(conversationId, { cart: [line(pizza, 2)], state: { greeted: true } });
    orderService.updateStatus(latestOrder().id, 'delivered');
    expect(chat().status).toBe('bot');
    expect(getSession(conversationId).cart).toMatchObject([{ quantity: 2 }]);
  });

  test('a chat is closed after the delivery, even if the customer has asked where the order is', async () => {
    restaurant.addProduct();
    await greet();
    await say('1 Pizza, pix, vou buscar, confirmo');
    orderService.updateStatus(latestOrder().id, 'ready');
    await say('Cadê meu pedido?');
    orderService.updateStatus(latestOrder().id, 'delivered');
    expect(chat().status).toBe('resolved');
  });

  test('a chat stays open after the delivery if the customer hasn’t answered the staff’s last message', async () => {
    restaurant.addProduct();
    const conversationId = await greet();
    await say('1 Pizza, pix, vou buscar, confirmo');
    await conversationService.sendMessage({ conversationId, content: 'Qual é o apartamento?' });
    orderService.updateStatus(latestOrder().id, 'ready');
    await vi.waitFor(() => expect(stored().at(-1)!.sentBy).toBe('system'));
    orderService.updateStatus(latestOrder().id, 'delivered');
    expect(chat().status).toBe('bot');
  });

  test('the AI attendant asks for a missing payment method or address before it places an order', async () => {
    const { id: productId } = restaurant.addProduct();
    await greet();
    answerWith({ action: 'PLACE_ORDER', orderData: { items: [{ productId }] } });
    expect(await say('Uma pizza')).toContain('como você gostaria de pagar?');
    answerWith({ action: 'PLACE_ORDER', orderData: { paymentMethod: 'Cartão de Débito' } });
    expect(await say('Débito')).toContain('preciso do seu endereço completo');
    for (const address of [{ street: 'Rua das Flores' }, { street: 'Rua das Flores', number: '12' }]) {
      answerWith({ orderData: { address } });
      await say('É lá que eu moro');
    }
    expect(JSON.parse(db.select().from(customers).get()!.addresses)).toMatchObject([{ number: '12' }]);
    expect(db.select().from(orders).all()).toEqual([]);
  });

  test('the chat’s cart stays as it is if the AI model’s reply contains no dishes', async () => {
    const { id: productId } = restaurant.addProduct();
    const conversationId = await greet();
    answerWith({ orderData: { items: [{ productId }], paymentMethod: 'Cartão de Débito' } });
    await say('Uma pizza, no débito');
    answerWith({});
    await say('Vocês têm sobremesa?');
    expect(getSession(conversationId)).toMatchObject({
      cart: [{ productId }],
      state: { greeted: true, orderData: { paymentMethod: 'debit' } },
    });
  });

  test('if a customer orders a dish that isn’t on the menu, the AI attendant says so and places no order', async () => {
    const { id: productId } = restaurant.addProduct();
    await greet();
    place({ items: [{ productId }, { productId: 999 }] });
    expect(await say('Uma pizza e um sushi')).toContain('Não encontrei no cardápio');
    expect(db.select().from(orders).all()).toEqual([]);
  });

  test('if an ordered dish sells out, it stays in the customer’s order, but the customer can’t add more of it', async () => {
    const pizza = restaurant.addProduct();
    await greet();
    place({ items: [{ productId: pizza.id }] });
    await say('Uma pizza');
    menuService.updateProduct({ id: pizza.id, available: false });
    place({ items: [{ productId: pizza.id, quantity: 3 }] });
    expect(await say('Quero três')).toContain('Acabou de esgotar: Pizza.');
    place({});
    await say('Então só essa');
    expect(latestOrder().total).toBe(40);
  });

  test('if an ordered option sells out, it stays in the customer’s order, but the customer can’t add more of it', async () => {
    const { id: productId } = restaurant.addProduct({ name: 'Açaí', price: 10 });
    const withStrawberries = { productId, extras: [{ name: 'Morango' }] };
    const setAvailable = (available: boolean) =>
      menuService.updateProduct({ id: productId, extras: [{ name: 'Morango', price: 2, available }] });
    setAvailable(true);
    await greet();
    place({ items: [withStrawberries] });
    await say('Um açaí com morango');
    setAvailable(false);
    place({ items: [withStrawberries, { productId }] });
    await say('E um sem nada');
    expect(latestOrder().total).toBe(22);
    place({ items: [{ ...withStrawberries, quantity: 2 }, { productId }] });
    expect(await say('Mais um com morango')).toContain('Acabou de esgotar: Açaí com Morango.');
    place({});
    await say('Então só esses');
    expect(latestOrder().total).toBe(22);
  });

  const KEPT = 'Mantive como você já tinha pedido: Açaí.';
  test.each([
    ['strawberries on one of two equal dishes', ['1', '1'], ['1', '1 Morango'], KEPT, 20],
    ['strawberries on the one with kiwi, and one more plain one', ['1', '1 Kiwi'], ['2', '1 Kiwi Morango'], KEPT, 21],
    ['kiwi on a dish, and a new one with strawberries', ['1'], ['1 Kiwi', '1 Morango'], KEPT, 10],
    ['two new dishes, one of them with strawberries', ['1'], ['1', '1 Kiwi', '1 Morango'], 'Quer outra coisa', 21],
  ])(
    'if strawberries have sold out and a customer wants %s, the ordered dishes stay as they are',
    async (_case, ordered, wanted, answer, total) => {
      const { id: productId } = restaurant.addProduct({ name: 'Açaí', price: 10 });
      const extras = [
        { name: 'Kiwi', price: 1 },
        { name: 'Morango', price: 2, available: false },
      ];
      menuService.updateProduct({ id: productId, extras });
      const linesOf = (texts: string[]) =>
        texts.map((text) => {
          const [quantity, ...fruits] = text.split(' ');
          return { productId, quantity: Number(quantity), extras: fruits.map((name) => ({ name })) };
        });
      await greet();
      place({ items: linesOf(ordered) });
      await say('Quero açaí');
      place({ items: linesOf(wanted) });
      expect(await say('Com morango')).toContain(
        `Acabou de esgotar: Açaí com Morango. Não posso mais incluir no seu pedido. ${answer}`,
      );
      place({});
      await say('Então deixa assim');
      expect(latestOrder().total).toBe(total);
    },
  );

  test('if a customer wants to replace their sodas with a sold-out tea, the sodas stay, and other wishes are carried out', async () => {
    const [pizza, soda] = [restaurant.addProduct(), restaurant.addProduct({ name: 'Soda', price: 7 })];
    const tea = restaurant.addProduct({ name: 'Chá', available: false });
    await greet();
    place({ items: [{ productId: pizza.id }, { productId: soda.id }] });
    await say('Uma pizza e uma soda');
    answerWith({ orderData: { items: [{ productId: pizza.id }, { productId: soda.id, quantity: 2 }] } });
    await say('Mais uma soda');
    place({
      items: [
        { productId: pizza.id, notes: 'sem cebola' },
        { productId: tea.id, quantity: 2 },
      ],
    });
    expect(await say('Aliás, chá em vez de soda, e a pizza sem cebola')).toContain(
      'Mantive como você já tinha pedido: Soda.',
    );
    place({});
    await say('Então deixa assim');
    expect(orderService.getOrder(latestOrder().id)).toMatchObject({
      total: 54,
      items: [
        { productName: 'Pizza', notes: 'sem cebola' },
        { productName: 'Soda', quantity: 2 },
      ],
    });
  });

  test('if the AI model shortens the name of a sold-out option, the AI attendant still says that it has sold out', async () => {
    const { id: productId } = restaurant.addProduct();
    const edges = [{ name: 'Borda de catupiry', price: 8, available: false }];
    menuService.updateProduct({ id: productId, extraGroups: [{ name: 'Bordas', items: edges }] });
    await greet();
    place({ items: [{ productId, extras: [{ name: 'Borda catupiry' }] }] });
    expect(await say('Uma pizza com borda de catupiry')).toContain('Acabou de esgotar: Pizza com Borda de catupiry.');
    expect(db.select().from(orders).all()).toEqual([]);
  });

  test('the AI attendant asks for the size of a pizza before it places the order, and charges the chosen size', async () => {
    const { id: productId } = restaurant.addProduct({ price: 0 });
    const sizes = [
      { name: 'Pequena (4 fatias)', price: 30 },
      { name: 'Grande (8 fatias)', price: 50 },
    ];
    menuService.updateProduct({ id: productId, extraGroups: [{ name: 'Tamanho', required: true, items: sizes }] });
    await greet();
    place({ items: [{ productId }] });
    const question = await say('Uma pizza, pix, vou buscar');
    expect(question).toMatch(/Pizza.*Tamanho.*Pequena \(4 fatias\).*30,00.*Grande \(8 fatias\).*50,00/s);
    expect(db.select().from(orders).all()).toEqual([]);
    place({ items: [{ productId, extras: [{ name: 'Grande' }] }] });
    await say('Grande');
    expect(latestOrder().total).toBe(50);
    expect(db.select().from(orderItemExtras).all()).toMatchObject([{ extraName: 'Grande (8 fatias)', extraPrice: 50 }]);
  });

  test('if all sizes of a pizza have sold out, the AI attendant says that the pizza has sold out', async () => {
    const { id: productId } = restaurant.addProduct({ price: 0 });
    const items = [{ name: 'Grande', price: 50, available: false }];
    menuService.updateProduct({ id: productId, extraGroups: [{ name: 'Tamanho', minSelections: 1, items }] });
    await greet();
    place({ items: [{ productId }] });
    expect(await say('Uma pizza')).toContain('Acabou de esgotar: Pizza.');
  });

  test('if a pizza was ordered before its size became a required choice, the AI attendant asks for the size only when the customer orders another pizza', async () => {
    const [pizza, soda] = [restaurant.addProduct(), restaurant.addProduct({ name: 'Soda', price: 7 })];
    await greet();
    place({ items: [{ productId: pizza.id }] });
    await say('Uma pizza');
    const items = ['Pequena', 'Grande'].map((name) => ({ name, price: 9 }));
    menuService.updateProduct({ id: pizza.id, extraGroups: [{ name: 'Tamanho', required: true, items }] });
    place({ items: [{ productId: pizza.id }, { productId: soda.id }] });
    await say('E uma soda');
    expect(latestOrder().total).toBe(47);
    place({ items: [{ productId: pizza.id, quantity: 2 }, { productId: soda.id }] });
    expect(await say('Mais uma pizza')).toContain('escolha 1 em "Tamanho"');
  });

  test('while deliveries are switched off, the AI attendant refuses them and offers a pickup instead', async () => {
    restaurantService.update({ deliveryEnabled: false });
    const { id: productId } = restaurant.addProduct();
    await greet();
    place({ orderType: 'delivery', address: { street: 'Rua das Flores', number: '12' }, items: [{ productId }] });
    expect(await say('Uma pizza')).toContain('não fazemos entregas');
    answerWith({ action: 'PLACE_ORDER' });
    await say('Então vou buscar');
    expect(latestOrder()).toMatchObject({ orderType: 'pickup', total: 40 });
  });

  test('the AI attendant removes a dish from the cart if it sells out before the customer confirms the order', async () => {
    const [pizza, soda] = [restaurant.addProduct(), restaurant.addProduct({ name: 'Soda', price: 7 })];
    await greet();
    answerWith({ orderData: { items: [{ productId: pizza.id }, { productId: soda.id }] } });
    await say('Uma pizza e uma soda');
    menuService.updateProduct({ id: soda.id, available: false });
    place({});
    expect(await say('Vou buscar')).toContain('Acabou de esgotar: Soda.');
    answerWith({ action: 'PLACE_ORDER' });
    await say('Só a pizza então');
    expect(latestOrder().total).toBe(40);
  });

  test('the AI attendant charges the price that a dish has when the order is placed, not when the customer chose it', async () => {
    const pizza = restaurant.addProduct();
    await greet();
    answerWith({ orderData: { items: [{ productId: pizza.id }] } });
    await say('Uma pizza');
    menuService.updateProduct({ id: pizza.id, price: 55 });
    place({});
    await say('Vou buscar');
    expect(latestOrder().total).toBe(55);

    // The pizza keeps the price at which it was ordered. Only the tea has the current price.
    menuService.updateProduct({ id: pizza.id, price: 60 });
    const tea = restaurant.addProduct({ name: 'Chá', price: 5 });
    place({ items: [{ productId: pizza.id }, { productId: tea.id }] });
    await say('E um chá');
    expect(latestOrder().total).toBe(60);
  });

  test('the web menu’s settings for delivery fees and pickups don’t apply to orders on WhatsApp', async () => {
    restaurantService.update({ deliveryFee: 7, minOrderValue: 500 });
    writeSetting('digital_menu_delivery_config', { mode: 'fixed', freeAboveOrder: 50, pickupEnabled: false });
    const { id: productId } = restaurant.addProduct();
    await greet();
    place({ orderType: 'pickup', items: [{ productId, quantity: 2 }] });
    await say('Duas pizzas, vou buscar');
    expect(latestOrder()).toMatchObject({ orderType: 'pickup', total: 80 });
    place({ orderType: 'delivery', address: { street: 'Rua das Flores', number: '12' } });
    await say('Melhor entregar');
    expect(latestOrder()).toMatchObject({ id: 1, orderType: 'delivery', total: 87 });
  });
});

describe('staff and the attendant', () => {
  const requestsToModel = () => central.requests.filter(({ path }) => path === '/api/ai/chat');

  /** The customer writes a message, and staff change the cart each time while the AI model works on its answer. */
  async function sayWhileCartChanges(text: string, changes: number) {
    const pizza = restaurant.addProduct();
    const id = await greet();
    changeSession(id, { cart: [line(pizza)] });
    central.requests.length = 0;
    central.behave('/api/ai/chat', { slow: 200 }, changes);
    whatsapp.write(phone, { text });
    for (let count = 1; count <= changes; count++) {
      await vi.waitFor(() => expect(requestsToModel()).toHaveLength(count), 5000);
      changeSession(id, { cart: [line(pizza, count + 1)] });
    }
  }

  test('if staff change a chat’s cart while the AI attendant thinks, the attendant’s answer lists the changed cart', async () => {
    await sayWhileCartChanges('Pix, vou buscar', 1);
    await vi.waitFor(() => expect(heard().at(-1)).toContain('Anotei 2 Pizza'), 5000);
  });

  test('if staff change a chat’s cart three times while the AI attendant thinks, the attendant hands the chat to them', async () => {
    await sayWhileCartChanges('Pix, vou buscar, confirmo', 3);
    await vi.waitFor(() => expect(heard().at(-1)).toContain('Vou te passar para um atendente'), 5000);
    expect([requestsToModel().length, chat().handOverReason]).toEqual([3, 'failed']);
    expect(db.select().from(orders).all()).toEqual([]);
  });

  test('if staff answer while the AI attendant thinks, the attendant’s answer isn’t sent', async () => {
    const conversationId = await greet();
    central.behave('/api/ai/chat', { slow: 100 }, 1);
    whatsapp.behave('/messages', { slow: 300 }, 1);
    whatsapp.write(phone, { text: 'Abrem hoje?' });
    await vi.waitFor(() => expect(central.requests.at(-1)!.body.userMessage).toBe('Abrem hoje?'));
    await conversationService.sendMessage({ conversationId, content: 'Sim' });
    expect(await say('E amanhã?')).toBe('Olá! O que você gostaria de pedir?');
    // The same text again isn't a double click, because the customer has written in between.
    await conversationService.sendMessage({ conversationId, content: 'Sim' });
    expect(heard().slice(2)).toEqual(['Sim', 'Olá! O que você gostaria de pedir?', 'Sim']);
  });

  test('when the AI attendant is switched on again, it doesn’t place orders that customers wrote while it was off', async () => {
    restaurant.addProduct();
    restaurantService.update({ aiEnabled: false });
    const phones = ['read', 'unread', 'just written'].map((name) => `${phone}${name.length}`);
    const [read, unread, justWritten] = phones as [string, string, string];
    const order = async (from: string) => {
      whatsapp.write(from, { text: '1 Pizza, pix, vou buscar, confirmo' });
      await vi.waitFor(() => expect(heard(from)).toHaveLength(2), 5000);
    };
    await Promise.all([order(read), order(unread)]);
    conversationService.markAsRead(chat(read).id);
    await vi.waitFor(async () => {
      letHoursPass(2);
      await checkInactivity();
      expect(chat(unread).status).toBe('transferred');
    });
    await order(justWritten);
    const { customerId } = chat(read);
    const deliver = () => {
      const ready = { source: 'cardapio', customerId, status: 'ready' } as const;
      orderService.updateStatus(db.insert(orders).values(ready).returning().get().id, 'delivered');
    };
    deliver();
    restaurantService.update({ aiEnabled: true });
    deliver();
    expect([chat(read).status, conversationService.countUnread()]).toEqual(['bot', 2]);

    whatsapp.write(unread, { text: 'Alô?' });
    await vi.waitFor(() => expect(heard(unread).slice(2)).toEqual(['Olá! O que você gostaria de pedir?']), 5000);
    await isQuiet();
    letHoursPass(0.5);
    await checkInactivity();
    expect(phones.map((from) => chat(from).status)).toEqual(['resolved', 'resolved', 'transferred']);
    // The AI attendant sends its farewell only in the chat in which it has answered.
    const farewells = stored().filter(({ content }) => content.includes('inatividade'));
    expect(farewells.map((message) => message.conversationId)).toEqual([chat(unread).id]);
    expect(db.select().from(orders).where(eq(orders.isAi, true)).all()).toEqual([]);
  });

  test('if the AI attendant and another robot keep answering each other, the chat is handed to staff', async () => {
    const id = await greet();
    for (const _time of ['first', 'second']) {
      const before = heard().length;
      while (chat().status === 'bot') {
        const count = heard().length;
        whatsapp.write(phone, { text: 'Não entendi. Digite 1 para vendas.' });
        const isOver = () => expect(heard().length > count || chat().status !== 'bot').toBe(true);
        await vi.waitFor(isOver, { timeout: 5000, interval: 5 });
      }
      expect(chat().handOverReason).toBe('endless');
      // The limit must be well above 22, because a customer in a hurry may get that many answers.
      expect(heard().length - before).toBeGreaterThan(30);
      conversationService.returnToBot(id);
    }
  });

  test('staff are alerted after half an hour if nobody has read a message that came while the AI attendant was off', async () => {
    restaurant.addProduct();
    await greet();
    restaurantService.update({ aiEnabled: false });
    whatsapp.write(phone, { text: 'Abrem hoje?' });
    await vi.waitFor(() => expect(stored().at(-1)!.content).toBe('Abrem hoje?'));
    restaurantService.update({ aiEnabled: true });
    answerWith({ message: '' }); // the AI model sees nothing to answer
    whatsapp.write(phone, { text: 'Ok' });
    await vi.waitFor(() => expect(stored().at(-1)).toMatchObject({ content: 'Ok', awaitsAnswer: false }), 5000);
    letHoursPass(0.5);
    await checkInactivity();
    expect(chat()).toMatchObject({ status: 'transferred', handOverReason: 'unread' });
  });

  /** Staff read a chat that the AI attendant hasn't answered for two hours. */
  async function readUnansweredChat() {
    const id = await greet();
    // Make the customer's message unanswered again, as if a power cut had come before the answer was stored.
    db.update(messages).set({ awaitsAnswer: true }).where(eq(messages.direction, 'in')).run();
    letHoursPass(2);
    conversationService.markAsRead(id);
  }

  test('a chat that the AI attendant hasn’t answered for hours is handed to staff, even if they have read it', async () => {
    await readUnansweredChat();
    await checkInactivity();
    expect(chat()).toMatchObject({ status: 'transferred', handOverReason: 'unanswered' });
  });

  test('with the AI attendant off, staff aren’t called to an unanswered chat that they have already read', async () => {
    await readUnansweredChat();
    restaurantService.update({ aiEnabled: false });
    await checkInactivity();
    expect(chat().status).toBe('bot');
  });

  test('if staff take a chat over while the AI attendant thinks, it places no order and sends no answer', async () => {
    restaurant.addProduct();
    const id = await greet();
    central.behave('/api/ai/chat', { slow: 300 }, 1);
    whatsapp.write(phone, { text: '1 Pizza, pix, vou buscar, confirmo' });
    await vi.waitFor(() => expect(central.requests.at(-1)!.body.userMessage).toContain('confirmo'));
    conversationService.transferToHuman(id);
    await conversationService.sendMessage({ conversationId: id, content: 'Aqui é a Ana!' });
    await vi.waitFor(() => expect(db.select().from(aiUsageLogs).all()).toHaveLength(1)); // the model has answered
    expect(heard().slice(2)).toEqual(['Aqui é a Ana!']);
    expect([db.select().from(orders).all(), getSession(id).cart]).toEqual([[], []]);
  });

  test.each([
    ['while the attendant thinks', central, '/api/ai/chat', { slow: 300 }, 0],
    ['while the attendant waits to ask the AI model again', central, '/api/ai/chat', 'fail', 0],
    ['while the attendant listens to a voice note', central, '/api/ai/transcribe', { slow: 300 }, 0],
    ['while the attendant waits to send its answer', whatsapp, '/messages', 'fail', 1],
  ] as const)(
    'if the AI attendant is switched off and on before it has answered a customer, staff are called to the chat: %s',
    async (_what, server, path, behaviour, orderCount) => {
      restaurant.addProduct();
      await greet();
      server.requests.length = 0;
      server.behave(path, behaviour, 1);
      const base64 = Buffer.from('1 Pizza, pix, vou buscar, confirmo').toString('base64');
      whatsapp.write(phone, { file: { mimetype: 'audio/ogg', base64 } });
      await vi.waitFor(() => expect(server.requests.map((request) => request.path)).toContain(path), 5000);
      restaurantService.update({ aiEnabled: false });
      restaurantService.update({ aiEnabled: true });
      for (const text of ['Alô?', 'Tem alguém?']) {
        whatsapp.write(phone, { text });
        await vi.waitFor(() => expect(stored().at(-1)!.content).toBe(text));
        await isQuiet();
      }
      expect([heard().length, db.select().from(orders).all().length]).toEqual([2, orderCount]);
      expect(chat()).toMatchObject({ status: 'transferred', handOverReason: 'unanswered' });
      expect(conversationService.countUnread()).toBe(4);
    },
  );

  test('if staff switch the AI attendant off while it is answering, and then on again, it still answers the customer’s next message', async () => {
    restaurant.addProduct();
    const id = await greet();
    restaurantService.update({ aiEnabled: false });
    whatsapp.write(phone, { text: 'Abrem hoje?' });
    await vi.waitFor(() => expect(stored().at(-1)!.content).toBe('Abrem hoje?'));
    conversationService.markAsRead(id); // staff have answered on the restaurant's phone
    restaurantService.update({ aiEnabled: true });
    whatsapp.requests.length = 0;
    whatsapp.behave('/messages', { slow: 300 }, 1);
    whatsapp.write(phone, { text: '1 Pizza' });
    await vi.waitFor(() => expect(whatsapp.requests.map(({ path }) => path)).toContain('/messages'), 5000);
    restaurantService.update({ aiEnabled: false });
    expect(chat().status).toBe('transferred');
    conversationService.markAsRead(id);
    await vi.waitFor(() => expect(chat().status).toBe('bot'));
    restaurantService.update({ aiEnabled: true });
    expect(await say('Pix, vou buscar, confirmo')).toContain('Pedido anotado');
  });

  test('when staff give a chat back to the AI attendant, it answers the customer’s unanswered messages', async () => {
    restaurant.addProduct();
    const id = await greet();
    conversationService.transferToHuman(id);
    whatsapp.behave('/messages', { slow: 200 }, 1);
    const sending = conversationService.sendMessage({ conversationId: id, content: 'Já te passo!' });
    whatsapp.write(phone, { text: '1 Pizza' });
    await vi.waitFor(() => expect(stored().at(-1)!.content).toBe('1 Pizza'));
    await sending;
    conversationService.returnToBot(id);
    await vi.waitFor(() => expect(heard().at(-1)).toContain('Anotei 1 Pizza'), 5000);
  });

  test('if staff block a customer while the AI attendant is thinking, the customer gets no answer and no order is placed', async () => {
    restaurant.addProduct();
    await greet();
    expect(await say('1 Pizza')).toContain('Anotei 1 Pizza');
    central.behave('/api/ai/chat', { slow: 200 }, 1);
    whatsapp.write(phone, { text: 'Pix, vou buscar, confirmo' });
    await vi.waitFor(() => expect(central.requests.at(-1)!.body.userMessage).toContain('confirmo'));
    customerService.block({ id: chat().customerId, reason: 'Trote' });
    await isQuiet();
    expect([db.select().from(orders).all(), heard().at(-1)]).toEqual([[], expect.stringContaining('Anotei')]);
  });

  test('if staff place a customer’s order while the AI attendant thinks, the attendant doesn’t place it again', async () => {
    const pizza = restaurant.addProduct();
    const id = await greet();
    central.requests.length = 0;
    central.behave('/api/ai/chat', { slow: 300 }, 1);
    whatsapp.write(phone, { text: '1 Pizza, pix, vou buscar, confirmo' });
    await vi.waitFor(() => expect(central.requests).toHaveLength(1));
    const { customerId } = chat();
    const order = { source: 'whatsapp', orderType: 'pickup', customerId, conversationId: id } as const;
    orderService.createOrder({ order: { ...order, subtotal: 40, total: 40 }, items: [line(pizza)] });
    conversationService.clearSession(id);
    await vi.waitFor(() => expect(db.select().from(aiUsageLogs).all()).toHaveLength(2), 5000);
    expect(heard()).toHaveLength(2);
    expect([db.select().from(orders).all().length, getSession(id).cart]).toEqual([1, []]);
  });

  test('an idle chat that staff have given back to the AI attendant is closed, not handed to staff again', async () => {
    const id = await greet();
    conversationService.transferToHuman(id);
    whatsapp.write(phone, { text: 'Obrigada!' });
    await vi.waitFor(() => expect(stored().at(-1)!.content).toBe('Obrigada!'));
    const longAgo = new Date(Date.now() - 90 * 60_000).toISOString();
    db.update(messages).set({ sentAt: longAgo }).run();
    conversationService.returnToBot(id);
    db.update(conversations).set({ lastMessageAt: longAgo }).run();
    db.update(aiSessions).set({ lastActivityAt: longAgo }).run();
    await vi.waitFor(async () => {
      await checkInactivity();
      expect(chat().status).not.toBe('bot');
    });
    expect(chat().status).toBe('resolved');
  });

  test('if staff took over a chat and have read its messages, the AI attendant answers the customer again the next day', async () => {
    const id = await greet();
    conversationService.transferToHuman(id);
    const writeNextDay = async () => {
      db.update(conversations)
        .set({ lastMessageAt: hoursAgo(18) })
        .run();
      whatsapp.write(phone, { text: 'Quero uma pizza' });
      const count = stored().length;
      await vi.waitFor(() => expect(stored().length).toBeGreaterThan(count));
      return conversationService.list().map(({ status }) => status);
    };
    expect(await writeNextDay()).toEqual(['active']);
    conversationService.markAsRead(id);
    expect(await writeNextDay()).toEqual(['bot', 'resolved']);
  });

  test.each([
    ['staff write in the closed chat', false],
    ['staff reopen the chat before they write', true],
  ])(
    'after staff write to a customer whose chat was closed, the customer’s answer goes to staff, not the AI attendant: %s',
    async (_case, isReopened) => {
      const conversationId = await greet();
      conversationService.clearSession(conversationId);
      conversationService.resolve(conversationId);
      if (isReopened) conversationService.start({ phone });
      await conversationService.sendMessage({ conversationId, content: 'Qual é o apartamento?' });
      whatsapp.write(phone, { text: '302' });
      await vi.waitFor(() => expect(stored().at(-1)).toMatchObject({ content: '302', conversationId }));
      expect(chat().status).toBe('active');
      expect(heard().at(-1)).toBe('Qual é o apartamento?');
    },
  );

  test('when staff close a chat and the customer then replies to their last message, the AI attendant answers', async () => {
    const conversationId = await greet();
    await conversationService.sendMessage({ conversationId, content: 'Quer reservar?' });
    conversationService.resolve(conversationId);
    await say('Quero');
    expect(heard().at(-1)).toBe('Olá! O que você gostaria de pedir?');
  });

  test('if two staff members submit the same cart from a WhatsApp chat, only one order is placed', async () => {
    const pizza = restaurant.addProduct();
    const conversationId = await greet();
    const order = { source: 'whatsapp', orderType: 'pickup', conversationId, total: 40 } as const;
    const sell = (requestId: string) =>
      orderService.finalizeSale({ order: { ...order, requestId }, items: [line(pizza)] });
    changeSession(conversationId, { cart: [line(pizza)] });
    await say('Quero falar com um atendente');
    whatsapp.write(phone, { text: 'Confirmo' });
    await vi.waitFor(() => expect(stored().at(-1)!.content).toBe('Confirmo'));
    sell('Ana');
    conversationService.clearSession(conversationId);
    expect(chat().status).toBe('active'); // so the customer's next message goes to the staff
    expect(() => sell('Rui')).toThrow('já foi feito: #1');
    changeSession(conversationId, { cart: [line(pizza)] });
    expect(sell('Rui').orderId).toBe(2);
  });

  test('staff can’t place an order that the AI attendant has already placed for the customer', async () => {
    const pizza = restaurant.addProduct();
    const conversationId = await greet();
    await say('1 Pizza, pix, vou buscar, confirmo');
    const order = { source: 'whatsapp', orderType: 'pickup', conversationId, total: 40 } as const;
    expect(() => orderService.finalizeSale({ order, items: [line(pizza)] })).toThrow('já anotou este pedido: #1');
  });

  test('a customer’s request for the menu counts as unanswered until a photo of the menu is sent', async () => {
    const conversationId = await greet();
    conversationService.transferToHuman(conversationId);
    whatsapp.write(phone, { text: 'Tem cardápio?' });
    await vi.waitFor(() => expect(stored().at(-1)!.content).toBe('Tem cardápio?'));
    const isAwaited = () => stored().some(({ awaitsAnswer }) => awaitsAnswer);
    writeSetting('ai_menu_images', ['menu_images/gone.jpg']);
    await expect(sendMenu(conversationId)).rejects.toThrow('Nenhuma foto do cardápio');
    expect(isAwaited()).toBe(true);
    mkdirSync(join(userDataFolder, 'menu_images'), { recursive: true });
    writeFileSync(join(userDataFolder, 'menu_images', 'a.jpg'), 'foto');
    writeSetting('ai_menu_images', ['menu_images/a.jpg']);
    await sendMenu(conversationId);
    expect(isAwaited()).toBe(false);
  });

  test('a double click on "send" sends a chat message only once', async () => {
    const conversationId = await greet();
    const send = () => conversationService.sendMessage({ conversationId, content: 'Já vai!' });
    await Promise.all([send(), send()]);
    expect(heard().filter((text) => text === 'Já vai!')).toHaveLength(1);
    expect(stored().filter(({ content }) => content === 'Já vai!')).toHaveLength(1);
  });

  test('staff can send a customer the same answer twice within seconds if the customer has written in between', async () => {
    const conversationId = await greet();
    const send = () => conversationService.sendMessage({ conversationId, content: 'Já vai!' });
    await send();
    whatsapp.write(phone, { text: 'E agora?' });
    await vi.waitFor(() => expect(stored().map(({ content }) => content)).toContain('E agora?'), 5000);
    await send();
    expect(heard().filter((text) => text === 'Já vai!')).toHaveLength(2);
  });

  test('a customer gets a chat message only once if staff resend it after WhatsApp’s confirmation was lost', async () => {
    const conversationId = await greet();
    const send = () => conversationService.sendMessage({ conversationId, content: 'Já vai!' });
    whatsapp.loseAnswers(1);
    await expect(send()).rejects.toThrow('fora do ar');
    whatsapp.loseAnswers(0);
    whatsapp.write(phone, { text: 'E agora?' });
    await vi.waitFor(() => expect(stored().map(({ content }) => content)).toContain('E agora?'), 5000);
    await isStatus('CONNECTED');
    await send();
    expect(heard().filter((text) => text === 'Já vai!')).toHaveLength(1);
  });

  test('a chat is handed to staff if the request to the AI model fails', async () => {
    await greet();
    central.behave('/api/ai/chat', { status: 401, body: { error: 'Sessão expirada' } }, 1);
    whatsapp.write(phone, { text: 'Oi?' });
    await vi.waitFor(() => expect(heard().at(-1)).toContain('tive um problema técnico'), 5000);
    expect(chat().status).toBe('transferred');
  });

  test('a message that staff send while WhatsApp is disconnected isn’t stored, and can be sent again later', async () => {
    const id = await greet();
    whatsapp.drop();
    await isStatus('DISCONNECTED');
    const failed = conversationService.sendMessage({ conversationId: id, content: 'Já vai!' });
    await expect(failed).rejects.toThrow('Serviço WhatsApp não está conectado.');
    expect(stored().some(({ content }) => content === 'Já vai!')).toBe(false);
    whatsapp.restore();
    await isStatus('CONNECTED');
    await conversationService.sendMessage({ conversationId: id, content: 'Já vai!' });
    expect(heard().filter((text) => text === 'Já vai!')).toHaveLength(1);
  });

  type IdleChat = { status: 'bot' | 'active' | 'transferred'; awaitsAnswer?: boolean; cart?: string };

  /** Adds a chat whose last message is 20 minutes old, and lets ZarnFood look for idle chats. */
  async function leaveIdle({ status, awaitsAnswer = false, cart = '[]' }: IdleChat, hasOrdered = false) {
    const longAgo = new Date(Date.now() - 20 * 60_000).toISOString();
    const { id: customerId } = db.insert(customers).values({ phone, name: 'Bia' }).returning().get();
    const { id } = db.insert(conversations).values({ customerId, status, lastMessageAt: longAgo }).returning().get();
    const session = { conversationId: id, cart, state: '{"greeted":true}', lastActivityAt: longAgo };
    db.insert(aiSessions).values(session).run();
    if (hasOrdered) db.insert(orders).values({ source: 'whatsapp', conversationId: id }).run();
    const message = { conversationId: id, direction: 'in', content: 'Oi', awaitsAnswer, sentAt: longAgo } as const;
    db.insert(messages).values(message).run();
    await checkInactivity();
  }

  test.each<[string, string, IdleChat]>([
    ['an answered chat is closed', 'resolved', { status: 'bot' }],
    ['an unanswered chat is handed to staff', 'transferred', { status: 'bot', awaitsAnswer: true }],
    ['a chat that staff have taken over stays open', 'active', { status: 'active' }],
    ['a chat that waits for staff stays open', 'transferred', { status: 'transferred' }],
  ])(
    'an idle chat closes after 20 minutes only if the AI attendant answered the customer’s last message: %s',
    async (_which, status, idle) => {
      await leaveIdle(idle);
      expect(chat().status).toBe(status);
    },
  );

  test.each([
    ['a farewell if nothing was ordered', 1, false, '[]'],
    ['no farewell after an order', 0, true, '[]'],
    ['a farewell if the cart holds a new dish after an order', 1, true, '[{"productName":"Pizza"}]'],
  ])(
    'when an idle chat is closed, the customer gets a farewell unless they have finished ordering: %s',
    async (_customer, farewells, hasOrdered, cart) => {
      await leaveIdle({ status: 'bot', cart }, hasOrdered);
      expect(chat().status).toBe('resolved');
      expect(stored().filter(({ content }) => content.includes('inatividade'))).toHaveLength(farewells);
    },
  );

  test('if staff start a chat with a known customer’s phone number, the customer’s last chat is reopened', async () => {
    const id = await greet();
    conversationService.resolve(id);
    const national = `(11) ${phone.slice(4, 9)}-${phone.slice(9)}`;
    expect(conversationService.start({ phone: national })).toEqual({ id });
    expect(chat().status).toBe('active');
    conversationService.resolve(id);
    whatsapp.write(phone, { text: 'Voltei' });
    await vi.waitFor(() => expect(db.select().from(conversations).all()).toHaveLength(2));
    const open = db.select().from(conversations).all().at(-1)!;
    expect(conversationService.start({ phone: `+${phone}` })).toEqual({ id: open.id });
    expect(() => conversationService.start({ phone: 'Bia' })).toThrow('Telefone inválido');
  });

  test('the AI attendant doesn’t send its automatic greeting and menu in a chat that staff started', async () => {
    const { id: conversationId } = conversationService.start({ phone });
    await conversationService.sendMessage({ conversationId, content: 'Bia, sua reserva está de pé?' });
    conversationService.returnToBot(conversationId);
    await say('Está!');
    expect(heard()).toEqual(['Bia, sua reserva está de pé?', 'Olá! O que você gostaria de pedir?']);
  });
});

test('the warning about an unlinked phone disappears when staff link a phone again or switch WhatsApp off', async () => {
  const link = async () => {
    await isStatus('QR_READY');
    whatsapp.scan();
    await isStatus('CONNECTED');
  };
  const isEnded = () => zarnZapService.getUnlinkedAt() !== null;
  const endOnPhone = async () => {
    whatsapp.unlink();
    await vi.waitFor(() => expect(isEnded()).toBe(true), 5000);
  };
  await endOnPhone();
  await link();
  expect(isEnded()).toBe(false);
  await endOnPhone();
  for (const _state of ['ended', 'connected']) {
    await zarnZapService.stop();
    zarnZapService.start();
    await isStatus('QR_READY');
    expect(isEnded()).toBe(false);
    await link();
  }
});

// This must be the last test: after the clock was changed, the AI attendant may take later messages for old ones.
test('chats stay open, get answers and keep their messages in order when the computer’s clock is changed', async () => {
  const conversationId = await greet();
  const writtenAt = Date.now();
  vi.useFakeTimers({ toFake: ['Date'], now: writtenAt + 3 * 60 * 60_000 });
  try {
    await checkInactivity();
    whatsapp.write(phone, { text: 'Tem pizza?', writtenAt });
    await vi.waitFor(() => expect(heard()).toHaveLength(3), 5000);
    await isQuiet();
    expect(chat().status).toBe('bot');
    vi.setSystemTime(writtenAt - 3 * 60 * 60_000);
    await conversationService.sendMessage({ conversationId, content: 'Já vai!' });
    expect(conversationService.getMessages({ conversationId }).at(-1)!.content).toBe('Já vai!');
  } finally {
    vi.useRealTimers();
  }
});
