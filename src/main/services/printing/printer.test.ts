import { db } from '@main/db';
import { writeSetting } from '@main/db/settings';
import { orderService } from '@main/services/order.service';
import { printerService } from '@main/services/printer.service';
import { orders } from '@shared/db/schema';
import { isSerialPath } from '@shared/utils/serial-path';
import { counterSale, line, openForSales } from '@tests/support/selling';
import { SerialPrinter } from '@tests/support/serial-printer';
import { afterEach, expect, test, vi } from 'vitest';

import { Printer } from './printer';
import { openSerialPort } from './serial-port';

const device = new SerialPrinter();
const address = { portPath: device.path, baudRate: 9600 };

const newPrinter = ({ sendLimitMs = 5000 } = {}) =>
  new Printer({
    name: 'test',
    notConnected: 'nao conectada',
    pauseMs: 0,
    openLink: (where) => openSerialPort(where, sendLimitMs),
  });

/** A job that is larger than the port's buffer, so it can't be sent completely while the printer is jammed. */
const longJob = (letter: string): Buffer => Buffer.alloc(100_000, letter);

const outcomes = async (jobs: Promise<void>[]) => (await Promise.allSettled(jobs)).map(({ status }) => status);

/** The letters of the printed jobs in order: "AAABB" becomes "AB". */
const jobsOn = (paper: string): string => paper.replaceAll(/(.)\1*/g, '$1');

afterEach(() => device.pullOut());

test('print jobs that are sent at the same time are printed completely, once each and in the right order', async () => {
  await device.plugIn();
  const printer = newPrinter();
  expect(await printer.connect(address)).toBe(true);
  const before = device.paper.length;
  await Promise.all(['A', 'B', 'C'].map((letter) => printer.print(longJob(letter))));
  await vi.waitFor(() => expect(device.paper.length - before).toBe(300_000));
  expect(jobsOn(device.paper.slice(before))).toBe('ABC');
  await printer.disconnect();
});

test('a print job is refused after the printer was disconnected', async () => {
  await device.plugIn();
  const printer = newPrinter();
  await printer.connect(address);
  await printer.disconnect();
  await expect(printer.print(longJob('A'))).rejects.toThrow('nao conectada');
});

test('print jobs fail when the printer is unplugged, and new jobs print after it is plugged in again', async () => {
  await device.plugIn({ jammed: true });
  const printer = newPrinter();
  await printer.connect(address);
  const torn = printer.print(longJob('A'));
  const lost = printer.print(Buffer.from('B'));
  const failed = outcomes([torn, lost]);
  await new Promise((resolve) => setTimeout(resolve, 100));
  await device.pullOut();
  expect(await failed).toEqual(['rejected', 'rejected']);
  expect(printer.isConnected).toBe(false);

  await device.plugIn();
  const before = device.paper.length;
  await printer.print(Buffer.from('C'));
  await vi.waitFor(() => expect(device.paper.slice(before)).toBe('C'));
  expect(printer.isConnected).toBe(true);
  await printer.disconnect();
});

test('if the printer jams, the print job fails, and the rest of it isn’t printed later', async () => {
  await device.plugIn({ jammed: true });
  const printer = newPrinter({ sendLimitMs: 200 });
  await printer.connect(address);
  const before = device.paper.length;
  const jammed = printer.print(longJob('A'));
  const next = printer.print(Buffer.from('B'));
  await expect(jammed).rejects.toThrow('parou no meio da impressão');
  await next;
  device.clearJam();
  await vi.waitFor(() => expect(device.paper.at(-1)).toBe('B'));
  // Of the first job, only the part that was already in the printer's buffer comes out.
  expect(device.paper.length - before).toBeLessThan(20_000);
  await printer.disconnect();
});

test('orders can be created while the printer is jammed, and their tickets print in order afterwards', async () => {
  const { addProduct } = await openForSales();
  const pizza = addProduct();
  writeSetting('global_auto_print_kitchen', true);
  await device.plugIn({ jammed: true });
  expect(await printerService.connect(address)).toBe(true);
  const stuck = printerService.printTest();

  for (let sale = 0; sale < 2; sale++) {
    orderService.createOrder(counterSale([line(pizza)], { status: 'confirmed' }));
  }
  expect(db.select().from(orders).all()).toHaveLength(2);

  const before = device.paper.length;
  device.clearJam();
  await stuck;
  const tickets = () => device.paper.slice(before).match(/COZINHA #\d/g);
  await vi.waitFor(() => expect(tickets()).toEqual(['COZINHA #1', 'COZINHA #2']), 10_000);
  await printerService.disconnect();
});

test.each([
  ['COM3', true],
  ['com12', true],
  ['/dev/ttyUSB0', true],
  ['Comanda', false], // a Windows printer with this name
  ['COM3 (cópia)', false],
  ['/DEV/ttyUSB0', false],
])(
  'only a printer address like COM3 or /dev/ttyUSB0 is treated as a serial port: "%s" (serial port: %s)',
  (path, expected) => {
    expect(isSerialPath(path)).toBe(expected);
  },
);
