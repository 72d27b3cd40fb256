import { setImmediate as tick, setTimeout as wait } from 'node:timers/promises';

import { db, transaction } from '@main/db';
import { passedSince } from '@main/utils/clock';
import { repeat } from '@main/utils/repeat';
import { aiSessions, conversations, messages, orders } from '@shared/db/schema';
import { parseUtc } from '@shared/utils/dates';
import { and, desc, eq, inArray, isNotNull, ne, type SQL, sql } from 'drizzle-orm';

import { aiService } from '../ai/ai.service';
import { HISTORY_LENGTH } from '../ai/context-builder';
import { resetSession, getSession, isGreeted } from '../ai/session';
import { loggerService } from '../logger.service';
import { conversationOf, getsStatusMessages } from '../orders/customer-messages';
import { restaurantService } from '../restaurant.service';
import { addressOf, type Chat, findChat, keepSent, setStatus, statusOf } from './chats';
import { sendGreetingAndMenu } from './greeting';
import { sendTextUnlessJustSent } from './sending';
import { wordsOf } from './transcription';
import { whatsappService } from './whatsapp.service';
import {
  callStaffIfUnanswered,
  exceedsAnswerLimit,
  handOver,
  isRecent,
  isUnanswered,
  mayAttendantAnswer,
  recentUnanswered,
  unansweredChats,
  unreadForStaff,
  wasLeftToStaff,
} from './who-answers';

const IDLE_CHECK_EVERY_MS = 5 * 60_000;
/** Limits how many idle chats are closed or given to staff at once: each sends events to all screens. */
const IDLE_CHATS_PER_CHECK = 200;
const DEFAULT_TIMEOUT_MINUTES = 15;
/**
 * Before it answers a customer, the AI attendant waits at most this long for the transcription of earlier voice notes.
 */
const EARLIER_NOTES_LIMIT_MS = 10_000;
const FAREWELL = "Sua sessão de atendimento foi encerrada por inatividade. Caso precise de algo, é só mandar um 'Oi'!";

/**
 * Tells the AI not to greet again. It is put before the customer's message, because ZarnFood can't change the AI's
 * instructions.
 */
const JUST_GREETED =
  '[O cliente acabou de receber a saudação e o cardápio: não cumprimente de novo. Se ele só cumprimentou, responda com "message" vazia.]';

/** The chats that the AI attendant is greeting or answering at this moment, so that it doesn't answer them twice. */
const processingConversations = new Set<number>();

/** The downloads of customers' files that are still running, by the id of the message. */
const arriving = new Map<number, Promise<unknown>>();

/** Makes the AI attendant wait for a message's file before it answers. */
export function expectFile(messageId: number, arrival: Promise<unknown>): void {
  arriving.set(messageId, arrival);
  void arrival.finally(() => arriving.delete(messageId));
}

/** Lets the AI attendant answer in the background. Call this whenever a chat may have an unanswered message. */
export function attend(conversationId: number): void {
  if (processingConversations.has(conversationId)) return;
  processingConversations.add(conversationId);
  void (async () => {
    try {
      await tick(); // so that messages that WhatsApp delivers together are answered together
      while (await takeTurn(conversationId));
    } catch (error) {
      loggerService.error('ZarnZap', `Erro no atendimento da conversa ${conversationId}`, error);
    } finally {
      processingConversations.delete(conversationId);
    }
  })();
}

/**
 * Lets the AI attendant greet the customer in a new chat and answer the waiting messages. Resolves to false if nothing
 * is left to do.
 */
async function takeTurn(conversationId: number): Promise<boolean> {
  const chat = findChat(conversationId);
  const [first] = recentUnanswered(conversationId);
  if (!chat || !first || chat.status === 'resolved') return false;

  const isNew = !isGreeted(conversationId);
  if (isNew) {
    loggerService.info('ZarnZap', 'Nova conversa detectada. Enviando saudação e cardápio automáticos...');
    await sendGreetingAndMenu(chat, first.id);
  }

  const ids = recentUnanswered(conversationId).flatMap(({ id, isForStaff }) => (isForStaff ? [] : id));
  if (ids.length === 0 || !mayAttendantAnswer(conversationId, ids)) return false;
  // Staff may have taken the order already. An empty cart keeps the AI attendant from ordering it again.
  if (wasLeftToStaff(conversationId, ids[0])) resetSession(conversationId);
  if (exceedsAnswerLimit(chat)) {
    transaction(() => handOver(chat, 'endless'));
    return false;
  }
  const sentWhileAttendantWasOff = unreadForStaff(conversationId).slice(-HISTORY_LENGTH);
  const transcribed = Promise.all(sentWhileAttendantWasOff.map(readOut));
  await Promise.race([transcribed, wait(EARLIER_NOTES_LIMIT_MS, undefined, { ref: false })]);
  const texts = await Promise.all(ids.map(readOut));
  const said = [...(isNew ? [JUST_GREETED] : []), ...texts].join('\n');
  await aiService.processMessage(conversationId, said, ids);
  return true;
}

