/*
 * Runs whole restores on real SQLite files and compares what the database contains afterwards.
 * `write` builds this computer's database and the backup from SQL. `restore` then prepares the
 * backup, carries data over from the present database, swaps the files and finishes in freshly
 * loaded modules. Several tests put the same rows into both files and add later changes to this
 * computer's file only. Where an INSERT gives no id, SQLite numbers the rows from 1, so the
 * expected ids depend on the order of the statements.
 */
import { copyFileSync, rmSync, writeFileSync } from 'node:fs';

import { CHANGED } from '@shared/types/values';
import Database from 'better-sqlite3';
import { beforeEach, expect, test, vi } from 'vitest';

import { databaseFile as file, incomingFile } from './database-file';
import { applyMigrations } from './migrations';
import { prepareIncoming, replaceDatabase } from './restore';
import { keepAcrossRestore } from './since-backup';

// Only these two files are removed. Copies that a test makes under other names are overwritten
// when they are needed again.
beforeEach(() => {
  for (const path of [file, incomingFile(file)]) rmSync(path, { force: true });
});

/**
 * Creates the file if it's missing, and otherwise adds the rows to what is there. It must close
 * the database, because the tests go on to copy, overwrite or rename the file.
 */
function write(path: string, rows: string): void {
  const database = new Database(path);
  applyMigrations(database);
  database.exec(rows);
  database.close();
}

/** Restores the prepared backup, and then runs the first step of the program's next start. */
async function restore(): Promise<Database.Database> {
  await prepareIncoming(incomingFile(file));
  // Both files must exist at this point: the present database is still under its own name, and the
  // backup already has the current tables. After `replaceDatabase` there would be nothing left to
  // carry over.
  keepAcrossRestore(file);
  await replaceDatabase(file);
  // Makes the imports below load their modules again, as in a new process. Otherwise a second
  // restore in the same test would get the connection that the test closed after the first one.
  // The caller has to close the connection that is returned.
  vi.resetModules();
  const { prepareRestoredData } = await import('@main/services/backups/restored-data');
  prepareRestoredData();
  return (await import('./connection')).sqlite;
}

test("a restore doesn't print kitchen tickets that were waiting for the printer when the backup was made", async () => {
  write(file, '');
  write(
    incomingFile(file),
    `INSERT INTO orders (source) VALUES ('ifood');
    INSERT INTO outbox (order_id, kind, status, noted_at) VALUES (1, 'kitchen', 'new', 0), (1, 'status', 'new', 0);`,
  );
  const restored = await restore();
  // The status message for the same order stays in the queue, so the order as such isn't what
  // removes the ticket.
  expect(restored.prepare('SELECT kind FROM outbox').pluck().all()).toEqual(['status']);
  restored.close();
});

test('after a backup is restored, the AI attendant’s chats with an unanswered message or a filled cart are handed over to staff', async () => {
  write(file, '');
  write(
    incomingFile(file),
    `INSERT INTO customers (id, phone) VALUES (1, '1');
    INSERT INTO conversations (id, customer_id, status) VALUES (1, 1, 'bot'), (2, 1, 'bot'), (3, 1, 'bot');
    INSERT INTO messages (conversation_id, direction, content, awaits_answer) VALUES (1, 'in', 'Confirmo', 1);
    INSERT INTO messages (conversation_id, direction, content, awaits_answer, is_seen_to) VALUES (3, 'in', 'Obrigado!', 1, 1);
    INSERT INTO ai_sessions (conversation_id, cart, state) VALUES
      (2, '[{"productId":1}]', '{"orderData":{"items":[{"productId":1}]},"greeted":true}')`,
  );
  const restored = await restore();
  const read = (query: string) => restored.prepare(query).pluck().all();
  // Chat 1 has an unanswered message and chat 2 a filled cart, so both go to staff with one unread
  // message. The message in chat 3 awaits an answer too, but is marked as seen to, so the chat
  // stays with the bot. Each text joins the status and the unread count.
  expect(read('SELECT status || unread_count FROM conversations')).toEqual(['transferred1', 'transferred1', 'bot0']);
  expect(read('SELECT content FROM messages WHERE awaits_answer')).toEqual(['Obrigado!']);
  expect(read("SELECT value > 0 FROM settings WHERE key = 'backup_restored_at'")).toEqual([1]);
  // The cart and the order data are emptied, but `greeted` stays in the state.
  expect(read('SELECT cart || state FROM ai_sessions')).toEqual(['[]{"greeted":true}']);
  restored.close();
});

