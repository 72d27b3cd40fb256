import * as fs from 'node:fs';
import { join } from 'node:path';

import { userDataFolder } from '@main/config/paths';
import Database from 'better-sqlite3';
import { beforeEach, expect, test, vi } from 'vitest';

import { applyMigrations, MIGRATIONS_FOLDER } from './migrations';
import {
  closeIntoOneFile,
  finishInterruptedRestore,
  incomingFile,
  prepareIncoming,
  replaceDatabase,
  takeOverTies,
} from './restore';

/** Once the process has died, no step of it reaches the disk any more. */
const life = vi.hoisted(() => ({ stepsToLive: Infinity }));
vi.mock('node:fs', async (original) => {
  const real = await original<typeof fs>();
  const step =
    <Args extends unknown[], Result>(run: (...args: Args) => Result) =>
    (...args: Args): Result => {
      if (life.stepsToLive-- <= 0) throw new Error('killed');
      return run(...args);
    };
  return { ...real, renameSync: step(real.renameSync), rmSync: step(real.rmSync), fsyncSync: step(real.fsyncSync) };
});

const file = join(userDataFolder, 'restore.db');

function openDatabase(path: string, name: string): Database.Database {
  const database = new Database(path);
  database.pragma('journal_mode = WAL');
  database.exec('CREATE TABLE restaurants (name TEXT)');
  database.prepare('INSERT INTO restaurants VALUES (?)').run(name);
  return database;
}

function readName(): unknown {
  const database = new Database(file, { fileMustExist: true });
  try {
    expect(database.pragma('integrity_check', { simple: true })).toBe('ok');
    return database.prepare('SELECT name FROM restaurants').pluck().get();
  } finally {
    database.close();
  }
}

const remains = () => fs.readdirSync(userDataFolder).filter((name) => name.startsWith('restore.db'));

beforeEach(() => {
  life.stepsToLive = Infinity;
  for (const name of remains()) fs.rmSync(join(userDataFolder, name));
});

test('a restore killed at any step leaves a start with the old or the new database, whole', async () => {
  const found: unknown[] = [];
  for (let steps = 0, died = true; died; steps++) {
    const current = openDatabase(file, 'old');
    openDatabase(incomingFile(file), 'new').close();
    closeIntoOneFile(current);
    fs.writeFileSync(`${file}-wal`, 'left by somebody else');

    life.stepsToLive = steps;
    try {
      await replaceDatabase(file);
    } catch {
      // It died.
    }
    died = life.stepsToLive < 0;
    life.stepsToLive = Infinity;

    await finishInterruptedRestore(file);
    found.push(readName());
    expect(remains()).toEqual(['restore.db']);
    fs.rmSync(file);
  }
  expect(found.slice(0, 5)).toEqual(Array(5).fill('old'));
  expect(found.at(-1)).toBe('new');
  expect(found.length).toBeGreaterThan(6);
});

test('when the new file cannot take its place, the old one is back', async () => {
  closeIntoOneFile(openDatabase(file, 'old'));
  await expect(replaceDatabase(file)).rejects.toThrow('ENOENT');
  expect(readName()).toBe('old');
});

test.each([
  ['an empty file', () => fs.writeFileSync(incomingFile(file), '')],
  ['a file of another kind', () => fs.writeFileSync(incomingFile(file), 'a text '.repeat(1000))],
  ['a database of another program', () => new Database(incomingFile(file)).exec('CREATE TABLE songs (name)').close()],
  [
    'another program’s database with restaurants in it',
    () => new Database(incomingFile(file)).exec('CREATE TABLE restaurants (id, stars)').close(),
  ],
  [
    'a database with a damaged page',
    () => {
      const database = new Database(incomingFile(file));
      applyMigrations(database);
      database.exec(`CREATE TABLE filling AS WITH RECURSIVE n(x) AS (SELECT 1 UNION ALL SELECT x + 1 FROM n LIMIT 9999)
        SELECT hex(randomblob(20)) AS text FROM n`);
      const pages = database.pragma('page_count', { simple: true }) as number;
      database.close();
      const handle = fs.openSync(incomingFile(file), 'r+');
      fs.writeSync(handle, Buffer.alloc(4096, 7), 0, 4096, 4096 * (pages - 20));
      fs.closeSync(handle);
    },
  ],
])('%s is refused', async (_what, make) => {
  make();
  await expect(prepareIncoming(incomingFile(file))).rejects.toThrow('não contém um banco de dados íntegro');
});

