import { createDecipheriv } from 'node:crypto';
import { join } from 'node:path';

import { PartnerClock } from '@main/utils/clock';
import { Refusal } from '@main/utils/errors';
import { LARGEST_CHAT_FILE } from '@shared/utils/chat-files';
import { writeFile } from 'atomically';
import * as baileys from 'baileys';
import pino from 'pino';

import { loggerService } from '../logger.service';
import {
  type ClientListener,
  type CloseReason,
  type IncomingMessage,
  NOT_CONNECTED,
  type OutgoingFile,
  type WhatsAppClient,
} from './client';
import { readBytes, tooLarge } from './media';

// `baileys` is loaded from node_modules, not built into the program's bundle, because a part of it is under the GPL.

const VERSION_LIMIT_MS = 5000;
const ACKNOWLEDGEMENT_LIMIT_MS = 20_000;
/** Uploading a video may take minutes with a restaurant's internet connection. */
const FILE_LIMIT_MS = 5 * 60_000;

const LIBSIGNAL_LINE_START =
  /^((Closing|Opening|Removing old closed) session|Closing (stale )?open session|Session (already|error)|Decrypted message with closed|Failed to decrypt message)/;
// The package `libsignal` prints secret keys to the console. Log only the harmless beginning of its lines instead.
for (const method of ['info', 'warn', 'error'] as const) {
  const print = console[method].bind(console);
  console[method] = (...printed: unknown[]) => {
    const [, lineStart] = LIBSIGNAL_LINE_START.exec(String(printed[0])) ?? [];
    if (!lineStart) print(...printed);
    else loggerService.debug('WhatsAppService', lineStart);
  };
}

const silent = pino({ level: 'silent' });

export async function openBaileys(
  loginFolder: string,
  listener: ClientListener,
  options: Partial<baileys.UserFacingSocketConfig> = {},
): Promise<WhatsAppClient> {
  const { state, keep } = await openLogin(loginFolder);
  const { version } = await baileys.fetchLatestWaWebVersion({ signal: AbortSignal.timeout(VERSION_LIMIT_MS) });
  const socket = baileys.makeWASocket({
    version,
    auth: { creds: state.creds, keys: baileys.makeCacheableSignalKeyStore(state.keys, silent) },
    browser: ['ZarnFood Nático', 'Chrome', '1.0.0'],
    logger: silent,
    syncFullHistory: false,
    // If this computer counted as online, WhatsApp wouldn't notify the restaurant's own phone of new messages.
    markOnlineOnConnect: false,
    ...options,
  });

  socket.ev.on('creds.update', keep);
  const clock = new PartnerClock();
  socket.ws.on('CB:success', ({ attrs }: baileys.BinaryNode) => clock.set(Number(attrs.t) * 1000));
  let awaitsPhone = false;
  socket.ev.on('connection.update', ({ qr, connection, lastDisconnect }) => {
    if (qr) {
      awaitsPhone = true;
      listener.onCode(qr);
    }
    if (connection === 'open') listener.onOpen();
    if (connection === 'close') listener.onClose(closeReason(lastDisconnect?.error, awaitsPhone && !state.creds.me));
  });
  let lastRead = Promise.resolve();
  // Read events of every `type`: messages that arrived while ZarnFood was disconnected have another type than new ones,
  // but staff need them, too.
  socket.ev.on('messages.upsert', ({ messages }) => {
    for (const message of messages) {
      if (message.key.fromMe) continue;
      lastRead = lastRead.then(async () => {
        const read = await readMessage(message, socket);
        if (read)
          listener.onMessage({ ...read, writtenAt: clock.toThisComputersTime(new Date(read.writtenAt)).getTime() });
      });
      lastRead = lastRead.catch((error: unknown) => console.error('[WhatsAppService] Mensagem ilegível:', error));
    }
  });

  return {
    async send(address, { id, content }) {
      const limitMs = typeof content === 'string' ? ACKNOWLEDGEMENT_LIMIT_MS : FILE_LIMIT_MS;
      const acknowledged = waitForAcknowledgement(socket, id, limitMs);
      const sent = socket.sendMessage(address, contentOf(content), { messageId: id });
      await Promise.all([acknowledged, sent]).catch((error: unknown) => {
        throw LOST.includes(statusOf(error)) ? lost('A conexão com o WhatsApp caiu durante o envio.') : error;
      });
      if (typeof content === 'string' || !content.caption || !content.mimetype.startsWith('audio/')) return;
      await socket.sendMessage(address, { text: content.caption }); // WhatsApp shows no caption under a voice note
    },
    async findAddress(phone) {
      const [found] = (await socket.onWhatsApp(phone)) ?? [{ exists: true, jid: `${phone}@s.whatsapp.net` }];
      return found?.exists ? found.jid : null;
    },
    logOut: () => socket.logout(),
    close: () => void socket.end(undefined),
  };
}

let lastKept: Promise<unknown> = Promise.resolve();