test.each([
  ['intact', false],
  ['damaged', true],
])(
  'menu updates for the web menu, iFood and 99Food are queued when a backup replaces a database that was %s',
  async (_, isDamaged) => {
    const stores = `INSERT INTO integrations (provider, merchant_id, status, access_token) VALUES
      ('ifood', 'loja', 'active', 'token'), ('ninefood', 'loja', 'active', 'token');`;
    const menu = `
    INSERT INTO categories (id, name) VALUES (1, 'Pizzas');
    INSERT INTO products (id, category_id, name, price) VALUES (1, 1, 'Calabresa', 40);`;
    // Compared with the backup, this database has a higher price for dish 1, an additional dish 2,
    // and codes that link both dishes to a marketplace. It also has an unfinished task in the
    // queue. The restore undoes the menu changes, but the code of dish 1 and the task must
    // survive.
    write(
      file,
      `${stores} ${menu} UPDATE products SET external_code = 'item:1:prod', price = 45;
    INSERT INTO products (id, category_id, name, price, external_code) VALUES (2, 1, 'Quibe', 6, 'other:2:prod');
    INSERT INTO settings (key, value) VALUES ('incomplete_dishes', '{"1":{"borda":null}}');
    INSERT INTO menu_sync_queue (platform, entity_type, action, scheduled_for) VALUES ('ninefood', 'listing', 'upsert', '')`,
    );
    // Replaces the whole database by a short text, so that nothing can be read from it: no menu to
    // compare with, no codes and no queue.
    if (isDamaged) writeFileSync(file, 'nada');
    // The backup was made before the stores were paired, so it lacks them, and the restore copies them from the present
    // database. A damaged database can't be read, so in that case the backup contains the stores, too.
    write(incomingFile(file), isDamaged ? stores + menu : menu);
    const restored = await restore();
    const read = (query: string) => restored.prepare(query).pluck().all();
    const told = read(
      `SELECT platform || ' ' || entity_type || ' ' || entity_id || ' ' || action FROM menu_sync_queue ORDER BY 1`,
    );
    // Sorted as text, because the query orders by the joined columns. Dish 2 isn't in the backup,
    // so iFood is told to delete it. For 99Food no deletion is expected, only the entry for the
    // whole menu.
    const changes = [
      'digital_menu all 0 upsert',
      'ifood product 1 upsert',
      'ifood product 2 delete',
      'ninefood all 0 upsert',
      'ninefood listing 0 upsert', // matching 99Food's menu with ZarnFood's is still to be done
      'ninefood product 1 upsert',
    ];
    // If the present menu can't be read, nobody knows what has changed: the marketplaces' menus are matched with
    // ZarnFood's again.
    const listings = ['digital_menu all 0 upsert', 'ifood listing 0 upsert', 'ninefood listing 0 upsert'];
    expect(told).toEqual(isDamaged ? listings : changes);
    const whole =
      "SELECT changed FROM menu_sync_queue WHERE platform || action = 'ifoodupsert' AND entity_type = 'product'";
    // The price fell from 45 to 40 and nothing else differs, so the entry names only the price. In
    // the damaged case there is no entry for a single dish.
    expect(read(whole)).toEqual(isDamaged ? [] : [CHANGED.price]);
    // The backup has no code for dish 1. If the code is there after an intact restore, it was
    // carried over from the replaced database.
    expect(read('SELECT external_code FROM products')).toEqual([isDamaged ? null : 'item:1:prod']);
    expect(read("SELECT value FROM settings WHERE key = 'incomplete_dishes'")).toHaveLength(isDamaged ? 0 : 1);
    restored.close();
  },
);

test.each([false, true])(
  'a new dish never gets a deleted dish’s id after a backup is restored: database damaged before = %s',
  async (isDamaged) => {
    const menu = "INSERT INTO categories (id, name) VALUES (1, 'Pizzas');";
    const addDish = "INSERT INTO products (category_id, name, price) VALUES (1, 'Suco', 8);";
    // Two dishes got the ids 1 and 2 before both were deleted, so this database's counter stands
    // at 2 although the table is empty. The backup knows only dish 1, and by its own counter it
    // would give the next dish the id 2.
    write(file, `${menu} ${addDish} ${addDish} DELETE FROM products;`);
    // With a damaged database the counter can't be read either, and the new id must still be above
    // 2.
    if (isDamaged) writeFileSync(file, 'nada');
    write(incomingFile(file), menu + addDish);
    const restored = await restore();
    restored.exec(addDish);
    expect(restored.prepare('SELECT max(id) FROM products').pluck().get()).toBeGreaterThan(2);
    restored.close();
  },
);

// The second value is a change made after the backup, which the restore undoes. The third lists
// what must be queued as platform, type, id and changed parts, sorted as text. `CHANGED` values
// are bits, so `|` combines several parts in one number. An empty list means that a changed stock
// quantity alone is no reason to tell the marketplaces.
test.each([
  ['nothing after a sale', 'UPDATE products SET stock_quantity = 1', []],
  [
    'the price for 99Food is gone',
    'UPDATE products SET ninefood_price = 45 WHERE id = 1',
    [`ninefood all 0 ${CHANGED.all}`, `ninefood product 1 ${CHANGED.price}`],
  ],
  [
    'a photo is gone, and an option is on sale again',
    `UPDATE products SET image_path = 'a.jpg' WHERE id = 2; UPDATE extra_group_items SET available = 0`,
    [
      `ifood product 1 ${CHANGED.options | CHANGED.switched}`,
      `ifood product 2 ${CHANGED.photo}`,
      `ninefood all 0 ${CHANGED.all}`,
      `ninefood extraGroupItem 1 ${CHANGED.status}`,
      `ninefood product 1 ${CHANGED.options | CHANGED.switched}`,
      `ninefood product 2 ${CHANGED.photo}`,
    ],
  ],
  [
    'a category is on again',
    'UPDATE categories SET active = 0 WHERE id = 1',
    [`ifood category 1 ${CHANGED.status}`, `ninefood all 0 ${CHANGED.all}`, `ninefood category 1 ${CHANGED.status}`],
  ],
  [
    'an added option is gone',
    "INSERT INTO product_extras (product_id, name) VALUES (1, 'Ovo')",
    [
      `ifood product 1 ${CHANGED.options | CHANGED.switched}`,
      `ninefood all 0 ${CHANGED.all}`,
      `ninefood product 1 ${CHANGED.options | CHANGED.switched}`,
    ],
  ],
])(
  'menu changes that come from restoring a backup are queued to be sent to iFood and 99Food: %s',
  async (_what, undone, told) => {
    // Both files get this menu with fixed ids, so the only difference between them is the
    // statement in `undone`. Both stores are connected in both files.
    const menu = `INSERT INTO categories (id, name) VALUES (1, 'Pizzas'), (2, 'Bebidas');
    INSERT INTO products (id, category_id, name, price) VALUES (1, 1, 'Calabresa', 40), (2, 2, 'Suco', 8);
    INSERT INTO product_extra_groups (id, product_id, name) VALUES (1, 1, 'Borda');
    INSERT INTO extra_group_items (id, group_id, name) VALUES (1, 1, 'Catupiry');
    INSERT INTO integrations (provider, merchant_id, status, access_token) VALUES
      ('ifood', 'loja', 'active', 'token'), ('ninefood', 'loja', 'active', 'token');`;
    write(file, menu + undone);
    write(incomingFile(file), menu);
    const restored = await restore();
    // The web menu's entries are left out, so an empty result says nothing about them.
    const queued = restored.prepare(`SELECT platform || ' ' || entity_type || ' ' || entity_id || ' ' || changed
    FROM menu_sync_queue WHERE platform <> 'digital_menu' ORDER BY 1`);
    expect(queued.pluck().all()).toEqual(told);
    restored.close();
  },
);

