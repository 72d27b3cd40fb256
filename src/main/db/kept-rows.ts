/*
 * Builds SQL scripts as strings for a connection that has both databases attached and provides the
 * SQL function `phone_digits`. Scripts with `SELECT *` copy by column position, so both databases
 * need the same columns in the same order. Intermediate results are in temporary tables, which
 * stay until the connection closes. So `COPY_ALL_SALES`, which contains `COPY_CHATS` and the same
 * order script as `COPY_OPEN_ORDERS`, can't share a connection with either of them.
 * `defer_foreign_keys` lasts only until the next commit, so these scripts must run inside a
 * transaction.
 */
import { CHANGED } from '@shared/types/values';

/*
 * Before a restore replaces this database (`present`) with a backup, this SQL copies newer data into the backup, such
 * as open iFood orders.
 *
 * An id must mean the same row in both databases. Otherwise, this computer's order 101 would replace a different order
 * 101 in the backup. `renumbering.ts` prevents that with new ids.
 */

export const RESERVE_USED_IDS = `
  UPDATE backup.sqlite_sequence AS backup SET seq = max(seq, coalesce(
    (SELECT present.seq FROM present.sqlite_sequence AS present WHERE present.name = backup.name), 0));
  INSERT INTO backup.sqlite_sequence (name, seq)
    SELECT name, seq FROM present.sqlite_sequence WHERE name NOT IN (SELECT name FROM backup.sqlite_sequence);
`;

/**
 * The first DELETE also covers stores that are no longer paired, but only paired ones are inserted
 * again. If iFood is paired now and 99Food is only listed in `marketplace_former_stores`, the
 * backup ends up with the current iFood row and no 99Food row. Providers in neither group keep the
 * backup's row. A setting that is missing in `present` keeps the backup's value.
 */
export const COPY_STORES = `
  DELETE FROM backup.integrations WHERE provider IN (
    SELECT provider FROM present.integrations WHERE merchant_id <> ''
    UNION SELECT store.key FROM present.settings, json_each(settings.value) AS store
      WHERE settings.key = 'marketplace_former_stores');
  REPLACE INTO backup.settings SELECT * FROM present.settings
    WHERE key IN ('marketplace_former_stores', 'marketplace_removals', 'whatsapp_unlinked_at',
      'saved_email', 'saved_password_encrypted'); -- a password that another computer has encrypted can't be read here
  INSERT INTO backup.integrations (provider, merchant_id, status, access_token, refresh_token, token_expires_at, last_sync_at, settings)
    SELECT provider, merchant_id, status, access_token, refresh_token, token_expires_at, last_sync_at, settings
    FROM present.integrations WHERE merchant_id <> '';
  -- The queue entry 'listing' says that 99Food's menu is still to be matched with ours. It belongs to the paired store.
  DELETE FROM backup.menu_sync_queue WHERE platform = 'ninefood' AND entity_type = 'listing'
    AND EXISTS (SELECT 1 FROM present.integrations WHERE provider = 'ninefood' AND merchant_id <> '');
  INSERT OR REPLACE INTO backup.menu_sync_queue (platform, entity_type, action, changed, scheduled_for)
    SELECT platform, entity_type, action, changed, scheduled_for FROM present.menu_sync_queue
    WHERE platform = 'ninefood' AND entity_type = 'listing';
`;

/**
 * Finds dishes whose option rows differ in either direction, since one EXCEPT only finds rows that
 * the other side lacks. If an option of dish 5 costs 3 in the backup and 4 now, both halves return
 * 5, and UNION leaves it once.
 */
const selectDishesWithChangedOptions = (optionTablesIn: (database: 'backup' | 'present') => string): string => {
  const backup = `SELECT * FROM ${optionTablesIn('backup')}`;
  const present = `SELECT * FROM ${optionTablesIn('present')}`;
  // The brackets are needed: SQLite evaluates EXCEPT and UNION from left to right with equal rank,
  // so without them the last EXCEPT would also remove results of the first half.
  return `SELECT product_id FROM (${backup} EXCEPT ${present}) UNION SELECT product_id FROM (${present} EXCEPT ${backup})`;
};

/**
 * `undone_menu` records the current menu as JSON, and `json(iif(...))` makes its flags true or
 * false instead of 1 or 0. The LEFT JOIN keeps option groups without items, so that adding an
 * empty group counts as a change. `ninefood_item` is copied even if it is NULL, but an iFood
 * category id only if there is one. The last INSERT looks for 99Food in the backup's integrations,
 * which `COPY_STORES` rewrites, so its result depends on whether that script ran before.
 */
