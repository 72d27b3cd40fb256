/*
 * Checks the customer service against a real database instead of mocks. Customers are added
 * through `register` or, where its matching of phone numbers would get in the way, by inserting
 * rows directly. The results are then read back through the service or from the tables. Several
 * tests depend on behaviour that spans chats, orders and addresses, so a change in those helpers
 * can fail here too.
 */
import { db } from '@main/db';
import { conversations, customers, orderItems, orders } from '@shared/db/schema';
import { freshDatabase } from '@tests/support/database';
import { eq } from 'drizzle-orm';
import { beforeEach, expect, test } from 'vitest';

import { customerService } from './customer.service';
import { addressOf, findChat } from './whatsapp/chats';

// The expected totals, such as 0 or 31 customers, hold only if no customer is left from an earlier
// test.
beforeEach(async () => {
  await freshDatabase();
});

/**
 * Both addresses are marked as default, so that a test can see the stored one lose its mark when
 * the other is added.
 */
const home = { id: 1, street: 'Rua A', number: '10', default: true };
const work = { id: 2, street: 'Rua B', number: '20', default: true };

test('registering a known phone number with a new address adds the address and keeps the customer’s old one', () => {
  const addresses = JSON.stringify([home]);
  const first = customerService.register({ phone: '11', name: 'Bia', notes: 'Sem cebola', addresses });
  // The empty notes are a value and replace 'Sem cebola'. Only fields that are left out keep what
  // is stored.
  const change = { name: 'Bianca', notes: '' };
  // The new address comes first. The texts are compared exactly, so the order of the addresses and
  // of their keys matters.
  const both = JSON.stringify([work, { ...home, default: false }]);
  const moved = customerService.register({ phone: '11', ...change, addresses: JSON.stringify([work]) });
  expect(moved).toEqual({ ...first, ...change, addresses: both });
  // An empty list adds nothing, and since it has no default address either, the stored marks stay
  // as they are.
  expect(customerService.register({ phone: '11', addresses: '[]' })).toMatchObject({ addresses: both });
});

test('a customer without a name gets one when their phone number is registered again with a name', () => {
  // This name is the placeholder `UNNAMED`, so the customer counts as unnamed and the argument
  // 'name' below doesn't prevent the renaming.
  const unnamed = customerService.register({ phone: '11', name: 'Cliente WhatsApp' });
  const named = customerService.register({ phone: '11', name: 'Bia' }, 'name');
  expect(named).toEqual({ ...unnamed, name: 'Bia' });
});

test('a customer can be protected from being renamed when their phone number is registered again', () => {
  const named = customerService.register({ phone: '11', name: 'Bia' });
  const refused = customerService.register({ phone: '11', name: 'Bianca', notes: 'Sem cebola' }, 'name');
  // The request is refused as a whole, so the new notes are missing too. `hasOtherName` exists
  // only in the answer; the stored record read below is unchanged.
  expect(refused).toEqual({ ...named, hasOtherName: true });
  expect(customerService.get(named.id)).toEqual(named);
});

test('a blocked customer stays blocked when their details are edited or they are registered again', () => {
  const { id } = customerService.register({ phone: '11' });
  customerService.block({ id, reason: 'Trotes' });
  // The attempt to unblock is ignored without an error, while the notes of the same request are
  // saved. Only `unblock` lifts a block.
  const change = { blocked: false, blockReason: null, notes: 'Oi' };
  expect(customerService.update({ id, ...change })).toMatchObject({ blocked: true, notes: 'Oi' });
  expect(customerService.register({ phone: '11', ...change })).toMatchObject({ blocked: true, blockReason: 'Trotes' });
  expect(customerService.unblock(id)).toMatchObject({ blocked: false });
});

/**
 * Adds a customer for each day of January. Their dates alternate between the two formats that the database contains.
 */
function addCustomersOfJanuary(): void {
  for (let day = 1; day <= 31; day++) {
    const date = `2026-01-${String(day).padStart(2, '0')}`;
    // The VIPs are the days 10, 20 and 30, and only day 5 has a birthday. Other tests count on
    // these numbers.
    customerService.register({
      phone: `11 9${day}`,
      name: `Cliente ${day}`,
      vip: day % 10 === 0,
      birthday: day === 5 ? '1990-03-08' : '',
      createdAt: day % 2 ? `${date} 10:00:00` : `${date}T10:00:00.000Z`,
    });
  }
}

const namesOf = (filters: object) => customerService.list(filters).data.map(({ name }) => name);