test("a restore doesn't reconnect iFood and 99Food if they were disconnected after the backup", async () => {
  // This computer has no integrations any more, only the record of its former stores, one of them
  // lost and the other not. The backup still has both integrations, and neither may come back.
  write(
    file,
    `INSERT INTO settings (key, value) VALUES ('marketplace_former_stores',
      '{"ifood":{"merchantId":"loja","settings":{},"isLost":true},"ninefood":{"merchantId":"loja","settings":{},"isLost":false}}')`,
  );
  write(
    incomingFile(file),
    `INSERT INTO categories (id, name) VALUES (1, 'Pizzas');
    INSERT INTO integrations (provider, merchant_id) VALUES ('ifood', 'loja'), ('ninefood', 'loja')`,
  );
  const restored = await restore();
  const read = (query: string) => restored.prepare(query).pluck().all();
  expect(read('SELECT provider FROM integrations')).toEqual([]);
  // The changes stay in the queue, because the stores may be paired again later.
  expect(read('SELECT DISTINCT platform FROM menu_sync_queue ORDER BY 1')).toEqual([
    'digital_menu',
    'ifood',
    'ninefood',
  ]);
  restored.close();
});

test('restoring a backup doesn’t undo later changes of marketplace and WhatsApp orders, their payouts and disputes', async () => {
  // The rows that both databases have. The iFood order has a fixed time and an external id, and
  // the dispute names the order by that external id, not by its number.
  const known = `INSERT INTO cash_sessions (id, opened_by) VALUES (1, 'Ana');
    INSERT INTO orders (source, external_id, created_at, cash_session_id) VALUES ('ifood', 'a', '2026-12-25 20:00:00', 1);
    INSERT INTO order_items (order_id, product_name, unit_price, subtotal) VALUES (1, 'Suco', 8, 8);
    INSERT INTO order_disputes (external_dispute_id, order_id, action) VALUES ('d', 'a', 'CANCELLATION');`;
  // Orders 2 to 4, the customer and the payout exist only here. Customer 7 has the same phone
  // number as the backup's customer 5, category 70 isn't in the backup, and neither is the dish
  // 'Nova'. The references to these rows therefore have to be changed or cleared.
  const since = `
    UPDATE orders SET status = 'delivered', cash_session_id = NULL; -- as an earlier restore left it
    UPDATE order_disputes SET status = 'REJECTED';
    INSERT INTO order_dispute_events (dispute_id, source, status) VALUES (1, 'IFOOD', 'REJECTED');
    INSERT INTO categories (id, name) VALUES (1, 'Pizzas');
    INSERT INTO products (id, category_id, name, price) VALUES (1, 1, 'Nova', 40);
    INSERT INTO customers (id, phone, name) VALUES (7, '11988887777', 'Bia');
    INSERT INTO conversations (id, customer_id) VALUES (3, 7);
    INSERT INTO orders (source, external_id, status, customer_id, conversation_id) VALUES
      ('99food', 'b', 'delivered', 7, NULL), ('ifood', 'c', 'preparing', 7, NULL), ('whatsapp', NULL, 'new', 7, 3);
    INSERT INTO order_items (order_id, product_id, product_name, unit_price, subtotal) VALUES (3, 1, 'Nova', 40, 40);
    INSERT INTO order_item_extras (order_item_id, extra_name) VALUES (2, 'Borda');
    INSERT INTO outbox (order_id, kind, status, noted_at) VALUES (3, 'status', 'confirmed', 0);
    INSERT INTO cash_categories (id, name, type) VALUES (70, 'Receita iFood', 'revenue');
    INSERT INTO financial_records (type, description, amount, net_amount, due_date, category_id) VALUES
      ('receivable', 'Repasse', 50, 40, '2027-01-06', 70);
    INSERT INTO financial_record_items (record_id, order_id, gross_amount, net_amount) VALUES (1, 1, 8, 6), (1, 2, 42, 34);`;
  write(file, known + since);
  write(incomingFile(file), `${known} INSERT INTO customers (id, phone) VALUES (5, '11988887777')`);
  const restored = await restore();
  const read = (query: string) => restored.prepare(query).raw().all();
  // Order 1 takes its new status from this computer but keeps the backup's cash session, although
  // the reference is NULL here. The delivered 99Food order isn't expected to come along. The other
  // two orders now belong to customer 5, and the WhatsApp order loses its link to chat 3, which
  // has no messages.
  expect(read('SELECT source, status, customer_id, conversation_id, cash_session_id FROM orders')).toEqual([
    ['ifood', 'delivered', null, null, 1],
    ['ifood', 'preparing', 5, null, null],
    ['whatsapp', 'new', 5, null, null],
  ]);
  // The payout covered two orders, with 8 + 42 = 50 gross and 6 + 34 = 40 net. Only order 1 is
  // left of them, so the amounts shrink to 8 and 6. Its category is compared by name, because the
  // id may have changed.
  expect(
    read(`SELECT amount, payout.net_amount, name, order_id FROM financial_records AS payout
      JOIN cash_categories AS category ON category.id = category_id JOIN financial_record_items ON record_id = payout.id`),
  ).toEqual([[8, 6, 'Receita iFood', 1]]);
  // The dish isn't in the backup's menu, so the reference is cleared. The name stored with the
  // item still tells what was sold.
  expect(read('SELECT order_id, product_id, product_name FROM order_items')).toEqual([
    [1, null, 'Suco'],
    [3, null, 'Nova'],
  ]);
  expect(read('SELECT order_item_id, extra_name FROM order_item_extras')).toEqual([[2, 'Borda']]);
  // The two tables are joined without a condition, so a single row also proves that there is just
  // one dispute and one event.
  expect(read('SELECT d.status, e.status FROM order_disputes d, order_dispute_events e')).toEqual([
    ['REJECTED', 'REJECTED'],
  ]);
  expect(read('SELECT order_id, status FROM outbox')).toEqual([[3, 'confirmed']]);
  // SQLite returns a row for each reference that leads nowhere, so an empty list means that the
  // changed ids fit together.
  expect(restored.pragma('foreign_key_check')).toEqual([]);
  restored.close();
});

