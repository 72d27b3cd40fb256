import { setTimeout as wait } from 'node:timers/promises';

import { db, transaction } from '@main/db';
import { readSetting } from '@main/db/settings';
import { announce } from '@main/events';
import { passedSince } from '@main/utils/clock';
import { isRefusal, Refusal } from '@main/utils/errors';
import { conversations, customers, messages, orders } from '@shared/db/schema';
import type { Customer } from '@shared/types/records';
import type { MessageType } from '@shared/types/values';
import { parseUtc } from '@shared/utils/dates';
import { plain } from '@shared/utils/search';
import { and, eq, exists, gt, inArray, lt, or } from 'drizzle-orm';

import { customerService } from '../customer.service';
import { UNNAMED } from '../customers/chats';
import { STILL_IN_MIND_MS, WORTH_ANSWERING_MS } from '../customers/lifetimes';
import { readableName } from '../customers/names';
import { loggerService } from '../logger.service';
import { notificationsService } from '../notification.service';
import { restaurantService } from '../restaurant.service';
import { digitsOf, isPerson } from './addresses';
import { attend, expectFile } from './attendance';
import { type Chat, findChat, findOpenChat, handOver, messageColumns, setStatus, unansweredChats } from './chats';
import type { IncomingMessage } from './client';
import { keepFile, TOO_LARGE } from './media';
import { noteHeard } from './sending';
import { LABELS } from './transcription';
import { whatsappService } from './whatsapp.service';

/** What the greeting tells customers to write. */
const FORGET_ME = 'excluir meus dados';
const SHORTEST_PHONE = 5;
const FILE_LIMIT_MS = 60_000;
const FILE_ATTEMPTS = 3;
const FILE_PAUSE_MS = 1000;
const FILE_LOST = 'O arquivo que o cliente enviou não pôde ser baixado. Peça que envie de novo.';

/** Keeps what a customer writes, shows it to the staff and has it answered. */
export function handleIncomingMessage(message: IncomingMessage): void {
  const { id, address, file, deletes } = message;
  if (!isPerson(address)) return loggerService.debug('ZarnZap', `Ignorando evento de sistema/grupo/canal: ${address}`);
  if (digitsOf(address).length < SHORTEST_PHONE) return;
  if (deletes) return blankOut(`${address}/${deletes}`);
  const externalId = `${address}/${id}`;

  const stored = transaction(() => {
    const isKnown = db.select({ id: messages.id }).from(messages).where(eq(messages.externalId, externalId)).get();
    return isKnown ? undefined : store(message, externalId);
  });
  if (!stored) return;
  noteHeard(address);
  const { chat, messageId } = stored;
  if (!file) return tell(chat, messageId, message.type);
  const arrival = keepAttachment(chat, messageId, file);
  expectFile(messageId, arrival);
  void arrival.then(() => tell(chat, messageId, message.type));
}

/**
 * Nobody need answer what its customer has deleted, and its corrections with it, unless it has become an order that they
 * are still to hear of. Its file stays known: it is erased with whatever else is theirs.
 */
function blankOut(externalId: string): void {
  // "0" comes right after the slash.
  const isCorrection = and(gt(messages.externalId, `${externalId}/`), lt(messages.externalId, `${externalId}0`));
  const ordered = db.select({ id: orders.id }).from(orders).where(eq(orders.requestId, messages.externalId));
  const isOrdered = inArray(messages.conversationId, unansweredChats(exists(ordered)));
  const blanked = db
    .update(messages)
    .set({ content: '[Mensagem apagada]', type: 'text', awaitsAnswer: and(eq(messages.awaitsAnswer, true), isOrdered) })
    .where(or(eq(messages.externalId, externalId), isCorrection))
    .returning(messageColumns)
    .all();
  for (const message of blanked) announce('message:updated', message);
}

