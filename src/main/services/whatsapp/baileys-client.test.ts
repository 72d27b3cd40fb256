/*
 * Runs the WhatsApp client against local substitutes: a WebSocket server on this computer, a
 * replaced `fetch` and login folders made under `userDataFolder`. The tests of received messages
 * share one path: `read` builds a message, passes it to `readMessage` with a minimal socket, and
 * the test compares the result or calls its `file.load()`. Two replacements outlive a single test:
 * the spy on `console.info`, and `fetch`, which answers 404 until the test of the interrupted
 * download replaces it.
 */
import { once } from 'node:events';
import { mkdtempSync, readFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';

import { userDataFolder } from '@main/config/paths';
import { encryptedStream, proto, type WAMessage, type WASocket } from 'baileys';
import { expect, test, vi } from 'vitest';
import { WebSocketServer } from 'ws';

/**
 * Must be hoisted above the imports: `baileys-client` binds `console.info` when it loads, so a
 * later spy would miss the lines that its filter lets through.
 */
const print = vi.hoisted(() => vi.spyOn(console, 'info').mockReturnValue());

import { openBaileys, openLogin, readMessage } from './baileys-client';
import { readBytes } from './media';

// The library fetches the current version of WhatsApp Web from the internet, which tests must not reach.
vi.stubGlobal('fetch', async () => new Response(null, { status: 404 }));

test('if WhatsApp’s server closes the connection, the connection is reported as lost', async () => {
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  await once(server, 'listening');
  // The client speaks first, so its first message triggers the close. No code was shown and nobody
  // logged out, which leaves 'lost' rather than 'unpaired' or 'logged-out'.
  server.on('connection', (socket) => socket.on('message', () => socket.close()));
  const { port } = server.address() as AddressInfo;
  const onClose = vi.fn<(reason: string) => void>();
  const listener = { onCode: () => {}, onOpen: () => {}, onMessage: () => {}, onClose };
  const folder = mkdtempSync(join(userDataFolder, 'login-'));
  await openBaileys(folder, listener, { waWebSocketUrl: `ws://127.0.0.1:${port}/ws/chat` });
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledWith('lost'), 5000);
  server.close();
});

test('the WhatsApp login can be read right after it was stored', async () => {
  const folder = mkdtempSync(join(userDataFolder, 'login-'));
  const { state, keep } = await openLogin(folder);
  state.creds.me = { id: '5511987654321:1@s.whatsapp.net' };
  // `keep` returns before the file is written. The next `openLogin` has to wait for that write, or
  // it would read a login without `me`.
  keep();
  expect((await openLogin(folder)).state.creds.me).toEqual(state.creds.me);
});

test('log messages of the WhatsApp library that contain secret keys aren’t printed on the console', () => {
  console.info('Closing session:', { currentRatchet: { rootKey: 'secret' } });
  console.info('Nova mensagem');
  expect(print.mock.calls).toEqual([['Nova mensagem']]);
});

test('the download of a customer’s file fails if the file is too large, even if its stated size is wrong', async () => {
  const film = await read({ documentMessage: { fileName: 'filme.mkv', fileLength: 1_900_000_000 } });
  // The stated size alone makes `load` refuse, before it calls `fetch`. Otherwise the 404 answer
  // would produce a different error.
  await expect(film!.file!.load()).rejects.toThrow('grande demais');
  async function* bytes() {
    // Yields 65 MiB in pieces with no stated size, so `readBytes` can only notice the excess by
    // counting what arrives.
    for (let megabyte = 0; megabyte < 65; megabyte++) yield new Uint8Array(1024 * 1024);
  }
  await expect(readBytes(bytes())).rejects.toThrow('grande demais');
});

test('if the download of a customer’s photo is interrupted, a second download gets the whole photo', async () => {
  const photo = Buffer.from('uma pizza');
  // The 9 bytes of the photo are padded to 16 when encrypted, and 10 bytes of checksum follow.
  // `decrypt` cuts those 10 off again.
  const { mediaKey, encFilePath } = await encryptedStream(photo, 'image');
  const encrypted = readFileSync(encFilePath);
  // The first 5 bytes are delivered before the error, because `pull` runs only once the queued
  // piece has been taken. The status is still 200, so the failure appears while the body is being
  // read.
  const cutOff = new ReadableStream({
    start: (controller) => controller.enqueue(encrypted.subarray(0, 5)),
    pull: (controller) => controller.error(new Error('terminated')),
  });
  vi.stubGlobal(
    'fetch',
    vi.fn<typeof fetch>().mockResolvedValueOnce(new Response(cutOff)).mockResolvedValueOnce(new Response(encrypted)),
  );
  const { file } = (await read({ imageMessage: { mediaKey, directPath: '/v/1' } }))!;
  await expect(file!.load()).rejects.toThrow('terminated');
  expect(await file!.load()).toEqual(photo);
});