test('restoring a backup keeps newer chats and hands the AI attendant’s unfinished chats over to staff', async () => {
  // The chats have a fixed start time, so that they are equal in both files. Otherwise the time of
  // writing could differ between the two.
  const known = `INSERT INTO customers (id, phone) VALUES (1, '1');
    INSERT INTO conversations (id, customer_id, status, created_at) VALUES (1, 1, 'bot', '2026'), (2, 1, 'active', '2026');
    INSERT INTO messages (conversation_id, direction, content) VALUES (1, 'in', 'Boa tarde'), (2, 'in', 'Obrigada');`;
  // Each chat stands for one case: chat 1 has a filled cart, chat 2 was resolved, chat 3 waits for
  // an answer, chat 4 is already with staff and has an order, and chat 5 was handed over at the
  // customer's request.
  const since = `UPDATE conversations SET status = 'resolved' WHERE id = 2;
    INSERT INTO customers (id, phone) VALUES (2, '2');
    INSERT INTO conversations (id, customer_id, status, hand_over_reason) VALUES
      (3, 2, 'bot', NULL), (4, 2, 'active', NULL), (5, 2, 'transferred', 'asked');
    INSERT INTO messages (conversation_id, direction, content, awaits_answer) VALUES
      (1, 'in', 'Uma pizza', 0), (3, 'in', 'Estão abertos?', 1), (4, 'in', 'Faltou o suco', 0),
      (5, 'in', 'Quero um atendente', 1);
    INSERT INTO ai_sessions (conversation_id, cart) VALUES (1, '[{"productId":1}]');
    INSERT INTO ai_sessions (conversation_id, state) VALUES (4, '{"greeted":true}');
    INSERT INTO orders (source, customer_id, conversation_id) VALUES ('whatsapp', 2, 4);`;
  write(file, known + since);
  write(incomingFile(file), known);
  const restored = await restore();
  const read = (query: string) => restored.prepare(query).pluck().all();
  // `coalesce` shows the reason for the hand-over, or the unread count where there is none. Chats
  // 1 and 3 were still with the bot and get the reason 'restored'. The others keep their state,
  // including the resolved chat, which the backup has as active.
  expect(
    read("SELECT status || ' ' || coalesce(hand_over_reason, unread_count) FROM conversations ORDER BY id"),
  ).toEqual([
    'transferred restored',
    'resolved 0',
    'transferred restored',
    'active 0',
    'transferred asked', // staff had taken over this chat already
  ]);
  // Two messages come from the backup's time and four from later. Two of the later ones were
  // waiting for an answer, so a count of 6 means that no message is left waiting.
  expect(read('SELECT content FROM messages WHERE NOT awaits_answer')).toHaveLength(6);
  expect(read('SELECT conversation_id FROM orders')).toEqual([4]);
  // The AI attendant doesn't greet the customer a second time.
  expect(read(`SELECT conversation_id FROM ai_sessions WHERE state = '{"greeted":true}'`)).toEqual([4]);
  expect(restored.pragma('foreign_key_check')).toEqual([]);
  restored.close();
});

