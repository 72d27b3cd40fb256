import type Database from 'better-sqlite3';

/** By table: the rows after the first number here are those after the second one there. */
type Numbers = Record<string, [here: number, there: number]>;

/** What comes in, and when it came. */
const DATED = {
  messages: 'sent_at',
  orders: 'created_at',
  order_disputes: 'created_at',
  cash_sessions: 'opened_at',
  cash_movements: 'created_at',
};

/**
 * How the present database's rows are numbered in the incoming one: the same where it has gone on from this backup,
 * undefined where it knows nothing of it.
 */
export function readNumbers(incoming: Database.Database): 'same' | Numbers | undefined {
  const mark = incoming.prepare('SELECT mark FROM main.backup_marks ORDER BY id DESC LIMIT 1').pluck().get();
  if (!mark) return 'same';
  const known = incoming
    .prepare<[unknown], string | null>('SELECT numbers FROM present.backup_marks WHERE mark = ?')
    .pluck()
    .get(mark);
  if (known === null) return 'same';
  // Earlier versions left one mark in all their backups: this may be a later one.
  const isShared = incoming.prepare('SELECT 1 FROM main.restaurants WHERE created_at = ?').get(mark) !== undefined;
  return known && !isShared ? (JSON.parse(known) as Numbers) : undefined;
}

/**
 * Two computers have counted for themselves: puts in the place of the attached `present` what came in on this one, with
 * numbers that are free in the incoming database, and references to what is the same there. All of it is taken over, or
 * nothing.
 */
export function renumberPresent(
  incoming: Database.Database,
  file: string,
  known: Numbers | undefined,
  takeOver: () => void,
): void {
  incoming.exec('DETACH present');
  incoming.prepare('ATTACH ? AS former').run(file);
  incoming.exec("ATTACH '' AS present");
  incoming.transaction(() => {
    const numbers = known ?? findFreeNumbers(incoming);
    incoming.exec(renumbered(numbers));
    takeOver();
    incoming.exec(AFTERWARDS);
    // Also where the last one is known there: whatever comes now has a free number in this database, too.
    const skip = incoming.prepare(`UPDATE main.sqlite_sequence AS given SET seq = max(given.seq, later.seq + ?)
      FROM former.sqlite_sequence AS later WHERE given.name = ? AND later.name = given.name`);
    for (const table of Object.keys(numbers)) skip.run(shift(numbers[table]), table);
    keepMarks(incoming, numbers);
  })();
}

/**
 * What both have, because one of them once took it over from the other, stays as it is in the incoming one. The latest
 * backup that both have gone on from says how it is numbered here: one of those that gave the incoming one its numbers.
 */
function findFreeNumbers(incoming: Database.Database): Numbers {
  const common = incoming
    .prepare<[], string | null>(
      `SELECT later.numbers FROM main.backup_marks AS earlier JOIN former.backup_marks AS later USING (mark)
        WHERE earlier.numbers IS NULL OR earlier.numbers ->> '$.orders[0]' = earlier.numbers ->> '$.orders[1]'
        ORDER BY earlier.id DESC LIMIT 1`,
    )
    .pluck()
    .get();
  const former = parseNumbers(common);
  const lastCommon = (table: string, date: string) =>
    incoming
      .prepare<[number], number>(
        `SELECT coalesce(max(later.id), 0) FROM former.${table} AS later
          JOIN main.${table} AS known ON known.id = later.id + ? AND known.${date} = later.${date}`,
      )
      .pluck()
      .get(shift(former[table]))!;
  const last = incoming.prepare<[string], number>('SELECT seq FROM main.sqlite_sequence WHERE name = ?').pluck();
  const dated = Object.entries(DATED).map(
    ([table, date]) => [table, common === undefined ? 0 : lastCommon(table, date)] as const,
  );
  return Object.fromEntries(dated.map(([table, since]) => [table, [since, last.get(table) ?? 0]]));
}

const parseNumbers = (stored: string | null | undefined): Partial<Numbers> =>
  stored ? (JSON.parse(stored) as Numbers) : {};

const shift = ([here, there]: [number, number] = [0, 0]): number => there - here;