export const COPY_MENU_LINKS = `
  REPLACE INTO backup.settings SELECT * FROM present.settings WHERE key = 'incomplete_dishes';
  REPLACE INTO backup.settings (key, value) SELECT 'undone_menu', json_object(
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
    'withOtherOptions', (SELECT json_group_array(product_id) FROM (${selectDishesWithChangedOptions(
      (database) =>
        `${database}.product_extra_groups AS choice LEFT JOIN ${database}.extra_group_items ON group_id = choice.id`,
    )} UNION ${selectDishesWithChangedOptions((database) => `${database}.product_extras`)})));
  -- A code with a colon holds the dish's ids at iFood. Others are the restaurant's own codes.
  UPDATE backup.products AS backup SET external_code = present.external_code
    FROM present.products AS present WHERE present.id = backup.id AND instr(present.external_code, ':') > 0;
  UPDATE backup.products AS backup SET ninefood_item = present.ninefood_item
    FROM present.products AS present WHERE present.id = backup.id;
  UPDATE backup.categories AS backup SET ifood_category_id = present.ifood_category_id
    FROM present.categories AS present WHERE present.id = backup.id AND present.ifood_category_id IS NOT NULL;

  -- Dishes that were added since the backup aren't on the restored menu: iFood must stop selling them.
  INSERT OR REPLACE INTO backup.menu_sync_queue (platform, entity_type, entity_id, action, external_code, scheduled_for)
    SELECT 'ifood', 'product', id, 'delete', external_code, datetime('now') FROM present.products
    WHERE instr(external_code, ':') > 0 AND id NOT IN (SELECT id FROM backup.products);
  -- Whether an option is sold out is restored, too. 99Food must be told of the options for which that changes.
  INSERT OR REPLACE INTO backup.menu_sync_queue (platform, entity_type, entity_id, action, changed, scheduled_for)
    SELECT 'ninefood', 'extraGroupItem', backup.id, 'upsert', ${CHANGED.status}, datetime('now')
    FROM backup.extra_group_items AS backup JOIN present.extra_group_items AS present USING (id)
    WHERE backup.available <> present.available AND EXISTS (SELECT 1 FROM backup.integrations WHERE provider = 'ninefood');
`;

/**
 * If customer 8 had number 222 in the backup, but is now deleted and customer 3 has 222, the table
 * holds the pair 8, 3. The chats and orders of 8 go to 3 before 8 is deleted, and 8 must be gone
 * before 3 gets the number, or the two would clash. Customers that exist only in the backup and
 * match nobody stay unchanged.
 */
export const COPY_PHONES = `
  -- Staff may have merged two customers since the backup: one was deleted, and the other got the phone number. They are
  -- merged in the backup, too.
  CREATE TEMP TABLE merged_customers AS
    WITH present_phones AS MATERIALIZED (SELECT id, phone_digits(phone) AS digits FROM present.customers
      WHERE id IN (SELECT id FROM backup.customers))
    SELECT backup.id AS old_id, present_phones.id AS new_id
      FROM backup.customers AS backup JOIN present_phones ON digits = phone_digits(backup.phone)
      WHERE backup.id NOT IN (SELECT id FROM present.customers);
  UPDATE backup.conversations SET customer_id = new_id FROM merged_customers WHERE old_id = customer_id;
  UPDATE backup.orders SET customer_id = new_id FROM merged_customers WHERE old_id = customer_id;
  DELETE FROM backup.customers WHERE id IN (SELECT old_id FROM merged_customers);
  -- Phone numbers are unique, and one may have gone from one customer to another. So all customers first get a
  -- placeholder instead of their number.
  UPDATE backup.customers SET phone = 'former ' || id WHERE id IN (SELECT id FROM present.customers);
  UPDATE backup.customers AS backup SET phone = present.phone
    FROM present.customers AS present WHERE present.id = backup.id;
`;

/**
 * Adds the customers that the copied rows refer to, unless the backup has the same phone number
 * under another id. Then the rows are pointed at that customer: if customer 40 here is customer 12
 * in the backup, 40 isn't inserted and references to 40 become 12. Until the UPDATE, such
 * references lead nowhere, so foreign keys must be deferred.
 */
