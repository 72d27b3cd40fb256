/*
 * Measures the time from starting the built hub until it answers its first request, against a
 * plain Node process that only opens the same database and ends. The two starts alternate for nine
 * rounds after one unmeasured start, and the ratio of their medians sets the exit code.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { WebSocket } from 'ws';

const ROUNDS = 9;
const BOUND = 6;

const folder = mkdtempSync(join(tmpdir(), 'zarnfood-bench-'));
const env = {
  ...process.env,
  ZARNFOOD_DATA: folder,
  ZARNFOOD_NETWORK_PORT: '0',
  ZARNFOOD_WINDOW: 'off',
  LOG_LEVEL: 'silent',
};
/**
 * `JSON.stringify` quotes the path as a JavaScript string, which also escapes the backslashes of a
 * Windows path.
 */
const openDatabase = `new (require('better-sqlite3'))(${JSON.stringify(join(folder, 'restaurante.db'))})`;

const times = { ours: [] as number[], bare: [] as number[] };
await startHub(); // not measured, because the first start also creates the database
for (let round = 0; round < ROUNDS; round++) {
  times.ours.push(await startHub());
  times.bare.push(await startNode());
}
rmSync(folder, { recursive: true, force: true });

const [ours, bare] = [median(times.ours), median(times.bare)];
console.log(`início até a primeira resposta ${(ours / bare).toFixed(2)}x (${ours.toFixed(0)} ms) ${BOUND}x`);
if (ours / bare > BOUND) process.exitCode = 1;

async function startHub(): Promise<number> {
  const start = performance.now();
  const hub = spawn(process.execPath, ['dist/main/index.js'], { env, stdio: ['ignore', 'pipe', 'ignore'] });
  let output = '';
  for await (const data of hub.stdout) {
    // Output can arrive in pieces, so it is collected first. The pattern requires the line break
    // after the URL, so half an address never matches.
    output += String(data);
    const url = /^Janela: (\S+)\n/m.exec(output)?.[1];
    if (!url) continue;
    await ask(new URL(url));
    break;
  }
  // Stops the clock before the hub is ended, so that closing isn't counted.
  const time = performance.now() - start;
  hub.kill();
  await once(hub, 'exit');
  return time;
}

async function ask({ host, origin, search }: URL): Promise<void> {
  const socket = new WebSocket(`ws://${host}/shell/socket${search}`, { origin });
  await once(socket, 'open');
  socket.send(JSON.stringify({ call: 1, channel: 'auth:checkOnboard', args: [] }));
  await once(socket, 'message');
  socket.terminate();
}

async function startNode(): Promise<number> {
  const start = performance.now();
  await once(spawn(process.execPath, ['-e', openDatabase]), 'exit');
  return performance.now() - start;
}

function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1]!;
}
