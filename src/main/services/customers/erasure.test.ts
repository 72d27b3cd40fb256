/*
 * Fills the database and the data folder with one customer's name, phone number, address and
 * document, deletes the customer through `customerService`, and searches what is left. `store`
 * writes orders whose text fields hold such data, and `everything` turns the whole database into
 * one string, so that a single pattern or comparison covers all tables at once. A second customer
 * shows that other people's data stays. Files are deleted in the background once the transaction
 * is committed, so the test waits for them.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

import { userDataFolder } from '@main/config/paths';
import { db, sqlite } from '@main/db';
import { aiSessions, aiUsageLogs, conversations, messages, orderItems, orders } from '@shared/db/schema';
import { freshDatabase } from '@tests/support/database';
import { eq } from 'drizzle-orm';
import { beforeEach, expect, test, vi } from 'vitest';

import { customerService } from '../customer.service';

beforeEach(freshDatabase);

/** The content of all tables as one text. */
function everything(): string {
  // The names come from the database itself, so a table that is added to the schema later is
  // searched without a change here.
  const names = sqlite.prepare("SELECT name FROM sqlite_master WHERE type = 'table'").pluck().all() as string[];
  return JSON.stringify(names.map((name) => sqlite.prepare(`SELECT * FROM "${name}"`).all()));
}

function store(status: 'delivered' | 'preparing', customerId: number, conversationId?: number): number {
  const { id } = db
    .insert(orders)
    .values({
      source: 'ifood',
      status,
      customerId,
      conversationId,
      total: 40,
      externalId: `ifood-${status}`,
      externalCustomerName: 'Lívia Prado',
      externalCustomerPhone: '11980000119',
      requestId: `5511980000119@s.whatsapp.net/${status}`,
      customerDocument: '123.456.789-00',
      addressSnapshot: '{"street":"Rua das Acácias"}',
      deliveryObservations: 'Interfone da Lívia',
      notes: '[IFOOD #4711] Para Lívia',
    })
    .returning()
    .get();
  db.insert(orderItems)
    .values({ orderId: id, productName: 'Pizza', unitPrice: 40, subtotal: 40, notes: 'Escrever "Lívia"' })
    .run();
  return id;
}

test('deleting a customer removes their data from all tables, files and logs, but keeps the amounts of their orders', async () => {
  const { id } = customerService.register({ phone: '11980000119', name: 'Lívia Prado', notes: 'Rua das Acácias' });
  const other = customerService.register({ phone: '11', name: 'Rui' });
  const chatOf = (customerId: number) => db.insert(conversations).values({ customerId }).returning().get().id;
  const [chat, othersChat] = [chatOf(id), chatOf(other.id)];
  mkdirSync(join(userDataFolder, 'media'), { recursive: true });
  for (const [mediaPath, conversationId] of [
    ['media/photo.jpg', chat],
    ['media/menu.jpg', chat],
    ['media/menu.jpg', othersChat],
  ] as const) {
    writeFileSync(join(userDataFolder, mediaPath), 'x');
    db.insert(messages).values({ conversationId, direction: 'in', content: 'Sou a Lívia', mediaPath }).run();
  }
  // The loop gave this chat the same text. It survives the deletion, so its "Lívia" would make the
  // search below fail.
  db.update(messages).set({ content: 'Oi' }).where(eq(messages.conversationId, othersChat)).run();
  const state = '{"orderData":{"address":{"street":"Rua das Acácias"}}}';
  const session = db.insert(aiSessions).values({ conversationId: chat, state }).returning().get();
  db.insert(aiUsageLogs).values({ sessionId: session.id, inputTokens: 9, outputTokens: 1, totalTokens: 10 }).run();
  const order = store('delivered', id, chat);

  const log = join(userDataFolder, 'logs/ai-interactions.log');
  mkdirSync(dirname(log), { recursive: true });
  writeFileSync(log, 'Sou a Lívia');

  customerService.delete(id);
  // The pattern has only the end of the phone number, so it finds 11980000119 as well as
  // 5511980000119 in `requestId`.
  expect(everything()).not.toMatch(/Lívia|980000119|Acácias|123\.456/);
  // Of "[IFOOD #4711] Para Lívia", only the part up to the first "]" may stay.
  expect(db.select().from(orders).all()).toMatchObject([{ id: order, total: 40, notes: '[IFOOD #4711]' }]);
  expect(db.select().from(aiUsageLogs).all()).toHaveLength(1);
  expect(customerService.list().data).toMatchObject([{ name: 'Rui' }]);
  await vi.waitFor(() => expect(existsSync(join(userDataFolder, 'media/photo.jpg'))).toBe(false));
  await vi.waitFor(() => expect(existsSync(log)).toBe(false));
  // Both chats used this picture, so it must outlive the deleted one. It is checked after the
  // waits, when the other files are already gone.
  expect(existsSync(join(userDataFolder, 'media/menu.jpg'))).toBe(true);
});

test('a customer whose order is being prepared can’t be deleted', () => {
  const { id } = customerService.register({ phone: '11980000119', name: 'Lívia Prado' });
  store('preparing', id);
  // The refusal must come before the first write, so the whole database is compared, not just the
  // customer.
  const before = everything();
  expect(() => customerService.delete(id)).toThrow('pedido em andamento');
  expect(everything()).toBe(before);
});
