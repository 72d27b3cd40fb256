import { createHash, randomBytes } from 'node:crypto';
import { join } from 'node:path';

import { userDataFolder } from '@main/config/paths';

import { loggerService } from '../logger.service';
import { addressFor } from './addresses';
import type { OutgoingMessage } from './client';
import { keepFile, plainMimeType } from './media';
import { whatsappService } from './whatsapp.service';

/** Nobody means to say the same thing twice within this time: it was a second click. */
const REPEATED_WITHIN_MS = 5000;
/** A text that failed may have arrived all the same: tried again, it goes out under its first id and is read once. */
const RETRIED_WITHIN_MS = 10 * 60_000;

interface LastText {
  id: string;
  content: string;
  /** Absent once it has failed. */
  sent?: Promise<void>;
}

const lastSentMessages = new Map<string, LastText>();

function remember(address: string, text: LastText, forMs: number): void {
  lastSentMessages.set(address, text);
  setTimeout(() => {
    if (lastSentMessages.get(address) === text) lastSentMessages.delete(address);
  }, forMs).unref();
}

/** Whoever has written in between may be answered in the same words. */
export function noteHeard(address: string): void {
  if (lastSentMessages.get(address)?.sent) lastSentMessages.delete(address);
}

/** In the form that WhatsApp's own programs give them. */
export const newMessageId = (): string => idOf(randomBytes(9));

/** The same one for the same name, also after the program has ended. */
export const messageIdOf = (key: string): string => idOf(createHash('sha256').update(key).digest().subarray(0, 9));

const idOf = (bytes: Buffer): string => `3EB0${bytes.toString('hex').toUpperCase()}`;

/** `to` is a phone, or an address of WhatsApp's. Ends once WhatsApp has the text; fails when it can't be sent. */
export async function sendText(to: string, content: string, id = newMessageId()): Promise<void> {
  await send(await addressFor(to), { id, content });
}

/** The same for what a person sends: the second of two clicks sends nothing. Answers whether it was sent. */
export async function sendTextOnce(to: string, content: string): Promise<boolean> {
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

/** Answers the path of the copy that the chat keeps. */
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
