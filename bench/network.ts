/*
 * Loads a running hub with 20 simulated waiters' phones and checks that its slowest answers stay
 * near its usual ones. It first fills a database in a temporary folder, then starts the built hub
 * on that folder, signs the phones in and lets them work at the same time. The requests share one
 * list of times and one count of failures. A single failure, or a 99th percentile over ten times
 * the median, makes the process exit with 1.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

const BROWSERS = 20;
const ROUNDS = 30;
const TABLES = 30;
const BOUND = 10;

const folder = mkdtempSync(join(tmpdir(), 'zarnfood-bench-'));
process.env.ZARNFOOD_DATA = folder;
await openRestaurant();

const port = await findFreePort();
/**
 * The hub inherits ZARNFOOD_DATA from this process, so it opens the database that `openRestaurant`
 * has just filled and closed.
 */
const env = { ...process.env, ZARNFOOD_NETWORK_PORT: String(port), ZARNFOOD_WINDOW: 'off' };
const hub = spawn(process.execPath, ['dist/main/index.js'], { env, stdio: 'ignore' });
await untilItAnswers(hub);

const times: number[] = [];
let failures = 0;
const tokens: string[] = [];
// The phones sign in one after another before the work starts, and these requests are not in
// `times`.
for (let browser = 0; browser < BROWSERS; browser++) tokens.push(await signIn());
await Promise.all(tokens.map(work));

hub.kill();
// Waits for the hub to end before the folder is removed, because the hub keeps its database there.
await once(hub, 'exit');
rmSync(folder, { recursive: true, force: true });

times.sort((a, b) => a - b);
const median = times[times.length >> 1]!;
/**
 * With 1,980 requests, the median is at index 990 and this value at index 1960, so 19 requests
 * were as slow or slower.
 */
const slow = times[Math.floor(times.length * 0.99)]!;
const count = `${BROWSERS} navegadores, ${times.length} pedidos à rede, ${failures} falhas`;
console.log(`${count}: o mais lento em cem ${(slow / median).toFixed(1)}x (${slow.toFixed(1)} ms) ${BOUND}x`);
if (failures > 0 || slow / median > BOUND) process.exitCode = 1;

/** Creates a menu, tables and a team as large as on a busy Friday night. */
async function openRestaurant(): Promise<void> {
  const { db, runMigrations, sqlite } = await import('@main/db');
  const { runSeed } = await import('@main/db/seed');
  const { cashierService } = await import('@main/services/cashier.service');
  const { tablesService } = await import('@main/services/tables.service');
  const { teamService } = await import('@main/services/team.service');
  const { categories, products } = await import('@shared/db/schema');
  await runMigrations();
  await runSeed();
  cashierService.openSession({ initialFloat: 100, openedBy: 'Ana' });
  tablesService.generate(TABLES);
  await teamService.add({ name: 'Rui', pin: '4321' });
  db.insert(categories).values({ name: 'Pratos' }).run();
  const dishes = Array.from({ length: 300 }, (_, index) => ({ categoryId: 1, name: `Prato ${index}`, price: 30 }));
  db.insert(products).values(dishes).run();
  sqlite.close();
}

/** Simulates a waiter's phone: sends the requests that its screens repeat all evening, and an order now and then. */
async function work(token: string, browser: number): Promise<void> {
  // Reads the whole body before stopping the clock, so the time covers the full answer and not
  // just its headers. Failed answers count in both `times` and `failures`.
  const ask = async (path: string, body?: object) => {
    const start = performance.now();
    const response = await send(path, body, token);
    await response.arrayBuffer();
    times.push(performance.now() - start);
    if (!response.ok) failures += 1;
  };
  for (let round = 0; round < ROUNDS; round++) {
    const tableNumber = ((browser * ROUNDS + round) % TABLES) + 1;
    await ask('/tables');
    await ask(`/tables/${tableNumber}/orders`);
    await ask('/kitchen-ipc', {
      channel: 'orders:list',
      args: [{ status: ['confirmed', 'preparing'], includeDetails: true }],
    });
    // Orders go out in rounds 0, 5, 10, 15, 20 and 25, and releases in rounds 9, 19 and 29. With
    // three reads a round, each phone sends 90 + 6 + 3 = 99 requests.
    if (round % 5 === 0) {
      const items = [{ productId: browser + 1, productName: 'Prato', unitPrice: 30, quantity: 2 }];
      // Browser and round make the id different for each order, such as "3-10".
      await ask('/orders', { tableNumber, items, requestId: `${browser}-${round}` });
    }
    if (round % 10 === 9) await ask(`/tables/${tableNumber}/release`, {});
    await wait(Math.random() * 100);
  }
}

async function signIn(): Promise<string> {
  const answer = await send('/auth', { pin: '4321' });
  return ((await answer.json()) as { token: string }).token;
}

/**
 * The presence of a body selects POST. An empty object counts as one, so the release request is a
 * POST with "{}".
 */
function send(path: string, body?: object, token = ''): Promise<Response> {
  return fetch(`http://127.0.0.1:${port}/comanda/api${path}`, {
    method: body ? 'POST' : 'GET',
    headers: { Authorization: `Bearer ${token}` },
    body: body && JSON.stringify(body),
  });
}

/**
 * Listening on port 0 makes the system choose a free port. The server must be fully closed before
 * the port is returned, or the hub could not listen on it.
 */
async function findFreePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  server.close();
  await once(server, 'close');
  return port;
}

/**
 * Asks every 50 ms until /status succeeds. A refused connection counts as not ready yet, while an
 * exit code means that the hub has ended and ends the wait with an error.
 */
async function untilItAnswers(program: ChildProcess): Promise<void> {
  while (program.exitCode === null) {
    const answer = await fetch(`http://127.0.0.1:${port}/status`).catch(() => undefined);
    if (answer?.ok) return;
    await wait(50);
  }
  throw new Error('The hub ended while it started');
}
