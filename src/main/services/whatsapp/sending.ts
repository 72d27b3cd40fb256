import { createHash, randomBytes } from 'node:crypto';
import { join } from 'node:path';

import { userDataFolder } from '@main/config/paths';

import { loggerService } from '../logger.service';
import { addressFor } from './addresses';
import type { OutgoingMessage } from './client';
import { keepFile, plainMimeType } from './media';
import { whatsappService } from './whatsapp.service';

/** If staff send the same text to a chat again within this time, it counts as a double click and isn't sent. */
const REPEATED_WITHIN_MS = 5000;
/** If a text fails, a retry within this time gets the same message id, so that it can't arrive twice. */
const RETRIED_WITHIN_MS = 10 * 60_000;

interface LastText {
  id: string;
  content: string;
  /** Resolves when this text has been sent. Missing if sending failed, so that the text can be sent again. */
  sent?: Promise<void>;
}

const lastSentMessages = new Map<string, LastText>();

function remember(address: string, text: LastText, forMs: number): void {
  lastSentMessages.set(address, text);
  setTimeout(() => {
    if (lastSentMessages.get(address) === text) lastSentMessages.delete(address);
  }, forMs).unref();
}

export function allowSameTextAgain(address: string): void {
  if (lastSentMessages.get(address)?.sent) lastSentMessages.delete(address);
}

/** A random message id, in the form that WhatsApp's own programs use. */
export const newMessageId = (): string => idOf(randomBytes(9));

/**
 * Derives the message id from a key. A retry with the same key gets the same id, even after a restart of ZarnFood, so
 * WhatsApp delivers the message only once.
 */
export const messageIdOf = (key: string): string => idOf(createHash('sha256').update(key).digest().subarray(0, 9));

const idOf = (bytes: Buffer): string => `3EB0${bytes.toString('hex').toUpperCase()}`;

/** If this rejects, the text may have arrived. Retry with the same `id`, so that it can't arrive twice. */
export async function sendText(to: string, content: string, id = newMessageId()): Promise<void> {
  await send(await addressFor(to), { id, content });
}

export async function sendTextUnlessJustSent(to: string, content: string): Promise<boolean> {
  const address = await addressFor(to);
  const known = lastSentMessages.get(address);
  const last = known?.content === content ? known : undefined;
  if (last?.sent) {
    loggerService.warn('ZarnZap', `Mensagem duplicada detectada para ${address}. Ignorando envio.`, {
      content: content.slice(0, 50),
    });
    await last.sent;
    return false;
  }
  const id = last?.id ?? newMessageId();
  const sent = sendText(address, content, id);
  remember(address, { id, content, sent }, REPEATED_WITHIN_MS);
  try {
    await sent;
    return true;
  } catch (error) {
    remember(address, { id, content }, RETRIED_WITHIN_MS);
    throw error;
  }
}

export interface SentFile {
  bytes: Uint8Array;
  name: string;
  mimetype: string;
  caption?: string;
}

/** Sends a file. Resolves to the path of the stored copy that the chat shows. */
export async function sendFile(to: string, file: SentFile, id = newMessageId()): Promise<string> {
  const path = await keepFile(file.bytes, file);
  const { name, caption = '' } = file;
  const mimetype = plainMimeType(file.mimetype) || 'application/octet-stream';
  await send(await addressFor(to), { id, content: { path: join(userDataFolder, path), mimetype, name, caption } });
  return path;
}

async function send(address: string, message: OutgoingMessage): Promise<void> {
  await whatsappService.send(address, message);
  loggerService.info('ZarnZap', `Mensagem enviada para ${address}`);
}
