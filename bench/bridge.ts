/*
 * Measures how much slower a request through the shell server's WebSocket is than the same JSON
 * text sent to a bare echo server in this process. The two sockets take turns, so a slow spell of
 * the machine touches both series. The ratio of the medians decides the exit code.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { ChannelName } from '@shared/channels';
import { WebSocket, WebSocketServer } from 'ws';

const folder = mkdtempSync(join(tmpdir(), 'zarnfood-bench-'));
// The modules below are loaded with `await import`, because static imports would run before this
// assignment.
process.env.ZARNFOOD_DATA = folder;
const { handle } = await import('@main/ipc/register');
const { startShellServer } = await import('@main/shell/server');

const REQUESTS = 5000;
const BOUND = 1.5;

handle('bench:echo' as ChannelName, ((_window: unknown, value: unknown) => value) as never);
const shell = await startShellServer({ onActivate: () => {} });
const origin = `http://127.0.0.1:${shell.port}`;
const bridge = new WebSocket(`${origin}/shell/socket?chave=${shell.key}`, { origin });

const echo = new WebSocketServer({ port: 0, host: '127.0.0.1' });
echo.on('connection', (socket) => socket.on('message', (data, isBinary) => socket.send(data, { binary: isBinary })));
await once(echo, 'listening');
const bare = new WebSocket(`ws://127.0.0.1:${(echo.address() as AddressInfo).port}`);
await Promise.all([once(bridge, 'open'), once(bare, 'open')]);

const request = JSON.stringify({ call: 1, channel: 'bench:echo', args: [{ orderId: 1, status: 'ready' }] });
const times = { ours: [] as number[], bare: [] as number[] };
for (let number = 0; number < REQUESTS; number++) {
  times.ours.push(await roundTrip(bridge));
  times.bare.push(await roundTrip(bare));
}
const [ours, least] = [median(times.ours), median(times.bare)];
console.log(`pedido pela ponte da janela ${(ours / least).toFixed(2)}x (${ours.toFixed(3)} ms) ${BOUND}x`);
rmSync(folder, { recursive: true, force: true });
// Exits explicitly, because the open sockets and servers would keep the process alive.
process.exit(ours / least > BOUND ? 1 : 0);

/**
 * Takes the next message as the answer without comparing call numbers, so only one request may be
 * under way on a socket.
 */
async function roundTrip(socket: WebSocket): Promise<number> {
  const start = performance.now();
  socket.send(request);
  await once(socket, 'message');
  return performance.now() - start;
}

function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1]!;
}
