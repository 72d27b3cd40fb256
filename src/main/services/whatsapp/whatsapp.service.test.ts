import { existsSync, mkdirSync, mkdtempSync } from 'node:fs';
import { join } from 'node:path';

import { userDataFolder } from '@main/config/paths';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { ClientListener } from './client';
import { WhatsAppService } from './whatsapp.service';

/** All connections that the service has opened, each with the time since the one before. */
let begun: { listener: ClientListener; afterMs: number }[];
let authPath: string;
let service: WhatsAppService;
const client = {
  send: async () => {},
  findAddress: async () => null,
  logOut: vi.fn<() => Promise<void>>(),
  close: () => {},
};

beforeEach(() => {
  vi.useFakeTimers();
  begun = [];
  let last = Date.now();
  authPath = join(mkdtempSync(join(userDataFolder, 'login-')), 'auth_info');
  service = new WhatsAppService({
    authPath,
    open: async (folder, listener) => {
      mkdirSync(folder, { recursive: true });
      begun.push({ listener, afterMs: Date.now() - last });
      last = Date.now();
      return client;
    },
  });
});
afterEach(() => vi.useRealTimers());

const latest = () => begun.at(-1)!.listener;

test('if the connection to WhatsApp is lost, ZarnFood reconnects at once, and waits longer after each failed attempt', async () => {
  await Promise.all([service.initialize(), service.initialize()]);
  expect(begun).toHaveLength(1);
  latest().onOpen();
  expect(service.getStatus()).toBe('CONNECTED');
  for (let failure = 0; failure < 9; failure++) {
    latest().onClose('lost');
    await vi.advanceTimersToNextTimerAsync();
  }
  expect(begun.map(({ afterMs }) => afterMs / 1000)).toEqual([0, 0, 1, 2, 4, 8, 16, 32, 60, 60]);

  latest().onOpen();
  await vi.advanceTimersByTimeAsync(120_000);
  latest().onClose('lost');
  await vi.advanceTimersByTimeAsync(0);
  expect(begun).toHaveLength(11);
});

test('opening the pairing screen connects WhatsApp at once, without waiting for the next automatic attempt', async () => {
  await service.initialize();
  latest().onClose('lost');
  await vi.advanceTimersByTimeAsync(0);
  latest().onClose('lost');
  await service.initialize();
  expect(begun).toHaveLength(3);
});

test('if the restaurant’s phone logs ZarnFood out of WhatsApp, a new QR code is created only when staff open the pairing screen', async () => {
  await service.initialize();
  latest().onClose('logged-out');
  await vi.advanceTimersByTimeAsync(600_000);
  expect([begun.length, existsSync(authPath), service.getStatus()]).toEqual([1, false, 'DISCONNECTED']);
  await service.initialize();
  latest().onCode('abc');
  expect(service.getStatus()).toBe('QR_READY');
  expect(await service.getQrCodeDataUrl()).toMatch(/^data:image\/png/);
});

test('logging out of WhatsApp deletes the stored login, and later events of the old connection are ignored', async () => {
  await service.initialize();
  const old = latest();
  old.onOpen();
  await service.logout();
  old.onClose('lost');
  old.onOpen();
  await vi.advanceTimersByTimeAsync(600_000);
  expect(client.logOut).toHaveBeenCalledOnce();
  expect([begun.length, existsSync(authPath), service.getStatus()]).toEqual([1, false, 'DISCONNECTED']);
  await expect(service.send('x', { id: '1', content: 'Oi' })).rejects.toThrow('Serviço WhatsApp não está conectado.');
});
