/*
 * Sends printer requests through the dispatcher without a real printer. The tests cover how
 * settings are merged and protected, which modes are accepted, and which requests answer a failure
 * and which reject.
 */
import { readRawSetting, writeRawSetting } from '@main/db/settings';
import { freshDatabase } from '@tests/support/database';
import { beforeAll, beforeEach, expect, test } from 'vitest';

import { ipcDispatcher } from './dispatcher';
import { registerPrinterHandlers } from './printer.handlers';

const ask = (channel: string, ...args: unknown[]) => ipcDispatcher.dispatch(channel, ...args);

// Once is enough, because the handlers stay in the shared dispatcher for all tests here.
beforeAll(registerPrinterHandlers);
// Each test starts with no saved settings, so a mode or port from one can't affect the next.
beforeEach(freshDatabase);

test('saving one printer setting keeps the others', async () => {
  expect(await ask('printer:getConfig')).toBeNull();
  expect(await ask('printer:saveSettings')).toEqual({ success: true });
  await ask('printer:saveSettings', { portPath: 'COM3', width: 58 });
  // Width 80 replaces 58, and `portPath` stays because this change doesn't name it. The text baud
  // rate and the extra `model` are kept as they are.
  await ask('printer:saveSettings', { width: 80, baudRate: 'rápida', model: 'X1' });
  expect(await ask('printer:getConfig')).toEqual({ portPath: 'COM3', width: 80, baudRate: 'rápida', model: 'X1' });
  // The kitchen printer has its own settings, so saving the main ones leaves them null.
  expect(await ask('printer:getKitchenConfig')).toBeNull();
});

test('new printer settings can’t be saved if the stored ones are unreadable', async () => {
  // Written directly, because the save request couldn't store broken JSON.
  writeRawSetting('printer_config', '{torn');
  expect(await ask('printer:saveSettings', { width: 58 })).toMatchObject({ success: false });
  // The broken text must survive: merging into an empty object would have lost the old settings.
  expect(readRawSetting('printer_config')).toBe('{torn');
  expect(await ask('printer:getConfig')).toBeNull();
});

test('the printer mode can only be "single" or "dual"', async () => {
  // The check is case-sensitive, and the refused value leaves the mode at `'single'`.
  expect(await ask('printer:setMode', { mode: 'Dual' })).toEqual({ success: false, error: 'Invalid mode' });
  expect(await ask('printer:getMode')).toEqual({ mode: 'single' });
  expect(await ask('printer:setMode', { mode: 'dual' })).toEqual({ success: true });
  expect(await ask('printer:getMode')).toEqual({ mode: 'dual' });
});

test('without a printer, connecting returns false, and a print request fails with an error that says no printer is connected', async () => {
  expect(await ask('printer:connect')).toBe(false);
  expect(await ask('printerKitchen:connect', { portPath: '/dev/none', baudRate: '9600' })).toBe(false);
  expect(await ask('printer:status')).toEqual({ connected: false });
  await expect(ask('printer:printTest')).rejects.toThrow('Impressora principal nao conectada');
  // A complete item lets the bill pass its check, so the request fails at the missing printer and
  // not earlier.
  const items = [{ productName: 'Pizza', unitPrice: 40, quantity: 1 }];
  await expect(ask('printer:printTableBill', { tableNumber: 5, orders: [{ items }] })).rejects.toThrow('nao conectada');
});

test("printing fails if the order doesn't exist, or if the bill lacks its table or its orders", async () => {
  await expect(ask('printer:printOrder')).rejects.toThrow('Order not found');
  await expect(ask('printer:printOrder', { orderId: 99, type: 'full' })).rejects.toThrow('Order not found');
  // No bill, a bill without orders, and table number 0 all give the same message.
  for (const bill of [undefined, { tableNumber: 5 }, { tableNumber: 0, orders: [] }]) {
    await expect(ask('printer:printTableBill', bill)).rejects.toThrow('Dados da mesa ausentes');
  }
});
