import { setTimeout as wait } from 'node:timers/promises';

import { db, transaction } from '@main/db';
import { announce } from '@main/events';
import { isRefusal, Refusal } from '@main/utils/errors';
import { conversations, customers, messages, orders } from '@shared/db/schema';
import type { Customer } from '@shared/types/records';
import type { MessageType } from '@shared/types/values';
import { and, eq, exists, gt, inArray, lt, or, type SQLWrapper } from 'drizzle-orm';

import { customerService } from '../customer.service';
import { UNNAMED } from '../customers/chats';
import { readableName } from '../customers/names';
import { loggerService } from '../logger.service';
import { notificationsService } from '../notification.service';
import { digitsOf, isPerson } from './addresses';
import { attend, expectFile } from './attendance';
import { type Chat, findChat, findOpenChat, messageColumns, setStatus } from './chats';
import type { IncomingMessage } from './client';
import { keepFile, TOO_LARGE } from './media';
import { allowSameTextAgain } from './sending';
import { LABELS } from './transcription';
import { whatsappService } from './whatsapp.service';
import {
  handOver,
  isAbandoned,
  isTooOld,
  reasonToCallStaff,
  returnUnattendedChat,
  unansweredChats,
  wasAttendantOn,
} from './who-answers';

const SHORTEST_PHONE = 5;
const FILE_LIMIT_MS = 60_000;
const FILE_ATTEMPTS = 3;
const FILE_PAUSE_MS = 1000;
const FILE_LOST = 'O arquivo que o cliente enviou não pôde ser baixado. Peça que envie de novo.';

/** Stores a customer's message, shows it on the screens and lets the AI attendant answer it. */
export function handleIncomingMessage(message: IncomingMessage): void {
  const { id, address, file, deletes } = message;
  if (!isPerson(address)) return loggerService.debug('ZarnZap', `Ignorando evento de sistema/grupo/canal: ${address}`);
  if (digitsOf(address).length < SHORTEST_PHONE) return;
  if (deletes) return blankDeleted(`${address}/${deletes}`);
  const externalId = `${address}/${id}`;

  const stored = transaction(() => {
    const isKnown = db.select({ id: messages.id }).from(messages).where(eq(messages.externalId, externalId)).get();
    return isKnown ? undefined : store(message, externalId);
  });
  if (!stored) return;
  allowSameTextAgain(address);
  const { chat, messageId } = stored;
  if (!file) return announceMessage(chat, messageId, message.type);
  const arrival = keepAttachment(chat, messageId, file);
  expectFile(messageId, arrival);
  void arrival.then(() => announceMessage(chat, messageId, message.type));
}

function blankDeleted(externalId: string): void {
  const isCorrection = startsWith(messages.externalId, `${externalId}/`);
  const ordered = db.select({ id: orders.id }).from(orders).where(eq(orders.requestId, messages.externalId));
  const hasUnansweredOrder = inArray(messages.conversationId, unansweredChats(exists(ordered)));
  const needsAnswer = and(eq(messages.awaitsAnswer, true), hasUnansweredOrder);
  const blanked = db
    .update(messages)
    .set({ content: '[Mensagem apagada]', type: 'text', awaitsAnswer: needsAnswer })
    .where(or(eq(messages.externalId, externalId), isCorrection))
    .returning(messageColumns)
    .all();
  for (const message of blanked) announce('message:updated', message);
}

const startsWith = (column: SQLWrapper, prefix: string) => and(gt(column, prefix), lt(column, `${prefix}\uffff`));