const copyCustomersOf = (table: 'conversations' | 'orders'): string => `
  INSERT INTO backup.customers SELECT * FROM present.customers
    WHERE id IN (SELECT customer_id FROM backup.${table} EXCEPT SELECT id FROM backup.customers)
      AND phone_digits(phone) NOT IN (SELECT phone_digits(phone) FROM backup.customers);
  UPDATE backup.${table} SET customer_id = (SELECT backup.id FROM present.customers AS present
      JOIN backup.customers AS backup ON phone_digits(backup.phone) = phone_digits(present.phone)
      WHERE present.id = customer_id)
    WHERE customer_id NOT IN (SELECT id FROM backup.customers);
`;

/**
 * The id together with its creation or sending time shows that both databases hold the same chat
 * or message. If the backup's highest message id is 500 and chat 9 has message 501, all of chat 9
 * is copied, including its older messages. `last_message_id` is calculated last, because the
 * backup may hold messages of the chat that `present` lacks. `IN kept_chats` works only while that
 * table has a single column.
 */
export const COPY_CHATS = `
  PRAGMA defer_foreign_keys = ON;
  UPDATE backup.conversations AS backup SET customer_id = present.customer_id,
    status = present.status, hand_over_reason = present.hand_over_reason, unread_count = present.unread_count
    FROM present.conversations AS present WHERE present.id = backup.id AND present.created_at = backup.created_at;
  UPDATE backup.messages AS backup SET awaits_answer = present.awaits_answer, is_seen_to = present.is_seen_to,
      is_for_people = present.is_for_people
    FROM present.messages AS present
    WHERE backup.awaits_answer AND present.id = backup.id AND present.sent_at = backup.sent_at;
  CREATE TEMP TABLE kept_chats AS SELECT DISTINCT conversation_id FROM present.messages
    WHERE id > (SELECT coalesce(max(id), 0) FROM backup.messages)
    -- A customer with a new phone number also has a new chat. It has no messages yet, but orders refer to it, and their
    -- status messages are sent there.
    UNION SELECT id FROM present.conversations
      WHERE status = 'resolved' AND id NOT IN (SELECT id FROM backup.conversations);
  REPLACE INTO backup.conversations SELECT * FROM present.conversations WHERE id IN kept_chats;
  ${copyCustomersOf('conversations')}
  REPLACE INTO backup.messages SELECT * FROM present.messages WHERE conversation_id IN kept_chats;
  UPDATE backup.conversations AS backup
    SET last_message_id = (SELECT max(id) FROM backup.messages WHERE conversation_id = backup.id) WHERE id IN kept_chats;
  INSERT INTO backup.ai_sessions (conversation_id, state, cart)
    SELECT conversation_id, state, cart FROM present.ai_sessions WHERE conversation_id IN kept_chats
    ON CONFLICT DO UPDATE SET state = excluded.state, cart = excluded.cart;
`;

/**
 * Replaces the whole list, so marks that only the backup has are dropped.
 */
export const COPY_BACKUP_MARKS = `
  DELETE FROM backup.backup_marks;
  INSERT INTO backup.backup_marks SELECT * FROM present.backup_marks;
`;

/**
 * `condition` may read `backup.orders`, so its result is stored before that table changes.
 * `backup_shifts` must also be filled before the DELETE. If an order has no shift now but had
 * shift 4 in the backup, it gets 4. If it has shift 9, which the backup lacks, it gets NULL.
 * `order_id > 0` leaves out NULLs, with which NOT IN would match nothing. If only the order worth
 * 30 is kept from a payout of 100, the payout's amount becomes 30.
 */
