/*
 * Tests how a WhatsApp chat moves between the AI attendant, staff and closure. Customers write
 * through a simulated WhatsApp, and a simulated central server answers for the AI model; slowing
 * or failing one of their paths opens a gap in which staff can act. The outcome is read from the
 * texts the customer has heard, the stored messages and the chat's status. Idle time comes from
 * moving stored times back and calling checkInactivity directly. After greet, the customer has
 * already heard two texts, so new ones start at index 2.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

// Imported first, because other modules read the stand-ins' addresses when they are loaded.
import '@tests/support/whatsapp-chat';
import { userDataFolder } from '@main/config/paths';
import { db } from '@main/db';
import { writeSetting } from '@main/db/settings';
import { aiSessions, aiUsageLogs, conversations, customers, messages, orders } from '@shared/db/schema';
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
import { describe, expect, test, vi } from 'vitest';

import { changeSession, getSession } from '../ai/session';
import { conversationService } from '../conversation.service';
import { customerService } from '../customer.service';
import { orderService } from '../order.service';
import { restaurantService } from '../restaurant.service';
import { checkInactivity } from './attendance';
import { sendMenu } from './menu-photos';

describe('staff and the attendant', () => {
  const requestsToModel = () => central.requests.filter(({ path }) => path === '/api/ai/chat');

  /** The customer writes a message, and staff change the cart each time while the AI model works on its answer. */
  async function sayWhileCartChanges(text: string, changes: number) {
    const pizza = restaurant.addProduct();
    const id = await greet();
    changeSession(id, { cart: [line(pizza)] });
    // Emptying the log makes the count start with this message, so request 1 is the first one made
    // for it and not a leftover from earlier.
    central.requests.length = 0;
    central.behave('/api/ai/chat', { slow: 200 }, changes);
    whatsapp.write(phone, { text });
    // Waiting for request number `count` makes sure that the model is working on the previous cart
    // before the cart changes again. The quantity is count + 1, so each change really differs: one
    // change leaves 2 pizzas, three changes leave 4.
    for (let count = 1; count <= changes; count++) {
      await vi.waitFor(() => expect(requestsToModel()).toHaveLength(count), 5000);
      changeSession(id, { cart: [line(pizza, count + 1)] });
    }
  }

  test('if staff change a chat’s cart while the AI attendant thinks, the attendant’s answer lists the changed cart', async () => {
    await sayWhileCartChanges('Pix, vou buscar', 1);
    // The customer's text names no dish and no quantity, so the 2 can come only from the cart that
    // staff changed.
    await vi.waitFor(() => expect(heard().at(-1)).toContain('Anotei 2 Pizza'), 5000);
  });

  test('if staff change a chat’s cart three times while the AI attendant thinks, the attendant hands the chat to them', async () => {
    await sayWhileCartChanges('Pix, vou buscar, confirmo', 3);
    await vi.waitFor(() => expect(heard().at(-1)).toContain('Vou te passar para um atendente'), 5000);
    // Three requests, not four: the attendant asks again after the first and second change, and
    // gives up after the third. The text contains "confirmo", so the empty order table also shows
    // that no outdated cart was ordered.
    expect([requestsToModel().length, chat().handOverReason]).toEqual([3, 'failed']);
    expect(db.select().from(orders).all()).toEqual([]);
  });

  test('if staff answer while the AI attendant thinks, the attendant’s answer isn’t sent', async () => {
    const conversationId = await greet();
    central.behave('/api/ai/chat', { slow: 100 }, 1);
    // The model needs 100 ms and the staff's text 300 ms, so the attendant's answer is ready while
    // the staff's is still being sent. The attendant has to wait for that sending to end, as
    // answerAsStaff makes possible, before it can know that the question is answered.
    whatsapp.behave('/messages', { slow: 300 }, 1);
    whatsapp.write(phone, { text: 'Abrem hoje?' });
    await vi.waitFor(() => expect(central.requests.at(-1)!.body.userMessage).toBe('Abrem hoje?'));
    await conversationService.sendMessage({ conversationId, content: 'Sim' });
    expect(await say('E amanhã?')).toBe('Olá! O que você gostaria de pedir?');
    // The same text again isn't a double click, because the customer has written in between.
    await conversationService.sendMessage({ conversationId, content: 'Sim' });
    // The one "Olá!" belongs to "E amanhã?". An answer to "Abrem hoje?" would appear here as a
    // further text.
    expect(heard().slice(2)).toEqual(['Sim', 'Olá! O que você gostaria de pedir?', 'Sim']);
  });

  test('when the AI attendant is switched on again, it doesn’t place orders that customers wrote while it was off', async () => {
    restaurant.addProduct();
    restaurantService.update({ aiEnabled: false });
    // The length of each name serves as a suffix, 4, 6 and 12, which gives three different phone
    // numbers.
    const phones = ['read', 'unread', 'just written'].map((name) => `${phone}${name.length}`);
    const [read, unread, justWritten] = phones as [string, string, string];
    const order = async (from: string) => {
      whatsapp.write(from, { text: '1 Pizza, pix, vou buscar, confirmo' });
      // Two texts reach a new customer even while the attendant is off. Waiting for them makes
      // sure that the order text has been taken in before the test goes on.
      await vi.waitFor(() => expect(heard(from)).toHaveLength(2), 5000);
    };
    await Promise.all([order(read), order(unread)]);
    conversationService.markAsRead(chat(read).id);
    // The shift in time is part of the retry, so each attempt makes the chats two hours older. The
    // third customer writes only after this loop and therefore isn't affected by it.
    await vi.waitFor(async () => {
      letHoursPass(2);
      await checkInactivity();
      expect(chat(unread).status).toBe('transferred');
    });
    await order(justWritten);
    const { customerId } = chat(read);
    // Puts a finished order of the first customer through delivery. It runs once with the
    // attendant off and once with it on, and neither may take the chat away from the attendant.
    const deliver = () => {
      const ready = { source: 'cardapio', customerId, status: 'ready' } as const;
      orderService.updateStatus(db.insert(orders).values(ready).returning().get().id, 'delivered');
    };
    deliver();
    restaurantService.update({ aiEnabled: true });
    deliver();
    // The 2 stands for the chats that nobody has opened, with one message each. The first chat was
    // marked as read and doesn't count.
    expect([chat(read).status, conversationService.countUnread()]).toEqual(['bot', 2]);

    whatsapp.write(unread, { text: 'Alô?' });
    // A general answer shows that the attendant replies to "Alô?" alone. Had it also taken up the
    // older text, the pizza would be in the answer.
    await vi.waitFor(() => expect(heard(unread).slice(2)).toEqual(['Olá! O que você gostaria de pedir?']), 5000);
    await isQuiet();
    // Half an hour is enough to close the two settled chats, and to call staff to the third, whose
    // message nobody has read or answered.
    letHoursPass(0.5);
    await checkInactivity();
    expect(phones.map((from) => chat(from).status)).toEqual(['resolved', 'resolved', 'transferred']);
    // The AI attendant sends its farewell only in the chat in which it has answered.
    const farewells = stored().filter(({ content }) => content.includes('inatividade'));
    expect(farewells.map((message) => message.conversationId)).toEqual([chat(unread).id]);
    // The filter on isAi is needed because deliver has put two orders of its own into the table.
    expect(db.select().from(orders).where(eq(orders.isAi, true)).all()).toEqual([]);
  });

  test('if the AI attendant and another robot keep answering each other, the chat is handed to staff', async () => {
    const id = await greet();
    // The second round shows that returnToBot gives the attendant a fresh allowance: it must again
    // send more than 30 answers before the chat is handed over.
    for (const _time of ['first', 'second']) {
      const before = heard().length;
      while (chat().status === 'bot') {
        const count = heard().length;
        whatsapp.write(phone, { text: 'Não entendi. Digite 1 para vendas.' });
        // Either event ends the wait. The message that reaches the limit may change the status
        // without bringing another answer, and a wait for an answer alone would then time out.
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
    // The newest message is settled without a reply, so a check of the last message alone would
    // find nothing open. The older "Abrem hoje?", which came while the attendant was off, must
    // still be noticed.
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
    // The reason is 'unanswered' and not 'unread', because staff have opened the chat. Reading a
    // message doesn't count as answering it while the attendant is on duty.
    expect(chat()).toMatchObject({ status: 'transferred', handOverReason: 'unanswered' });
  });

  test('with the AI attendant off, staff aren’t called to an unanswered chat that they have already read', async () => {
    await readUnansweredChat();
    // The chat is in the same state as in the test before; the switch is the one difference, and
    // it alone decides whether staff are called.
    restaurantService.update({ aiEnabled: false });
    await checkInactivity();
    expect(chat().status).toBe('bot');
  });

  test('if staff take a chat over while the AI attendant thinks, it places no order and sends no answer', async () => {
    restaurant.addProduct();
    const id = await greet();
    central.behave('/api/ai/chat', { slow: 300 }, 1);
    whatsapp.write(phone, { text: '1 Pizza, pix, vou buscar, confirmo' });
    // Once the request has arrived, the model is at work for 300 ms. A takeover before this point
    // would test a chat that the attendant had never started on.
    await vi.waitFor(() => expect(central.requests.at(-1)!.body.userMessage).toContain('confirmo'));
    conversationService.transferToHuman(id);
    await conversationService.sendMessage({ conversationId: id, content: 'Aqui é a Ana!' });
    // Without this wait, the checks below could pass merely because the model's answer was still
    // on its way.
    await vi.waitFor(() => expect(db.select().from(aiUsageLogs).all()).toHaveLength(1)); // the model has answered
    expect(heard().slice(2)).toEqual(['Aqui é a Ana!']);
    expect([db.select().from(orders).all(), getSession(id).cart]).toEqual([[], []]);
  });

  // The last column is the number of orders expected. It is 0 where the switch comes before the
  // model's answer has been used, and 1 where the order has been placed and just the text about it
  // is still to be sent.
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
      // A voice note goes through all the stages in the table: it is transcribed, given to the
      // model and answered. One kind of message can therefore serve the four cases.
      whatsapp.write(phone, { file: { mimetype: 'audio/ogg', base64 } });
      await vi.waitFor(() => expect(server.requests.map((request) => request.path)).toContain(path), 5000);
      // Off and on follow each other directly, so the setting ends as it began. Work in progress
      // can't detect the change by reading the setting when it resumes; the switch itself must
      // have left a mark.
      restaurantService.update({ aiEnabled: false });
      restaurantService.update({ aiEnabled: true });
      for (const text of ['Alô?', 'Tem alguém?']) {
        whatsapp.write(phone, { text });
        await vi.waitFor(() => expect(stored().at(-1)!.content).toBe(text));
        await isQuiet();
      }
      // The customer has heard nothing beyond the first two texts: the interrupted answer was
      // dropped, and the two later messages got none either, since the chat now belongs to staff.
      expect([heard().length, db.select().from(orders).all().length]).toEqual([2, orderCount]);
      expect(chat()).toMatchObject({ status: 'transferred', handOverReason: 'unanswered' });
      // The four are the customer's first message, the voice note and the two texts. Nobody has
      // opened the chat.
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
    // The log is emptied so that '/messages' below stands for the answer to "1 Pizza" and not for
    // an earlier text.
    whatsapp.requests.length = 0;
    whatsapp.behave('/messages', { slow: 300 }, 1);
    whatsapp.write(phone, { text: '1 Pizza' });
    await vi.waitFor(() => expect(whatsapp.requests.map(({ path }) => path)).toContain('/messages'), 5000);
    restaurantService.update({ aiEnabled: false });
    expect(chat().status).toBe('transferred');
    conversationService.markAsRead(id);
    // The attendant was interrupted while its answer was being sent, so the chat may take a moment
    // to return to it. Switching on before that would test a different state.
    await vi.waitFor(() => expect(chat().status).toBe('bot'));
    restaurantService.update({ aiEnabled: true });
    // This text names no dish. "Pedido anotado" is therefore possible only if the pizza from the
    // interrupted exchange is still in the cart.
    expect(await say('Pix, vou buscar, confirmo')).toContain('Pedido anotado');
  });

  test('when staff give a chat back to the AI attendant, it answers the customer’s unanswered messages', async () => {
    restaurant.addProduct();
    const id = await greet();
    conversationService.transferToHuman(id);
    whatsapp.behave('/messages', { slow: 200 }, 1);
    // Sending isn't awaited yet, so that "1 Pizza" arrives during its 200 ms. answerAsStaff marks
    // messages only up to the last one known when it began, which leaves "1 Pizza" unanswered for
    // the attendant to find after returnToBot.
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
    // Fills the cart first, so that the next text, with payment, pickup and confirmation, would
    // complete an order if the customer weren't blocked.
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
    // Staff sell the pizza while the model is still busy with the same request, and clearSession
    // then empties the cart. The attendant's late result must neither add a second order nor
    // refill the cart.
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
    // These times are set back after returnToBot, so the chat is 90 minutes idle at the check
    // whatever that call has written to them.
    db.update(conversations).set({ lastMessageAt: longAgo }).run();
    db.update(aiSessions).set({ lastActivityAt: longAgo }).run();
    await vi.waitFor(async () => {
      await checkInactivity();
      // Waits for any status but 'bot'. A wrong hand-over then ends the wait too, and the next
      // line reports it at once instead of a timeout.
      expect(chat().status).not.toBe('bot');
    });
    expect(chat().status).toBe('resolved');
  });

  test('if staff took over a chat and have read its messages, the AI attendant answers the customer again the next day', async () => {
    const id = await greet();
    conversationService.transferToHuman(id);
    const writeNextDay = async () => {
      // Without a where clause, this makes all chats look 18 hours old, which is enough here
      // because the test has one customer.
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
    // Reading makes the difference. With unread messages, the next day's text stayed in the one
    // chat with staff; now the old chat is closed and a new one starts with the attendant.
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
      // Matching conversationId as well shows that "302" landed in the chat where staff asked, not
      // in a new one.
      await vi.waitFor(() => expect(stored().at(-1)).toMatchObject({ content: '302', conversationId }));
      expect(chat().status).toBe('active');
      expect(heard().at(-1)).toBe('Qual é o apartamento?');
    },
  );

  test('when staff close a chat and the customer then replies to their last message, the AI attendant answers', async () => {
    const conversationId = await greet();
    await conversationService.sendMessage({ conversationId, content: 'Quer reservar?' });
    // The order is the reverse of the test before: staff write first and close afterwards. Closing
    // ends their claim to the reply.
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
    // Rui's requestId differs from Ana's, so this isn't a repeat of the same request. The sale
    // must be refused because the chat's cart has already been sold and emptied.
    expect(() => sell('Rui')).toThrow('já foi feito: #1');
    // A newly filled cart makes the same sale valid again, and it becomes order 2.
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
    // The setting names a file that doesn't exist. A menu that is configured but can't be sent
    // must leave the customer's request open.
    writeSetting('ai_menu_images', ['menu_images/gone.jpg']);
    await expect(sendMenu(conversationId)).rejects.toThrow('Nenhuma foto do cardápio');
    expect(isAwaited()).toBe(true);
    mkdirSync(join(userDataFolder, 'menu_images'), { recursive: true });
    writeFileSync(join(userDataFolder, 'menu_images', 'a.jpg'), 'foto');
    writeSetting('ai_menu_images', ['menu_images/a.jpg']);
    await sendMenu(conversationId);
    expect(isAwaited()).toBe(false);
  });

  test('a chat is handed to staff if the request to the AI model fails', async () => {
    await greet();
    // Just one request gets the 401. If the attendant tried again, it would receive a normal
    // answer, so the apology shows that this kind of failure isn't retried.
    central.behave('/api/ai/chat', { status: 401, body: { error: 'Sessão expirada' } }, 1);
    whatsapp.write(phone, { text: 'Oi?' });
    await vi.waitFor(() => expect(heard().at(-1)).toContain('tive um problema técnico'), 5000);
    expect(chat().status).toBe('transferred');
  });

  type IdleChat = { status: 'bot' | 'active' | 'transferred'; awaitsAnswer?: boolean; cart?: string };

  /** Adds a chat whose last message is 20 minutes old, and lets ZarnFood look for idle chats. */
  async function leaveIdle({ status, awaitsAnswer = false, cart = '[]' }: IdleChat, hasOrdered = false) {
    const longAgo = new Date(Date.now() - 20 * 60_000).toISOString();
    const { id: customerId } = db.insert(customers).values({ phone, name: 'Bia' }).returning().get();
    // The rows are inserted directly, without an exchange of messages. Chat, session and message
    // share one time, so none of them makes the chat look more recent than the others.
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

  // The number is the count of farewells expected. An earlier order alone doesn't decide it: in
  // the third case, the dish in the cart means that the customer had begun a new order and left it
  // unfinished.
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
    // Cuts off the country code and formats the rest: "5511987654321" becomes "(11) 98765-4321".
    // The number is stored in one form and must be found from the other.
    const national = `(11) ${phone.slice(4, 9)}-${phone.slice(9)}`;
    expect(conversationService.start({ phone: national })).toEqual({ id });
    expect(chat().status).toBe('active');
    conversationService.resolve(id);
    whatsapp.write(phone, { text: 'Voltei' });
    await vi.waitFor(() => expect(db.select().from(conversations).all()).toHaveLength(2));
    const open = db.select().from(conversations).all().at(-1)!;
    // The customer now has a closed chat and an open one. Staff must get the open one, or the
    // conversation would be split.
    expect(conversationService.start({ phone: `+${phone}` })).toEqual({ id: open.id });
    expect(() => conversationService.start({ phone: 'Bia' })).toThrow('Telefone inválido');
  });

  test('the AI attendant doesn’t send its automatic greeting and menu in a chat that staff started', async () => {
    const { id: conversationId } = conversationService.start({ phone });
    await conversationService.sendMessage({ conversationId, content: 'Bia, sua reserva está de pé?' });
    conversationService.returnToBot(conversationId);
    await say('Está!');
    // Exactly two texts, the staff's and one plain answer. The staff's message counts as the
    // opening, although the customer writes here for the first time.
    expect(heard()).toEqual(['Bia, sua reserva está de pé?', 'Olá! O que você gostaria de pedir?']);
  });
});

