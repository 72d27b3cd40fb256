/*
 * Tests the server for waiters' phones and browsers over real HTTP connections. The server is
 * started once for the whole file, while each test gets a fresh database with an open register,
 * the tables 5 and 7 and one waiter. `beforeEach` signs this waiter in and keeps the token in
 * `token`, which `ask` sends with each request. Most expectations look at the answer; others look
 * at stored rows, register totals or announcements.
 */
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { request as httpRequest } from 'node:http';
import { connect, type Socket } from 'node:net';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';

import { userDataFolder } from '@main/config/paths';
import { db } from '@main/db';
import { registerIpcHandlers } from '@main/ipc';
import { auditLogs, categories, products, tables, users, waiters } from '@shared/db/schema';
import { NEXT_TOKEN } from '@shared/waiter-api';
import { recordAnnouncements } from '@tests/support/announcements';
import { freshDatabase } from '@tests/support/database';
import { storedOrder } from '@tests/support/selling';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';

import { signToken } from './auth/session-token';
import { cashierService } from './cashier.service';
import { orderService } from './order.service';
import { tablesService } from './tables.service';
import { teamService } from './team.service';
import { waiterService } from './waiter.service';

// Requests to `/kitchen-ipc` name an IPC channel, so the handlers must be registered before a
// browser's calls can be answered.
beforeAll(async () => {
  registerIpcHandlers();
  await waiterService.start();
});
afterAll(() => waiterService.stop());

/**
 * A function, because the port can be read only after `beforeAll` has started the server.
 */
const address = () => `http://127.0.0.1:${waiterService.getPort()}`;
let token = '';

// The order of the steps matters: the sign-in needs the waiter's account, which needs the new
// database. Tests rely on the ids that result: the waiter has id 1, and table 7, inserted first,
// has id 1 as well.
beforeEach(async () => {
  await freshDatabase();
  cashierService.openSession({ initialFloat: 0, openedBy: 'Ana' });
  db.insert(tables)
    .values([{ number: 7 }, { number: 5 }])
    .run();
  await teamService.add({ name: 'Rui', pin: '4321' });
  // This request still carries the token of the test before, or an empty one in the first test;
  // the sign-in works regardless.
  token = ((await ask('POST', '/auth', { pin: '4321' })) as { body: { token: string } }).body.token;
});

interface Answer {
  status: number;
  body: unknown;
}

/**
 * Sends a request with the current `token`, unless `headers` contains another `Authorization`. A
 * body that is already a string goes out unchanged, which lets a test send broken JSON.
 */
async function ask(
  method: string,
  path: string,
  body?: unknown,
  headers: Record<string, string> = {},
): Promise<Answer> {
  const response = await fetch(`${address()}/comanda/api${path}`, {
    method,
    headers: { Authorization: `Bearer ${token}`, ...headers },
    body: typeof body === 'string' ? body : JSON.stringify(body),
  });
  const text = await response.text();
  // An empty answer stays an empty string, since `JSON.parse('')` would throw.
  return { status: response.status, body: text && JSON.parse(text) };
}
const juice = { productId: null, productName: 'Suco', unitPrice: 10, quantity: 2, notes: '' };

/** Two glasses of juice with ice for table 5, 22 reais together. */
const icedJuice = {
  tableNumber: 5,
  requestId: 'r1',
  items: [{ ...juice, extras: [{ name: 'Gelo', extraPrice: 0.5, quantity: 2 }] }],
};

// One glass costs 10 plus two portions of ice at 0.50, so 11, and two glasses make 22. The stored
// order also keeps the waiter from being removed.
test('an order from a waiter’s phone is stored as confirmed, under the waiter’s name', async () => {
  await ask('POST', '/orders', icedJuice);
  expect(storedOrder(1)).toMatchObject({
    waiterId: 1,
    externalCustomerName: 'Garçom: Rui',
    total: 22,
    status: 'confirmed',
  });
  expect(() => teamService.remove(1)).toThrow('já lançou pedidos');
});