test("after a restore, staff aren't alerted again to chats that they have read or taken over since the backup", async () => {
  // Each of the four chats gets one unanswered message, with the same id as the chat. Chats 1 to 3
  // are unread in the backup.
  const known = `INSERT INTO customers (id, phone) VALUES (1, '1');
    INSERT INTO conversations (id, customer_id, unread_count, created_at) VALUES
      (1, 1, 1, '2026'), (2, 1, 1, '2026'), (3, 1, 1, '2026'), (4, 1, 0, '2026');
    INSERT INTO messages (conversation_id, direction, content, sent_at, awaits_answer)
      SELECT id, 'in', 'Estão abertos?', '2026', 1 FROM conversations;`;
  // Staff have read chat 1 and taken over chat 2, nobody has touched chat 3, and chat 4 is already
  // waiting for staff. The backup knows nothing of this.
  const since = `
    UPDATE conversations SET unread_count = 0 WHERE id IN (1, 2);
    UPDATE messages SET is_seen_to = 1, is_for_people = 1 WHERE id = 1; -- the attendant is off
    UPDATE conversations SET status = 'active' WHERE id = 2;
    -- An earlier restore has handed this chat over to staff, who haven't opened it yet.
    UPDATE conversations SET status = 'transferred', hand_over_reason = 'restored', unread_count = 1 WHERE id = 4;
    UPDATE messages SET awaits_answer = 0 WHERE id = 4;`;
  write(file, known + since);
  write(incomingFile(file), known);
  const restored = await restore();
  // Chat 3 is the only one that this restore hands over. Chats 1 and 2 must not become unread
  // again, and chat 4 must keep its single unread message instead of counting a second one.
  expect(restored.prepare("SELECT status || ' ' || unread_count FROM conversations").pluck().all()).toEqual([
    'bot 0',
    'active 0',
    'transferred 1',
    'transferred 1',
  ]);
  // The mark that the first message is for people was set after the backup, so it has to be
  // carried over along with `is_seen_to`.
  expect(restored.prepare('SELECT id FROM messages WHERE is_for_people').pluck().all()).toEqual([1]);
  restored.close();
});

test("restoring a backup doesn't undo later changes of customers' phone numbers", async () => {
  // Customer 2 has the number that Bia is going to use, written with the country code 55, and a
  // chat of its own under that number.
  write(
    file,
    `INSERT INTO customers (id, phone, name) VALUES (1, '11987654321', 'Bia'), (2, '5511912345678', 'Cliente WhatsApp'),
      (3, '1133334444', 'Ana'), (4, '1155556666', 'Rui');
    INSERT INTO conversations (id, customer_id, external_id) VALUES
      (1, 1, '5511987654321@s.whatsapp.net'), (2, 2, '5511912345678@s.whatsapp.net');
    INSERT INTO messages (conversation_id, direction, content) VALUES (1, 'in', 'Uma pizza'), (2, 'in', 'Aqui é a Bia');
    INSERT INTO orders (source, status, customer_id, conversation_id) VALUES ('whatsapp', 'preparing', 1, 1);`,
  );
  // The backup is an exact copy from before the changes, so the phone numbers are the only thing
  // that the restore could undo.
  copyFileSync(file, incomingFile(file));
  // The service must open the database that was just written, not use a connection left over from
  // an earlier test.
  vi.resetModules();
  const { customerService } = await import('@main/services/customer.service');
  customerService.update({ id: 1, phone: '11912345678' });
  // Rui gives up his number before Ana takes it in the next statement. Both have changed after the
  // restore only if it can handle a number that passes from one customer to another.
  customerService.update({ id: 4, phone: '1177778888' });
  customerService.update({ id: 3, phone: '1155556666' });
  // The service's connection has to be closed, because `restore` replaces the file under it.
  (await import('./connection')).sqlite.close();
  const restored = await restore();
  const read = (query: string) => restored.prepare(query).raw().all();
  // Bia still has her order, and the order's chat belongs to her as well, although she now has the
  // number under which another customer was stored.
  expect(
    read(`SELECT name, phone, chat.customer_id FROM orders JOIN customers ON customers.id = orders.customer_id
      JOIN conversations AS chat ON chat.id = conversation_id`),
  ).toEqual([['Bia', '11912345678', 1]]);
  // The former phone number now belongs to another customer.
  expect(
    read(`SELECT name, phone, group_concat(chat.external_id) FROM customers
      LEFT JOIN conversations AS chat ON customer_id = customers.id GROUP BY customers.id`),
  ).toEqual([
    ['Bia', '11912345678', '5511912345678@s.whatsapp.net'],
    ['Ana', '1155556666', null],
    ['Rui', '1177778888', null],
    ['Cliente WhatsApp', '5511987654321', '5511987654321@s.whatsapp.net'],
  ]);
  restored.close();
});

