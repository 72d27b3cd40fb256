import { setImmediate as tick } from 'node:timers/promises';

import { db, transaction } from '@main/db';
import { passedSince, steadyNow } from '@main/utils/clock';
import { repeat } from '@main/utils/repeat';
import { aiSessions, conversations, messages, orders } from '@shared/db/schema';
import { parseUtc } from '@shared/utils/dates';
import { and, asc, desc, eq, gt, inArray, lt, isNotNull, ne, type SQL, sql } from 'drizzle-orm';

import { aiService } from '../ai/ai.service';
import { resetSession, getSession, isGreeted } from '../ai/session';
import { WORTH_ANSWERING_MS } from '../customers/lifetimes';
import { loggerService } from '../logger.service';
import { conversationOf, getsStatusMessages } from '../orders/customer-messages';
import { restaurantService } from '../restaurant.service';
import {
  addressOf,
  type Chat,
  findChat,
  handOver,
  isForAttendant,
  isUnanswered,
  keepSent,
  markAnswered,
  setStatus,
  statusOf,
  unansweredChats,
} from './chats';
import { sendGreetingAndMenu } from './greeting';
import { sendTextOnce } from './sending';
import { wordsOf } from './transcription';
import { whatsappService } from './whatsapp.service';

const SWEEP_EVERY_MS = 5 * 60_000;
/** Those of years are left the first time that the attendant is switched on, and every screen hears of each. */
const SWEPT_AT_ONCE = 200;
const DEFAULT_TIMEOUT_MINUTES = 15;
const FAREWELL = "Sua sessão de atendimento foi encerrada por inatividade. Caso precise de algo, é só mandar um 'Oi'!";

/** A model reads no settings of ours: what it must know at this moment stands before the customer's words. */
const JUST_GREETED =
  '[O cliente acabou de receber a saudação e o cardápio: não cumprimente de novo. Se ele só cumprimentou, responda com "message" vazia.]';

/** One turn at a time in each conversation, the greeting included. */
const processingConversations = new Set<number>();

/** The quickest customers get half as many answers in that time, and a robot hundreds. */
const MOST_ANSWERS = 40;
const COUNTED_FOR_MS = 10 * 60_000;

/** How many answers went to each address, and since when. */
const answered = new Map<string, { since: number; count: number }>();

/** Two robots would answer each other for good. */
function isEndless(chat: Chat): boolean {
  const known = answered.get(addressOf(chat));
  const current = known && steadyNow() - known.since < COUNTED_FOR_MS ? known : { since: steadyNow(), count: 0 };
  answered.set(addressOf(chat), current);
  return ++current.count > MOST_ANSWERS;
}

/** Files that are still on their way here, by their message. */
const arriving = new Map<number, Promise<unknown>>();

export function expectFile(messageId: number, arrival: Promise<unknown>): void {
  arriving.set(messageId, arrival);
  void arrival.finally(() => arriving.delete(messageId));
}

/**
 * Sees to whatever still awaits an answer in a conversation. What the customer writes meanwhile makes the next turn.
 * To be called whenever there may be something; nobody waits for it.
 */
export function attend(conversationId: number): void {
  if (processingConversations.has(conversationId)) return;
  processingConversations.add(conversationId);
  void (async () => {
    try {
      await tick(); // messages that came together are answered together
      while (await takeTurn(conversationId));
    } catch (error) {
      loggerService.error('ZarnZap', `Erro no atendimento da conversa ${conversationId}`, error);
    } finally {
      processingConversations.delete(conversationId);
    }
  })();
}