// Both requests carry the `requestId` "r1", so the second gets the same answer as the first,
// including the status 201. The list of tables confirms it with one active order and a total of 22
// instead of 44.
test('if a waiter’s phone sends an order twice because it got no answer, the order is stored only once', async () => {
  const added = await ask('POST', '/orders', icedJuice);
  expect(added).toEqual({ status: 201, body: { success: true, orderId: 1 } });
  expect(await ask('POST', '/orders', icedJuice)).toEqual(added);
  expect(await ask('GET', '/tables')).toMatchObject({
    body: [{ number: 5, status: 'occupied', activeOrderCount: 1, totalAmount: 22 }, { number: 7 }],
  });
});

test('a waiter can mark an order as served only once', async () => {
  await ask('POST', '/orders', icedJuice);
  expect(await ask('POST', '/orders/1/serve')).toMatchObject({ status: 200 });
  expect(await ask('POST', '/orders/1/serve')).toMatchObject({
    status: 400,
    body: { error: expect.any(String) as string },
  });
});

test('when a waiter requests a table’s bill, the cashier is told the table’s number and the waiter’s name', async () => {
  await ask('POST', '/orders', icedJuice);
  // Recording starts after the order, so the announcements of the order itself aren't included.
  const announced = recordAnnouncements();
  await ask('POST', '/tables/5/bill-request');
  expect(announced.at(-1)).toEqual({ event: 'comanda:bill_request', payload: { tableNumber: 5, waiterName: 'Rui' } });
});

test('a waiter can take the payment for a part of a table’s bill', async () => {
  await ask('POST', '/orders', icedJuice);
  // Pays for one of the two glasses, which is 11 of 22. The bill therefore isn't fully paid, and
  // 11 remain on the table.
  const part = { selectedItems: [{ orderItemId: 1, quantityToPay: 1 }], paymentMethod: 'pix', userName: 'Ana' };
  expect(await ask('POST', '/tables/5/pay-items', part)).toEqual({
    status: 200,
    body: { success: true, fullyPaid: false },
  });
  // `toMatchObject` compares the length of arrays, so `[{}]` requires exactly one remaining item,
  // whatever it contains.
  expect(await ask('GET', '/tables/5')).toMatchObject({
    body: { totalAmount: 11, serviceFeePercent: 0, orders: [{ items: [{}] }] },
  });
  expect(cashierService.getSessionTotals(1)).toMatchObject({ expectedPix: 11 });
});

test('if a waiter’s phone sends a payment twice because it got no answer, the payment counts only once', async () => {
  await ask('POST', '/orders', icedJuice);
  // The order's 22 and the service fee of 1 make 23 in cash. The repeated request has the same
  // `requestId` and must succeed too, but without adding to the register's total.
  const payment = { paymentMethod: 'cash', discount: 0, serviceFee: 1, requestId: 'c1' };
  for (const _try of [1, 2]) {
    expect(await ask('POST', '/tables/5/close-bill', payment)).toEqual({ status: 200, body: { success: true } });
  }
  expect(cashierService.getSessionTotals(1)).toMatchObject({ expectedCash: 23 });
});

// The status "cleaning" outlasts a new order: only the release ends it. The second order needs its
// own `requestId`, since "r1" would count as a repetition of the first one and nothing would be
// added.
test('after its bill is paid, a table has the status "cleaning" until a waiter marks it as free', async () => {
  await ask('POST', '/orders', icedJuice);
  await ask('POST', '/tables/5/close-bill', { paymentMethod: 'cash' });
  const announced = recordAnnouncements();
  expect(await ask('GET', '/tables/5')).toMatchObject({ body: { status: 'cleaning' } });
  // New guests order before the table is marked as cleaned.
  await ask('POST', '/orders', { ...icedJuice, requestId: 'r2' });
  expect(await ask('GET', '/tables/5')).toMatchObject({ body: { status: 'cleaning' } });
  await ask('POST', '/tables/5/release');
  expect(announced.at(-1)).toEqual({ event: 'tables:updated', payload: { tableNumber: 5 } });
  expect(await ask('GET', '/tables/5')).toMatchObject({ body: { status: 'available' } });
  tablesService.addOrder({ tableNumber: 5, items: [juice] }); // an order from the counter, not from a phone
  expect(await ask('GET', '/tables/5')).toMatchObject({ body: { status: 'occupied' } });
});

