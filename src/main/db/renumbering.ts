import type Database from 'better-sqlite3';

/** By table: the rows after the first number here are those after the second one there. */
type Numbers = Record<string, [here: number, there: number]>;

/** The numbers of a backup whose rows have kept theirs while another computer's came in beside them. */
const JOINED = '{}';

/** What comes in, and when it came. */
const DATED = {
  messages: 'sent_at',
  orders: 'created_at',
  order_disputes: 'created_at',
  cash_movements: 'created_at',
};

/**
 * How the present database's rows are numbered in the incoming one: the same where it has gone on from this backup, alone
 * or joined by what another computer has counted, undefined where it knows nothing of it.
 */
export function readNumbers(incoming: Database.Database): 'same' | 'joined' | Numbers | undefined {
  const mark = incoming.prepare('SELECT mark FROM main.backup_marks ORDER BY id DESC LIMIT 1').pluck().get();
  if (!mark) return 'same';
  const known = incoming
    .prepare<[unknown], string | null>('SELECT numbers FROM present.backup_marks WHERE mark = ?')
    .pluck()
    .get(mark);
  // Earlier versions left one mark in all their backups: this may be a later one, also of another computer.
  const isShared = incoming.prepare('SELECT 1 FROM main.restaurants WHERE created_at = ?').get(mark) !== undefined;
  if (known === undefined || (isShared && incoming.prepare(NEWS).get())) return undefined;
  if (known === null) return 'same';
  return known === JOINED ? 'joined' : (JSON.parse(known) as Numbers);
}

/** What whoever has gone on from a backup would have, too. */
const NEWS = `SELECT id, created_at FROM main.orders EXCEPT SELECT id, created_at FROM present.orders
  UNION ALL SELECT * FROM (SELECT id, sent_at FROM main.messages EXCEPT SELECT id, sent_at FROM present.messages)`;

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
    renumber(incoming, numbers);
    takeOver();
    // Also where the last one is known there: whatever comes now has a free number in this database, too.
    const skip = incoming.prepare(`UPDATE main.sqlite_sequence AS given SET seq = max(given.seq, later.seq + ?)
      FROM former.sqlite_sequence AS later WHERE given.name = ? AND later.name = given.name`);
    for (const table of Object.keys(numbers)) skip.run(shift(numbers[table]), table);
    keepMarks(incoming, numbers);
  })();
}

/**
 * What both have, because one of them once took it over from the other, stays as it is in the incoming one. The backups
 * that both have gone on from say how it is numbered here: those that gave the incoming one its numbers.
 */
function findFreeNumbers(incoming: Database.Database): Numbers {
  const common = incoming
    .prepare<[], string>(
      `SELECT DISTINCT coalesce(later.numbers, '${JOINED}') FROM main.backup_marks AS earlier JOIN former.backup_marks AS later USING (mark)
        WHERE earlier.numbers ->> '$.orders[0]' IS earlier.numbers ->> '$.orders[1]'`,
    )
    .pluck()
    .all()
    .map((numbers) => JSON.parse(numbers) as Partial<Numbers>);
  const lastCommon = (table: string, date: string) => {
    const find = incoming
      .prepare<[number], number>(
        `SELECT coalesce(max(later.id), 0) FROM former.${table} AS later
          JOIN main.${table} AS known ON known.id = later.id + ? AND known.${date} = later.${date}`,
      )
      .pluck();
    return Math.max(0, ...common.map((former) => find.get(shift(former[table]))!));
  };
  const last = incoming.prepare<[string], number>('SELECT seq FROM main.sqlite_sequence WHERE name = ?').pluck();
  return Object.fromEntries(
    Object.entries(DATED).map(([table, date]) => [table, [lastCommon(table, date), last.get(table) ?? 0]]),
  );
}

const shift = ([here, there]: [number, number] = [0, 0]): number => there - here;

const ON_OPEN_BILL =
  "order_type = 'table' AND payment_status = 'pending' AND status NOT IN ('delivering', 'cancelled')";