const copyOrders = (condition: string): string => `
  PRAGMA defer_foreign_keys = ON;
  CREATE TEMP TABLE kept_orders AS SELECT id FROM present.orders AS present
    WHERE ${condition};
  CREATE TEMP TABLE backup_shifts AS SELECT id AS order_id, cash_session_id FROM backup.orders WHERE id IN kept_orders;
  DELETE FROM backup.orders WHERE id IN kept_orders;
  INSERT INTO backup.orders SELECT * FROM present.orders WHERE id IN kept_orders;
  INSERT INTO backup.order_items SELECT * FROM present.order_items WHERE order_id IN kept_orders;
  INSERT INTO backup.order_item_extras SELECT * FROM present.order_item_extras
    WHERE order_item_id IN (SELECT id FROM backup.order_items WHERE order_id IN kept_orders);
  INSERT INTO backup.outbox (order_id, kind, status, noted_at, started_at)
    SELECT order_id, kind, status, noted_at, started_at FROM present.outbox WHERE order_id IN kept_orders;
  ${copyCustomersOf('orders')}
  -- References to rows that the backup lacks become NULL.
  UPDATE backup.orders SET
    conversation_id = (SELECT id FROM backup.conversations WHERE id = conversation_id),
    waiter_id = (SELECT id FROM backup.waiters WHERE id = waiter_id),
    -- An earlier restore may have removed the order's register shift. Then the shift is taken from the backup.
    cash_session_id = (SELECT id FROM backup.cash_sessions WHERE id = coalesce(cash_session_id,
      (SELECT backup_shifts.cash_session_id FROM backup_shifts WHERE order_id = orders.id)))
    WHERE id IN kept_orders;
  UPDATE backup.order_items SET product_id = (SELECT id FROM backup.products WHERE id = product_id)
    WHERE order_id IN kept_orders;

  -- Payouts for these orders, which the marketplaces still have to pay. A payout may also include orders that aren't
  -- kept, so its sums are calculated again.
  CREATE TEMP TABLE kept_payout_items AS SELECT * FROM present.financial_record_items WHERE order_id IN kept_orders
    AND order_id NOT IN (SELECT order_id FROM backup.financial_record_items WHERE order_id > 0);
  INSERT OR IGNORE INTO backup.cash_categories SELECT * FROM present.cash_categories;
  INSERT OR IGNORE INTO backup.financial_records SELECT * FROM present.financial_records
    WHERE id IN (SELECT record_id FROM kept_payout_items);
  INSERT INTO backup.financial_record_items SELECT * FROM kept_payout_items;
  UPDATE backup.financial_records AS payout SET (amount, net_amount) =
    (SELECT sum(gross_amount), sum(net_amount) FROM backup.financial_record_items WHERE record_id = payout.id)
    WHERE id IN (SELECT record_id FROM kept_payout_items);

  -- All disputes stay as they are now, unless their id is another dispute's in the backup.
  REPLACE INTO backup.order_disputes SELECT * FROM present.order_disputes AS present WHERE NOT EXISTS (
    SELECT 1 FROM backup.order_disputes AS backup
    WHERE backup.id = present.id AND backup.external_dispute_id <> present.external_dispute_id);
  INSERT OR IGNORE INTO backup.order_dispute_events SELECT * FROM present.order_dispute_events
    WHERE dispute_id IN (SELECT id FROM backup.order_disputes);
`;

/**
 * Looks at the status in the backup, not the current one: an order that was open then and has been
 * delivered since is copied too, so that it doesn't reopen. Source and creation time rule out a
 * different order with the same id.
 */
const IS_OPEN_IN_BACKUP = `EXISTS (
  SELECT 1 FROM backup.orders AS backup WHERE backup.id = present.id AND backup.source = present.source
    AND backup.created_at = present.created_at AND backup.status NOT IN ('delivered', 'cancelled'))`;
/**
 * If the backup's highest order id is 100, order 101 qualifies and 98 doesn't. The external id
 * keeps out an order that the backup has under another id. `coalesce` lets orders without an
 * external id pass, because NULL NOT IN a filled list is never true.
 */
const IS_NEW_AND_OPEN = `(
  status NOT IN ('delivered', 'cancelled') AND id > (SELECT coalesce(max(id), 0) FROM backup.orders)
    AND coalesce(external_id, '') NOT IN (SELECT external_id FROM backup.orders WHERE external_id <> ''))`;

export const COPY_OPEN_ORDERS = copyOrders(`source NOT IN ('counter', 'manual') AND order_type <> 'table'
  AND (${IS_OPEN_IN_BACKUP} OR ${IS_NEW_AND_OPEN})`);

/**
 * Chats and shifts come before the orders, because `copyOrders` sets references to NULL if the
 * backup lacks the row. An order is left out only if the backup has a finished order with its id
 * but another creation time. With the same creation time, the current version replaces the
 * finished one.
 */
export const COPY_ALL_SALES = `${COPY_CHATS}
  -- A shift that was closed in the backup stays as it was counted.
  REPLACE INTO backup.cash_sessions SELECT * FROM present.cash_sessions
    WHERE id NOT IN (SELECT id FROM backup.cash_sessions WHERE status <> 'open');
  REPLACE INTO backup.cash_movements SELECT * FROM present.cash_movements;
  INSERT OR IGNORE INTO backup.tables (number, label, seats, area) SELECT number, label, seats, area FROM present.tables
    WHERE number IN (SELECT table_number FROM present.orders);
  -- Both computers may have received the same order from iFood. If it is finished in the backup, it stays so.
  ${copyOrders(`NOT EXISTS (SELECT 1 FROM backup.orders AS backup
    WHERE backup.id = present.id AND backup.created_at <> present.created_at AND backup.status IN ('delivered', 'cancelled'))`)}`;