function renumbered(numbers: Numbers): string {
  const since = (table: string) => numbers[table]![0];
  const moved = (table: string, id = 'id') => `${id} + ${shift(numbers[table])}`;
  /** For what nobody knows by its number. */
  const placed = (table: string, id = 'later.id') =>
    `${id} + (SELECT seq FROM main.sqlite_sequence WHERE name = '${table}')`;
  const numberOf = (table: string, former: string) =>
    `(SELECT number FROM renumbered WHERE name = '${table}' AND former = ${former})`;
  return `
    CREATE TEMP TABLE renumbered (name TEXT, former INTEGER, number INTEGER, PRIMARY KEY (name, former)) WITHOUT ROWID;

    INSERT INTO renumbered SELECT 'customers', later.id, coalesce(known.id, ${placed('customers')})
      FROM former.customers AS later LEFT JOIN main.customers AS known USING (phone);
    CREATE TABLE present.customers AS SELECT * FROM former.customers;
    UPDATE present.customers SET id = ${numberOf('customers', 'id')};
    CREATE INDEX present.customers_id ON customers (id);
    UPDATE present.customers AS later SET created_at = known.created_at
      FROM main.customers AS known WHERE known.id = later.id;

    -- WhatsApp delivers to this computer what the other one has had.
    CREATE TABLE present.messages AS SELECT * FROM former.messages WHERE id > ${since('messages')};
    UPDATE present.messages SET id = ${moved('messages')};
    DELETE FROM present.messages AS later WHERE EXISTS (
      SELECT 1 FROM main.messages AS known WHERE known.external_id = later.external_id AND known.id <> later.id);
    INSERT INTO renumbered SELECT 'conversations', later.id, coalesce((
        SELECT known.id FROM main.conversations AS known
        WHERE known.customer_id = ${numberOf('customers', 'later.customer_id')} AND known.provider = later.provider
          AND (known.created_at = later.created_at OR known.status <> 'resolved' AND later.status <> 'resolved')
        ORDER BY known.status = 'resolved' LIMIT 1
      ), ${placed('conversations')})
      FROM former.conversations AS later WHERE id IN (SELECT conversation_id FROM present.messages);
    CREATE TABLE present.conversations AS SELECT * FROM former.conversations
      WHERE id IN (SELECT conversation_id FROM present.messages);
    CREATE TABLE present.ai_sessions AS SELECT * FROM former.ai_sessions
      WHERE conversation_id IN (SELECT conversation_id FROM present.messages);
    UPDATE present.conversations
      SET id = ${numberOf('conversations', 'id')}, customer_id = ${numberOf('customers', 'customer_id')};
    UPDATE present.messages SET conversation_id = coalesce(
      (SELECT conversation_id FROM main.messages AS known WHERE known.id = messages.id),
      ${numberOf('conversations', 'conversation_id')});

    INSERT INTO renumbered SELECT 'orders', later.id, coalesce((
        SELECT known.id FROM main.orders AS known
        WHERE known.external_id = later.external_id AND known.source = later.source AND known.external_id <> ''
      ), ${moved('orders', 'later.id')})
      FROM former.orders AS later WHERE id > ${since('orders')};
    INSERT INTO renumbered SELECT 'cash_sessions', later.id, coalesce(known.id, ${placed('cash_sessions')})
      FROM former.cash_sessions AS later LEFT JOIN main.cash_sessions AS known USING (opened_at, opened_by);
    INSERT INTO renumbered SELECT 'order_disputes', later.id, coalesce(known.id, ${moved('order_disputes', 'later.id')})
      FROM former.order_disputes AS later LEFT JOIN main.order_disputes AS known USING (external_dispute_id)
      WHERE later.id > ${since('order_disputes')};
    UPDATE present.ai_sessions SET conversation_id = ${numberOf('conversations', 'conversation_id')},
      state = json_replace(state, '$.orderData.orderId', ${numberOf('orders', "state ->> '$.orderData.orderId'")});

    CREATE TABLE present.orders AS SELECT * FROM former.orders WHERE id > ${since('orders')};
    CREATE TABLE present.order_items AS SELECT * FROM former.order_items WHERE order_id > ${since('orders')};
    CREATE TABLE present.order_item_extras AS SELECT * FROM former.order_item_extras
      WHERE order_item_id IN (SELECT id FROM present.order_items);
    CREATE TABLE present.outbox AS SELECT * FROM former.outbox WHERE order_id > ${since('orders')};
    CREATE TABLE present.cash_movements AS SELECT * FROM former.cash_movements WHERE id > ${since('cash_movements')};
    CREATE TABLE present.cash_sessions AS SELECT * FROM former.cash_sessions WHERE id > ${since('cash_sessions')}
      OR id IN (SELECT cash_session_id FROM present.orders UNION SELECT session_id FROM present.cash_movements)
        AND (id, opened_at) NOT IN (SELECT id, opened_at FROM main.cash_sessions);
    UPDATE present.orders SET
      id = ${numberOf('orders', 'id')},
      payment_id = ${numberOf('orders', 'payment_id')},
      customer_id = ${numberOf('customers', 'customer_id')},
      conversation_id = ${numberOf('conversations', 'conversation_id')},
      cash_session_id = ${numberOf('cash_sessions', 'cash_session_id')},
      waiter_id = (SELECT known.id FROM former.waiters AS later JOIN main.waiters AS known USING (name)
        WHERE later.id = waiter_id);
    UPDATE present.order_items SET
      id = ${placed('order_items', 'id')},
      order_id = ${numberOf('orders', 'order_id')},
      product_id = (SELECT known.id
        FROM former.products AS later JOIN former.categories AS place ON place.id = later.category_id
        JOIN main.products AS known ON known.name = later.name
        JOIN main.categories AS known_place ON known_place.id = known.category_id AND known_place.name = place.name
        WHERE later.id = product_id);
    UPDATE present.order_item_extras
      SET id = ${placed('order_item_extras', 'id')}, order_item_id = ${placed('order_items', 'order_item_id')};
    UPDATE present.outbox SET order_id = ${numberOf('orders', 'order_id')};
    UPDATE present.cash_sessions SET id = ${numberOf('cash_sessions', 'id')};
    UPDATE present.cash_movements SET
      id = ${moved('cash_movements')},
      session_id = ${numberOf('cash_sessions', 'session_id')},
      order_id = ${numberOf('orders', 'order_id')},
      category_id = (SELECT known.id FROM former.cash_categories AS later
        JOIN main.cash_categories AS known USING (name, type) WHERE later.id = category_id);

    CREATE TABLE present.order_disputes AS SELECT * FROM former.order_disputes WHERE id > ${since('order_disputes')};
    CREATE TABLE present.order_dispute_events AS SELECT * FROM former.order_dispute_events
      WHERE dispute_id > ${since('order_disputes')};
    UPDATE present.order_disputes SET id = ${numberOf('order_disputes', 'id')};
    UPDATE present.order_dispute_events
      SET id = ${placed('order_dispute_events', 'id')}, dispute_id = ${numberOf('order_disputes', 'dispute_id')};
    INSERT INTO present.order_dispute_events SELECT * FROM main.order_dispute_events
      WHERE dispute_id IN (SELECT id FROM present.order_disputes);

    -- The money that was taken here is in a drawer of this computer, and a table's bill is still to be paid.
    PRAGMA defer_foreign_keys = ON;
    REPLACE INTO main.cash_sessions SELECT * FROM present.cash_sessions;
    REPLACE INTO main.cash_movements SELECT * FROM present.cash_movements;
    INSERT OR IGNORE INTO main.tables (number, label, seats, area) SELECT number, label, seats, area FROM former.tables
      WHERE number IN (SELECT table_number FROM present.orders);
  `;
}