/** Writes this computer's database and another computer's backup. Their orders and customers have the same ids. */
function writeTwoComputers(): void {
  // Dish 2 is 'Quibe' on both computers at first, and dish 1 differs. On this computer dish 1 is
  // 'Quibe' and dish 2 is renamed to 'Margherita', so the same dish has the id 1 here and 2 in the
  // backup.
  const menu = (dish: string) => `INSERT INTO categories (id, name) VALUES (1, 'Pizzas');
    INSERT INTO products (id, category_id, name, price) VALUES (1, 1, '${dish}', 40), (2, 1, 'Quibe', 6);`;
  // Shares no mark with this computer's database. Ana is customer 1 here but 3 on the other side,
  // and Dora's phone number is written with punctuation, so customers can be matched neither by id
  // nor by the plain text of the number.
  write(
    incomingFile(file),
    `${menu('Calabresa')}
    INSERT INTO backup_marks (mark) VALUES ('ontem');
    INSERT INTO customers (id, phone, name) VALUES (1, '1', 'Ana'), (2, '(11) 98765-4321', 'Dora');
    INSERT INTO conversations (id, customer_id, status) VALUES (1, 1, 'resolved'), (2, 2, 'bot');
    INSERT INTO messages (conversation_id, direction, content, external_id) VALUES
      (1, 'in', 'Obrigada', 'a'), (2, 'in', 'Boa tarde', 'd');
    INSERT INTO cash_sessions (opened_by, opened_at, status) VALUES ('Eva', '2026-12-25', 'closed');
    INSERT INTO orders (source, external_id, status, cash_session_id, created_at) VALUES
      ('ifood', 'x', 'delivered', 1, '2026-12-25'), ('counter', NULL, 'delivered', 1, '2026-12-25');
    INSERT INTO order_items (order_id, product_name, unit_price, subtotal) VALUES (1, 'Suco', 8, 8);
    INSERT INTO order_disputes (external_dispute_id, order_id, action) VALUES ('d', 'x', 'CANCELLATION');
    INSERT INTO order_dispute_events (dispute_id, source, status) VALUES (1, 'IFOOD', 'OPENED');`,
  );
  // The iFood order, its dispute and Ana's message have the same external ids as in the backup, so
  // they must not appear twice. Bia, the WhatsApp order and the counter order are known only here.
  write(
    file,
    `${menu('Quibe')} UPDATE products SET name = 'Margherita', external_code = 'item::' WHERE id = 2;
    INSERT INTO backup_marks (mark) VALUES ('hoje');
    INSERT INTO customers (id, phone, name) VALUES (1, '3', 'Bia'), (2, '5511987654321', 'Dora'), (3, '1', 'Ana');
    INSERT INTO conversations (id, customer_id) VALUES (1, 1), (2, 2), (3, 3);
    INSERT INTO messages (conversation_id, direction, content, external_id) VALUES
      (1, 'in', 'Uma pizza', 'b'), (2, 'in', 'Estão abertos?', 'e'), (3, 'in', 'Obrigada', 'a'); -- the backup has this message, too
    INSERT INTO ai_sessions (conversation_id, state) VALUES (1, '{"greeted":true,"orderData":{"orderId":2}}');
    INSERT INTO cash_sessions (opened_by, opened_at) VALUES ('Rui', '2026-12-26');
    INSERT INTO orders (source, external_id, status, customer_id, conversation_id, cash_session_id) VALUES
      ('ifood', 'x', 'new', NULL, NULL, 1), ('whatsapp', NULL, 'new', 1, 1, 1), ('counter', NULL, 'delivered', 2, NULL, 1);
    INSERT INTO order_items (order_id, product_id, product_name, unit_price, subtotal) VALUES
      (2, 1, 'Quibe', 6, 6), (3, 2, 'Margherita', 40, 40);
    INSERT INTO order_item_extras (order_item_id, extra_name) VALUES (1, 'Limão');
    INSERT INTO outbox (order_id, kind, status, noted_at) VALUES (2, 'kitchen', 'new', 0);
    INSERT INTO order_disputes (external_dispute_id, order_id, action) VALUES ('d', 'x', 'CANCELLATION');
    INSERT INTO order_dispute_events (dispute_id, source, status) VALUES (1, 'IFOOD', 'PENDING');`,
  );
}

test("restoring another computer's backup keeps this computer's orders, under new ids", async () => {
  writeTwoComputers();
  // If an order has no dish id, the joined text is NULL and `group_concat` skips it. A null in the
  // last column therefore means that no item is linked to a dish.
  const ORDERS = `SELECT orders.id, source, orders.status, customers.name, conversation_id, opened_by,
      group_concat(product_id || product_name || coalesce(extra_name, ''))
    FROM orders LEFT JOIN customers ON customers.id = customer_id LEFT JOIN cash_sessions ON cash_sessions.id = cash_session_id
      LEFT JOIN order_items ON order_id = orders.id LEFT JOIN order_item_extras ON order_item_id = order_items.id
    GROUP BY orders.id`;
  const CHATS = `SELECT conversations.id, name, group_concat(content)
    FROM conversations JOIN customers ON customers.id = customer_id LEFT JOIN messages ON conversation_id = conversations.id
    GROUP BY conversations.id`;
  const restored = await restore();
  const read = (query: string) => restored.prepare(query).raw().all();
  // The iFood order exists once, as the backup has it. Orders 2 and 3 both move by 3, to 5 and 6.
  // 'Quibe' is dish 2 in the backup's menu, so the item now refers to 2 instead of 1.
  expect(read(ORDERS)).toEqual([
    [1, 'ifood', 'delivered', null, null, 'Eva', null],
    [2, 'counter', 'delivered', null, null, 'Eva', null],
    [5, 'whatsapp', 'new', 'Bia', 4, 'Rui', '2QuibeLimão'],
    [6, 'counter', 'delivered', 'Dora', null, 'Rui', null], // no dish, because the backup's menu has no Margherita
  ]);
  // Dora's chats are open on both sides, so they become one with both messages. Ana's message is
  // in the backup already and isn't added again. Bia is new there, so her chat gets a free id.
  expect(read(CHATS)).toEqual([
    [1, 'Ana', 'Obrigada'],
    [2, 'Dora', 'Boa tarde,Estão abertos?'],
    [4, 'Bia', 'Uma pizza'],
  ]);
  expect(read('SELECT order_id, kind FROM outbox')).toEqual([[5, 'kitchen']]);
  // The order number inside the JSON has to change from 2 to 5 like any other reference to that
  // order.
  expect(read("SELECT conversation_id, state ->> '$.orderData.orderId' FROM ai_sessions")).toEqual([[4, 5]]);
  expect(
    read('SELECT external_dispute_id, e.status FROM order_disputes d JOIN order_dispute_events e ON dispute_id = d.id'),
  ).toEqual([
    ['d', 'OPENED'],
    ['d', 'PENDING'],
  ]);
  // 'Margherita' is linked to a marketplace and missing in the backup's menu, yet another
  // computer's menu must not cause deletions there.
  expect(read("SELECT * FROM menu_sync_queue WHERE action = 'delete'")).toEqual([]);
  expect(restored.pragma('foreign_key_check')).toEqual([]);
  restored.close();
});