function store({ address, name, type, text, writtenAt, file }: IncomingMessage, externalId: string) {
  const now = new Date();
  const chat = openChat(address, readableName(name ?? '') || UNNAMED, now);
  // An old order isn't cooked hours later because the hub is back.
  const isLate = now.getTime() - writtenAt > WORTH_ANSWERING_MS;
  // Delivered again, it may have been answered in the time that a restore undid.
  const isFromBeforeRestore = writtenAt <= readSetting('backup_restored_at');
  const wantsToBeForgotten = plain(text.trim()) === FORGET_ME;
  const reason = wantsToBeForgotten ? 'forget' : isLate ? 'late' : isFromBeforeRestore ? 'restored' : undefined;
  const onSince = readSetting('attendant_on_since');
  // A clock that has been put back since says nothing.
  const isAttended = restaurantService.get()?.aiEnabled === true && (writtenAt >= onSince || onSince > now.getTime());
  // Staff were called only because nobody had read the chat in time. The customer writes again, so the attendant goes on.
  const isBack = chat.handOverReason === 'late' || (isAttended && chat.handOverReason === 'unread');
  if (!reason && isBack) setStatus(chat.id, 'bot');
  const { id: messageId } = db
    .insert(messages)
    .values({
      conversationId: chat.id,
      direction: 'in',
      content: text || (file?.name ? `📎 ${file.name}` : LABELS[type]),
      type,
      sentBy: 'human',
      sentAt: new Date(isLate ? writtenAt : now).toISOString(),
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

/** The customer's open conversation, or a new one. */
function openChat(address: string, name: string, now: Date): Chat {
  const createdAt = now.toISOString();
  const customer = findSender(address, name, createdAt);
  const open = findOpenChat(customer.id);
  if (open && !isLeft(open)) return { ...open, customer };
  if (open) setStatus(open.id, 'resolved');
  const begun = db.insert(conversations).values({ customerId: customer.id, createdAt }).returning().get();
  return { ...begun, customer };
}

/** Nobody has ended it, or given it back to the attendant, who would be kept from that customer for good. */
const isLeft = ({ unreadCount, lastMessageAt }: Omit<Chat, 'customer'>): boolean =>
  unreadCount === 0 && passedSince(parseUtc(lastMessageAt ?? '')) > STILL_IN_MIND_MS;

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

/** Ends also when the file can't be had: the message then keeps its label, and a person asks for it again. */
async function keepAttachment({ id, customer }: Chat, messageId: number, file: IncomingFile): Promise<void> {
  try {
    const mediaPath = await keepFile(await Promise.race([load(file), late()]), file);
    db.update(messages).set({ mediaPath }).where(eq(messages.id, messageId)).run();
  } catch (error) {
    loggerService.warn('ZarnZap', 'Falha ao baixar mídia', error);
    const chat = findChat(id);
    const message = db.select({ type: messages.type }).from(messages).where(eq(messages.id, messageId)).get();
    const isMissed = message?.type !== 'text' && !isRefusal(error, TOO_LARGE); // deleted, it is a text
    if (chat && !customer.blocked && isMissed) handOver(chat, 'failed', FILE_LOST);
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

async function late(): Promise<never> {
  await wait(FILE_LIMIT_MS, undefined, { ref: false });
  throw new Refusal('O arquivo não chegou a tempo.');
}

function tell({ id, status, customer }: Chat, messageId: number, type: MessageType): void {
  const told = db
    .select({ message: messageColumns, isForStaff: messages.isForStaff })
    .from(messages)
    .where(eq(messages.id, messageId))
    .get();
  if (!told) return; // cleared meanwhile
  const { message, isForStaff } = told;
  announce('message:received', message);
  const isAttended = status === 'bot' && !isForStaff;
  // Deleted while its file was on the way, it is a text.
  if (message.type === type) {
    notificationsService.notifyNewMessage({ id, isAttended, customerName: customer.name }, message);
  }
  attend(id);
}