// This must be the last test: after the clock was changed, the AI attendant may take later messages for old ones.
test('chats stay open, get answers and keep their messages in order when the computer’s clock is changed', async () => {
  const conversationId = await greet();
  const writtenAt = Date.now();
  // Only Date is faked. Timers keep running in real time, so the waits and the exchange with the
  // simulated servers still work while the clock reads three hours later.
  vi.useFakeTimers({ toFake: ['Date'], now: writtenAt + 3 * 60 * 60_000 });
  try {
    await checkInactivity();
    // The message carries the time from before the jump, so by the changed clock it is three hours
    // old. It must still be answered as new.
    whatsapp.write(phone, { text: 'Tem pizza?', writtenAt });
    await vi.waitFor(() => expect(heard()).toHaveLength(3), 5000);
    await isQuiet();
    expect(chat().status).toBe('bot');
    // The clock now goes back six hours, to three before the start. The staff's text gets an
    // earlier time than the messages before it, yet must come last, so the order can't rest on
    // clock times.
    vi.setSystemTime(writtenAt - 3 * 60 * 60_000);
    await conversationService.sendMessage({ conversationId, content: 'Já vai!' });
    expect(conversationService.getMessages({ conversationId }).at(-1)!.content).toBe('Já vai!');
  } finally {
    vi.useRealTimers();
  }
});
