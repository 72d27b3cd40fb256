import { CHANGED } from '@shared/types/values';
import { phoneDigits } from '@shared/utils/search';
import Database from 'better-sqlite3';

import { incomingFile } from './database-file';
import { readNumbers, renumberPresent } from './renumbering';

/** What a backup still had before it has been seen to since. */
export function forgetWhatWasDone(database: Database.Database): void {
  database.exec(`
    -- Papers have come out, and would be cooked a second time. Customers have heard how their orders stood.
    DELETE FROM outbox WHERE kind IN ('confirmation', 'full', 'kitchen', 'message');
    -- Marketplaces may have these: what they refuse now is no reason for an alarm.
    UPDATE outbox SET started_at = noted_at WHERE kind = 'status';
    -- WhatsApp may deliver again what was written until now. The services see to the rest when the program starts.
    REPLACE INTO settings (key, value) VALUES
      ('backup_restored_at', ${Date.now()}), ('backup_is_new', 'true'), ('backup_lacks_pictures', 'true');
  `);
}

/** To be called before a backup is made: whoever has its mark has gone on from it. */
export function leaveMark(database: Database.Database): void {
  database.exec('INSERT INTO backup_marks (mark) VALUES (hex(randomblob(8)))');
}

/** More than a menu grows between two backups. */
const SKIPPED_NUMBERS = 1000;

/**
 * What is known outside outlives the time that is undone: numbers that were given are never given again, the stores are
 * those that are paired now, a dish is still its item at iFood, and one that isn't here any more is no longer sold there.
 * To be called when the present database is closed, and before the incoming one takes its place.
 */
export function takeOverTies(file: string): void {
  const incoming = new Database(incomingFile(file), { fileMustExist: true });
  incoming.function('phone_digits', { deterministic: true }, phoneDigits);
  try {
    takeOver(incoming, file);
  } finally {
    incoming.close();
  }
}

function takeOver(incoming: Database.Database, file: string): void {
  let failure: unknown;
  // What is damaged costs nothing of the rest.
  const attempt = (step: () => void) => {
    try {
      step();
    } catch (error) {
      failure ??= error;
    }
  };
  const copy = (part: string) => attempt(incoming.transaction(() => incoming.exec(part)));
  attempt(() => incoming.prepare('ATTACH ? AS present').run(file));
  copy(TAKE_OVER_STORES);
  attempt(() => {
    const numbers = readNumbers(incoming);
    if (numbers === 'same')
      return [TAKE_OVER_DISHES, TAKE_OVER_PHONES, TAKE_OVER_CHATS, TAKE_OVER_ORDERS, TAKE_OVER_MARKS].forEach(copy);
    if (numbers === 'joined')
      return [TAKE_OVER_DISHES, TAKE_OVER_PHONES, TAKE_OVER_SALES + TAKE_OVER_MARKS].forEach(copy);
    renumberPresent(incoming, file, numbers, () => incoming.exec(TAKE_OVER_SALES));
  });
  if (!failure) return;
  console.warn('[DB] O que o banco atual sabia dos canais de venda não pôde ser lido:', failure);
  incoming.exec(`UPDATE sqlite_sequence SET seq = seq + ${SKIPPED_NUMBERS}`);
}

const TAKE_OVER_STORES = `
  UPDATE main.sqlite_sequence AS given SET seq = max(seq, coalesce(
    (SELECT seq FROM present.sqlite_sequence AS later WHERE later.name = given.name), 0));
  INSERT INTO main.sqlite_sequence (name, seq)
    SELECT name, seq FROM present.sqlite_sequence WHERE name NOT IN (SELECT name FROM main.sqlite_sequence);

  DELETE FROM main.integrations WHERE provider IN (
    SELECT provider FROM present.integrations WHERE merchant_id <> ''
    UNION SELECT store.key FROM present.settings, json_each(settings.value) AS store
      WHERE settings.key = 'marketplace_former_stores');
  REPLACE INTO main.settings SELECT * FROM present.settings
    WHERE key IN ('marketplace_former_stores', 'marketplace_removals', 'whatsapp_unlinked_at',
      'saved_email', 'saved_password_encrypted'); -- another computer's can't be read here
  INSERT INTO main.integrations (provider, merchant_id, status, access_token, refresh_token, token_expires_at, last_sync_at, settings)
    SELECT provider, merchant_id, status, access_token, refresh_token, token_expires_at, last_sync_at, settings
    FROM present.integrations WHERE merchant_id <> '';
  -- Whether the menu there is known here goes with the store.
  DELETE FROM main.menu_sync_queue WHERE platform = 'ninefood' AND entity_type = 'listing'
    AND EXISTS (SELECT 1 FROM present.integrations WHERE provider = 'ninefood' AND merchant_id <> '');
  INSERT OR REPLACE INTO main.menu_sync_queue (platform, entity_type, action, changed, scheduled_for)
    SELECT platform, entity_type, action, changed, scheduled_for FROM present.menu_sync_queue
    WHERE platform = 'ninefood' AND entity_type = 'listing';
`;

