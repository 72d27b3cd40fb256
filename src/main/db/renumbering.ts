/*
 * Merges this computer's rows into a backup whose ids may clash with theirs. A pair `[here,
 * inBackup]` per table says where the shared rows end: a row with an id above `here` is new, and
 * moves by `inBackup - here`. `copyUnderNewIds` is given these pairs or finds them, and
 * `copyRowsUnderNewIds` then fills `present`, translating ids through the temporary table
 * `new_ids`. The caller's callback runs next, and the backup's counters and marks come last.
 * Parents are renumbered before the rows that refer to them, because a reference without an entry
 * in `new_ids` becomes NULL.
 */
import type Database from 'better-sqlite3';

import { findPossibleOffsets, type IdOffsetsByTable, updateBackupMarks } from './backup-marks';

/*
 * Two computers may both have sold an order 101. When the backup of one is restored on the other, the backup's order 101
 * keeps its number, and this computer's order 101 gets a free one, such as 151.
 *
 * In the SQL, `backup` is the backup, `original` is this computer's database, and `present` collects this computer's
 * rows under their new numbers.
 */

const DATE_COLUMNS = {
  messages: 'sent_at',
  orders: 'created_at',
  order_disputes: 'created_at',
  cash_movements: 'created_at',
};

/**
 * Needs a connection on which `backup` and `present` already exist. If `offsets` is undefined, the
 * shared rows are found by comparing ids and dates.
 */
export function copyUnderNewIds(
  connection: Database.Database,
  file: string,
  offsets: IdOffsetsByTable | undefined,
  copyToBackup: () => void,
): void {
  connection.exec('DETACH present');
  connection.prepare('ATTACH ? AS original').run(file);
  connection.exec("ATTACH '' AS present");
  connection.transaction(() => {
    const newOffsets = offsets ?? findFreeIds(connection);
    copyRowsUnderNewIds(connection, newOffsets);
    copyToBackup();
    reserveIds(connection, newOffsets);
    updateBackupMarks(connection, newOffsets);
  })();
}

function findFreeIds(connection: Database.Database): IdOffsetsByTable {
  const possibleOffsets = findPossibleOffsets(connection);
  // An equal id alone proves nothing, because both computers count their own rows, so the date
  // must match too. The highest shared id among the possible offsets wins. Without a match the
  // result is 0, which makes every row here a new one.
  const lastIdAlsoInBackup = (table: string, date: string) => {
    const find = connection
      .prepare<[number], number>(
        `SELECT coalesce(max(original.id), 0) FROM original.${table} AS original
          JOIN backup.${table} AS backup ON backup.id = original.id + ? AND backup.${date} = original.${date}`,
      )
      .pluck();
    return Math.max(0, ...possibleOffsets.map((offsets) => find.get(difference(offsets[table]))!));
  };
  const lastUsedId = connection
    .prepare<[string], number>('SELECT seq FROM backup.sqlite_sequence WHERE name = ?')
    .pluck();
  // If order 100 is the last shared one and the backup's counter stands at 150, orders get `[100,
  // 150]`, so 101 becomes 151. A table without a counter row counts from 0.
  return Object.fromEntries(
    Object.entries(DATE_COLUMNS).map(([table, date]) => [
      table,
      [lastIdAlsoInBackup(table, date), lastUsedId.get(table) ?? 0],
    ]),
  );
}

const difference = ([here, inBackup]: [number, number] = [0, 0]): number => inBackup - here;

/** Raises the backup's id counters, so that new orders can't take ids that a later restore needs. */
function reserveIds(connection: Database.Database, offsets: IdOffsetsByTable): void {
  // If this computer's counter is 120 and the difference is 50, the backup's counter becomes at
  // least 170. `max` keeps a counter that is already higher.
  const reserve =
    connection.prepare(`UPDATE backup.sqlite_sequence AS backup SET seq = max(backup.seq, original.seq + ?)
    FROM original.sqlite_sequence AS original WHERE backup.name = ? AND original.name = backup.name`);
  for (const table of Object.keys(offsets)) reserve.run(difference(offsets[table]), table);
}