// Each row holds a description, the method and path, the expected status, a part of the error
// message and the body. A string matches anywhere in the message, so an empty one accepts every
// message, while the regular expression with `^` and `$` requires the whole text. The same broken
// JSON gets a different message depending on the path it is sent to.
test.each([
  ['an order without items', 'POST /orders', 400, 'Mesa e itens são obrigatórios', { tableNumber: 5, items: [] }],
  ['an order for an unknown table', 'POST /orders', 400, 'Mesa não encontrada', { tableNumber: 99, items: [juice] }],
  ['a quantity of -1', 'POST /orders', 400, 'Quantidade', { tableNumber: 5, items: [{ ...juice, quantity: -1 }] }],
  ['a text in place of the items', 'POST /orders', 400, 'Escolha os itens', { tableNumber: 5, items: 'x' }],
  [
    'closing a bill without orders',
    'POST /tables/5/close-bill',
    400,
    /^Nenhum pedido pendente$/,
    { paymentMethod: 'cash' },
  ],
  ['a payment for no items', 'POST /tables/5/pay-items', 500, '', { selectedItems: [], paymentMethod: 'pix' }],
  ['invalid JSON from a browser', 'POST /kitchen-ipc', 500, 'Invalid JSON', '{'],
  ['invalid JSON from a phone', 'POST /orders', 500, 'Erro interno no servidor', '{'],
  [
    'a delivery without a customer',
    'POST /orders/counter',
    400,
    'Cliente obrigatório para entrega',
    { items: [juice], orderType: 'delivery' },
  ],
  ['reading an unknown table', 'GET /tables/99', 404, 'Mesa não encontrada', undefined],
  ['an unknown path', 'GET /nowhere', 404, 'Rota não encontrada', undefined],
  ['a sign-in without a PIN', 'POST /auth', 400, 'PIN obrigatório', {}],
  ['a sign-in with a wrong PIN', 'POST /auth', 401, 'PIN inválido', { pin: '1' }],
  ['a body of 600 KB', 'POST /orders', 413, 'grande demais', { notes: 'x'.repeat(600_000) }],
])(
  'the server for waiters’ phones and other devices refuses invalid requests: %s (%s) gets the status %d',
  async (_case, call, status, error, body) => {
    const [method, path] = call.split(' ') as [string, string];
    // For the rows with `undefined`, `JSON.stringify` returns undefined and no body is sent;
    // `fetch` would reject a GET request with a body.
    const answer = await ask(method, path, body);
    expect(answer).toMatchObject({ status, body: { error: expect.stringMatching(error) as string } });
  },
);

test('waiters can add a customer from their phones, but not a second one with the same phone number', async () => {
  const ana = { name: 'Ana', phone: '11987654321', address: 'Rua das Flores, 1' };
  expect((await ask('POST', '/customers', ana)).status).toBe(201);
  expect(await ask('POST', '/customers', { ...ana, name: 'Rui' })).toMatchObject({ status: 400 });
  // The search finds the digits in the middle of the number. The single match also shows that the
  // refused second customer wasn't stored.
  expect(await ask('GET', '/customers?phone=98765')).toMatchObject({ body: [{ name: 'Ana' }] });
});

test('while the register is closed, an order from a waiter’s phone is refused, and the error message says why', async () => {
  // Closes the session that `beforeEach` has opened. Nothing has been sold, so all counted amounts
  // are 0.
  cashierService.closeSession({ countedCash: 0, countedCard: 0, countedPix: 0, closedBy: 'Ana' });
  expect(await ask('POST', '/orders', { tableNumber: 5, items: [juice] })).toMatchObject({
    status: 400,
    body: { error: expect.stringContaining('não há uma sessão aberta') as string },
  });
});

test('the menu on the waiters’ phones hides inactive categories, sold-out dishes and products that are only ingredients', async () => {
  const [drinks] = db
    .insert(categories)
    .values([{ name: 'Bebidas' }, { name: 'Velha', active: false }])
    .returning()
    .all();
  const categoryId = drinks!.id;
  // All three products belong to the same active category, so only their own type and availability
  // decide. Of the three, just the first may appear on the menu.
  db.insert(products)
    .values([
      { categoryId, name: 'Suco', price: 10 },
      { categoryId, name: 'Gelo', price: 0, productType: 'ingredient' },
      { categoryId, name: 'Esgotado', price: 1, available: false },
    ])
    .run();
  expect(await ask('GET', '/menu')).toMatchObject({
    body: [{ name: 'Bebidas', products: [{ name: 'Suco', extraGroups: [] }] }],
  });
});

