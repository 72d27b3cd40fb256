import { setImmediate as tick } from 'node:timers/promises';

import { db, transaction } from '@main/db';
import { passedSince } from '@main/utils/clock';
import { repeat } from '@main/utils/repeat';
import { aiSessions, conversations, messages, orders } from '@shared/db/schema';
import { parseUtc } from '@shared/utils/dates';
import { and, asc, desc, eq, isNotNull, max, sql } from 'drizzle-orm';

import { aiService } from '../ai/ai.service';
import { clearSession, getSession, isGreeted } from '../ai/session';
import { loggerService } from '../logger.service';
import { restaurantService } from '../restaurant.service';
import { addressOf, type Chat, findChat, handOver, keepSent, markAnswered, setStatus, STANDS_FOR_MS } from './chats';
import { sendGreetingAndMenu } from './greeting';
import { sendMessage } from './sending';
import { wordsOf } from './transcription';
import { whatsappService } from './whatsapp.service';

const SWEEP_EVERY_MS = 5 * 60_000;
const DEFAULT_TIMEOUT_MINUTES = 15;
/** So long after it what a customer writes is about their order. */
const ORDER_IN_MIND_MS = 3 * 60 * 60_000;
/** Whom a person has asked something may sleep on it. */
const QUESTION_IN_MIND_MS = 24 * 60 * 60_000;
const FAREWELL = "Sua sessão de atendimento foi encerrada por inatividade. Caso precise de algo, é só mandar um 'Oi'!";

/** One turn at a time in each conversation, the greeting included. */
const processingConversations = new Set<number>();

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
  const [first, ...others] = unansweredOf(conversationId);
  if (!chat || !first || chat.status === 'resolved') return false;
  const isAttended = chat.status !== 'bot' || restaurantService.get()?.aiEnabled === true;

  if (!isGreeted(conversationId)) {
    loggerService.info('ZarnZap', 'Nova conversa detectada. Enviando saudação e cardápio automáticos...');
    await sendGreetingAndMenu(chat, first.id);
    // Where the attendant is switched off, the greeting is no answer: a person must see to it.
    if (isAttended && !goesOn(chat)) markAnswered(conversationId, eq(messages.id, first.id));
    return isAttended;
  }
  if (chat.status !== 'bot' || !isAttended) return false;

  const waiting = [first, ...others];
  const texts = await Promise.all(waiting.map((message) => readOut(message.id)));
  const ids = waiting.map(({ id }) => id);
  if (!(await aiService.processMessage(conversationId, texts.join('\n'), ids))) return false;
  transaction(() => ids.forEach((id) => markAnswered(conversationId, eq(messages.id, id))));
  return true;
}

/** "Cadê meu pedido?", "Faltou o refrigerante", "302": no greeting answers that, though their last chat has ended. */
function goesOn({ customerId }: Chat): boolean {
  const ofThem = eq(orders.customerId, customerId);
  const ordered = db.select().from(orders).where(ofThem).orderBy(desc(orders.id)).limit(1).get();
  const asked = db
    .select({ at: max(messages.sentAt) })
    .from(messages)
    .innerJoin(conversations, eq(conversations.id, messages.conversationId))
    .where(and(eq(conversations.customerId, customerId), eq(messages.direction, 'out'), eq(messages.sentBy, 'human')))
    .get();
  const isWithin = (limitMs: number, time: string | null | undefined) => passedSince(parseUtc(time ?? '')) < limitMs;
  return isWithin(ORDER_IN_MIND_MS, ordered?.createdAt) || isWithin(QUESTION_IN_MIND_MS, asked?.at);
}

async function readOut(messageId: number): Promise<string> {
  await arriving.get(messageId);
  return wordsOf(db.select().from(messages).where(eq(messages.id, messageId)).get()!);
}

const waitingIn = (conversationId: number) =>
  db
    .select({ id: messages.id, sentAt: messages.sentAt })
    .from(messages)
    .where(and(eq(messages.conversationId, conversationId), eq(messages.awaitsAnswer, true)))
    .orderBy(asc(messages.id))
    .all();

const stillStands = ({ sentAt }: { sentAt: string }) => passedSince(parseUtc(sentAt)) < STANDS_FOR_MS;

const unansweredOf = (conversationId: number) => waitingIn(conversationId).filter(stillStands);

/** Whoever gives a chat back has seen what is too old for the attendant, and needn't be called for it again. */
export function dropOld(conversationId: number): void {
  for (const message of waitingIn(conversationId)) {
    if (!stillStands(message)) markAnswered(conversationId, eq(messages.id, message.id));
  }
}

/** Whom the program left without an answer when it ended, or when WhatsApp went away. */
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

/** Ends what a customer has left, and calls a person where nobody has answered. */
export async function checkInactivity(): Promise<void> {
  // While WhatsApp is away, customers can't write.
  if (whatsappService.getStatus() !== 'CONNECTED') return;
  const limitMs = (restaurantService.get()?.aiTimeoutMinutes || DEFAULT_TIMEOUT_MINUTES) * 60_000;
  for (const id of idleFor(limitMs)) {
    const chat = findChat(id);
    // Much has happened since the first of them.
    if (chat?.status !== 'bot' || processingConversations.has(id)) continue;
    await settle(chat);
  }
}

const idleFor = (limitMs: number): number[] =>
  db
    .select({ id: conversations.id, said: conversations.lastMessageAt, done: aiSessions.lastActivityAt })
    .from(conversations)
    .leftJoin(aiSessions, eq(aiSessions.conversationId, conversations.id))
    .where(
      and(
        eq(conversations.status, 'bot'),
        eq(conversations.provider, 'whatsapp'),
        isNotNull(conversations.lastMessageAt),
      ),
    )
    .all()
    .filter(({ said, done }) => [said, done].every((time) => !time || passedSince(parseUtc(time)) > limitMs))
    .map(({ id }) => id);

async function settle(chat: Chat): Promise<void> {
  if (waitingIn(chat.id).length > 0) return transaction(() => handOver(chat, 'unanswered'));

  loggerService.info('AI', `Encerrando a conversa ${chat.id} por inatividade`);
  const { cart, state } = getSession(chat.id);
  // A cart may be the one of an order that was placed.
  const hasBegunAnother = cart.length > 0 && !state.orderData?.orderId;
  const hasOrdered = db.select({ id: orders.id }).from(orders).where(eq(orders.conversationId, chat.id)).get();
  // First: whatever they write from now on begins a new conversation.
  transaction(() => {
    setStatus(chat.id, 'resolved');
    clearSession(chat.id);
  });
  const isRecent = passedSince(parseUtc(chat.lastMessageAt ?? '')) < STANDS_FOR_MS;
  if ((hasOrdered && !hasBegunAnother) || !isRecent) return;
  try {
    await sendMessage(addressOf(chat), FAREWELL);
    keepSent(chat.id, { content: FAREWELL, sentBy: 'bot' });
  } catch (error) {
    loggerService.warn('AI', 'A despedida não pôde ser enviada', error);
  }
}