/**
 * Reads the login that pairs this computer with the restaurant's phone. The returned function `keep` saves it after a
 * change.
 */
export async function openLogin(folder: string) {
  // Wait until the login is saved: WhatsApp makes the program reconnect right after the pairing, when saving may still
  // be running.
  await lastKept;
  const { state } = await baileys.useMultiFileAuthState(folder);
  const keep = () => {
    // This `writeFile` comes from the package `atomically`, so that a power cut can't destroy the login.
    const text = JSON.stringify(state.creds, baileys.BufferJSON.replacer);
    const kept = writeFile(join(folder, 'creds.json'), text).catch((error: unknown) => {
      console.error('[WhatsAppService] O login não pôde ser guardado:', error);
    });
    lastKept = Promise.all([lastKept, kept]);
  };
  return { state, keep };
}

const LOST: unknown[] = [baileys.DisconnectReason.connectionClosed, baileys.DisconnectReason.connectionLost];

const statusOf = (error: unknown) => (error as { output?: { statusCode?: number } } | undefined)?.output?.statusCode;

const lost = (text: string) => new Refusal(text, { code: NOT_CONNECTED });

function closeReason(error: Error | undefined, awaitsPhone: boolean): CloseReason {
  const status = statusOf(error);
  if (status === baileys.DisconnectReason.loggedOut) return 'logged-out';
  return status === baileys.DisconnectReason.timedOut && awaitsPhone ? 'unpaired' : 'lost';
}

/**
 * Waits until WhatsApp confirms the message. The library's own promise isn't enough, because it resolves even if the
 * connection is dead.
 */
function waitForAcknowledgement(socket: baileys.WASocket, id: string, limitMs: number): Promise<void> {
  return new Promise((resolve, reject) => {
    const settle = (failure?: Refusal) => {
      clearTimeout(timer);
      socket.ws.off('CB:ack,class:message', onAcknowledged);
      socket.ws.off('close', onClose);
      if (failure) reject(failure);
      else resolve();
    };
    const onAcknowledged = ({ attrs }: baileys.BinaryNode) => {
      if (attrs.id === id)
        settle(attrs.error ? new Refusal(`O WhatsApp recusou a mensagem (${attrs.error}).`) : undefined);
    };
    const onClose = () => settle(lost('A conexão com o WhatsApp caiu durante o envio.'));
    const timer = setTimeout(
      () =>
        settle(lost('O WhatsApp não confirmou o envio. Veja no celular se a mensagem chegou antes de tentar de novo.')),
      limitMs,
    );
    socket.ws.on('CB:ack,class:message', onAcknowledged);
    socket.ws.on('close', onClose);
  });
}

function contentOf(content: string | OutgoingFile): baileys.AnyMessageContent {
  if (typeof content === 'string') return { text: content };
  const { path, mimetype, name, caption } = content;
  const file = { url: path };
  if (mimetype.startsWith('image/')) return { image: file, mimetype, caption };
  if (mimetype.startsWith('video/')) return { video: file, mimetype, caption };
  if (mimetype.startsWith('audio/')) return { audio: file, mimetype };
  return { document: file, mimetype, fileName: name, caption };
}

/** Types of messages that are ignored, because they say nothing to the restaurant, such as reactions and votes. */
const NOTHING_SAID = new Set<string | undefined>([
  undefined,
  'albumMessage',
  'call',
  'encReactionMessage',
  'keepInChatMessage',
  'messageContextInfo',
  'pinInChatMessage',
  'pollUpdateMessage',
  // WhatsApp's internal messages, such as changed chat settings. Deletions and corrections are among them, but
  // readText() has already handled those.
  'protocolMessage',
  'reactionMessage',
  'senderKeyDistributionMessage',
]);

export async function readMessage(
  message: baileys.WAMessage,
  socket: baileys.WASocket,
): Promise<IncomingMessage | undefined> {
  // Disappearing messages and "view once" messages are wrapped in another message: this unwraps them.
  const content = baileys.normalizeMessageContent(message.message);
  const { key, pushName, messageTimestamp } = message;
  // WhatsApp shows some "view once" messages only on the phone. To this computer they are sent without content.
  const said = content ? (readFile(content, message, socket) ?? readText(content)) : key.isViewOnce && ONLY_ON_PHONE;
  if (!said) return undefined;
  const corrected = content?.protocolMessage?.key?.id;
  return {
    id: corrected ? `${corrected}/${key.id}` : (key.id ?? ''),
    address: await addressOf(key, socket),
    name: pushName ?? undefined,
    writtenAt: messageTimestamp ? baileys.toNumber(messageTimestamp) * 1000 : Date.now(),
    ...said,
  };
}

type Said = Pick<IncomingMessage, 'type' | 'text' | 'deletes' | 'file'>;

const ONLY_ON_PHONE: Said = { type: 'text', text: '[Mensagem que só aparece no celular]' };

