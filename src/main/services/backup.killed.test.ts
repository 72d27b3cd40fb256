/*
 * Starts the real program as a child process, kills it without warning at chosen moments, and then
 * examines the files that it left behind. `runAndKill` returns what the program had reported by
 * then, and `readOrders` returns what its database really holds. The tests compare the two: first
 * over several kills in one data folder, then for restores that each run in their own copy of a
 * folder.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as wait } from 'node:timers/promises';
import { gunzipSync } from 'node:zlib';

import { userDataFolder } from '@main/config/paths';
import { finishInterruptedRestore } from '@main/db/restore';
import Database from 'better-sqlite3';
import { build } from 'vite';
import { beforeAll, expect, test, vi } from 'vitest';

vi.setConfig({ testTimeout: 90_000, hookTimeout: 60_000 }); // the program is started many times

const PROGRAM = 'dist/tools/busy-evening';

beforeAll(() =>
  build({
    configFile: false,
    logLevel: 'error',
    resolve: { tsconfigPaths: true },
    build: { ssr: 'tests/programs/busy-evening.ts', outDir: PROGRAM, target: 'node20', emptyOutDir: true },
  }),
);

/**
 * Runs the program on a data folder, and kills it some time after it has printed the text `after`. Returns all lines
 * that it printed.
 */
async function runAndKill(
  folder: string,
  { after, ms, restore = '' }: { after: string; ms: number; restore?: string },
) {
  const hub = spawn(process.execPath, [join(PROGRAM, 'busy-evening.js'), restore], {
    env: { ...process.env, ZARNFOOD_DATA: folder },
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  // Listen before reading the output. The program may exit before the loop below ends, and a later
  // listener would wait forever.
  const ended = once(hub, 'exit');
  const told: string[] = [];
  let kill: Promise<unknown> | undefined;
  for await (const line of createInterface(hub.stdout)) {
    // Only lines that start with `> ` are returned, without that mark: `> order-7` becomes
    // `order-7`.
    if (line.startsWith('> ')) told.push(line.slice(2));
    // Any line can start the countdown, but only the first match does. Reading goes on until the
    // output closes, so reports made just before the kill count too.
    if (line.includes(after)) kill ??= wait(ms).then(() => hub.kill('SIGKILL'));
  }
  await ended;
  // Fails if the program ended by itself, because then the kill tested nothing.
  expect(hub.signalCode).toBe('SIGKILL');
  return told;
}

/**
 * Returns the orders in the database, which the killed program stores as keys of settings. First finishes an
 * interrupted restore, as the next start would, and checks that the database is undamaged.
 */
async function readOrders(file: string): Promise<Set<string>> {
  await finishInterruptedRestore(file);
  const database = new Database(file, { fileMustExist: true });
  try {
    expect(database.pragma('integrity_check', { simple: true })).toBe('ok');
    // The kill may come before the migrations have created this table. Then there are no orders
    // yet.
    if (!database.prepare("SELECT 1 FROM sqlite_master WHERE name = 'settings'").get()) return new Set();
    return new Set(database.prepare('SELECT key FROM settings').pluck().all() as string[]);
  } finally {
    database.close();
  }
}

test('if the program is killed at any moment, no order that was reported as saved is lost, and all backups are complete', async () => {
  const folder = join(userDataFolder, 'orders');
  const answered: string[] = [];
  for (const [after, ms] of [
    ['Aplicando migrações', 0],
    ['Aplicando migrações', 10],
    ['Aplicando migrações', 30],
    ['order-', 5],
    ['backup taken', 1],
    ['backup taken', 70],
  ] as const) {
    answered.push(...(await runAndKill(folder, { after, ms })).filter((line) => line.startsWith('order-')));
    const kept = await readOrders(join(folder, 'restaurante.db'));
    // Each run continues with the data that the last kill left, and orders from earlier runs are
    // checked again. The database may hold more orders than were reported, because a kill can fall
    // between storing an order and printing it.
    expect(answered.filter((order) => !kept.has(order))).toEqual([]);
  }
  expect(answered.length).toBeGreaterThan(5);

  const backups = readdirSync(join(folder, 'backups')).filter((name) => name.endsWith('.gz'));
  expect(backups.length).toBeGreaterThan(1);
  for (const backup of backups) {
    const file = join(folder, 'copy.db');
    writeFileSync(file, gunzipSync(readFileSync(join(folder, 'backups', backup))));
    await readOrders(file);
  }
});

test('if the program is killed during a restore, the next start finds the old or the restored database, undamaged', async () => {
  const evening = join(userDataFolder, 'evening');
  await runAndKill(evening, { after: 'backup taken', ms: 100 });
  const current = await readOrders(join(evening, 'restaurante.db'));
  // The path is relative, so that it can be joined to each copy of the folder below.
  const backup = join(
    'backups',
    readdirSync(join(evening, 'backups')).find((name) => name.endsWith('.gz'))!,
  );

  const found = await Promise.all(
    [0, 20, 40, 60, 80, 100, 130, Infinity].map(async (ms) => {
      const folder = join(userDataFolder, `restore-${ms}`);
      cpSync(evening, folder, { recursive: true });
      // `Infinity` stands for a restore that isn't interrupted: the kill comes only after the
      // program has reported `restored`.
      const moment = ms === Infinity ? { after: 'restored', ms: 0 } : { after: 'restoring', ms };
      const told = await runAndKill(folder, { ...moment, restore: join(folder, backup) });
      return { orders: await readOrders(join(folder, 'restaurante.db')), isDone: told.includes('restored') };
    }),
  );
  const restored = found.at(-1)!.orders;
  // The evening went on after the backup. If both had the same orders, the check below couldn't
  // tell the old database from the restored one.
  expect(restored.size).toBeLessThan(current.size);
  for (const { orders, isDone } of found) {
    // After a reported restore, only the backup's orders are right. Before that, either complete
    // set is accepted, but no mixture of them.
    expect(isDone ? [restored] : [current, restored]).toContainEqual(orders);
  }
});