const withOtherOptions = (optionsOf: (menu: string) => string): string => {
  const [earlier, later] = ['main', 'present'].map((menu) => `SELECT * FROM ${optionsOf(menu)}`);
  return `SELECT product_id FROM (${earlier} EXCEPT ${later}) UNION SELECT product_id FROM (${later} EXCEPT ${earlier})`;
};

const TAKE_OVER_DISHES = `
  REPLACE INTO main.settings SELECT * FROM present.settings WHERE key = 'incomplete_dishes';
  REPLACE INTO main.settings (key, value) SELECT 'undone_menu', json_object(
    'categories', (SELECT json_group_array(json_object(
      'id', id, 'name', name, 'active', json(iif(active, 'true', 'false')), 'sortOrder', sort_order
    )) FROM present.categories),
    'dishes', (SELECT json_group_array(json_object(
      'id', id, 'productType', product_type, 'name', name, 'description', description, 'imagePath', image_path,
      'categoryId', category_id, 'sortOrder', sort_order, 'externalCode', external_code,
      'price', price, 'ifoodPrice', ifood_price, 'ninefoodPrice', ninefood_price,
      'available', json(iif(available, 'true', 'false')),
      'integrationsAvailable', json(iif(integrations_available, 'true', 'false'))
    )) FROM present.products WHERE product_type <> 'ingredient'),
    'withOtherOptions', (SELECT json_group_array(product_id) FROM (${withOtherOptions(
      (menu) => `${menu}.product_extra_groups AS choice LEFT JOIN ${menu}.extra_group_items ON group_id = choice.id`,
    )} UNION ${withOtherOptions((menu) => `${menu}.product_extras`)})));
  UPDATE main.products AS dish SET external_code = later.external_code
    FROM present.products AS later WHERE later.id = dish.id AND instr(later.external_code, ':') > 0;
  UPDATE main.products AS dish SET ninefood_item = later.ninefood_item
    FROM present.products AS later WHERE later.id = dish.id;
  UPDATE main.categories AS category SET ifood_category_id = later.ifood_category_id
    FROM present.categories AS later WHERE later.id = category.id AND later.ifood_category_id IS NOT NULL;

  INSERT OR REPLACE INTO main.menu_sync_queue (platform, entity_type, entity_id, action, external_code, scheduled_for)
    SELECT 'ifood', 'product', id, 'delete', external_code, datetime('now') FROM present.products
    WHERE instr(external_code, ':') > 0 AND id NOT IN (SELECT id FROM main.products);
  INSERT OR REPLACE INTO main.menu_sync_queue (platform, entity_type, entity_id, action, changed, scheduled_for)
    SELECT 'ninefood', 'extraGroupItem', choice.id, 'upsert', ${CHANGED.status}, datetime('now')
    FROM main.extra_group_items AS choice JOIN present.extra_group_items AS later USING (id)
    WHERE choice.available <> later.available AND EXISTS (SELECT 1 FROM main.integrations WHERE provider = 'ninefood');
`;