test('a backup of an older version is brought up to date before it takes its place', async () => {
  const folder = join(userDataFolder, 'old-migrations');
  fs.cpSync(MIGRATIONS_FOLDER, folder, { recursive: true });
  const journalFile = join(folder, 'meta/_journal.json');
  const journal = JSON.parse(fs.readFileSync(journalFile, 'utf8')) as { entries: unknown[] };
  fs.writeFileSync(journalFile, JSON.stringify({ entries: journal.entries.slice(0, 20) }));
  const database = new Database(incomingFile(file));
  applyMigrations(database, folder);
  database.close();
  await prepareIncoming(incomingFile(file));
  const updated = new Database(incomingFile(file));
  expect(updated.prepare('SELECT count(*) FROM applied_migrations').pluck().get()).toBe(journal.entries.length);
  updated.close();
});

test('what a backup still had before it is neither printed nor answered again after its restore', async () => {
  const database = new Database(incomingFile(file));
  applyMigrations(database);
  database.exec(`INSERT INTO orders (source) VALUES ('ifood');
    INSERT INTO outbox (order_id, kind, status, noted_at) VALUES (1, 'kitchen', 'new', 0), (1, 'status', 'new', 0);
    INSERT INTO customers (id, phone) VALUES (1, '1');
    INSERT INTO conversations (id, customer_id, status) VALUES (1, 1, 'bot'), (2, 1, 'bot'), (3, 1, 'bot');
    INSERT INTO messages (conversation_id, direction, content, awaits_answer) VALUES (1, 'in', 'Confirmo', 1);
    INSERT INTO ai_sessions (conversation_id, cart, state) VALUES
      (2, '[{"productId":1}]', '{"orderData":{"items":[{"productId":1}]},"greeted":true}')`);
  database.close();
  await prepareIncoming(incomingFile(file));
  const restored = new Database(incomingFile(file));
  const read = (query: string) => restored.prepare(query).pluck().all();
  expect(read('SELECT kind FROM outbox')).toEqual(['status']);
  expect(read('SELECT status || unread_count FROM conversations')).toEqual(['transferred1', 'transferred1', 'bot0']);
  expect(read('SELECT id FROM messages WHERE awaits_answer')).toEqual([]);
  expect(read("SELECT value > 0 FROM settings WHERE key = 'backup_restored_at'")).toEqual([1]);
  expect(read('SELECT cart || state FROM ai_sessions')).toEqual(['[]{"greeted":true}']);
  restored.close();
});

test.each([false, true])(
  'after a restore every place hears of the menu, and no number is given again (damage: %s)',
  async (isDamaged) => {
    const stores = `INSERT INTO integrations (provider, merchant_id) VALUES ('ifood', 'loja'), ('ninefood', 'loja');`;
    const menu = `
    INSERT INTO categories (id, name) VALUES (1, 'Pizzas');
    INSERT INTO products (id, category_id, name, price) VALUES (1, 1, 'Calabresa', 40);`;
    const present = new Database(file);
    applyMigrations(present);
    present.exec(`${stores} ${menu} UPDATE products SET external_code = 'item:1:prod';
    INSERT INTO products (id, category_id, name, price, external_code) VALUES (2, 1, 'Quibe', 6, 'other:2:prod');
    INSERT INTO products (id, category_id, name, price) VALUES (9, 1, 'Suco', 8);
    DELETE FROM products WHERE id = 9`);
    present.close();
    if (isDamaged) fs.writeFileSync(file, 'nada');
    const backup = new Database(incomingFile(file));
    applyMigrations(backup);
    // One of before the stores were paired, where the present data can say so.
    backup.exec(isDamaged ? stores + menu : menu);
    backup.close();
    await prepareIncoming(incomingFile(file));
    takeOverTies(file);

    const restored = new Database(incomingFile(file));
    const read = (query: string) => restored.prepare(query).pluck().all();
    const told = read(
      `SELECT platform || ' ' || entity_type || ' ' || entity_id || ' ' || action FROM menu_sync_queue ORDER BY 1`,
    );
    const offSale = isDamaged ? [] : ['ifood product 2 delete'];
    expect(told).toEqual([
      'digital_menu all 0 upsert',
      'ifood category 1 upsert',
      'ifood product 1 upsert',
      ...offSale,
      'ninefood all 0 upsert',
    ]);
    expect(read('SELECT external_code FROM products')).toEqual([isDamaged ? null : 'item:1:prod']);
    restored.exec(`INSERT INTO products (category_id, name, price) VALUES (1, 'Novo', 1)`);
    expect(read('SELECT max(id) FROM products')[0]).toBeGreaterThan(9);
    restored.close();
  },
);