/** Answers whether there may be more to do. */
async function takeTurn(conversationId: number): Promise<boolean> {
  const chat = findChat(conversationId);
  const [first] = unansweredOf(conversationId);
  if (!chat || !first || chat.status === 'resolved') return false;

  const isNew = !isGreeted(conversationId);
  if (isNew) {
    loggerService.info('ZarnZap', 'Nova conversa detectada. Enviando saudação e cardápio automáticos...');
    await sendGreetingAndMenu(chat, first.id);
  }

  const ids = unansweredOf(conversationId).flatMap(({ id, isForStaff }) => (isForStaff ? [] : id));
  if (ids.length === 0 || !isForAttendant(conversationId, ids)) return false;
  // What was in the cart until then may have been sold.
  if (wasLeftToStaff(conversationId, ids[0])) resetSession(conversationId);
  if (isEndless(chat)) {
    transaction(() => handOver(chat, 'endless'));
    return false;
  }
  const texts = await Promise.all(ids.map(readOut));
  const said = [...(isNew ? [JUST_GREETED] : []), ...texts].join('\n');
  await aiService.processMessage(conversationId, said, ids);
  return true;
}

async function readOut(messageId: number): Promise<string> {
  await arriving.get(messageId);
  return wordsOf(db.select().from(messages).where(eq(messages.id, messageId)).get()!);
}

const waitingIn = (conversationId: number) =>
  db
    .select({ id: messages.id, sentAt: messages.sentAt, isForStaff: messages.isForStaff })
    .from(messages)
    .where(and(eq(messages.conversationId, conversationId), eq(messages.awaitsAnswer, true)))
    .orderBy(asc(messages.id))
    .all();

const stillStands = ({ sentAt }: { sentAt: string }) => passedSince(parseUtc(sentAt)) < WORTH_ANSWERING_MS;

const unansweredOf = (conversationId: number) => waitingIn(conversationId).filter(stillStands);

/**
 * What nobody has answered is the attendant's again. Whoever gives a chat back has seen what is too old for it, and
 * needn't be called for that again.
 */
export function takeBack(conversationId: number): void {
  const chat = findChat(conversationId);
  if (chat) answered.delete(addressOf(chat));
  for (const message of waitingIn(conversationId)) {
    if (!stillStands(message)) markAnswered(conversationId, eq(messages.id, message.id));
  }
  db.update(messages)
    .set({ isForStaff: false, isReadByStaff: false })
    .where(and(eq(messages.conversationId, conversationId), eq(messages.awaitsAnswer, true)))
    .run();
}

/**
 * The attendant was switched off. The messages that it hasn't answered stay with the staff, also once it is on again:
 * somebody may be dealing with them. Staff are called to these chats, except to those that they have read already.
 */
export function leaveToStaff(): void {
  const isOwed = sql`${messages.awaitsAnswer} AND NOT ${messages.isForStaff}`;
  transaction(() => {
    const unread = db
      .selectDistinct({ id: conversations.id })
      .from(messages)
      .innerJoin(conversations, eq(conversations.id, messages.conversationId))
      .where(and(isOwed, eq(conversations.status, 'bot'), gt(conversations.unreadCount, 0)))
      .all();
    const read = db.select({ id: conversations.id }).from(conversations).where(eq(conversations.unreadCount, 0));
    db.update(messages)
      .set({ isForStaff: true, isReadByStaff: inArray(messages.conversationId, read) })
      .where(isOwed)
      .run();
    for (const { id } of unread) handOver(findChat(id)!, 'unanswered');
  });
}

/** Whom nobody has answered while the program or WhatsApp was off. */
export function resume(): void {
  const left = db
    .select({ id: messages.conversationId, sentAt: sql<string>`max(${messages.sentAt})` })
    .from(messages)
    .where(sql`${messages.awaitsAnswer}`)
    .groupBy(messages.conversationId)
    .all();
  // What people answer on their own phone awaits one here for years.
  for (const { id } of left.filter(stillStands)) attend(id);
}

export const watchIdleChats = (): (() => void) => repeat('conversas paradas', SWEEP_EVERY_MS, () => checkInactivity());

/**
 * Ends what a customer has left, and calls a person where nobody has answered. Where people answer, the chats are theirs
 * to end, and they are called only for what nobody has read.
 */
