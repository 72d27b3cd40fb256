import { rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import { root } from './setup.mjs';

/**
 * The path of a socket on which a running hub listens. `npm start` connects to it to find out whether a hub is running
 * from this folder. The system closes the socket even if the hub crashes.
 */
const SOCKET = process.platform === 'win32' ? join('\\\\?\\pipe', root, 'hub') : join(root, 'dist', 'hub');

export async function isHubRunning() {
  // A hub that restarts itself may still be closing: it gets two seconds.
  for (let attempt = 1; attempt <= 20; attempt++) {
    if (!(await acceptsConnection())) return false;
    await wait(100);
  }
  return true;
}

const acceptsConnection = () =>
  new Promise((answer) => {
    const connection = connect(SOCKET, () => {
      connection.destroy();
      answer(true);
    });
    connection.on('error', () => answer(false));
  });

/**
 * Makes this hub listen on the socket. Does nothing if another hub already listens on it: several hubs can run from
 * this folder, each with its own data folder.
 */
export async function openHubSocket() {
  if (await acceptsConnection()) return;
  if (process.platform !== 'win32') rmSync(SOCKET, { force: true }); // a killed hub leaves its socket file behind
  const server = createServer((connection) => connection.on('error', () => {}).end());
  server.on('error', (error) => console.warn('Um segundo início não vai notar este:', error.message));
  server.listen(SOCKET).unref();
}