test('the newest customers are listed first, even if their dates are stored in different formats', () => {
  addCustomersOfJanuary();
  expect(namesOf({ limit: 3 })).toEqual(['Cliente 31', 'Cliente 30', 'Cliente 29']);
});

test('the last page of the customer list contains the remaining customers', () => {
  addCustomersOfJanuary();
  // 31 customers in pages of 15 make 15, 15 and 1. The last page starts after 30 rows and holds
  // the oldest customer, that of 1 January.
  expect(customerService.list({ page: 3, limit: 15 })).toMatchObject({ totalCount: 31, totalPages: 3, page: 3 });
  expect(namesOf({ page: 3, limit: 15 })).toEqual(['Cliente 1']);
});

// 3 VIPs leave 28 others, which also shows that `false` is a filter and not the same as no filter.
// Empty birthdays belong to no month, and '11 95' fits only the phone number of day 5.
test.each([
  [{ vip: true }, 3],
  [{ vip: false }, 28],
  [{ birthdayMonth: 3 }, 1],
  [{ search: '11 95' }, 1],
])('the customer list contains only customers that fit the filter: %j finds %i of 31', (filter, count) => {
  addCustomersOfJanuary();
  expect(customerService.list(filter).totalCount).toBe(count);
});

test('two customers can’t have the same phone number, even if it is written in different ways', () => {
  const jose = customerService.register({ phone: '5511980000119', name: 'José Lívio' });
  // The second registration finds José despite the missing country code and keeps the phone number
  // as it was first stored.
  expect(customerService.register({ phone: '(11) 98000-0119' })).toMatchObject({
    id: jose.id,
    phone: '5511980000119',
  });
  const other = customerService.register({ phone: '(11) 98000-0120', name: 'Ana 0119' });
  expect(() => customerService.update({ id: other.id, phone: '11 980000119' })).toThrow('já é do cliente José');
});

test('a customer is also found by their mobile number without the 9 after the area code', () => {
  const { id } = customerService.register({ phone: '5511980000119' });
  // WhatsApp's addresses of older mobile numbers lack the ninth digit.
  expect(customerService.findByPhone('551180000119')?.id).toBe(id);
  // Equal last digits aren't enough: without its extra 9 the stored number is 1180000119, which
  // still differs from this one.
  expect(customerService.findByPhone('1130000119')).toBeUndefined();
});

// 'jose' has to find 'José', and '0119' matches Ana by her name but José by his number. The
// percent sign is searched as a plain character; as a wildcard it would find everybody. Ana comes
// first because she was registered last.
test.each([
  ['jose', ['José Lívio']],
  ['(11) 98000-0119', ['José Lívio']],
  ['+55 11 98000', ['Ana 0119', 'José Lívio']],
  ['0119', ['Ana 0119', 'José Lívio']],
  ['11 8000-0119', ['José Lívio']],
  ['%', []],
])('staff can search customers by a part of the name or the phone number: "%s" finds %j', (search, found) => {
  customerService.register({ phone: '5511980000119', name: 'José Lívio' });
  customerService.register({ phone: '(11) 98000-0120', name: 'Ana 0119' });
  expect(namesOf({ search })).toEqual(found);
});

test('if two phone numbers differ only by an extra digit, the search finds the customer with the exact number', () => {
  // Inserts the rows directly, because `register` would take the second number for another way of
  // writing the first and update that customer.
  const add = (phone: string) => db.insert(customers).values({ phone }).returning().get().id;
  const [long, short] = [add('11980000119'), add('1180000119')];
  // The customer with the longer number has the lower id, so picking simply the first match would
  // return the wrong one.
  expect(customerService.findByPhone('551180000119')?.id).toBe(short);
  expect(customerService.findByPhone('+55 (11) 98000-0119')?.id).toBe(long);
});

test('updating a customer with an empty list of addresses deletes all of the customer’s stored addresses', () => {
  const { id } = customerService.register({ phone: '11', addresses: JSON.stringify([home, work]) });
  expect(customerService.update({ id, addresses: '[]' })).toMatchObject({ addresses: '[]' });
});