/** Once the chats have met, and the menu is the other computer's. */
const AFTERWARDS = `
  UPDATE main.conversations AS chat
    SET last_message_id = (SELECT max(id) FROM main.messages WHERE conversation_id = chat.id) WHERE id IN talks;
  -- The other computer's can't be read here.
  REPLACE INTO main.settings SELECT * FROM former.settings WHERE key IN ('saved_email', 'saved_password_encrypted');
`;

/**
 * Whoever restores one of this computer's own backups later, to undo this, finds everything under its number there. What
 * came in here follows the other computer's whenever one of those is restored again.
 */
function keepMarks(incoming: Database.Database, numbers: Numbers): void {
  const own = Object.entries(numbers).map(([table, [, there]]) => [table, [there, there]]);
  incoming
    .prepare('UPDATE main.backup_marks SET numbers = ? WHERE numbers IS NULL')
    .run(JSON.stringify(Object.fromEntries(own)));
  const add = incoming.prepare('INSERT OR IGNORE INTO main.backup_marks (mark, numbers) VALUES (?, ?)');
  const marks = incoming
    .prepare<[], { mark: string; numbers: string | null }>('SELECT mark, numbers FROM former.backup_marks ORDER BY id')
    .all();
  for (const mark of marks) {
    const former = parseNumbers(mark.numbers);
    const here = Object.entries(numbers).map(([table, [since, moved]]) => {
      const [first, there] = former[table] ?? [0, 0];
      return [table, [Math.max(first, since) - since + moved, there + Math.max(since - first, 0)]];
    });
    add.run(mark.mark, JSON.stringify(Object.fromEntries(here)));
  }
}