test('if staff restore another computer’s backup and then undo it, this computer’s orders have their old ids again', async () => {
  writeTwoComputers();
  const former = `${file}.former`;
  copyFileSync(file, former);
  const restored = await restore();
  // Order 5 is this computer's order 2 under its new id. One order is changed and another added
  // after the first restore, to see whether both get through the second one.
  restored.exec("UPDATE orders SET status = 'ready' WHERE id = 5; INSERT INTO orders (source) VALUES ('whatsapp')");
  restored.close();

  copyFileSync(former, incomingFile(file));
  const undone = await restore();
  // The ids move back by 3, so 5 is order 2 again and has kept its new status. The order added in
  // between becomes 4, right after the old ones. The other computer's orders are gone.
  expect(undone.prepare('SELECT id, source, status FROM orders').raw().all()).toEqual([
    [1, 'ifood', 'new'],
    [2, 'whatsapp', 'ready'],
    [3, 'counter', 'delivered'],
    [4, 'whatsapp', 'new'],
  ]);
  // The chats are those of Bia, Dora and Ana. A higher count would mean that a chat was copied a
  // second time instead of being recognized.
  expect(undone.prepare('SELECT count(*) FROM conversations').pluck().get()).toBe(3);
  undone.close();
});

test('restoring another computer’s backup several times doesn’t duplicate cash sessions, table bills or payouts', async () => {
  const night = `${file}.night`;
  const kept = `${file}.kept`;
  const menu = `INSERT INTO categories (id, name) VALUES (1, 'Pizzas');
    INSERT INTO products (id, category_id, name, price) VALUES (1, 1, 'Calabresa', 40);
    INSERT INTO tables (number) VALUES (3);`;
  // An open bill of 105 at table 3 and a shift that Ana opened. This computer has a bill of 52 at
  // the same table, so the two bills would become one if the table number stayed.
  write(
    night,
    `${menu} INSERT INTO backup_marks (mark) VALUES ('ontem');
    INSERT INTO cash_sessions (opened_by, opened_at) VALUES ('Ana', '2026-12-25');
    INSERT INTO orders (source, order_type, table_number, total, created_at) VALUES ('manual', 'table', 3, 105, '2026-12-25');`,
  );
  write(
    file,
    `${menu} INSERT INTO backup_marks (mark) VALUES ('hoje');
    INSERT INTO integrations (provider, merchant_id, status, access_token) VALUES ('ifood', 'loja', 'active', 'token');
    INSERT INTO orders (source, external_id, status, total) VALUES ('ifood', 'x', 'delivered', 30);
    INSERT INTO orders (source, order_type, table_number, total) VALUES ('manual', 'table', 3, 52);
    INSERT INTO financial_records (type, description, amount, net_amount, due_date) VALUES ('receivable', 'Repasse', 30, 25, '2027');
    INSERT INTO financial_record_items (record_id, order_id, gross_amount, net_amount) VALUES (1, 1, 30, 25);`,
  );
  copyFileSync(file, kept);
  // Restores a copy, because the incoming file is used up each time, and reads the result before
  // running `meanwhile`. Those statements therefore affect only the next restore.
  const restoreFrom = async (backup: string, meanwhile = '') => {
    copyFileSync(backup, incomingFile(file));
    const restored = await restore();
    const read = (query: string) => restored.prepare(query).raw().all();
    const found = {
      shifts: read(`SELECT opened_by, group_concat(total) FROM cash_sessions AS shift
        LEFT JOIN orders ON cash_session_id = shift.id GROUP BY shift.id`),
      bills: read(`SELECT area, sum(total) FROM orders JOIN tables ON number = table_number GROUP BY number`),
      payouts: read(`SELECT amount, external_id FROM financial_records AS payout
        JOIN financial_record_items ON record_id = payout.id JOIN orders ON orders.id = order_id`),
      toldIfood: read("SELECT entity_type, changed FROM menu_sync_queue WHERE platform = 'ifood'"),
    };
    restored.exec(meanwhile);
    restored.close();
    return found;
  };

  // The backup's bill has moved to a table of its own, and this computer's bill stays in the usual
  // area. The payout is expected once, however many restores have run.
  const both = {
    bills: [
      ['Salão', 52],
      ['Mesa 3 do backup', 105],
    ],
    payouts: [[30, 'x']],
  };
  // A sale in Ana's shift and a new price, both made after the first restore. Clearing the queue
  // makes sure that the next result shows only what the next restore has queued.
  const sale = `INSERT INTO orders (source, cash_session_id, total) VALUES ('counter', 1, 7);
    UPDATE products SET price = 60; DELETE FROM menu_sync_queue`;
  expect(await restoreFrom(night, sale)).toMatchObject({ ...both, shifts: [['Ana', null]] });
  const again = { ...both, shifts: [['Ana', '7.0']] };
  // The sale survives in the same shift, written '7.0' because totals are stored as decimals. The
  // price goes from 60 back to 40, which iFood must be told.
  expect(await restoreFrom(night)).toMatchObject({ ...again, toldIfood: [['product', CHANGED.price]] });
  // This computer's own copy doesn't have the bill of 105, so that bill disappears. Ana's shift
  // stays, because the later sale belongs to it. Restoring the other backup once more brings the
  // bill back, still only once.
  expect(await restoreFrom(kept)).toMatchObject({ ...again, bills: [['Salão', 52]] });
  expect(await restoreFrom(night)).toMatchObject(again);
});

