import { setTimeout as sleep } from 'node:timers/promises';

import { loggerService } from '@main/services/logger.service';
import { Refusal } from '@main/utils/errors';
import type { PrinterPort } from '@shared/channels/printer';
import type { SerialPort } from 'serialport';

import type { PrinterAddress, PrinterLink } from './printer';

const OPEN_LIMIT_MS = 5_000;
const CLOSE_LIMIT_MS = 5_000;
/** The time limit for a print job. A long receipt takes about 30 seconds at 2400 baud, the slowest usual speed. */
const SEND_LIMIT_MS = 60_000;

export async function listSerialPorts(): Promise<PrinterPort[]> {
  const { SerialPort } = await import('serialport');
  const ports: { path: string; friendlyName?: string }[] = await SerialPort.list();
  return ports.map(({ path, friendlyName }) => ({ path, type: 'serial', description: friendlyName || path }));
}

export async function openSerialPort(
  { portPath, baudRate }: PrinterAddress,
  sendLimitMs = SEND_LIMIT_MS,
): Promise<PrinterLink> {
  const { SerialPort } = await import('serialport');
  const port = new SerialPort({ path: portPath, baudRate, autoOpen: false });
  // Without this listener, an `error` event would end the program.
  port.on('error', (error) => loggerService.warn('PrinterService', `Serial: ${error.message}`));
  await open(port);
  // Keep reading from the port. Otherwise it wouldn't notice that its cable was unplugged.
  port.resume();

  return {
    get isOpen() {
      return port.isOpen;
    },
    send: (bytes) => send(port, bytes, sendLimitMs),
    close: () => close(port),
  };
}

async function open(port: SerialPort): Promise<void> {
  const opening = new Promise<void>((resolve, reject) => port.open((error) => (error ? reject(error) : resolve())));
  try {
    await within(OPEN_LIMIT_MS, opening, 'a porta não abriu a tempo');
  } catch (error) {
    // If the port opens after the timeout, close it again: nothing would use it, and it would stay blocked.
    void opening.then(
      () => close(port),
      () => {},
    );
    throw error;
  }
}

async function send(port: SerialPort, bytes: Uint8Array, limitMs: number): Promise<void> {
  if (!port.isOpen) throw new Refusal('A porta da impressora está fechada. Verifique o cabo.');
  // If the port closes while it sends, its callbacks never run. So the `close` event must end the wait.
  let onClose = () => {};
  const closed = new Promise<never>((_resolve, reject) => {
    onClose = () => reject(new Error('a porta fechou'));
  });
  port.once('close', onClose);
  try {
    await within(limitMs, Promise.race([transmit(port, bytes), closed]), 'a impressora não recebeu tudo a tempo');
  } catch (cause) {
    loggerService.warn('PrinterService', 'Serial write error', { error: String(cause) });
    throw new Refusal('A impressora parou no meio da impressão. Verifique o cabo e o papel.', { cause });
  } finally {
    port.off('close', onClose);
  }
}

async function transmit(port: SerialPort, bytes: Uint8Array): Promise<void> {
  await new Promise<void>((resolve, reject) =>
    port.write(Buffer.from(bytes), (error) => (error ? reject(error) : resolve())),
  );
  // Some drivers queue the bytes a moment after `write` has returned. Without this pause, `drain` would find an empty
  // queue and resolve too early.
  await sleep(50);
  await new Promise<void>((resolve) => port.drain(() => resolve()));
}

async function close(port: SerialPort): Promise<void> {
  if (!port.isOpen) return;
  const closing = new Promise<void>((resolve) => port.flush(() => port.close(() => resolve())));
  await within(CLOSE_LIMIT_MS, closing, 'a porta não fechou a tempo').catch((error: Error) =>
    loggerService.warn('PrinterService', `Serial: ${error.message}`),
  );
}

async function within<Result>(ms: number, work: Promise<Result>, late: string): Promise<Result> {
  let timer: NodeJS.Timeout | undefined;
  const limit = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(new Refusal(late)), ms);
  });
  try {
    return await Promise.race([work, limit]);
  } finally {
    clearTimeout(timer);
  }
}