test('a restore pairs no store again that was disconnected here, or that another computer serves since', async () => {
  for (const [path, stores] of [
    [
      file,
      `INSERT INTO settings (key, value) VALUES ('marketplace_former_stores', '{"ifood":{"isLost":true},"ninefood":{"isLost":false}}')`,
    ],
    [
      incomingFile(file),
      `INSERT INTO integrations (provider, merchant_id) VALUES ('ifood', 'loja'), ('ninefood', 'loja')`,
    ],
  ] as const) {
    const database = new Database(path);
    applyMigrations(database);
    database.exec(`${stores}; INSERT INTO categories (id, name) VALUES (1, 'Pizzas')`);
    database.close();
  }
  takeOverTies(file);
  const restored = new Database(incomingFile(file));
  const read = (query: string) => restored.prepare(query).pluck().all();
  expect(read('SELECT provider FROM integrations')).toEqual([]);
  // One that was lost will be back, and is told of the menu then.
  expect(read('SELECT platform FROM menu_sync_queue ORDER BY 1')).toEqual(['digital_menu', 'ifood']);
  restored.close();
});

test('what was ordered from outside stands after a restore as it did before it, and so do its disputes', async () => {
  const known = `INSERT INTO orders (source, external_id, created_at) VALUES ('ifood', 'a', '2026-12-25 20:00:00');
    INSERT INTO order_items (order_id, product_name, unit_price, subtotal) VALUES (1, 'Suco', 8, 8);
    INSERT INTO order_disputes (external_dispute_id, order_id, action) VALUES ('d', 'a', 'CANCELLATION');`;
  const since = `
    UPDATE orders SET status = 'delivered';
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
    INSERT INTO outbox (order_id, kind, status, noted_at) VALUES (3, 'status', 'confirmed', 0);`;
  for (const [path, rows] of [[file, known + since] as const, [incomingFile(file), known] as const]) {
    const database = new Database(path);
    applyMigrations(database);
    database.exec(rows);
    database.close();
  }
  takeOverTies(file);
  const restored = new Database(incomingFile(file));
  const read = (query: string) => restored.prepare(query).raw().all();
  expect(read('SELECT source, status, customer_id, conversation_id FROM orders')).toEqual([
    ['ifood', 'delivered', null, null],
    ['ifood', 'preparing', 7, null],
    ['whatsapp', 'new', 7, null],
  ]);
  expect(read('SELECT order_id, product_id, product_name FROM order_items')).toEqual([
    [1, null, 'Suco'],
    [3, null, 'Nova'],
  ]);
  expect(read('SELECT order_item_id, extra_name FROM order_item_extras')).toEqual([[2, 'Borda']]);
  expect(read('SELECT d.status, e.status FROM order_disputes d, order_dispute_events e')).toEqual([
    ['REJECTED', 'REJECTED'],
  ]);
  expect(read('SELECT order_id, status FROM outbox')).toEqual([[3, 'confirmed']]);
  expect(restored.pragma('foreign_key_check')).toEqual([]);
  restored.close();
});