test('a waiter whose account is deactivated can’t use ZarnFood any more, even if they are still signed in', async () => {
  expect((await ask('GET', '/tables')).status).toBe(200);
  // The token stays the same before and after this change. The 401 therefore shows that a valid
  // token isn't enough: the account must still be active when a request arrives.
  await teamService.change({ id: 1, data: { active: false } });
  expect(await ask('GET', '/tables')).toEqual({ status: 401, body: { error: 'Não autorizado' } });
  expect((await ask('POST', '/kitchen-ipc', { channel: 'tables:list' })).status).toBe(401);
});

test('a user who is signed in from a browser can do only what their role permits', async () => {
  // Calls an IPC channel the way a browser does, with the channel's arguments as a list.
  const bridge = (channel: string, ...args: unknown[]) => ask('POST', '/kitchen-ipc', { channel, args });
  expect(await bridge('tables:get', 1)).toMatchObject({ status: 200, body: { number: 7 } });
  // A channel that finds nothing answers 200 with null, whereas the phones' path `/tables/99`
  // answers 404.
  expect(await bridge('tables:get', 99)).toMatchObject({ status: 200, body: null });
  expect((await bridge('comanda:listWaiters')).status).toBe(403);
  expect(await bridge('nada')).toMatchObject({
    status: 500,
    body: { error: 'Nenhum handler registrado para o canal: nada' },
  });

  // Changes the role in the database only. The token was issued before, so the next call succeeds
  // only if the server goes by the stored role and not by the one at sign-in.
  db.update(waiters).set({ role: 'admin' }).run();
  const members = await bridge('comanda:listWaiters');
  expect(members).toMatchObject({ status: 200, body: [{ name: 'Rui', role: 'admin' }] });
  // Searches the whole answer as text, so no field whose name contains "pin" may appear at any
  // depth.
  expect(JSON.stringify(members)).not.toContain('pin');
});

test('ZarnFood’s server can’t be stopped from a browser, not even by a manager', async () => {
  // This role is enough for `comanda:listWaiters`, so the 403 below isn't due to a role that is
  // too low.
  db.update(waiters).set({ role: 'admin' }).run();
  expect(await ask('POST', '/kitchen-ipc', { channel: 'network:stop', args: [] })).toMatchObject({
    status: 403,
    body: { error: 'Isto só pode ser feito no computador principal do restaurante' },
  });
});

test('a signed-in browser gets a new session token shortly before the old one expires', async () => {
  // Sends a request with the given token and returns the new one from the response header, or null
  // if the server hasn't renewed it.
  const renewedAfter = async (signedIn: string) => {
    const headers = { Authorization: `Bearer ${signedIn}` };
    const request = { method: 'POST', headers, body: '{"channel":"tables:list"}' };
    return (await fetch(`${address()}/api/kitchen-ipc`, request)).headers.get(NEXT_TOKEN);
  };
  const rui = { id: 1, name: 'Rui', role: 'operator' } as const;
  // With 23 hours left the token isn't renewed, with one hour left it is. The new token must last
  // long enough not to be renewed at once, and it must work: storing it in `token` makes the final
  // `ask` use it.
  expect(await renewedAfter(await signToken(rui, '23h'))).toBeNull();
  token = (await renewedAfter(await signToken(rui, '1h')))!;
  expect(await renewedAfter(token)).toBeNull();
  expect((await ask('GET', '/tables')).status).toBe(200);
});

test('orders and item cancellations from a browser are stored under the signed-in user’s name, whatever name the request contains', async () => {
  const bridge = (channel: string, request: object) => ask('POST', '/kitchen-ipc', { channel, args: [request] });
  // The id 99 and the name in the cancellation below are wrong on purpose. The stored order and
  // the audit log must show the waiter to whom the token belongs.
  const order = { orderType: 'table', tableNumber: 5, waiterId: 99 };
  expect(await bridge('pos:finalize', { order, items: [juice] })).toMatchObject({ status: 200 });
  expect(storedOrder(1).waiterId).toBe(1);

  await bridge('tables:cancelItem', { orderItemId: 1, quantity: 1, reason: 'Frio', userName: 'Zé' });
  expect(db.select().from(auditLogs).all()).toMatchObject([{ action: 'item_cancelled', userName: 'Rui' }]);
});