/** Stores the message in the customer's open chat, and calls staff if the AI attendant may not answer it. */
function store({ address, name, type, text, writtenAt, file }: IncomingMessage, externalId: string) {
  const now = new Date();
  const chat = openChat(address, readableName(name ?? '') || UNNAMED, now);
  const reason = reasonToCallStaff(text, writtenAt, now);
  const isAttended = wasAttendantOn(writtenAt, now);
  if (!reason) returnUnattendedChat(chat, isAttended);
  const { id: messageId } = db
    .insert(messages)
    .values({
      conversationId: chat.id,
      direction: 'in',
      content: text || (file?.name ? `📎 ${file.name}` : LABELS[type]),
      type,
      sentBy: 'human',
      sentAt: new Date(isTooOld(writtenAt, now) ? writtenAt : now).toISOString(),
      externalId,
      awaitsAnswer: !chat.customer.blocked && !reason,
      isForStaff: !isAttended,
    })
    .returning({ id: messages.id })
    .get();
  db.update(conversations)
    .set({
      lastMessageAt: now.toISOString(),
      lastMessageId: messageId,
      unreadCount: chat.unreadCount + 1,
      externalId: address,
    })
    .where(eq(conversations.id, chat.id))
    .run();
  if (reason) handOver(chat, reason);
  return { chat, messageId };
}

/** Finds or begins the chat for a new message. If the sender is new, they are stored as a customer. */
function openChat(address: string, name: string, now: Date): Chat {
  const createdAt = now.toISOString();
  const customer = findSender(address, name, createdAt);
  const open = findOpenChat(customer.id);
  if (open && !isAbandoned(open)) return { ...open, customer };
  if (open) setStatus(open.id, 'resolved');
  const begun = db.insert(conversations).values({ customerId: customer.id, createdAt }).returning().get();
  return { ...begun, customer };
}

function findSender(address: string, name: string, createdAt: string): Customer {
  const phone = digitsOf(address);
  const known = customerByAddress(address) ?? customerService.findByPhone(phone);
  return known ? customerService.nameIfUnnamed(known, name) : customerService.register({ phone, name, createdAt });
}

const customerByAddress = (address: string): Customer | undefined =>
  db
    .select({ customer: customers })
    .from(conversations)
    .innerJoin(customers, eq(customers.id, conversations.customerId))
    .where(eq(conversations.externalId, address))
    .limit(1)
    .get()?.customer;

type IncomingFile = NonNullable<IncomingMessage['file']>;

/**
 * Downloads and stores a message's file. If that fails, it usually calls staff instead of rejecting, so that they can
 * ask for it again.
 */
async function keepAttachment({ id, customer }: Chat, messageId: number, file: IncomingFile): Promise<void> {
  try {
    const mediaPath = await keepFile(await Promise.race([load(file), failAfterLimit()]), file);
    db.update(messages).set({ mediaPath }).where(eq(messages.id, messageId)).run();
  } catch (error) {
    loggerService.warn('ZarnZap', 'Falha ao baixar mídia', error);
    const chat = findChat(id);
    const message = db.select({ type: messages.type }).from(messages).where(eq(messages.id, messageId)).get();
    // If the customer has deleted the message, its type is now 'text'.
    const canBeSentAgain = message?.type !== 'text' && !isRefusal(error, TOO_LARGE);
    if (chat && !customer.blocked && canBeSentAgain) handOver(chat, 'failed', FILE_LOST);
  }
}

async function load(file: IncomingFile, attempt = 1): Promise<Uint8Array> {
  try {
    return await file.load();
  } catch (error) {
    if (attempt === FILE_ATTEMPTS || isRefusal(error, TOO_LARGE)) throw error;
    await wait(FILE_PAUSE_MS);
    await whatsappService.isBackWithin(FILE_LIMIT_MS);
    return load(file, attempt + 1);
  }
}

async function failAfterLimit(): Promise<never> {
  await wait(FILE_LIMIT_MS, undefined, { ref: false });
  throw new Refusal('O arquivo não chegou a tempo.');
}

function announceMessage({ id, status, customer }: Chat, messageId: number, typeOnArrival: MessageType): void {
  const stored = db
    .select({ message: messageColumns, isForStaff: messages.isForStaff })
    .from(messages)
    .where(eq(messages.id, messageId))
    .get();
  if (!stored) return; // the chat was deleted while the file was loading
  const { message, isForStaff } = stored;
  announce('message:received', message);
  const isAttended = status === 'bot' && !isForStaff;
  const wasDeletedMeanwhile = message.type !== typeOnArrival;
  if (!wasDeletedMeanwhile) {
    notificationsService.notifyNewMessage({ id, isAttended, customerName: customer.name }, message);
  }
  attend(id);
}