export async function checkInactivity(): Promise<void> {
  // While WhatsApp is away, customers can't write.
  if (whatsappService.getStatus() !== 'CONNECTED') return;
  const { aiEnabled = false, aiTimeoutMinutes } = restaurantService.get() ?? {};
  const limitMs = (aiTimeoutMinutes || DEFAULT_TIMEOUT_MINUTES) * 60_000;
  for (const id of idleFor(limitMs, aiEnabled ? undefined : inArray(conversations.id, unansweredChats()))) {
    const chat = findChat(id);
    // Much has happened since the first of them.
    if (chat?.status !== 'bot' || processingConversations.has(id)) continue;
    if (isUnanswered(id)) transaction(() => handOver(chat, wasLeftToStaff(id) ? 'unread' : 'unanswered'));
    else if (restaurantService.get()?.aiEnabled) await end(chat);
  }
}

const idleFor = (limitMs: number, which?: SQL): number[] =>
  db
    .select({ id: conversations.id, said: conversations.lastMessageAt, done: aiSessions.lastActivityAt })
    .from(conversations)
    .leftJoin(aiSessions, eq(aiSessions.conversationId, conversations.id))
    .where(
      and(
        eq(conversations.status, 'bot'),
        eq(conversations.provider, 'whatsapp'),
        isNotNull(conversations.lastMessageAt),
        which,
      ),
    )
    .orderBy(desc(conversations.id))
    .all()
    .filter(({ said, done }) => [said, done].every((time) => !time || passedSince(parseUtc(time)) > limitMs))
    .map(({ id }) => id)
    .slice(0, SWEPT_AT_ONCE);

/**
 * With its order delivered, the attendant is done, unless its customer waits for an answer, talks with a person or is
 * ordering again.
 */
export function endDelivered(orderId: number): void {
  const order = db.select().from(orders).where(eq(orders.id, orderId)).get();
  const id = order && getsStatusMessages(order) ? conversationOf(order) : undefined;
  if (!id || statusOf(id) !== 'bot' || !restaurantService.get()?.aiEnabled) return;
  if (isUnanswered(id) || wasLeftToStaff(id) || hasPersonSpokenLast(id)) return;
  const { cart, state } = getSession(id);
  if (cart.length === 0 && !state.orderData?.isBegun) close(id);
}

/** The attendant was off when its customer wrote last, or last before a message: it has no part in that talk. */
const wasLeftToStaff = (conversationId: number, before = Number.MAX_SAFE_INTEGER): boolean =>
  db
    .select({ isForStaff: messages.isForStaff })
    .from(messages)
    .where(and(eq(messages.conversationId, conversationId), eq(messages.direction, 'in'), lt(messages.id, before)))
    .orderBy(desc(messages.id))
    .get()?.isForStaff === true;

/** How their order is getting on interrupts no talk. */
function hasPersonSpokenLast(conversationId: number): boolean {
  const last = db
    .select({ direction: messages.direction, sentBy: messages.sentBy })
    .from(messages)
    .where(and(eq(messages.conversationId, conversationId), ne(messages.sentBy, 'system')))
    .orderBy(desc(messages.id))
    .get();
  return last?.direction === 'out' && last.sentBy === 'human';
}

/** Whatever its customer writes from now on begins a new conversation. */
const close = (conversationId: number): void =>
  transaction(() => {
    setStatus(conversationId, 'resolved');
    resetSession(conversationId);
  });

async function end(chat: Chat): Promise<void> {
  loggerService.info('AI', `Encerrando a conversa ${chat.id} por inatividade`);
  const { cart, state } = getSession(chat.id);
  // A cart may be the one of an order that was placed.
  const hasBegunAnother = cart.length > 0 && !state.orderData?.orderId;
  const hasOrdered = db.select({ id: orders.id }).from(orders).where(eq(orders.conversationId, chat.id)).get();
  close(chat.id); // first: they may write meanwhile
  const isRecent = passedSince(parseUtc(chat.lastMessageAt ?? '')) < WORTH_ANSWERING_MS;
  if ((hasOrdered && !hasBegunAnother) || !isRecent || wasLeftToStaff(chat.id)) return;
  try {
    await sendTextOnce(addressOf(chat), FAREWELL);
    keepSent(chat.id, { content: FAREWELL, sentBy: 'bot' });
  } catch (error) {
    loggerService.warn('AI', 'A despedida não pôde ser enviada', error);
  }
}