test('if guests have moved to another table, a waiter who orders for their old table is told the new table’s number', async () => {
  // `bill` names order 1, which the transfer takes from table 5 to table 7. That is how the server
  // can tell that this waiter means the guests who have moved.
  const order = { tableNumber: 5, bill: [1], items: [juice], requestId: 'late' };
  await ask('POST', '/orders', { tableNumber: 5, items: [juice] });
  tablesService.transferBill({ fromTableNumber: 5, toTableNumber: 7 });
  // Nothing is stored here; the answer only gives the new table. The next order therefore gets the
  // id 2, and the `requestId` "late" can still be used for it.
  expect(await ask('POST', '/orders', order)).toEqual({ status: 200, body: { movedTo: 7 } });
  const added = await ask('POST', '/orders', { ...order, tableNumber: 7 });
  expect(added).toMatchObject({ status: 201, body: { orderId: 2 } });
  // Now "late" belongs to a stored order, so the repetition gets that order's answer, even though
  // it names table 5 again.
  expect(await ask('POST', '/orders', order)).toEqual(added);

  // When table 7 pays, its call is removed. The guests who moved there from table 5 have left, so a new order for table
  // 5 is for new guests and stays at table 5.
  for (const tableNumber of [7, 5]) waiterService.addTableCall({ id: `c${tableNumber}`, tableNumber, type: 'BILL' });
  tablesService.closeBill({ tableNumber: 7, paymentMethod: 'pix' });
  // Only the call of table 7 is gone. The call of table 5 stays until that table's order, number
  // 3, is paid below.
  expect(await ask('GET', '/table-calls')).toMatchObject({ body: [{ id: 'c5' }] });
  expect(await ask('POST', '/orders', { ...order, requestId: 'new' })).toMatchObject({ status: 201 });
  orderService.payOrder({ id: 3, paymentMethod: 'pix' }); // staff can also pay a table's order on the order board
  expect(await ask('GET', '/table-calls')).toMatchObject({ body: [] });
});

test('an order from a user without a waiter’s account is stored with the user’s name', async () => {
  // The user has the id 1 in `users`, just as the waiter has in `waiters`. A `waiterId` of null
  // shows that the two aren't confused.
  const user = { id: 1, email: 'ana@exemplo.com', name: 'Ana', role: 'operator' } as const;
  db.insert(users)
    .values({ ...user, passwordHash: 'x' })
    .run();
  // This token contains no name, so the name in the stored order must come from the user's
  // account.
  token = await signToken({ id: 1, email: user.email, role: user.role });
  await ask('POST', '/orders', { tableNumber: 5, items: [juice] });
  expect(storedOrder(1)).toMatchObject({ waiterId: null, externalCustomerName: 'Garçom: Ana' });
});

test.each([
  ['a website whose domain points to this computer', 403, { Host: 'evil.example' }],
  ['another website', 403, { Origin: 'http://evil.example' }],
  ['a page that another program serves on the phone', 403, { Origin: 'http://localhost:8080' }],
  ['ZarnFood’s own page', 200, { Origin: 'own' }],
])(
  'ZarnFood’s server answers its own pages but refuses requests from other websites: a request from %s gets the status %d',
  async (_page, status, headers: Record<string, string>) => {
    // The rows of `test.each` are created before the server has a port, so its own address can
    // only be filled in here.
    if (headers.Origin === 'own') headers.Origin = address();
    // `node:http` sends the `Host` header exactly as given, which the first row needs.
    const call = httpRequest(`${address()}/status`, { headers }).end();
    const [response] = (await once(call, 'response')) as [{ statusCode: number; headers: object }];
    expect(response.statusCode).toBe(status);
    expect(Object.keys(response.headers).join(' ')).not.toContain('access-control');
    // The body isn't read, so the connection is closed by hand.
    call.destroy();
  },
);