async function readOut(messageId: number): Promise<string> {
  await arriving.get(messageId);
  return wordsOf(db.select().from(messages).where(eq(messages.id, messageId)).get()!);
}

/** Lets the AI attendant answer messages that are still unanswered because the program or WhatsApp was off. */
export function resume(): void {
  const left = db
    .select({ id: messages.conversationId, sentAt: sql<string>`max(${messages.sentAt})` })
    .from(messages)
    .where(sql`${messages.awaitsAnswer}`)
    .groupBy(messages.conversationId)
    .all();
  for (const { id } of left.filter(isRecent)) attend(id);
}

export const watchIdleChats = (): (() => void) =>
  repeat('conversas paradas', IDLE_CHECK_EVERY_MS, () => checkInactivity());

/**
 * Calls staff if an idle chat has an unanswered message. Otherwise closes the chat, but only if the AI attendant is on.
 */
export async function checkInactivity(): Promise<void> {
  // While WhatsApp is disconnected, no messages arrive. A chat that seems idle may not be idle, so none is closed.
  if (whatsappService.getStatus() !== 'CONNECTED') return;
  const { aiEnabled = false, aiTimeoutMinutes } = restaurantService.get() ?? {};
  const limitMs = (aiTimeoutMinutes || DEFAULT_TIMEOUT_MINUTES) * 60_000;
  for (const id of idleFor(limitMs, aiEnabled ? undefined : inArray(conversations.id, unansweredChats()))) {
    // Read the chat again: while earlier chats in this loop got their farewells, staff or the AI attendant may have
    // begun answering this one.
    const chat = findChat(id);
    if (chat?.status !== 'bot' || processingConversations.has(id)) continue;
    if (!callStaffIfUnanswered(chat) && restaurantService.get()?.aiEnabled) await endIdle(chat);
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
    .slice(0, IDLE_CHATS_PER_CHECK);

export function endDelivered(orderId: number): void {
  const order = db.select().from(orders).where(eq(orders.id, orderId)).get();
  const id = order && getsStatusMessages(order) ? conversationOf(order) : undefined;
  if (!id || statusOf(id) !== 'bot' || !restaurantService.get()?.aiEnabled) return;
  if (isUnanswered(id) || wasLeftToStaff(id) || haveStaffSpokenLast(id)) return;
  const { cart, state } = getSession(id);
  const hasBegunNextOrder = cart.length > 0 || state.orderData?.isBegun;
  if (!hasBegunNextOrder) close(id);
}

/** True if staff wrote the last message of the chat. Automatic messages about the order's status don't count. */
function haveStaffSpokenLast(conversationId: number): boolean {
  const last = db
    .select({ direction: messages.direction, sentBy: messages.sentBy })
    .from(messages)
    .where(and(eq(messages.conversationId, conversationId), ne(messages.sentBy, 'system')))
    .orderBy(desc(messages.id))
    .get();
  return last?.direction === 'out' && last.sentBy === 'human';
}

/** Closes a chat: the customer's next message begins a new one. */
const close = (conversationId: number): void =>
  transaction(() => {
    setStatus(conversationId, 'resolved');
    resetSession(conversationId);
  });

async function endIdle(chat: Chat): Promise<void> {
  loggerService.info('AI', `Encerrando a conversa ${chat.id} por inatividade`);
  const { cart, state } = getSession(chat.id);
  // If `orderId` is set, the dishes in the cart were already ordered. They aren't the beginning of another order.
  const hasBegunAnother = cart.length > 0 && !state.orderData?.orderId;
  const hasOrdered = db.select({ id: orders.id }).from(orders).where(eq(orders.conversationId, chat.id)).get();
  close(chat.id); // before the farewell: a message that comes while it is being sent must begin a new chat
  const wasActiveLately = isRecent({ sentAt: chat.lastMessageAt ?? '' });
  if ((hasOrdered && !hasBegunAnother) || !wasActiveLately || wasLeftToStaff(chat.id)) return;
  try {
    await sendTextUnlessJustSent(addressOf(chat), FAREWELL);
    keepSent(chat.id, { content: FAREWELL, sentBy: 'bot' });
  } catch (error) {
    loggerService.warn('AI', 'A despedida não pôde ser enviada', error);
  }
}