/** Messages would reach whoever has a customer's former number now. */
const TAKE_OVER_PHONES = `
  -- Who wrote from a number that staff have since known for a customer's is that customer.
  CREATE TEMP TABLE merged AS
    WITH known AS MATERIALIZED (SELECT id, phone_digits(phone) AS digits FROM present.customers
      WHERE id IN (SELECT id FROM main.customers))
    SELECT gone.id, known.id AS customer_id FROM main.customers AS gone JOIN known ON digits = phone_digits(gone.phone)
      WHERE gone.id NOT IN (SELECT id FROM present.customers);
  UPDATE main.conversations AS chat SET customer_id = merged.customer_id FROM merged WHERE merged.id = chat.customer_id;
  UPDATE main.orders AS sale SET customer_id = merged.customer_id FROM merged WHERE merged.id = sale.customer_id;
  DELETE FROM main.customers WHERE id IN (SELECT id FROM merged);
  -- A number may have gone from one to another: first nobody has any.
  UPDATE main.customers SET phone = 'former ' || id WHERE id IN (SELECT id FROM present.customers);
  UPDATE main.customers AS known SET phone = later.phone FROM present.customers AS later WHERE later.id = known.id;
`;

/** Whoever was new since the backup may have come again since, or be new on both computers. */
const takeOverCustomersOf = (table: 'conversations' | 'orders'): string => `
  INSERT INTO main.customers SELECT * FROM present.customers
    WHERE id IN (SELECT customer_id FROM main.${table} EXCEPT SELECT id FROM main.customers)
      AND phone_digits(phone) NOT IN (SELECT phone_digits(phone) FROM main.customers);
  UPDATE main.${table} SET customer_id = (SELECT known.id FROM present.customers AS later
      JOIN main.customers AS known ON phone_digits(known.phone) = phone_digits(later.phone) WHERE later.id = customer_id)
    WHERE customer_id NOT IN (SELECT id FROM main.customers);
`;

/**
 * Whoever has written since the backup is still there, and WhatsApp delivers nothing twice. What was read, answered or
 * ended since stays so.
 */
const TAKE_OVER_CHATS = `
  PRAGMA defer_foreign_keys = ON;
  UPDATE main.conversations AS chat SET customer_id = later.customer_id,
    status = later.status, hand_over_reason = later.hand_over_reason, unread_count = later.unread_count
    FROM present.conversations AS later WHERE later.id = chat.id AND later.created_at = chat.created_at;
  UPDATE main.messages AS message SET awaits_answer = later.awaits_answer, is_seen_to = later.is_seen_to,
      is_for_people = later.is_for_people
    FROM present.messages AS later
    WHERE message.awaits_answer AND later.id = message.id AND later.sent_at = message.sent_at;
  CREATE TEMP TABLE talks AS SELECT DISTINCT conversation_id FROM present.messages
    WHERE id > (SELECT coalesce(max(id), 0) FROM main.messages)
    -- Whoever has another number since hears of their orders in a chat that nobody has written in.
    UNION SELECT id FROM present.conversations
      WHERE status = 'resolved' AND id NOT IN (SELECT id FROM main.conversations);
  REPLACE INTO main.conversations SELECT * FROM present.conversations WHERE id IN talks;
  ${takeOverCustomersOf('conversations')}
  REPLACE INTO main.messages SELECT * FROM present.messages WHERE conversation_id IN talks;
  UPDATE main.conversations AS chat
    SET last_message_id = (SELECT max(id) FROM main.messages WHERE conversation_id = chat.id) WHERE id IN talks;
  INSERT INTO main.ai_sessions (conversation_id, state, cart)
    SELECT conversation_id, state, cart FROM present.ai_sessions WHERE conversation_id IN talks
    ON CONFLICT DO UPDATE SET state = excluded.state, cart = excluded.cart;
`;

/** What goes on from here has the numbers of all that the present database had gone on from. */
const TAKE_OVER_MARKS = `
  DELETE FROM main.backup_marks;
  INSERT INTO main.backup_marks SELECT * FROM present.backup_marks;
`;

