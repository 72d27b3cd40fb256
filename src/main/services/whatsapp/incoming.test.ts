/*
 * Sends messages as a customer through a simulated WhatsApp server and checks what is stored, what
 * the customer hears and who handles the chat. `central` plays the server that the AI attendant
 * asks, and records its requests. The work goes on in the background, so the tests poll with
 * `vi.waitFor` for a result, and call `isQuiet` before they check that nothing else has followed.
 * Many counts build on `greet()`, which leaves one customer message and two answers: the next
 * answer is `heard()[2]`. The second group starts from a placed order whose customer then gets
 * another phone number.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

// Imported first, because other modules read the stand-ins' addresses when they are loaded.
import '@tests/support/whatsapp-chat';
import { userDataFolder } from '@main/config/paths';
import { db } from '@main/db';
import { writeSetting } from '@main/db/settings';
import { aiSessions, conversations, customers, messages, orders } from '@shared/db/schema';
import { recordAnnouncements } from '@tests/support/announcements';
import { line } from '@tests/support/selling';
import {
  answerWith,
  central,
  chat,
  greet,
  heard,
  hoursAgo,
  isQuiet,
  letHoursPass,
  phone,
  restaurant,
  say,
  stored,
  whatsapp,
} from '@tests/support/whatsapp-chat';
import { eq } from 'drizzle-orm';
import { beforeEach, describe, expect, test, vi } from 'vitest';

import { changeSession, getSession } from '../ai/session';
import { conversationService } from '../conversation.service';
import { customerService } from '../customer.service';
import { orderService } from '../order.service';
import { restaurantService } from '../restaurant.service';
import { attend, checkInactivity } from './attendance';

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
    // The customer's two messages and the three answers are announced once each.
    expect(announced.filter(({ event }) => event === 'message:received')).toHaveLength(5);
  });

  test('a new customer who writes on WhatsApp gets the photos of the menu, except one whose file is missing', async () => {
    mkdirSync(join(userDataFolder, 'menu_images'), { recursive: true });
    writeFileSync(join(userDataFolder, 'menu_images', 'a.jpg'), 'foto');
    // Only the last entry is a file that this test has put into `menu_images`. The customer
    // therefore hears four messages: greeting, announcement of the menu, one photo and link.
    writeSetting('ai_menu_images', ['menu_images/gone.jpg', 'secrets.json', 'menu_images/a.jpg']);
    whatsapp.write(phone, { text: 'Oi' });
    await vi.waitFor(() => expect(heard()).toHaveLength(4), 5000);
    const [, follows, photo] = whatsapp.chatOf(phone).filter(({ from }) => from === 'restaurant');
    expect([follows!.text, photo!.file?.mimetype]).toEqual(['Segue o nosso cardápio:', 'image/jpeg']);
  });

  test('if a power cut interrupts the greeting of a new customer, only the missing messages are sent after the restart', async () => {
    const id = await greet();
    const [question, , link] = stored();
    // These three changes recreate the state after a power cut: the link was never stored, the
    // session doesn't know of a greeting, and the customer's question still waits for its answer.
    db.delete(messages).where(eq(messages.id, link!.id)).run();
    db.update(aiSessions).set({ state: '{}' }).run();
    db.update(messages).set({ awaitsAnswer: true }).where(eq(messages.id, question!.id)).run();
    attend(id);
    await isQuiet();
    // `heard()` still holds the two messages from before the cut, since deleting a row doesn't
    // take back what was delivered. After them, only the link may follow.
    expect(heard().slice(2)).toEqual([link!.content]);
  });

  test('a customer who writes again after a sale gets an ordinary reply in the chat, not the welcome message', async () => {
    const id = await greet();
    conversationService.clearSession(id); // as the screen does after a sale
    expect(await say('Obrigada!')).toBe('Olá! O que você gostaria de pedir?');
  });

  test('a known customer is greeted by name in a new chat', async () => {
    // `findOpenChat` skips resolved chats, so the next message begins a new one. The customer's
    // record is then older than the chat, which is how the greeting recognises a known customer.
    conversationService.resolve(await greet());
    whatsapp.write(phone, { text: 'Obrigada!' });
    await vi.waitFor(() => expect(heard()).toHaveLength(5), 5000);
    // The first chat accounts for entries 0 and 1, so entry 2 is the greeting of the second chat.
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
    // "um" must have reached the AI before the others are written, or else all three could be
    // answered together.
    await vi.waitFor(() => expect(central.requests).toHaveLength(1));
    whatsapp.write(phone, { text: 'dois' });
    whatsapp.write(phone, { text: 'três' });
    await vi.waitFor(() => expect(heard()).toHaveLength(4), 5000);
    // Two requests for three messages: those that arrived during the first request are joined by a
    // line break.
    expect(central.requests.map(({ body }) => body.userMessage)).toEqual(['um', 'dois\ntrês']);
  });

  test('if a customer deletes an edited WhatsApp message, both versions leave the chat and the AI attendant answers neither', async () => {
    restaurant.addProduct();
    await greet();
    central.requests.length = 0;
    central.behave('/api/ai/chat', { slow: 200 }, 1);
    const wrong = whatsapp.write(phone, { text: '2 Pizza' });
    // The edited version has an id of its own, made from the first id and a suffix. The removal
    // below names just the first id, yet has to find both.
    whatsapp.write(phone, { id: `${wrong}/1`, text: 'Corrigindo: 3 Pizza' });
    await vi.waitFor(() => expect(central.requests).toHaveLength(1));
    const announced = recordAnnouncements();
    whatsapp.remove(phone, wrong);
    const deleted = { event: 'message:updated', payload: { content: '[Mensagem apagada]' } };
    await vi.waitFor(() => expect(announced).toMatchObject([deleted, deleted]));
    // The answer counts 2 pizzas, so neither of the deleted versions has added any to the order.
    expect(await say('2 Pizza')).toContain('Anotei 2 Pizza');
    expect(heard()).toHaveLength(3);
    expect(JSON.stringify(central.requests.at(-1)!.body)).not.toContain('3 Pizza');
    // Deleted messages stay in the count: the one from `greet()`, the two versions and the new "2
    // Pizza" make 4.
    expect(chat().unreadCount).toBe(4);
  });

  test('a customer who deletes the message that confirmed their order is still told that the order was placed', async () => {
    restaurant.addProduct();
    await greet();
    // The first attempt to send an answer fails. This leaves time to delete the message after the
    // order is placed but before the customer has heard of it.
    whatsapp.behave('/messages', 'fail', 1);
    whatsapp.write(phone, { text: '1 Pizza' });
    const confirmed = whatsapp.write(phone, { text: 'Pix, vou buscar, confirmo' });
    await vi.waitFor(() => expect(db.select().from(orders).all()).toHaveLength(1), 5000);
    whatsapp.remove(phone, confirmed);
    await vi.waitFor(() => expect(heard().at(-1)).toContain('Pedido anotado'), 5000);
    await isQuiet(); // wait until the answer is stored, too
    // The last row is the answer, and the one before it is the confirmation that was deleted.
    expect(stored().at(-2)!.content).toBe('[Mensagem apagada]');
  });

  test('if a customer deletes a photo right after sending it, the chat shows "[Mensagem apagada]" instead of the photo', async () => {
    await greet();
    const file = { mimetype: 'image/jpeg', base64: Buffer.from('uma pizza').toString('base64') };
    // The two photos are deleted at different stages: the first while the AI is still describing
    // it, the second while its download keeps failing.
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
    // A message that is deleted before it was stored is announced as received, with the replaced
    // text from the start.
    const given = { event: 'message:received', payload: expect.objectContaining({ content: '[Mensagem apagada]' }) };
    await vi.waitFor(() => expect(announced).toContainEqual(given), 5000);
    // A file that can't be downloaded would normally bring in staff, as with the voice note in a
    // later test. For a deleted one, nobody may be called.
    expect(announced.filter(({ event }) => event === 'notification:new')).toEqual([]);
    expect(stored().filter(({ content }) => content === '[Mensagem apagada]')).toHaveLength(2);
    expect(chat().status).toBe('bot');
  });

  test('a customer’s photo is stored together with a description that the AI has written', async () => {
    await greet();
    // The simulated AI returns the bytes of the file as its description, so "uma pizza" comes back
    // in the stored text.
    const file = { mimetype: 'image/jpeg', base64: Buffer.from('uma pizza').toString('base64') };
    whatsapp.behave('/files/*', 'fail', 1); // the first download fails, and is tried again
    // The id tries to climb out of a folder. It must neither break the download's address nor show
    // up in the name of the stored file.
    whatsapp.write(phone, { id: '../../secrets', text: 'Quero esta', file });
    await vi.waitFor(() => expect(heard()).toHaveLength(3), 5000);
    const photo = stored().findLast(({ direction }) => direction === 'in')!;
    expect(photo.content).toBe('Quero esta\n[Imagem enviada pelo cliente]: uma pizza');
    // The name is 32 hexadecimal digits, independent of the message's id. The first dot of the
    // pattern stands for either kind of path separator.
    expect(photo.mediaPath).toMatch(/^media.[0-9a-f]{32}\.jpg$/);
    expect(existsSync(join(userDataFolder, photo.mediaPath!))).toBe(true);
  });

  test('a chat is handed to staff if the customer’s voice note can’t be downloaded', async () => {
    await greet();
    whatsapp.write(phone, { file: { mimetype: 'audio/ogg' } }); // the stand-in for WhatsApp has no content for this file
    await vi.waitFor(() => expect(chat().status).toBe('transferred'), 5000);
    const voiceNote = stored().findLast(({ direction }) => direction === 'in');
    // The message is kept even without its file, so staff can see that a voice note came.
    expect(voiceNote).toMatchObject({ content: '🎵 Áudio', mediaPath: null });
  });

  test('messages from WhatsApp groups are ignored', async () => {
    whatsapp.write('123-456@g.us', { text: 'Oi' });
    // Written after the group's message, so that once this customer is greeted, the group's
    // message has had its turn. The single chat is this customer's.
    await greet();
    expect(db.select().from(conversations).all()).toHaveLength(1);
  });

  test('a chat is handed to staff if the customer wants their data deleted', async () => {
    const announced = recordAnnouncements();
    // Written in other letter case than the phrase in the greeting, and must be recognised all the
    // same.
    whatsapp.write(phone, { text: 'Excluir meus dados' });
    await vi.waitFor(() => expect(stored()).toHaveLength(1));
    expect(chat().status).toBe('transferred');
    const notice = announced.find(({ payload }) => (payload as { type?: string }).type === 'hand_over');
    expect(notice?.payload).toMatchObject({ message: expect.stringContaining('EXCLUIR MEUS DADOS') });
    // Not even the greeting is sent, although this is the customer's first message.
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
    // Being late hands over only for that message: a fresh one returns the chat to the AI
    // attendant, as long as staff haven't stepped in.
    expect(await say('Oi?')).toBe('Olá! O que você gostaria de pedir?');
  });

  test('if staff answer a message that arrived hours late, the customer’s next message goes to staff, not to the AI attendant', async () => {
    const id = await greet();
    whatsapp.write(phone, { text: 'E sábado?', writtenAt: Date.parse(hoursAgo(4)) });
    await vi.waitFor(() => expect(chat().status).toBe('transferred'));
    // `keepSent` clears the reason for the hand-over when staff answer, but leaves the status of
    // an open chat alone. This answer makes the difference to the test before.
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
    // The late message must not turn `active` into `transferred`, because the AI attendant takes a
    // chat back from a hand-over for lateness at the next fresh message.
    expect(chat().status).toBe('active');
  });

  test('if staff are the first to answer a new customer, the AI attendant doesn’t greet the customer', async () => {
    whatsapp.write(phone, { text: 'Abrem sábado?', writtenAt: Date.parse(hoursAgo(2)) });
    // The chat doesn't exist until the message is stored, hence the `?.` during the first
    // attempts.
    await vi.waitFor(() => expect(chat()?.status).toBe('transferred'));
    await conversationService.sendMessage({ conversationId: chat().id, content: 'Sim! A que horas?' });
    whatsapp.write(phone, { text: 'Às 20h' });
    await vi.waitFor(() => expect(stored()).toHaveLength(3));
    await isQuiet();
    // `keepSent` marks the chat as greeted when staff write, so the customer's reply doesn't set
    // off the welcome texts.
    expect(heard()).toEqual(['Sim! A que horas?']);
  });

  test('after a customer asks to talk to staff, the AI attendant doesn’t answer until staff give the chat back to the attendant', async () => {
    await greet();
    await say('Veio errado, quero um atendente');
    // This late message must not replace the customer's request for staff as the reason for the
    // hand-over. If it did, "Tem alguém?" would bring the AI attendant back.
    whatsapp.write(phone, { text: 'Alô?', writtenAt: Date.parse(hoursAgo(5)) });
    whatsapp.write(phone, { text: 'Tem alguém?' });
    await vi.waitFor(() => expect(stored().at(-1)!.content).toBe('Tem alguém?'));
    // `sentAt` is the time when the message was written, not when it arrived.
    expect(Date.now() - Date.parse(stored().at(-2)!.sentAt)).toBeGreaterThan(4 * 60 * 60_000);
    // Unread are the message from `greet()`, the request for staff, "Alô?" and "Tem alguém?".
    expect([chat().status, conversationService.countUnread()]).toEqual(['transferred', 4]);
    conversationService.returnToBot(chat().id);
    await isQuiet();
    // "Alô?" is hours old, so the AI attendant doesn't answer it.
    expect(central.requests.at(-1)!.body.userMessage).toBe('Tem alguém?');
  });

  test('the AI attendant never places an order that a customer confirmed while the attendant was off', async () => {
    const pizza = restaurant.addProduct();
    const id = await greet();
    // With a pizza in the cart, a "Confirmo" that reached the AI attendant could place an order.
    changeSession(id, { cart: [line(pizza)] });
    restaurantService.update({ aiEnabled: false });
    whatsapp.write(phone, { text: 'Confirmo' });
    await vi.waitFor(() => expect(stored().at(-1)!.content).toBe('Confirmo'));
    restaurantService.update({ aiEnabled: true });
    const announced = recordAnnouncements();
    // Ten seconds isn't late in itself, but it lies before the moment when the attendant was
    // switched on again, so this message belongs to staff as well.
    whatsapp.write(phone, { text: 'Alô, confirmo', writtenAt: Date.now() - 10_000 });
    await vi.waitFor(() => expect(stored().at(-1)).toMatchObject({ content: 'Alô, confirmo', isForStaff: true }));
    const notice = announced.find(({ event }) => event === 'notification:new');
    expect(notice?.payload).toMatchObject({ data: { conversation: { isAttended: false } } });
    conversationService.markAsRead(id);
    await say('Obrigado');
    // The old cart is gone, too, so a later confirmation can't order what was in it.
    expect([getSession(id).cart, db.select().from(orders).all()]).toEqual([[], []]);
    await say('É isso');
    // Leaves out the first letter to match both "Confirmo" and "confirmo". Neither may reach the
    // AI, not even as part of the earlier conversation.
    expect(JSON.stringify(central.requests.at(-1)!.body)).not.toContain('onfirmo');
  });

  test('once the AI attendant is switched on again, it answers the next message in a chat that had been handed to staff', async () => {
    restaurant.addProduct();
    restaurantService.update({ aiEnabled: false });
    // The bytes of the voice note serve as its transcript, which the AI's request must contain
    // further down.
    const base64 = Buffer.from('Abrem hoje?').toString('base64');
    whatsapp.write(phone, { file: { mimetype: 'audio/ogg', base64 } });
    await vi.waitFor(() => expect(heard()).toHaveLength(2), 5000);
    restaurantService.update({ aiEnabled: true });
    // Each attempt lets another half hour pass and runs the check again, so the test doesn't
    // depend on the exact time after which an unread chat is handed over.
    await vi.waitFor(async () => {
      letHoursPass(0.5);
      await checkInactivity();
      expect(chat().handOverReason).toBe('unread');
    });
    expect(await say('1 Pizza, pix, vou buscar, confirmo')).toContain('Pedido anotado');
    // The AI model sees the words of the earlier voice note, and that staff may have answered it.
    expect(JSON.stringify(central.requests.at(-1)!.body)).toMatch(/pode já ter respondido.*Abrem hoje\?/);
    // Taking the chat back also clears the reason, so no outdated "unread" stays on it.
    expect([chat().status, chat().handOverReason]).toEqual(['bot', null]);
  });

  test('after a backup is restored, a WhatsApp message written before the restore goes to staff, not to the AI attendant', async () => {
    writeSetting('backup_restored_at', Date.now());
    // Written ten seconds before the restore. The order in time decides here, not the age of the
    // message.
    whatsapp.write(phone, { text: 'Confirmo', writtenAt: Date.now() - 10_000 });
    await vi.waitFor(() => expect(stored()).toHaveLength(1));
    expect([chat().status, stored()[0]!.awaitsAnswer]).toEqual(['transferred', false]);
    whatsapp.write(phone, { text: 'Alô?' });
    await vi.waitFor(() => expect(stored()).toHaveLength(4)); // two messages and the greeting
    // Unlike a hand-over for lateness, this one survives the customer's next message: the greeting
    // is sent, but no answer from the AI follows it.
    expect(chat()).toMatchObject({ status: 'transferred', handOverReason: 'restored' });
  });

  test('a customer’s WhatsApp name is stored without control characters and with at most 60 characters', async () => {
    // The first name has a character that reverses the direction of text, and a line break: both
    // are dropped. Nothing is left of the second, so the default name takes its place. The third
    // is cut from 5000 characters to 60.
    const names = ['\u202Eaib\n', ' \u0000 ', 'M'.repeat(5000)];
    // The index at the end of the number makes three different customers.
    names.forEach((name, index) => whatsapp.write(`${phone}${index}`, { text: 'Oi', name }));
    await vi.waitFor(() => expect(stored().filter(({ direction }) => direction === 'in')).toHaveLength(3));
    const known = db.select().from(customers).all();
    expect(known.map(({ name }) => name)).toEqual(['aib', 'Cliente WhatsApp', 'M'.repeat(60)]);
  });

  test('a known customer who writes on WhatsApp is recognised, no matter how staff have typed the phone number', async () => {
    // One number lacks the country code, the other has punctuation and no country code. "(62)
    // 99812-3456" is 62 998123456, and without the first 9 after the area code it matches the
    // address 55 62 98123456 below.
    const known = [`${phone.slice(2)}`, '(62) 99812-3456'].map(
      (each) => db.insert(customers).values({ phone: each, name: 'Ana' }).returning().get().id,
    );
    whatsapp.write(phone, { text: 'Oi' });
    whatsapp.write('556298123456', { text: 'Oi' }); // WhatsApp's address lacks the ninth digit
    await vi.waitFor(() => expect(stored().filter(({ direction }) => direction === 'in')).toHaveLength(2));
    // Both chats belong to the customers that were there before, in the same order, so no second
    // record was created for either.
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
    // Fixes the AI's next answer, so that the order doesn't depend on how "Uma pizza" is
    // understood.
    answerWith({
      action: 'PLACE_ORDER',
      orderData: { items: [{ productId }], orderType: 'delivery', address, paymentMethod: 'pix' },
    });
    await say('Uma pizza');
    order = db.select().from(orders).all().at(-1)!;
    newPhone = phone.replace(/^5511/, '5521');
    // Staff type the number in national form: "5521…" becomes "021…". The tests below expect
    // messages at the full number, so the country code has to be restored.
    customerService.update({ id: order.customerId!, phone: newPhone.replace(/^55/, '0') });
  });

  test('after staff have changed a customer’s phone number, messages about the customer’s order go to the new number', async () => {
    orderService.updateStatus(order.id, 'ready');
    // `addressOf` prefers the address that the customer last wrote from. That is the old number
    // here, so it must no longer count once the phone number has changed.
    await vi.waitFor(() => expect(heard(newPhone)).toEqual([expect.stringContaining('está pronto')]), 5000);
  });

  test('a message from a customer’s old phone number can’t cancel the customer’s order', async () => {
    answerWith({ action: 'CANCEL_ORDER', message: 'Que pedido?' });
    whatsapp.write(phone, { text: 'Cancela', name: 'Rui' });
    await vi.waitFor(() => expect(heard().at(-1)).toBe('Que pedido?'), 5000);
    await isQuiet();
    // The old number now has a customer record of its own, without the delivery address from the
    // order.
    const holder = db.select().from(customers).where(eq(customers.phone, phone)).get()!;
    expect(holder).toMatchObject({ name: 'Rui', addresses: '[]' });
    // The order keeps its customer and its status, although the AI's answer asked for a
    // cancellation.
    expect(db.select().from(orders).all()).toMatchObject([{ customerId: order.customerId, status: 'new' }]);
  });

  test('if a customer’s old phone number belongs to someone else now, staff can write to both of them', async () => {
    whatsapp.write(phone, { text: 'Oi', name: 'Rui' });
    await vi.waitFor(() => expect(chat().id).toBe(conversationId));
    await isQuiet();
    // The chat from before the change still leads to the old number, where Rui now reads it. Bia
    // is reached through the chat that `start` returns for her new number.
    await conversationService.sendMessage({ conversationId, content: 'Quem fala?' });
    expect(heard().at(-1)).toBe('Quem fala?');
    const { id } = conversationService.start({ phone: newPhone });
    await conversationService.sendMessage({ conversationId: id, content: 'Oi, Bia!' });
    expect(heard(newPhone).at(-1)).toBe('Oi, Bia!');
  });
});