test('if an update contains only a customer’s changed addresses, the customer’s other addresses stay stored', () => {
  const { id } = customerService.register({ phone: '11', addresses: JSON.stringify([home, work]) });
  // The address to remove is given without its id: street and number are enough to recognise it.
  // Rua B then loses its default mark because Rua C brings one.
  const { street, number } = home;
  const addresses = JSON.stringify([
    { street, number, removed: true },
    { id: 3, street: 'Rua C', number: '30', default: true },
  ]);
  const changed = customerService.update({ id, addresses }, 'changes');
  expect(JSON.parse(changed!.addresses)).toMatchObject([
    { street: 'Rua B', default: false },
    { street: 'Rua C', default: true },
  ]);
});

test.each([
  [{ phone: ' ' }, 'Informe o telefone'],
  [{ phone: '11', birthday: 'ontem' }, 'Data de nascimento inválida'],
  [{ phone: '11', tags: 'vip' }, 'Etiquetas: informe uma lista'],
  [{ phone: '11', createdAt: '2026-13-45' }, 'Criado em: data inválida'],
])('a new customer with invalid data is refused: %o gives the error "%s"', (customer, refusal) => {
  expect(() => customerService.register(customer)).toThrow(refusal);
  // The refusal must come before the insert, so no customer may be stored.
  expect(customerService.list().totalCount).toBe(0);
});

test('a customer’s phone number can’t be changed to a number that another customer already has', () => {
  const { id } = customerService.register({ phone: '11' });
  customerService.register({ phone: '12', name: 'Rui' });
  // The country code makes no difference, so this is Rui's number. He has a name, so his record
  // can't be absorbed as a mere placeholder.
  expect(() => customerService.update({ id, phone: '+55 12' })).toThrow('Este telefone já é do cliente Rui');
});

test('recalculating a customer’s statistics counts cancelled orders, but not the money spent on them', () => {
  const { id } = customerService.register({ phone: '11' });
  const store = (total: number, status: 'delivered' | 'cancelled') =>
    db.insert(orders).values({ source: 'ifood', customerId: id, total, status }).run();
  store(0.1, 'delivered');
  store(0.2, 'delivered');
  store(10, 'cancelled');

  // The cancelled order counts as the third order, but its 10 isn't spent. In floating point 0.1 +
  // 0.2 gives 0.30000000000000004, so the exact 0.3 also proves the rounding.
  expect(customerService.recalculateStats(id)).toEqual({ totalOrders: 3, totalSpent: 0.3 });
  expect(customerService.get(id)).toMatchObject({ totalOrders: 3, totalSpent: 0.3 });
});

test('a customer’s orders are listed with their items, the latest order first', () => {
  const { id: customerId } = customerService.register({ phone: '11' });
  const order = { source: 'ifood', customerId, total: 10 } as const;
  // Both orders are stored together, so the higher id decides which is the latest. The item
  // belongs to that one; the other must get an empty list.
  const [, latest] = db.insert(orders).values([order, order]).returning().all();
  db.insert(orderItems).values({ orderId: latest!.id, productName: 'Pizza', unitPrice: 10, subtotal: 10 }).run();
  expect(customerService.getOrders(customerId).map(({ items }) => items.length)).toEqual([1, 0]);
});

test('a customer keeps their old chat when their phone number is changed and then changed back', () => {
  const { id } = customerService.register({ phone: '5511980000119', name: 'Bia' });
  const chat = { customerId: id, externalId: '5511980000119@s.whatsapp.net' };
  const { id: chatId } = db.insert(conversations).values(chat).returning().get();
  // The first change hands the chat to a new placeholder customer with the old number. The second
  // takes the number back, which returns the chat and deletes the placeholder, so the list below
  // contains only Bia.
  for (const phone of ['5511980000118', '5511980000119']) customerService.update({ id, phone });
  expect(customerService.list().data).toMatchObject([{ name: 'Bia', phone: '5511980000119' }]);
  expect(db.select().from(conversations).where(eq(conversations.id, chatId)).get()).toMatchObject({ customerId: id });
});

test('after a customer’s phone number changes, messages about their earlier orders are sent to the new number', () => {
  const { id: customerId } = customerService.register({ phone: '5511980000119', name: 'Bia' });
  const chat = { customerId, externalId: '5511980000119@s.whatsapp.net' };
  const { id: conversationId } = db.insert(conversations).values(chat).returning().get();
  db.insert(orders).values({ source: 'whatsapp', customerId, conversationId }).run();
  customerService.update({ id: customerId, phone: '5511980000118' });
  // The order is read again because the change of number linked it to a new chat of the customer.
  // That chat has no WhatsApp address, so the customer's phone number is used.
  expect(addressOf(findChat(db.select().from(orders).get()!.conversationId!)!)).toBe('5511980000118');
});