test.each([
  { restores: ['saturday', 'friday'], kept: 'friday late saturday here since0' },
  { restores: ['friday', 'saturday'], kept: 'friday late saturday here since0' },
  { restores: ['saturday', 'saturday'], kept: 'friday late saturday here since0' },
  { restores: ['saturday', 'stranger', 'friday'], kept: 'friday late saturday here since0 since1' },
  { restores: ['saturday', 'own'], kept: 'here since0' }, // the second restore undoes the first
  { restores: ['friday', 'saturday', 'undo', 'sunday'], kept: 'friday late saturday here since0 since1 since2' },
])('restoring backups in a row neither loses nor duplicates an order: $restores', async ({ restores, kept }) => {
  // Adds a customer, a chat, a message and an order that carry the same name. The name also serves
  // as the time, so each sale has times that differ from the others' and are the same in every
  // file that contains it.
  const sale = (name: string) => `
    INSERT INTO customers (phone) VALUES ('${name}');
    INSERT INTO conversations (customer_id, created_at) SELECT max(id), '${name}' FROM customers;
    INSERT INTO messages (conversation_id, direction, content, sent_at)
      SELECT max(id), 'in', '${name}', '${name}' FROM conversations;
    INSERT INTO orders (source, notes, created_at, customer_id, conversation_id)
      SELECT 'whatsapp', '${name}', '${name}', customer_id, id FROM conversations ORDER BY id DESC LIMIT 1;`;
  const mark = (name: string) => `INSERT INTO backup_marks (mark) VALUES ('${name}');`;
  const friday = sale('friday') + mark('friday') + sale('late'); // "late" came in while the backup was being made
  // Saturday's backup contains everything in Friday's, and Sunday's adds only a mark. The
  // stranger's orders have the same ids as Friday's but share no mark with them. `own` is what
  // this computer starts with.
  const backups: Record<string, string> = {
    friday,
    saturday: friday + sale('saturday') + mark('saturday'),
    sunday: friday + sale('saturday') + mark('saturday') + mark('sunday'),
    stranger: sale('a') + sale('b') + mark('stranger'),
    own: sale('here') + mark('own'),
  };
  write(file, backups.own!);
  const found: unknown[] = [];
  for (const [count, name] of restores.entries()) {
    // Marks the present database and copies it before each restore, as a backup made at that
    // moment. 'undo' takes the copy from the round before, which is the state before the previous
    // restore.
    write(file, mark(`kept${count}`));
    copyFileSync(file, `${file}.kept${count}`);
    if (name === 'undo') copyFileSync(`${file}.kept${count - 1}`, incomingFile(file));
    else write(incomingFile(file), backups[name]!);
    const restored = await restore();
    // The join counts an order only if its chat contains the message with the same name. An order
    // that was linked to the wrong chat would be missing from the list, and a duplicate would show
    // up twice.
    found.push(
      restored
        .prepare(
          `SELECT group_concat(notes, ' ') FROM orders JOIN messages USING (conversation_id) WHERE content = notes`,
        )
        .pluck()
        .get(),
    );
    // One sale after each restore, under the number of the round. The result is read before this,
    // so the last round's sale never appears in it.
    restored.exec(sale(`since${count}`));
    restored.close();
  }
  // Only the state after the last restore is compared. In the case with 'stranger', the orders a
  // and b are gone by then, because the restore of Friday's backup replaced them.
  expect(found.at(-1)).toBe(kept);
});

test('counter orders made since a backup are kept after a restore only if the backup comes from another computer', async () => {
  // Both databases have the same restaurant, the same mark and the same first order, so these
  // don't show which computer a backup comes from. Only the orders after the mark can differ.
  const friday = `INSERT INTO restaurants (name, created_at) VALUES ('Benta', '2026');
    INSERT INTO backup_marks (mark) VALUES ('2026');
    INSERT INTO orders (source, total, created_at) VALUES ('counter', 1, '2026-12-25');`;
  const order = (total: number) =>
    `INSERT INTO orders (source, total, created_at) VALUES ('counter', ${total}, '2026-12-${total}');`;
  const totals = async (here: string, backup: string) => {
    // The second call must start with a new file, or its rows would be added to the result of the
    // first.
    rmSync(file, { force: true });
    write(file, friday + here);
    write(incomingFile(file), friday + backup);
    const restored = await restore();
    const found = restored.prepare('SELECT total FROM orders').pluck().all();
    restored.close();
    return found;
  };
  // In both files the order after the mark has the id 2, but one is from the 26th and the other
  // from the 27th. Two computers have gone on from the same state, so both orders are kept.
  expect(await totals(order(27), order(26))).toEqual([1, 26, 27]);
  // Here order 2 is the same in both files, so the backup is an earlier state of this database.
  expect(await totals(order(26) + order(27), order(26))).toEqual([1, 26]); // its own backup: order 27 is undone
});
