import { setTimeout as wait } from 'node:timers/promises';

import { afterCommit, db, transaction } from '@main/db';
import { isAmong } from '@main/db/conditions';
import { announce } from '@main/events';
import { steadyNow } from '@main/utils/clock';
import { isRefusal } from '@main/utils/errors';
import type { Message } from '@shared/channels/conversations';
import { conversations, customers, messages } from '@shared/db/schema';
import type { Customer } from '@shared/types/records';
import type { ConversationStatus, HandOverReason, MessageSender, MessageType } from '@shared/types/values';
import { and, asc, eq, getTableColumns, lte, ne, type SQL, sql } from 'drizzle-orm';

import { markGreeted } from '../ai/session';
import { WORTH_ANSWERING_MS } from '../customers/lifetimes';
import { notificationsService } from '../notification.service';
import { restaurantService } from '../restaurant.service';
import { NOT_CONNECTED } from './client';
import { newMessageId, sendText } from './sending';
import { whatsappService } from './whatsapp.service';

const FIRST_PAUSE_MS = 500;
const LONGEST_PAUSE_MS = 15_000;

const {
  externalId: _externalId,
  awaitsAnswer: _awaitsAnswer,
  isForStaff: _isForStaff,
  isReadByStaff: _isReadByStaff,
  ...columns
} = getTableColumns(messages);

/** What the screens know of a message. */
export const messageColumns = columns;

export type Chat = typeof conversations.$inferSelect & { customer: Customer };

export function findChat(conversationId: number): Chat | undefined {
  const found = db
    .select({ conversation: conversations, customer: customers })
    .from(conversations)
    .innerJoin(customers, eq(customers.id, conversations.customerId))
    .where(eq(conversations.id, conversationId))
    .get();
  return found && { ...found.conversation, customer: found.customer };
}

/** Where whatever a customer writes now belongs. */
export const findOpenChat = (customerId: number): typeof conversations.$inferSelect | undefined =>
  db
    .select()
    .from(conversations)
    .where(
      and(
        eq(conversations.customerId, customerId),
        eq(conversations.provider, 'whatsapp'),
        ne(conversations.status, 'resolved'),
      ),
    )
    .orderBy(asc(conversations.id))
    .get();

/** Answers go where the customer wrote from. */
export const addressOf = ({ externalId, customer }: Chat): string => externalId ?? customer.phone;

export interface SentMessage {
  content: string;
  sentBy: MessageSender;
  type?: MessageType;
  mediaPath?: string;
}

/** Keeps what was sent to a customer, and shows it. */
export function keepSent(conversationId: number, sent: SentMessage): Message {
  return transaction(() => {
    const sentAt = new Date().toISOString();
    const message = db
      .insert(messages)
      .values({ ...sent, conversationId, direction: 'out', sentAt })
      .returning(messageColumns)
      .get();
    const { customerId } = db
      .update(conversations)
      .set({
        lastMessageAt: sentAt,
        lastMessageId: message.id,
        // Whoever was called has come: the attendant doesn't take the chat back from them.
        ...(sent.sentBy === 'human' && { handOverReason: null }),
      })
      .where(eq(conversations.id, conversationId))
      .returning()
      .get();
    if (sent.sentBy === 'human') {
      markGreeted(conversationId); // nobody is greeted in the middle of a talk
      if (!findOpenChat(customerId)) setStatus(conversationId, 'active');
    }
    afterCommit(() => announce('message:received', message));
    return message;
  });
}

/** Whoever answers a person who has begun a chat, or gone on with an ended one, answers them, and not the attendant. */
export function reopen(conversationId: number): void {
  markGreeted(conversationId);
  setStatus(conversationId, 'active');
}

/**
 * Sends what nobody stands by to send again: while WhatsApp is out of reach it waits, and fails once nobody would want
 * it any more. Sent again under the same id, it still reaches the customer once.
 */
export async function sendWhenReachable<Result>(
  send: (id: string) => Promise<Result>,
  isWanted: () => boolean = () => true,
): Promise<Result | undefined> {
  const id = newMessageId();
  const until = steadyNow() + WORTH_ANSWERING_MS;
  for (let pause = FIRST_PAUSE_MS; isWanted(); pause = Math.min(pause * 2, LONGEST_PAUSE_MS)) {
    try {
      return await send(id);
    } catch (error) {
      if (!isRefusal(error, NOT_CONNECTED) || steadyNow() > until) throw error;
      await wait(pause);
      await whatsappService.isBackWithin(until - steadyNow());
    }
  }
  return undefined;
}

/**
 * Says something for the attendant. Silent when a person has taken over while WhatsApp was out of reach. What it answers
 * is answered in the same moment: a power cut right after it asks nobody twice.
 */