const IS_ON_OPEN_BILL =
  "order_type = 'table' AND payment_status = 'pending' AND status NOT IN ('delivering', 'cancelled')";

function copyRowsUnderNewIds(connection: Database.Database, offsets: IdOffsetsByTable): void {
  const isNotInBackup = (table: string, id = 'id') => `${id} > ${offsets[table]![0]}`;
  // NULL if the row has no entry, which clears a reference instead of leaving it on an unrelated
  // row of the backup.
  const newId = (table: string, oldId: string) =>
    `(SELECT new_id FROM new_ids WHERE table_name = '${table}' AND old_id = ${oldId})`;
  // Must run before `copyRows` for the same table: the first entry for an old id stays, and later
  // ones are ignored.
  const reuseBackupIds = (table: string, joinClause: string) =>
    connection.exec(`INSERT OR IGNORE INTO new_ids SELECT '${table}', original.id, backup.id
      FROM original.${table} AS original JOIN backup.${table} AS backup ${joinClause}`);
  const copyRows = (table: string, condition = 'true') => {
    // Rows of tables without offsets are placed above the backup's counter: with a counter of 10,
    // row 3 becomes 13.
    const toFreeId = offsets[table]
      ? difference(offsets[table])
      : `(SELECT seq FROM backup.sqlite_sequence WHERE name = '${table}')`;
    const references = connection.pragma(`original.foreign_key_list(${table})`) as { from: string; table: string }[];
    const idColumns = [{ from: 'id', table }, ...references];
    // `CREATE TABLE ... AS` takes over no keys or constraints, so the ids can be changed in any
    // order. The UPDATE covers `id` and the declared foreign keys. Another column that holds an id
    // needs a statement of its own.
    connection.exec(`
      INSERT OR IGNORE INTO new_ids SELECT '${table}', id, id + ${toFreeId} FROM original.${table} WHERE ${condition};
      CREATE TABLE present.${table} AS SELECT * FROM original.${table} WHERE ${condition};
      UPDATE present.${table} SET ${idColumns.map(({ from, table: to }) => `${from} = ${newId(to, from)}`).join()}`);
  };

  connection.exec(
    'CREATE TEMP TABLE new_ids (table_name TEXT, old_id INTEGER, new_id INTEGER, PRIMARY KEY (table_name, old_id))',
  );

  // Gives each customer the id that the backup has for the same phone number, even if the number is written
  // differently.
  connection.exec(`WITH backup_phones AS MATERIALIZED (SELECT id, phone_digits(phone) AS digits FROM backup.customers)
    INSERT OR IGNORE INTO new_ids SELECT 'customers', original.id, backup_phones.id
      FROM original.customers AS original JOIN backup_phones ON digits = phone_digits(original.phone)`);
  copyRows('customers');
  connection.exec('CREATE INDEX present.customers_id ON customers (id)');

  // Two chats of a customer match if they began at the same time or if neither is resolved. The
  // sorting puts the backup's unresolved chats first, so one of them gets the entry when several
  // match.
  reuseBackupIds(
    'conversations',
    `ON backup.customer_id = ${newId('customers', 'original.customer_id')} AND backup.provider = original.provider
      AND (backup.created_at = original.created_at OR backup.status <> 'resolved' AND original.status <> 'resolved')
      ORDER BY backup.status = 'resolved'`,
  );
  copyRows(
    'conversations',
    `id IN (SELECT conversation_id FROM original.messages WHERE ${isNotInBackup('messages')}
      UNION SELECT conversation_id FROM original.orders WHERE ${isNotInBackup('orders')})`,
  );
  copyRows('messages', isNotInBackup('messages'));
  // A message that has the same id in the backup stays, and takes over the chat that it has there.
  connection.exec(`
    -- WhatsApp delivers each message to all paired computers. Messages that the backup already has aren't copied.
    DELETE FROM present.messages AS present WHERE EXISTS (
      SELECT 1 FROM backup.messages AS backup WHERE backup.external_id = present.external_id AND backup.id <> present.id);
    UPDATE present.messages AS present SET conversation_id = backup.conversation_id
      FROM backup.messages AS backup WHERE backup.id = present.id`);

  // Waiters are only matched by name and never copied, so a reference to one whom the backup lacks
  // becomes NULL.
  reuseBackupIds('waiters', 'USING (name)');
  reuseBackupIds('cash_sessions', 'USING (opened_at, opened_by)');
  copyRows(
    'cash_sessions',
    `id IN (SELECT cash_session_id FROM original.orders WHERE ${isNotInBackup('orders')}
      UNION SELECT session_id FROM original.cash_movements WHERE ${isNotInBackup('cash_movements')})`,
  );
  reuseBackupIds(
    'orders',
    `ON backup.external_id = original.external_id AND backup.source = original.source AND backup.external_id <> ''
      OR backup.request_id = original.request_id`,
  );
  copyRows('orders', isNotInBackup('orders'));
  copyRows('ai_sessions');
  // Both statements look up order ids, so they must follow `copyRows('orders')`. `json_replace`
  // leaves a state without that path as it is.
  connection.exec(`
    UPDATE present.orders SET payment_id = ${newId('orders', 'payment_id')};
    UPDATE present.ai_sessions
      SET state = json_replace(state, '$.orderData.orderId', ${newId('orders', "state ->> '$.orderData.orderId'")})`);
  reuseBackupIds(
    'products',
    `USING (name) WHERE (SELECT name FROM original.categories WHERE id = original.category_id)
      = (SELECT name FROM backup.categories WHERE id = backup.category_id)`,
  );
  copyRows('order_items', isNotInBackup('orders', 'order_id'));
  copyRows('order_item_extras', "order_item_id IN (SELECT old_id FROM new_ids WHERE table_name = 'order_items')");
  copyRows('outbox', isNotInBackup('orders', 'order_id'));

  reuseBackupIds('cash_categories', 'USING (name, type)');
  copyRows('cash_categories');
  reuseBackupIds('cash_movements', 'USING (created_at, type, amount, description)');
  copyRows('cash_movements', isNotInBackup('cash_movements'));
  copyRows(
    'financial_records',
    `id IN (SELECT record_id FROM original.financial_record_items WHERE ${isNotInBackup('orders', 'order_id')})`,
  );
  copyRows('financial_record_items', isNotInBackup('orders', 'order_id'));

  reuseBackupIds('order_disputes', 'USING (external_dispute_id)');
  copyRows('order_disputes', isNotInBackup('order_disputes'));
  copyRows('order_dispute_events', isNotInBackup('order_disputes', 'dispute_id'));
  // A copied dispute gets the backup's events as well, so that both histories survive. This
  // compares new ids, so it must follow the copying of the disputes.
  connection.exec(`
    INSERT INTO present.order_dispute_events SELECT * FROM backup.order_dispute_events
      WHERE dispute_id IN (SELECT id FROM present.order_disputes)`);

  connection.exec('CREATE TABLE present.tables AS SELECT * FROM original.tables');
  separateOpenBills(connection, isNotInBackup('orders', 'min(id)'));
}

function separateOpenBills(connection: Database.Database, isOwnBill: string): void {
  // Adding the highest table number of both databases keeps the moved bills apart from each other
  // and from existing tables. If the tables go up to 20, the backup's bill at table 3 moves to 23,
  // in the area 'Mesa 3 do backup'.
  connection.exec(`
    CREATE TEMP TABLE moved_bills AS
      SELECT id, table_number AS old_table, table_number + (
        SELECT max(number) FROM (SELECT number FROM backup.tables UNION SELECT number FROM original.tables)
      ) AS new_table
      FROM backup.orders WHERE ${IS_ON_OPEN_BILL} AND id NOT IN (SELECT id FROM present.orders) AND table_number IN (
        SELECT table_number FROM original.orders WHERE ${IS_ON_OPEN_BILL} GROUP BY table_number HAVING ${isOwnBill});
    INSERT INTO backup.tables (number, area)
      SELECT DISTINCT new_table, 'Mesa ' || old_table || ' do backup' FROM moved_bills;
    UPDATE backup.orders SET table_number = new_table FROM moved_bills WHERE moved_bills.id = orders.id`);
}
