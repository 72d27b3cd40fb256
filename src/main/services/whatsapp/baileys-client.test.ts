import { once } from 'node:events';
import { mkdtempSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';

import { userDataFolder } from '@main/config/paths';
import type { WAMessage, WASocket } from 'baileys';
import { expect, test, vi } from 'vitest';
import { WebSocketServer } from 'ws';

import { openBaileys, readMessage } from './baileys-client';

// It asks there for the version of WhatsApp Web: tests reach nothing outside this computer.
vi.stubGlobal('fetch', async () => new Response(null, { status: 404 }));

test('the library says hello, and that the server has hung up', async () => {
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  await once(server, 'listening');
  server.on('connection', (socket) => socket.on('message', () => socket.close()));
  const { port } = server.address() as AddressInfo;
  const onClose = vi.fn<(reason: string) => void>();
  const listener = { onCode: () => {}, onOpen: () => {}, onMessage: () => {}, onClose };
  const folder = mkdtempSync(join(userDataFolder, 'login-'));
  await openBaileys(folder, listener, { waWebSocketUrl: `ws://127.0.0.1:${port}/ws/chat` });
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledWith('lost'), 5000);
  server.close();
});

const socket = { signalRepository: { lidMapping: { getPNForLID: async () => '5511900000000:3@s.whatsapp.net' } } };
const read = (message: object | null, key: object = { remoteJid: '5511987654321@s.whatsapp.net' }) =>
  readMessage({ key: { id: 'A', ...key }, message, pushName: 'Bia' } as WAMessage, socket as unknown as WASocket);

test.each<[string, object | null, object | undefined]>([
  ['a text', { conversation: 'Oi' }, { type: 'text', text: 'Oi' }],
  ['one that disappears', { ephemeralMessage: { message: { extendedTextMessage: { text: 'Oi' } } } }, { text: 'Oi' }],
  [
    'a correction',
    { protocolMessage: { type: 14, editedMessage: { conversation: '3 pizzas' } } },
    { text: 'Corrigindo: 3 pizzas' },
  ],
  ['a photo seen once', { viewOnceMessage: { message: { imageMessage: { caption: 'Esta' } } } }, { text: 'Esta' }],
  ['a receipt', { documentMessage: { fileName: 'pix.pdf', mimetype: 'application/pdf' } }, { type: 'document' }],
  ['a place', { locationMessage: { degreesLatitude: -23.5, degreesLongitude: -46.6 } }, { type: 'text' }],
  ['a thumb on a message', { reactionMessage: { text: '👍' } }, undefined],
  ['what could not be decrypted yet', null, undefined],
])('%s', async (_what, message, said) => {
  expect([await read(message)].flat()).toMatchObject([said]);
});

test.each([
  [{ remoteJid: '1@lid', remoteJidAlt: '5511987654321@s.whatsapp.net' }, '5511987654321@s.whatsapp.net'],
  [{ remoteJid: '1@lid' }, '5511900000000@s.whatsapp.net'],
])('answers go to the phone behind %o', async (key, address) => {
  expect(await read({ conversation: 'Oi' }, key)).toMatchObject({ address });
});