const socket = { signalRepository: { lidMapping: { getPNForLID: async () => '5511900000000:3@s.whatsapp.net' } } };
function read(said: object | null, key?: object) {
  // Encoded and decoded again, the message looks as it does when WhatsApp sends it: missing fields are null.
  const message = said && proto.Message.decode(proto.Message.encode(proto.Message.fromObject(said)).finish());
  const received = { key: { id: 'A', remoteJid: '5511987654321@s.whatsapp.net', ...key }, message };
  return readMessage(received as WAMessage, socket as unknown as WASocket);
}

// Each row holds a name, the message, the fields expected in the result and, if needed, additions
// to the key. A correction of message B that arrives as message A gets the id `B/A`, so it doesn't
// share an id with the original.
test.each<[string, object | null, object, object?]>([
  ['a text stays a text', { conversation: 'Oi' }, { type: 'text', text: 'Oi' }],
  [
    'a disappearing text becomes an ordinary text',
    { ephemeralMessage: { message: { extendedTextMessage: { text: 'Oi' } } } },
    { text: 'Oi' },
  ],
  [
    'a correction becomes a text that begins with "Corrigindo:"',
    { protocolMessage: { type: 14, key: { id: 'B' }, editedMessage: { conversation: '3 pizzas' } } },
    { id: 'B/A', text: 'Corrigindo: 3 pizzas' },
  ],
  [
    'a corrected caption becomes a text that begins with "Corrigindo:"',
    { protocolMessage: { type: 14, editedMessage: { imageMessage: { caption: '3 destas' } } } },
    { text: 'Corrigindo: 3 destas' },
  ],
  [
    'a "view once" photo keeps its caption',
    { viewOnceMessage: { message: { imageMessage: { caption: 'Esta' } } } },
    { text: 'Esta' },
  ],
  [
    'a "view once" message without content becomes "[Mensagem que só aparece no celular]"',
    null,
    { text: '[Mensagem que só aparece no celular]' },
    { isViewOnce: true },
  ],
  [
    'a video note becomes a video',
    { ptvMessage: { mimetype: 'video/mp4' } },
    { type: 'video', file: { mimetype: 'video/mp4' } },
  ],
  ['a deletion names the deleted message', { protocolMessage: { type: 0, key: { id: 'B' } } }, { deletes: 'B' }],
  [
    'a PDF becomes a document',
    { documentMessage: { fileName: 'pix.pdf', mimetype: 'application/pdf' } },
    { type: 'document' },
  ],
  [
    'a location becomes a text',
    { locationMessage: { degreesLatitude: -23.5, degreesLongitude: -46.6 } },
    { type: 'text' },
  ],
])(
  'ZarnFood recognises what a received WhatsApp message contains, be it a text, a file or the deletion of another message: %s',
  async (_what, message, said, key) => {
    expect([await read(message, key)].flat()).toMatchObject([said]);
  },
);

test.each([
  ['a reaction', { reactionMessage: { text: '👍' } }],
  ['a message that couldn’t be decrypted', null],
])('a WhatsApp message that has nothing to show in the chat is ignored: %s', async (_what, message) => {
  // Without `isViewOnce` in the key, missing content gives undefined instead of the placeholder
  // text expected above.
  expect(await read(message)).toBeUndefined();
});

// In the first row `remoteJidAlt` already holds the number. The second has to ask the socket's
// mapping.
test.each([
  [{ remoteJid: '1@lid', remoteJidAlt: '5511987654321@s.whatsapp.net' }, '5511987654321@s.whatsapp.net'],
  [{ remoteJid: '1@lid' }, '5511900000000@s.whatsapp.net'],
])(
  'the sender’s phone number is found even if the sender’s WhatsApp address doesn’t contain it: %j',
  async (key, address) => {
    expect(await read({ conversation: 'Oi' }, key)).toMatchObject({ address });
  },
);