/** Fills `present`: what is referred to comes before what refers to it. */
function renumber(incoming: Database.Database, numbers: Numbers): void {
  const isNew = (table: string, id = 'id') => `${id} > ${numbers[table]![0]}`;
  const numberOf = (table: string, former: string) =>
    `(SELECT number FROM renumbered WHERE name = '${table}' AND former = ${former})`;
  /** What the other computer has, too, goes by its number there. */
  const match = (table: string, isSame: string) =>
    incoming.exec(`INSERT OR IGNORE INTO renumbered SELECT '${table}', later.id, known.id
      FROM former.${table} AS later JOIN main.${table} AS known ${isSame}`);
  /** What it refers to, and isn't there, is left out. */
  const take = (table: string, which = 'true') => {
    const free = numbers[table]
      ? shift(numbers[table])
      : `(SELECT seq FROM main.sqlite_sequence WHERE name = '${table}')`;
    const references = incoming.pragma(`former.foreign_key_list(${table})`) as { from: string; table: string }[];
    const columns = [{ from: 'id', table }, ...references];
    incoming.exec(`
      INSERT OR IGNORE INTO renumbered SELECT '${table}', id, id + ${free} FROM former.${table} WHERE ${which};
      CREATE TABLE present.${table} AS SELECT * FROM former.${table} WHERE ${which};
      UPDATE present.${table} SET ${columns.map(({ from, table: to }) => `${from} = ${numberOf(to, from)}`).join()}`);
  };

  incoming.exec('CREATE TEMP TABLE renumbered (name TEXT, former INTEGER, number INTEGER, PRIMARY KEY (name, former))');
  incoming.exec(`WITH known AS MATERIALIZED (SELECT id, phone_digits(phone) AS digits FROM main.customers)
    INSERT OR IGNORE INTO renumbered SELECT 'customers', later.id, known.id
      FROM former.customers AS later JOIN known ON digits = phone_digits(later.phone)`);
  take('customers');
  incoming.exec('CREATE INDEX present.customers_id ON customers (id)');
  match(
    'conversations',
    `ON known.customer_id = ${numberOf('customers', 'later.customer_id')} AND known.provider = later.provider
      AND (known.created_at = later.created_at OR known.status <> 'resolved' AND later.status <> 'resolved')
      ORDER BY known.status = 'resolved'`,
  );
  take(
    'conversations',
    `id IN (SELECT conversation_id FROM former.messages WHERE ${isNew('messages')}
      UNION SELECT conversation_id FROM former.orders WHERE ${isNew('orders')})`,
  );
  take('messages', isNew('messages'));
  incoming.exec(`
    -- WhatsApp delivers to this computer what the other one has had.
    DELETE FROM present.messages AS later WHERE EXISTS (
      SELECT 1 FROM main.messages AS known WHERE known.external_id = later.external_id AND known.id <> later.id);
    UPDATE present.messages AS later SET conversation_id = known.conversation_id
      FROM main.messages AS known WHERE known.id = later.id`);

  match('waiters', 'USING (name)');
  match('cash_sessions', 'USING (opened_at, opened_by)');
  take(
    'cash_sessions',
    `id IN (SELECT cash_session_id FROM former.orders WHERE ${isNew('orders')}
      UNION SELECT session_id FROM former.cash_movements WHERE ${isNew('cash_movements')})`,
  );
  match(
    'orders',
    `ON known.external_id = later.external_id AND known.source = later.source AND known.external_id <> ''
      OR known.request_id = later.request_id`,
  );
  take('orders', isNew('orders'));
  take('ai_sessions');
  incoming.exec(`
    UPDATE present.orders SET payment_id = ${numberOf('orders', 'payment_id')};
    UPDATE present.ai_sessions
      SET state = json_replace(state, '$.orderData.orderId', ${numberOf('orders', "state ->> '$.orderData.orderId'")})`);
  match(
    'products',
    `USING (name) WHERE (SELECT name FROM former.categories WHERE id = later.category_id)
      = (SELECT name FROM main.categories WHERE id = known.category_id)`,
  );
  take('order_items', isNew('orders', 'order_id'));
  take('order_item_extras', "order_item_id IN (SELECT former FROM renumbered WHERE name = 'order_items')");
  take('outbox', isNew('orders', 'order_id'));

  match('cash_categories', 'USING (name, type)');
  take('cash_categories');
  match('cash_movements', 'USING (created_at, type, amount, description)');
  take('cash_movements', isNew('cash_movements'));
  take(
    'financial_records',
    `id IN (SELECT record_id FROM former.financial_record_items WHERE ${isNew('orders', 'order_id')})`,
  );
  take('financial_record_items', isNew('orders', 'order_id'));

  match('order_disputes', 'USING (external_dispute_id)');
  take('order_disputes', isNew('order_disputes'));
  take('order_dispute_events', isNew('order_disputes', 'dispute_id'));
  incoming.exec(`
    INSERT INTO present.order_dispute_events SELECT * FROM main.order_dispute_events
      WHERE dispute_id IN (SELECT id FROM present.order_disputes);

    -- Whoever sat at it there owes another bill than whoever sits at it here.
    CREATE TEMP TABLE others AS SELECT id, table_number AS place, table_number + (
        SELECT max(number) FROM (SELECT number FROM main.tables UNION SELECT number FROM former.tables)
      ) AS number FROM main.orders WHERE ${ON_OPEN_BILL} AND id NOT IN (SELECT id FROM present.orders) AND table_number IN (
        SELECT table_number FROM former.orders WHERE ${ON_OPEN_BILL}
        GROUP BY table_number HAVING ${isNew('orders', 'min(id)')});
    INSERT INTO main.tables (number, area) SELECT DISTINCT number, 'Mesa ' || place || ' do backup' FROM others;
    UPDATE main.orders SET table_number = others.number FROM others WHERE others.id = orders.id;
    CREATE TABLE present.tables AS SELECT * FROM former.tables`);
}

/**
 * Whoever restores one of this computer's own backups later, to undo this, finds everything under its number there. What
 * came in here follows the other computer's whenever one of those is restored again.
 */
function keepMarks(incoming: Database.Database, numbers: Numbers): void {
  incoming.prepare('UPDATE main.backup_marks SET numbers = ? WHERE numbers IS NULL').run(JOINED);
  const add = incoming.prepare('INSERT OR IGNORE INTO main.backup_marks (mark, numbers) VALUES (?, ?)');
  const marks = incoming
    .prepare<[], { mark: string; numbers: string | null }>('SELECT mark, numbers FROM former.backup_marks ORDER BY id')
    .all();
  for (const mark of marks) {
    const former = JSON.parse(mark.numbers ?? JOINED) as Partial<Numbers>;
    const here = Object.entries(numbers).map(([table, [since, moved]]) => {
      const [first, there] = former[table] ?? [0, 0];
      return [table, [Math.max(first, since) - since + moved, there + Math.max(since - first, 0)]];
    });
    add.run(mark.mark, JSON.stringify(Object.fromEntries(here)));
  }
}