function readText(content: baileys.proto.IMessage): Said | undefined {
  const { type, key, editedMessage } = content.protocolMessage ?? {};
  if (type === baileys.proto.Message.ProtocolMessage.Type.REVOKE && key?.id) {
    return { type: 'text', text: '', deletes: key.id };
  }
  const correction = baileys.normalizeMessageContent(editedMessage);
  if (correction) {
    const corrected = readText(correction);
    return corrected && { type: 'text', text: `Corrigindo: ${corrected.text}` };
  }
  const text =
    content.conversation ||
    content.extendedTextMessage?.text ||
    content.buttonsResponseMessage?.selectedDisplayText ||
    content.templateButtonReplyMessage?.selectedDisplayText ||
    content.listResponseMessage?.title ||
    content.imageMessage?.caption || // only in a correction: the photo itself is read by readFile()
    describe(content);
  return text ? { type: 'text', text } : undefined;
}

function describe({ stickerMessage, contactMessage, ...content }: baileys.proto.IMessage): string | undefined {
  if (stickerMessage) return '[Figurinha]';
  if (contactMessage) return `[Contato]: ${contactMessage.displayName}`;
  const place = content.locationMessage ?? content.liveLocationMessage;
  if (place) return `[Localização]: https://maps.google.com/?q=${place.degreesLatitude},${place.degreesLongitude}`;
  const type = baileys.getContentType(content);
  if (NOTHING_SAID.has(type) || type === 'conversation' || type === 'extendedTextMessage') return undefined;
  return ONLY_ON_PHONE.text;
}

type EncryptedFile = Pick<baileys.proto.Message.IDocumentMessage, 'fileLength' | 'mediaKey' | 'directPath' | 'url'>;

const TAKEN_DOWN = [404, 410];
/** How many bytes of checksum follow the encrypted file. */
const CHECK_LENGTH = 10;

/**
 * Downloads an encrypted file. The library's own download function isn't used, because its promise never settles if the
 * connection breaks.
 */
const download = ({ directPath, url }: EncryptedFile): Promise<Response> =>
  fetch(directPath ? baileys.getUrlFromDirectPath(directPath) : (url ?? ''), {
    headers: { Origin: baileys.DEFAULT_ORIGIN },
  });

function decrypt(bytes: Uint8Array, { cipherKey, iv }: baileys.MediaDecryptionKeyInfo): Uint8Array {
  const decipher = createDecipheriv('aes-256-cbc', cipherKey, iv);
  return Buffer.concat([decipher.update(bytes.subarray(0, -CHECK_LENGTH)), decipher.final()]);
}

function readFile(
  content: baileys.proto.IMessage,
  message: baileys.WAMessage,
  socket: baileys.WASocket,
): Said | undefined {
  const { audioMessage, imageMessage, documentMessage } = content;
  const videoMessage = content.videoMessage ?? content.ptvMessage;
  const load = (type: baileys.MediaType, media: EncryptedFile) => async () => {
    if (baileys.toNumber(media.fileLength) > LARGEST_CHAT_FILE) throw tooLarge();
    let response = await download(media);
    if (TAKEN_DOWN.includes(response.status)) {
      await socket.updateMediaMessage(message); // asks the sender's phone to upload the file again
      response = await download(media);
    }
    if (!response.ok) throw new Refusal(`O WhatsApp não entregou o arquivo (${response.status}).`);
    return decrypt(await readBytes(response.body!), await baileys.getMediaKeys(media.mediaKey, type));
  };
  if (audioMessage) {
    const mimetype = audioMessage.mimetype || 'audio/ogg; codecs=opus';
    return { type: 'audio', text: '', file: { mimetype, load: load('audio', audioMessage) } };
  }
  if (imageMessage) {
    const { caption, mimetype } = imageMessage;
    return {
      type: 'image',
      text: caption ?? '',
      file: { mimetype: mimetype || 'image/jpeg', load: load('image', imageMessage) },
    };
  }
  if (videoMessage) {
    const { caption, mimetype } = videoMessage;
    return {
      type: 'video',
      text: caption ?? '',
      file: { mimetype: mimetype || 'video/mp4', load: load('video', videoMessage) },
    };
  }
  if (documentMessage) {
    const { caption, mimetype, fileName } = documentMessage;
    const kind = { mimetype: mimetype || 'application/octet-stream', name: fileName ?? undefined };
    return { type: 'document', text: caption ?? '', file: { ...kind, load: load('document', documentMessage) } };
  }
  return undefined;
}

async function addressOf({ remoteJid, remoteJidAlt }: baileys.WAMessageKey, socket: baileys.WASocket): Promise<string> {
  const address = remoteJid ?? '';
  if (!address.endsWith('@lid')) return address;
  if (remoteJidAlt?.endsWith('@s.whatsapp.net')) return remoteJidAlt;
  const known = await socket.signalRepository.lidMapping.getPNForLID(address);
  return known ? baileys.jidNormalizedUser(known) : address;
}
