// Imported first, because other modules read the stand-ins' addresses when they are loaded.
import '@tests/support/whatsapp-chat';
import { db } from '@main/db';
import { writeSetting } from '@main/db/settings';
import type { AiSession } from '@shared/channels/ai';
import { customers, messages, orderItemExtras, orders, outbox, productExtras } from '@shared/db/schema';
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
  phone,
  restaurant,
  say,
  stored,
  whatsapp,
} from '@tests/support/whatsapp-chat';
import { eq } from 'drizzle-orm';
import { describe, expect, test, vi } from 'vitest';

import { conversationService } from '../conversation.service';
import { customerService } from '../customer.service';
import { menuService } from '../menu.service';
import { orderService } from '../order.service';
import { restaurantService } from '../restaurant.service';
import { attend } from '../whatsapp/attendance';
import { changeSession, getSession, writeSession } from './session';

describe('orders of the attendant', () => {
  // Gives `place` an order type and a payment method, so that tests about other things aren't
  // stopped by a question for them. "Dinheiro" is stored as `cash`.
  const pickup = { orderType: 'pickup', paymentMethod: 'Dinheiro' };
  // Only prepares the AI model's next answer. Nothing is ordered until a message from the customer
  // makes the attendant ask for it. Values in `orderData` replace those of `pickup`, and
  // `place({})` names no dishes, so the order is made from the chat's cart.
  const place = (orderData: object) => answerWith({ action: 'PLACE_ORDER', orderData: { ...pickup, ...orderData } });
  // Takes the last row of the table, so call it only once an order exists: the `!` merely hides an
  // undefined from the type checker.
  const latestOrder = () => db.select().from(orders).all().at(-1)!;

  test('an order that the AI attendant places has whole quantities and the menu’s prices, whatever the AI model answers', async () => {
    // Both settings must be written before the order is placed, because the expected status and
    // the kitchen's entry in the outbox go with them.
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
    // The quantity 0.4 becomes 1, the crust costs the menu's 8 instead of -30, and the unknown
    // "Amor" takes nothing off: 40 + 8 = 48.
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
    // The drinks differ only in price and group, so the written price has to decide which one is
    // meant. If both were taken for the free one the total would be 40, and if both were taken for
    // the paid one, 50.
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
    // Has the price 5 written into the line, because the menu gets its cheese at 8 only
    // afterwards.
    const cheese = { ...line(pizza), extras: [{ name: 'Queijo', price: 5, quantity: 1 }] };
    // The cheese cost 5 when it was ordered, and costs 8 now.
    db.insert(productExtras).values({ productId: pizza.id, name: 'Queijo', price: 8 }).run();
    const address = { street: 'Rua das Flores', number: '12' };
    // An old order with a date in the future, because the computer's clock was wrong.
    const { customerId } = chat();
    // By its date this would be the customer's newest order, but it is delivered and must not be
    // taken for the one to change. It is inserted first, so `latestOrder` still returns the real
    // one.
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
    // The cart has to contain the cheese at 5, not at the menu's 8, before the AI model's answer
    // is compared with it.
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
    // The subtotal is 40 + 5 for the pizza with cheese and 2 × 7 for the sodas, which makes 59.
    // The fee of 7 and the discount of 5 lead to 61. With the cheese at its new price the subtotal
    // would be 62.
    expect(latestOrder()).toMatchObject({ id: orderId, subtotal: 59, total: 61 });
  });

  test('the AI attendant says that an order can’t be changed if it became ready while the attendant was answering', async () => {
    restaurant.addProduct();
    await greet();
    await say('1 Pizza, pix, vou buscar, confirmo');
    // The delayed answer leaves time to change the order's status between the question to the AI
    // model and its reply.
    central.behave('/api/ai/chat', { slow: 150 }, 1);
    // Doesn't use `say`, which would wait for the attendant's answer, whereas the status has to
    // change before that.
    whatsapp.write(phone, { text: 'Confirmo' });
    // Once this request has arrived, the attendant has already asked the AI model. If the status
    // changed earlier, the test would no longer cover an order that becomes ready meanwhile.
    await vi.waitFor(() => expect(central.requests.at(-1)!.body.userMessage).toBe('Confirmo'));
    orderService.updateStatus(latestOrder().id, 'ready');
    await vi.waitFor(() => expect(heard()).toContainEqual(expect.stringContaining('não pode mais ser alterado')), 5000);
    expect(db.select().from(orders).all()).toMatchObject([{ status: 'ready', total: 40 }]);
  });

  test('if a customer changes a confirmed order in the chat, a notification tells staff what has changed', async () => {
    // Two products with different ids, so that reversing them below really gives another sequence.
    const items = [restaurant.addProduct(), restaurant.addProduct()].map(({ id }) => ({ productId: id }));
    await greet();
    const announced = recordAnnouncements();
    // Takes the part from "Mudou:" up to the next full stop out of the announcements about an
    // order to check. Other announcements yield nothing.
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
    // The list covers all announcements since the recording began, so this also proves that staff
    // were told once. The dishes aren't mentioned, because they are the same.
    expect(told()).toEqual(['Mudou: entrega, pagamento']);
  });

  test('a customer who orders another dish in a new chat gets it added to their unfinished order', async () => {
    const [pizza, soda] = [restaurant.addProduct(), restaurant.addProduct({ name: 'Soda', price: 7 })];
    const earlier = await greet();
    place({ items: [{ productId: pizza.id }], changeFor: 100 });
    await say('Uma pizza, vou buscar');

    conversationService.resolve(earlier);
    // Four hours is recent enough for the order to count as unfinished. With 24 hours, as in the
    // next test, a new order is placed instead.
    db.update(orders)
      .set({ createdAt: hoursAgo(4) })
      .run();
    await say('Oi');
    const { id } = conversationService.start({ phone });
    // Staff take over and fill the cart themselves, so the new chat knows nothing of the earlier
    // order. The soda must outlast the next change, which has a state but no cart.
    conversationService.transferToHuman(id);
    conversationService.clearSession(id);
    changeSession(id, { state: { greeted: true, orderData: { items: [] } }, cart: [] });
    changeSession(id, { cart: [line(soda)] });
    changeSession(id, { state: { greeted: true, orderData: { items: [] } } }); // another screen still has the old state
    conversationService.returnToBot(id);
    // The answer has no `orderData`, so the order type, the payment method and the change for 100
    // can come only from the earlier order, and the soda only from the cart: 40 + 7 = 47.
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
    // Reading the session is enough to see the effect: yesterday's dishes are no longer in the
    // cart, so they can't slip into today's order.
    expect(getSession(id).cart).toEqual([]);
    place({ items: [{ productId }] });
    await say('Uma pizza');
    // Two orders of 40 are expected, not one of 80.
    expect(db.select().from(orders).all()).toMatchObject([{ total: 40 }, { total: 40 }]);
  });

  test('if the AI attendant answers a message again after a power cut, it doesn’t place the same order twice', async () => {
    const [tea, cake] = ['Chá', 'Bolo'].map((name) => restaurant.addProduct({ name, price: 5 }));
    const id = await greet();
    // Places an order and returns a function that marks the customer's message as unanswered
    // again, which is the state after a power cut before the answer was recorded. The message is
    // looked up at once, so that later messages can't be mistaken for it.
    const orderedBefore = async (items: object[]) => {
      place({ items });
      await say('Confirmo');
      const asked = stored().findLast(({ direction }) => direction === 'in')!;
      return () => db.update(messages).set({ awaitsAnswer: true }).where(eq(messages.id, asked.id)).run();
    };
    await orderedBefore([{ productId: tea!.id }]);
    const forgetAnswer = await orderedBefore([{ productId: tea!.id }, { productId: cake!.id }]);
    // A ready order can't be changed, so without a check for the repeated message the cake would
    // look like the start of a second order.
    orderService.updateStatus(latestOrder().id, 'ready');
    forgetAnswer();
    place({ items: [{ productId: cake!.id }] });
    // Started directly, because no new message arrives that would make the attendant answer.
    attend(id);
    await isQuiet();
    // The total stays at 5 + 5 = 10: the cake is neither added again nor ordered separately.
    expect(db.select().from(orders).all()).toMatchObject([{ total: 10 }]);
    expect(heard().at(-1)).toContain('já consta como "pronto"');
  });

  test('after staff correct a customer’s address, the customer’s order gets the new address, even if the AI model repeats the old one', async () => {
    restaurant.addProduct({ name: 'Pizza' });
    const at = (number: string) => ({ street: 'Rua das Flores', number });
    // The customer registers with the first address. Staff enter the second one while the AI model
    // is answering, and the third one after the answer.
    const [wrong, better, right] = [at('12'), at('21'), at('210')];
    const { id } = customerService.register({ phone, name: 'Bia', addresses: JSON.stringify([wrong]) });
    await greet();
    central.behave('/api/ai/chat', { slow: 150 }, 1);
    whatsapp.write(phone, { text: '1 Pizza' });
    await vi.waitFor(() => expect(central.requests.at(-1)!.body.userMessage).toBe('1 Pizza'));
    // Happens while the AI model works with the first address, so its answer must not write that
    // one back.
    customerService.update({ id, name: 'Bianca', addresses: JSON.stringify([better]) });
    await vi.waitFor(() => expect(heard().at(-1)).toContain('Anotei 1 Pizza'), 5000);
    // The attendant must have finished with the chat, or its work could overlap with the next
    // correction.
    await isQuiet();
    customerService.update({ id, addresses: JSON.stringify([right]) });
    // The correction reaches the chat's draft without another message from the customer.
    expect(getSession(chat().id).state.orderData?.address).toMatchObject(right);
    place({ orderType: 'delivery' });
    await say('Confirmo');
    expect(JSON.parse(latestOrder().addressSnapshot!)).toMatchObject(right);
    // Compares the whole stored text: the two earlier addresses must not have been added beside
    // the right one, and the new name must have been kept as well.
    expect(customerService.get(id)).toMatchObject({ name: 'Bianca', addresses: JSON.stringify([right]) });
  });

  test('a customer can ask the AI attendant about an order from an earlier chat', async () => {
    const { id: productId } = restaurant.addProduct();
    const conversationId = await greet();
    place({ items: [{ productId }] });
    await say('Uma pizza');
    // Empties and closes the chat, so the next message can't find the order in the old session.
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
    // Written straight to the table, so that the status changes without whatever else
    // `updateStatus` sets off.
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
    // An order in preparation can still be cancelled, unlike one that is being delivered, as in
    // the test above.
    db.update(orders).set({ status: 'preparing' }).run();
    answerWith({ action: 'CANCEL_ORDER', message: 'Cancelado!' });
    whatsapp.write(phone, { text: 'Cancela' });
    await vi.waitFor(() => expect(heard()).toContain('Cancelado!'), 5000);
    expect([latestOrder().status, getSession(conversationId).cart]).toEqual(['cancelled', []]);
    // The id must be null. An undefined one would fail here, too.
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
    // The draft contained the delivered order's id. If it stayed, the staff's new cart would be
    // linked with that order.
    expect(getSession(conversationId).state.orderData).toBeUndefined();
  });

  test('a chat in which a customer orders twice is closed only when both orders have been delivered', async () => {
    const { id: productId } = restaurant.addProduct();
    await greet();
    place({ items: [{ productId }] });
    await say('Uma pizza');
    // From now on the first order can't be changed, so what the customer asks for next has to
    // become a second one.
    orderService.updateStatus(latestOrder().id, 'ready');
    // Contains a payment method but no dishes and no action: the customer has begun a new order
    // without placing it. That is enough to keep the chat open when the first one is delivered.
    answerWith({ orderData: { paymentMethod: 'Dinheiro' } });
    await say('Quero pedir de novo, em dinheiro');
    orderService.updateStatus(latestOrder().id, 'delivered');
    expect(chat().status).toBe('bot');
    place({ items: [{ productId }] });
    await say('Confirmo');
    orderService.updateStatus(latestOrder().id, 'delivered');
    // The id 2 proves that a second order was placed, rather than the first one changed.
    expect([latestOrder().id, chat().status]).toEqual([2, 'resolved']);
  });

  test('a customer’s chat stays open after a delivery if its cart already contains the customer’s next order', async () => {
    const pizza = restaurant.addProduct();
    const conversationId = await greet();
    place({ items: [{ productId: pizza.id }] });
    await say('Uma pizza');
    // The new state has no `orderData`, so this cart isn't part of the order that is about to be
    // delivered.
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
    // Comes after the order became ready, like the customer's message in the test with two orders,
    // but asks for nothing new. It must not count as the start of another order.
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
    // Waits until the system's own message is the last one in the chat. The staff's question is
    // then no longer at the end, and must still be recognised as unanswered.
    await vi.waitFor(() => expect(stored().at(-1)!.sentBy).toBe('system'));
    orderService.updateStatus(latestOrder().id, 'delivered');
    expect(chat().status).toBe('bot');
  });

  test('the AI attendant asks for a missing payment method or address before it places an order', async () => {
    const { id: productId } = restaurant.addProduct();
    await greet();
    // Uses `answerWith`, because `place` would add the payment method and the pickup that are
    // meant to be missing here.
    answerWith({ action: 'PLACE_ORDER', orderData: { items: [{ productId }] } });
    expect(await say('Uma pizza')).toContain('como você gostaria de pagar?');
    answerWith({ action: 'PLACE_ORDER', orderData: { paymentMethod: 'Cartão de Débito' } });
    expect(await say('Débito')).toContain('preciso do seu endereço completo');
    // The first address lacks a number, so it isn't kept. Only the second one ends up with the
    // customer, which is why a single address is expected below.
    for (const address of [{ street: 'Rua das Flores' }, { street: 'Rua das Flores', number: '12' }]) {
      answerWith({ orderData: { address } });
      await say('É lá que eu moro');
    }
    expect(JSON.parse(db.select().from(customers).get()!.addresses)).toMatchObject([{ number: '12' }]);
    // The address completes the details, but those last answers had no action, so still nothing is
    // placed.
    expect(db.select().from(orders).all()).toEqual([]);
  });

  test('the chat’s cart stays as it is if the AI model’s reply contains no dishes', async () => {
    const { id: productId } = restaurant.addProduct();
    const conversationId = await greet();
    answerWith({ orderData: { items: [{ productId }], paymentMethod: 'Cartão de Débito' } });
    await say('Uma pizza, no débito');
    // An answer without `orderData` must not be read as an empty list of dishes, or every question
    // about the menu would empty the cart.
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
    // The first dish is on the menu and the second isn't. The whole order is held back, instead of
    // being placed without the sushi.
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
    // Still the one pizza at 40: neither the refused quantity 3 nor the sold-out state has changed
    // what was ordered.
    expect(latestOrder().total).toBe(40);
  });

  test('if an ordered option sells out, it stays in the customer’s order, but the customer can’t add more of it', async () => {
    const { id: productId } = restaurant.addProduct({ name: 'Açaí', price: 10 });
    const withStrawberries = { productId, extras: [{ name: 'Morango' }] };
    // Passes the dish's extras with the same name and price, and changes only whether the
    // strawberries are on sale.
    const setAvailable = (available: boolean) =>
      menuService.updateProduct({ id: productId, extras: [{ name: 'Morango', price: 2, available }] });
    setAvailable(true);
    await greet();
    place({ items: [withStrawberries] });
    await say('Um açaí com morango');
    setAvailable(false);
    place({ items: [withStrawberries, { productId }] });
    await say('E um sem nada');
    // The ordered açaí keeps its strawberries, 10 + 2, and the plain one adds 10. The sold-out
    // option doesn't stand in the way, because its quantity hasn't grown.
    expect(latestOrder().total).toBe(22);
    place({ items: [{ ...withStrawberries, quantity: 2 }, { productId }] });
    expect(await say('Mais um com morango')).toContain('Acabou de esgotar: Açaí com Morango.');
    place({});
    await say('Então só esses');
    expect(latestOrder().total).toBe(22);
  });

  const KEPT = 'Mantive como você já tinha pedido: Açaí.';
  // Each text is a quantity followed by the fruits, so "1 Kiwi Morango" is one açaí with both. In
  // the second row the order stays at 10 + 11 = 21, and the additional plain one isn't added
  // either. In the last row the ordered dish is unchanged and the others are new, so just the one
  // with strawberries is dropped: 10 + 11 = 21.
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
      // Checks the end of the sentence as well: it tells whether the customer's dishes were kept
      // as they were, or whether only a new dish was refused.
      expect(await say('Com morango')).toContain(
        `Acabou de esgotar: Açaí com Morango. Não posso mais incluir no seu pedido. ${answer}`,
      );
      // Names no dishes, so the total shows what the refusal has left in the cart.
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
    // Has no action, so the second soda is only in the cart, and not yet in the placed order.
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
    // The sodas keep the cart's quantity 2, not the 1 that was first ordered: 40 + 2 × 7 = 54. The
    // pizza's note is accepted although the tea was refused.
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
    // The AI model's "Borda catupiry" has the same words as this name, since `wordsOf` leaves out
    // "de".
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
    // The `s` flag lets the dots match line breaks, so the dish, the group and both sizes with
    // their prices may stand on separate lines, but in this sequence.
    expect(question).toMatch(/Pizza.*Tamanho.*Pequena \(4 fatias\).*30,00.*Grande \(8 fatias\).*50,00/s);
    expect(db.select().from(orders).all()).toEqual([]);
    place({ items: [{ productId, extras: [{ name: 'Grande' }] }] });
    await say('Grande');
    expect(latestOrder().total).toBe(50);
    // The order stores the menu's full name and price, although the AI model wrote just "Grande"
    // and no price.
    expect(db.select().from(orderItemExtras).all()).toMatchObject([{ extraName: 'Grande (8 fatias)', extraPrice: 50 }]);
  });

  test('if all sizes of a pizza have sold out, the AI attendant says that the pizza has sold out', async () => {
    const { id: productId } = restaurant.addProduct({ price: 0 });
    const items = [{ name: 'Grande', price: 50, available: false }];
    // The group still lacks a choice but has no option left to offer. `soldOutOf` then names the
    // dish itself, because asking for a size would lead nowhere.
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
    // The pizza is already in the order without a size, at 40. Both sizes cost something, so a new
    // pizza would be asked for one.
    menuService.updateProduct({ id: pizza.id, extraGroups: [{ name: 'Tamanho', required: true, items }] });
    place({ items: [{ productId: pizza.id }, { productId: soda.id }] });
    await say('E uma soda');
    // The pizza stays at 40 without a size, and the soda adds 7.
    expect(latestOrder().total).toBe(47);
    // The quantity grows from 1 to 2, and with it the pizza has to meet the menu's present rules.
    place({ items: [{ productId: pizza.id, quantity: 2 }, { productId: soda.id }] });
    expect(await say('Mais uma pizza')).toContain('escolha 1 em "Tamanho"');
  });

  test('while deliveries are switched off, the AI attendant refuses them and offers a pickup instead', async () => {
    restaurantService.update({ deliveryEnabled: false });
    const { id: productId } = restaurant.addProduct();
    await greet();
    place({ orderType: 'delivery', address: { street: 'Rua das Flores', number: '12' }, items: [{ productId }] });
    expect(await say('Uma pizza')).toContain('não fazemos entregas');
    // Names neither an order type nor an address. The draft must no longer ask for a delivery by
    // then, or the order would be refused again.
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
    // Again names no dishes: the soda has to be out of the cart already, or the same refusal would
    // follow.
    answerWith({ action: 'PLACE_ORDER' });
    await say('Só a pizza então');
    expect(latestOrder().total).toBe(40);
  });

  test('the AI attendant charges the price that a dish has when the order is placed, not when the customer chose it', async () => {
    const pizza = restaurant.addProduct();
    await greet();
    answerWith({ orderData: { items: [{ productId: pizza.id }] } });
    await say('Uma pizza');
    // Changed between choosing and ordering, so the cart still comes from the time when the pizza
    // cost 40.
    menuService.updateProduct({ id: pizza.id, price: 55 });
    place({});
    await say('Vou buscar');
    expect(latestOrder().total).toBe(55);

    // The pizza keeps the price at which it was ordered. Only the tea has the current price.
    menuService.updateProduct({ id: pizza.id, price: 60 });
    const tea = restaurant.addProduct({ name: 'Chá', price: 5 });
    place({ items: [{ productId: pizza.id }, { productId: tea.id }] });
    await say('E um chá');
    // The pizza at its ordered 55 and the tea at 5 make 60. With the pizza's current price it
    // would be 65.
    expect(latestOrder().total).toBe(60);
  });

  test('the web menu’s settings for delivery fees and pickups don’t apply to orders on WhatsApp', async () => {
    restaurantService.update({ deliveryFee: 7, minOrderValue: 500 });
    // Each setting would show in the results if it applied: the pickup would be refused, 80 would
    // be below the minimum of 500, and the delivery would be free above 50.
    writeSetting('digital_menu_delivery_config', { mode: 'fixed', freeAboveOrder: 50, pickupEnabled: false });
    const { id: productId } = restaurant.addProduct();
    await greet();
    place({ orderType: 'pickup', items: [{ productId, quantity: 2 }] });
    await say('Duas pizzas, vou buscar');
    expect(latestOrder()).toMatchObject({ orderType: 'pickup', total: 80 });
    place({ orderType: 'delivery', address: { street: 'Rua das Flores', number: '12' } });
    await say('Melhor entregar');
    // The restaurant's own delivery fee does apply: 80 + 7 = 87. The id shows that the same order
    // was changed, with its two pizzas kept although the answer names no dishes.
    expect(latestOrder()).toMatchObject({ id: 1, orderType: 'delivery', total: 87 });
  });
});