export async function say(
  chat: Chat,
  content: string,
  isWanted?: () => boolean,
  answeredIds: number[] = [],
): Promise<void> {
  await sendWhenReachable(async (id) => {
    await sendText(addressOf(chat), content, id);
    transaction(() => {
      keepSent(chat.id, { content, sentBy: 'bot' });
      // What came before them stands in the same chat, and was too old to be answered by itself. What people have
      // read stays theirs.
      markAnswered(chat.id, and(lte(messages.id, answeredIds.at(-1) ?? 0), eq(messages.isReadByStaff, false)));
    });
  }, isWanted);
}

export const statusOf = (conversationId: number): ConversationStatus | undefined =>
  db.select({ status: conversations.status }).from(conversations).where(eq(conversations.id, conversationId)).get()
    ?.status;

export function setStatus(
  conversationId: number,
  status: ConversationStatus,
  handOverReason: HandOverReason | null = null,
): void {
  db.update(conversations).set({ status, handOverReason }).where(eq(conversations.id, conversationId)).run();
  afterCommit(() => announce('conversation:updated', { id: conversationId, status }));
}

const HAND_OVER_TEXTS: Record<HandOverReason, string> = {
  asked: 'O atendente virtual passou a conversa adiante.',
  forget: 'O cliente pediu para excluir os dados dele (EXCLUIR MEUS DADOS).',
  late: 'O cliente escreveu enquanto o ZarnFood estava desligado.',
  restored: 'O cliente escreveu antes de um backup ser restaurado.',
  unanswered: 'O cliente escreveu e ninguém respondeu.',
  unread: 'O cliente escreveu e ninguém leu.',
  failed: 'O atendente virtual não conseguiu responder.',
  endless: 'O atendente virtual já respondeu dezenas de vezes em poucos minutos. Talvez fale com um robô.',
};

/** The attendant can't or mustn't go on: a person is told why. Whoever attends already goes on. */
export function handOver({ id, status, customer }: Chat, reason: HandOverReason, text = HAND_OVER_TEXTS[reason]): void {
  // Whoever was waiting for a person goes on waiting for the same reason.
  const isKnown = status === 'transferred' && reason === 'late';
  if (status !== 'active' && !isKnown) setStatus(id, 'transferred', reason);
  afterCommit(() => notificationsService.notifyHandOver(id, customer.name || customer.phone, text));
}

/**
 * Whether the attendant may still answer these messages: nobody has switched it off since, taken over the chat or
 * answered one of them, and their customer has deleted none. `status` is what the attendant has made of the chat itself.
 */
export function isForAttendant(id: number, messageIds: number[], status: ConversationStatus = 'bot'): boolean {
  if (statusOf(id) !== status || !restaurantService.get()?.aiEnabled) return false;
  const left = db
    .select({ id: messages.id })
    .from(messages)
    .where(and(isAmong(messages.id, messageIds), eq(messages.awaitsAnswer, true), eq(messages.isForStaff, false)));
  return left.all().length === messageIds.length;
}

/** Chats whose customer is still to be answered: reading alone answers nobody whom the attendant owes it. */
export const unansweredChats = (which?: SQL) =>
  db
    .selectDistinct({ id: messages.conversationId })
    .from(messages)
    .where(and(sql`${messages.awaitsAnswer} AND NOT ${messages.isReadByStaff}`, which));

export const isUnanswered = (conversationId: number): boolean =>
  unansweredChats(eq(messages.conversationId, conversationId)).get() !== undefined;

/** Whoever was waiting for an answer has got one. */
export function markAnswered(conversationId: number, which?: SQL): void {
  db.update(messages)
    .set({ awaitsAnswer: false })
    .where(and(eq(messages.conversationId, conversationId), eq(messages.awaitsAnswer, true), which))
    .run();
}

/** What people are sending, by its chat. */
const sentInPerson = new Map<number, Promise<void>>();

/** A person answers all that their customer has written so far. */
export async function answerInPerson({ id, lastMessageId }: Chat, send: () => Promise<void>): Promise<void> {
  // What is written while WhatsApp takes a message isn't answered by it.
  const sent = send().then(() => markAnswered(id, lte(messages.id, lastMessageId ?? 0)));
  sentInPerson.set(id, sent);
  try {
    await sent;
  } finally {
    if (sentInPerson.get(id) === sent) sentInPerson.delete(id);
  }
}

/** Whether they could send it shows in what is still awaited. */
export const untilPersonHasSent = (conversationId: number): Promise<void> | undefined =>
  sentInPerson.get(conversationId)?.catch(() => undefined);
