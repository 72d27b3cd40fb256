import { rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import { root } from './setup.mjs';

/** Answers while a hub runs from this folder. The system closes it whichever way the hub ends. */
const DOOR = process.platform === 'win32' ? join('\\\\?\\pipe', root, 'hub') : join(root, 'dist', 'hub');

export async function isHubOpen() {
  // One that restarts itself may still be ending.
  for (let attempt = 1; attempt <= 20; attempt++) {
    if (!(await isAnswered())) return false;
    await wait(100);
  }
  return true;
}

const isAnswered = () =>
  new Promise((answer) => {
    const call = connect(DOOR, () => {
      call.destroy();
      answer(true);
    });
    call.on('error', () => answer(false));
  });

/** A second hub, with data of its own, leaves the door to the first. */
export async function openDoor() {
  if (await isAnswered()) return;
  if (process.platform !== 'win32') rmSync(DOOR, { force: true }); // a killed one leaves its name behind
  const door = createServer((call) => call.on('error', () => {}).end());
  door.on('error', (error) => console.warn('Um segundo início não vai notar este:', error.message));
  door.listen(DOOR).unref();
}