const takeOverOrders = (which: string): string => `
  PRAGMA defer_foreign_keys = ON;
  CREATE TEMP TABLE awaited AS SELECT id FROM present.orders AS later
    WHERE ${which};
  CREATE TEMP TABLE drawers AS SELECT id, cash_session_id FROM main.orders WHERE id IN awaited;
  DELETE FROM main.orders WHERE id IN awaited;
  INSERT INTO main.orders SELECT * FROM present.orders WHERE id IN awaited;
  INSERT INTO main.order_items SELECT * FROM present.order_items WHERE order_id IN awaited;
  INSERT INTO main.order_item_extras SELECT * FROM present.order_item_extras
    WHERE order_item_id IN (SELECT id FROM main.order_items WHERE order_id IN awaited);
  INSERT INTO main.outbox (order_id, kind, status, noted_at, started_at)
    SELECT order_id, kind, status, noted_at, started_at FROM present.outbox WHERE order_id IN awaited;
  ${takeOverCustomersOf('orders')}
  UPDATE main.orders SET
    conversation_id = (SELECT id FROM main.conversations WHERE id = conversation_id),
    waiter_id = (SELECT id FROM main.waiters WHERE id = waiter_id),
    -- A restore that is undone by another has lost it: the money is in that shift's drawer.
    cash_session_id = (SELECT id FROM main.cash_sessions
      WHERE id = coalesce(cash_session_id, (SELECT drawers.cash_session_id FROM drawers WHERE drawers.id = orders.id)))
    WHERE id IN awaited;
  UPDATE main.order_items SET product_id = (SELECT id FROM main.products WHERE id = product_id)
    WHERE order_id IN awaited;

  -- And what the marketplaces owe for them.
  CREATE TEMP TABLE owed AS SELECT * FROM present.financial_record_items
    WHERE order_id IN awaited AND order_id NOT IN (SELECT order_id FROM main.financial_record_items WHERE order_id > 0);
  INSERT OR IGNORE INTO main.cash_categories SELECT * FROM present.cash_categories;
  INSERT OR IGNORE INTO main.financial_records SELECT * FROM present.financial_records
    WHERE id IN (SELECT record_id FROM owed);
  INSERT INTO main.financial_record_items SELECT * FROM owed;
  UPDATE main.financial_records AS payout SET (amount, net_amount) =
    (SELECT sum(gross_amount), sum(net_amount) FROM main.financial_record_items WHERE record_id = payout.id)
    WHERE id IN (SELECT record_id FROM owed);

  REPLACE INTO main.order_disputes SELECT * FROM present.order_disputes AS later WHERE NOT EXISTS (
    SELECT 1 FROM main.order_disputes WHERE id = later.id AND external_dispute_id <> later.external_dispute_id);
  INSERT OR IGNORE INTO main.order_dispute_events SELECT * FROM present.order_dispute_events
    WHERE dispute_id IN (SELECT id FROM main.order_disputes);
`;

/**
 * Whoever orders from outside is served while the backup's time is long over, and no marketplace tells twice: what was
 * open then or is open now stands as it does now, and so do the disputes.
 */
const TAKE_OVER_ORDERS = takeOverOrders(`source NOT IN ('counter', 'manual') AND order_type <> 'table' AND (
  EXISTS (SELECT 1 FROM main.orders AS earlier WHERE earlier.id = later.id AND earlier.source = later.source
    AND earlier.created_at = later.created_at AND earlier.status NOT IN ('delivered', 'cancelled'))
  OR status NOT IN ('delivered', 'cancelled') AND id > (SELECT coalesce(max(id), 0) FROM main.orders)
    AND coalesce(external_id, '') NOT IN (SELECT external_id FROM main.orders WHERE external_id <> ''))`);

/**
 * What this computer has sold beside the backup's isn't undone: the money is in one of its drawers, and a table's bill is
 * still to be paid. A marketplace's order that was over there stays over.
 */
const TAKE_OVER_SALES = `${TAKE_OVER_CHATS}
  REPLACE INTO main.cash_sessions SELECT * FROM present.cash_sessions
    WHERE id NOT IN (SELECT id FROM main.cash_sessions WHERE status <> 'open');
  REPLACE INTO main.cash_movements SELECT * FROM present.cash_movements;
  INSERT OR IGNORE INTO main.tables (number, label, seats, area) SELECT number, label, seats, area FROM present.tables
    WHERE number IN (SELECT table_number FROM present.orders);
  ${takeOverOrders(`NOT EXISTS (SELECT 1 FROM main.orders AS known
    WHERE known.id = later.id AND known.created_at <> later.created_at AND known.status IN ('delivered', 'cancelled'))`)}`;