test.each(['http://localhost', 'https://localhost', 'capacitor://localhost'])(
  'the waiters’ phone app may send requests to ZarnFood’s server from the origin %s',
  async (origin) => {
    const call = (method: string, path: string, headers = {}) =>
      fetch(`${address()}${path}`, { method, headers: { Origin: origin, ...headers } });
    // The first request is the preflight that a browser sends on its own. It must permit the
    // `Authorization` header, or the app couldn't send its token. The event stream is opened
    // without a token.
    const answers = [
      await call('OPTIONS', '/api/orders'),
      await call('GET', '/api/tables', { Authorization: `Bearer ${token}` }),
      await call('GET', '/api/events'),
    ];
    expect(answers.map(({ status }) => status)).toEqual([204, 200, 200]);
    for (const { headers } of answers) expect(headers.get('access-control-allow-origin')).toBe(origin);
    expect(answers[0]!.headers.get('access-control-allow-headers')).toContain('Authorization');
    // The event stream doesn't end by itself and would keep its connection open.
    await answers[2]!.body!.cancel();
  },
);

// The names are percent-encoded: the first one stands for "açaí 1.png", the last for
// "../../secrets.json", which lies outside the folder. A missing picture and a path out of the
// folder get the same empty 204. The `?v=2` in the request isn't part of the file's name.
test.each([
  ['a%C3%A7a%C3%AD%201.png', 200, 'picture'],
  ['missing.png', 204, ''],
  ['..%2F..%2Fsecrets.json', 204, ''],
])(
  'ZarnFood’s server sends only pictures from its image folders: a request for %s gets the status %i',
  async (name, status, text) => {
    mkdirSync(join(userDataFolder, 'images/products'), { recursive: true });
    writeFileSync(join(userDataFolder, 'images/products/açaí 1.png'), 'picture');
    const response = await fetch(`${address()}/api/images/products/${name}?v=2`);
    expect([response.status, await response.text()]).toEqual([status, text]);
  },
);

test('a waiter’s phone that no longer reads its events is disconnected, while the other phones still get theirs', async () => {
  // Opens the event stream on a plain socket, so that the test decides whether its data is read.
  // It returns once the first data has arrived, which means that the server has answered.
  const listen = async (): Promise<Socket> => {
    const socket = connect(waiterService.getPort(), '127.0.0.1');
    socket.write(`GET /api/events HTTP/1.1\r\nHost: 127.0.0.1:${waiterService.getPort()}\r\n\r\n`);
    await once(socket, 'readable');
    return socket;
  };
  const [sleeping, awake] = [await listen(), await listen()];
  let heard = '';
  // Only this socket gets a `data` listener. The other one reads nothing, so what the server sends
  // to it piles up.
  awake.on('data', (data: Buffer) => (heard += data.toString()));
  const news = { text: 'x'.repeat(100_000) };
  // Waits for the event from here on, because a `close` during the broadcasts would be missed by a
  // later listener.
  const dropped = once(sleeping, 'close');
  // 200 events of 100 KB are about 20 MB for each phone. The pause after each event gives the
  // sockets time to write and read, so the phone that is awake can keep up.
  for (let count = 0; count < 200; count++) {
    waiterService.broadcastEvent('test', news);
    await setImmediate();
  }
  // The space in the id is intended: the path that acknowledges the call must contain it as `%20`
  // and the server must decode it.
  waiterService.addTableCall({ id: 'c 1', tableNumber: 5, type: 'WAITER' });
  // The event arrives some time after the call, hence the polling. Only the end of the text is
  // compared, since `heard` has grown to many megabytes.
  await expect
    .poll(() => heard.slice(-200))
    .toContain('event: table:call\ndata: {"id":"c 1","tableNumber":5,"type":"WAITER"}');
  // Reads the data that is still waiting, so that the socket can reach its end and report `close`.
  sleeping.resume();
  await dropped;

  expect(await ask('GET', '/table-calls')).toMatchObject({ body: [{ id: 'c 1', tableNumber: 5 }] });
  await ask('POST', '/table-calls/c%201/acknowledge');
  expect(await ask('GET', '/table-calls')).toEqual({ status: 200, body: [] });
  await expect.poll(() => heard.slice(-200)).toContain('event: table:call_acknowledged\ndata: {"id":"c 1"}');

  // Stopping the server must also end the event streams that are still open, or this promise would
  // never resolve.
  const ended = once(awake, 'end');
  await waiterService.stop();
  await ended;
  expect(waiterService.isRunning()).toBe(false);
  // The user presses the switch three times quickly: each change waits for the one before.
  await Promise.all([waiterService.start(), waiterService.stop(), waiterService.start()]);
  // The last of the three changes was a start, so the server must be running in the end.
  expect(waiterService.isRunning()).toBe(true);
});
