/*
 * Who answers a WhatsApp chat: the AI attendant or the staff? This file holds the rules.
 *
 * The chat's `status` names who answers:
 * - `bot`: the attendant, while it is switched on. While it is off, staff answer.
 * - `transferred`: the staff. They were called and haven't answered yet. `handOverReason` says why they were called.
 *   With some reasons, the customer's next message gives the chat back to the attendant (see `returnUnattendedChat`).
 * - `active`: the staff. They have taken the chat over, or begun it.
 * - `resolved`: nobody. The customer's next message begins a new chat.
 *
 * Each of the customer's messages has three flags:
 * - `awaitsAnswer`: nobody has answered it yet.
 * - `isForStaff`: staff must answer it, because the attendant was off. The flag is cleared if staff give the chat back
 *   to the attendant.
 * - `isReadByStaff`: staff have read a message that is for them, so they needn't be called to it.
 *
 * Example:
 * 1. The attendant is off, and Bia writes "Abrem hoje?". The message has the flags `awaitsAnswer` and `isForStaff`.
 * 2. Nobody reads it for 15 minutes. Staff are called, and the chat's status changes from `bot` to `transferred`.
 * 3. The attendant is switched on, and Bia writes "1 Pizza". Staff haven't taken the chat over, so the attendant gets
 *    it back: the status is `bot` again, and the attendant answers Bia.
 */

import { afterCommit, db, transaction } from '@main/db';
import { isAmong } from '@main/db/conditions';
import { readSetting } from '@main/db/settings';
import { passedSince, steadyNow } from '@main/utils/clock';
import { conversations, messages } from '@shared/db/schema';
import type { ConversationStatus, HandOverReason } from '@shared/types/values';
import { parseUtc } from '@shared/utils/dates';
import { plain } from '@shared/utils/search';
import { and, asc, desc, eq, exists, gt, inArray, lt, or, type SQL, sql } from 'drizzle-orm';

import { notificationsService } from '../notification.service';
import { restaurantService } from '../restaurant.service';
import { addressOf, type Chat, findChat, setStatus, statusOf } from './chats';

/** The AI attendant answers messages up to this age. Older ones are for the staff. */
export const OLDEST_ANSWERED_MS = 60 * 60_000;

/** After this much silence, the customer's next message begins a new chat if the old one has no unread messages. */
const NEW_CHAT_AFTER_MS = 12 * 60 * 60_000;

const isAttendantOn = (): boolean => restaurantService.get()?.aiEnabled === true;

/** The greeting tells customers to write these words if they want their data deleted. */
const FORGET_ME = 'excluir meus dados';

/** True if a message is too old for the AI attendant: it must not accept an order from last night. */
export const isTooOld = (writtenAt: number, now: Date): boolean => now.getTime() - writtenAt > OLDEST_ANSWERED_MS;

/** Why staff must answer a new message, even if the AI attendant is on. Undefined if the attendant may answer it. */
export function reasonToCallStaff(text: string, writtenAt: number, now: Date): HandOverReason | undefined {
  if (plain(text.trim()) === FORGET_ME) return 'forget';
  if (isTooOld(writtenAt, now)) return 'late';
  // A backup was restored after this message was written. The answer to the message may be missing in the backup, and
  // the AI attendant would answer a second time.
  if (writtenAt <= readSetting('backup_restored_at')) return 'restored';
  return undefined;
}

/** True if the AI attendant is on, and was on already when the customer wrote. */
export function wasAttendantOn(writtenAt: number, now: Date): boolean {
  const onSince = readSetting('attendant_on_since');
  // `onSince` is in the future if the computer's clock was set back. It then can't be compared with `writtenAt` and is
  // ignored.
  return isAttendantOn() && (writtenAt >= onSince || onSince > now.getTime());
}

/**
 * Called when the customer writes a new message. Gives the chat back to the AI attendant in two cases:
 * - 'late': staff were called because an earlier message was too old for the attendant. The new message isn't.
 * - 'unread': a message came while the attendant was off, and staff were called because nobody had read it. Now the
 *   attendant is on again (`isAttended`).
 */
export function returnUnattendedChat({ id, handOverReason }: Chat, isAttended: boolean): void {
  if (handOverReason === 'late' || (isAttended && handOverReason === 'unread')) setStatus(id, 'bot');
}

/**
 * True if all messages of a chat are read and nobody has written for 12 hours. The customer's next message then begins
 * a new chat, so that the AI attendant can answer again.
 */
export const isAbandoned = ({ unreadCount, lastMessageAt }: Omit<Chat, 'customer'>): boolean =>
  unreadCount === 0 && passedSince(parseUtc(lastMessageAt ?? '')) > NEW_CHAT_AFTER_MS;

const awaitingMessages = (conversationId: number) =>
  db
    .select({ id: messages.id, sentAt: messages.sentAt, isForStaff: messages.isForStaff })
    .from(messages)
    .where(and(eq(messages.conversationId, conversationId), eq(messages.awaitsAnswer, true)))
    .orderBy(asc(messages.id))
    .all();

export const isRecent = ({ sentAt }: { sentAt: string }): boolean => passedSince(parseUtc(sentAt)) < OLDEST_ANSWERED_MS;

/** The unanswered messages of the last hour, oldest first, including those that are for the staff. */
export const recentUnanswered = (conversationId: number) => awaitingMessages(conversationId).filter(isRecent);

/**
 * True if the AI attendant may answer these messages. Staff can take over the chat at any time, so check this again
 * right before an answer is sent. `status` is the status that the chat must have: 'transferred' for the attendant's
 * last answer after it has called staff.
 */
export function mayAttendantAnswer(id: number, messageIds: number[], status: ConversationStatus = 'bot'): boolean {
  if (statusOf(id) !== status || !isAttendantOn()) return false;
  const left = db
    .select({ id: messages.id })
    .from(messages)
    .where(and(isAmong(messages.id, messageIds), eq(messages.awaitsAnswer, true), eq(messages.isForStaff, false)));
  return left.all().length === messageIds.length;
}

/** True if the customer's last message was for the staff. With `beforeId`, only messages with a smaller id count. */
export const wasLeftToStaff = (conversationId: number, beforeId = Number.MAX_SAFE_INTEGER): boolean =>
  db
    .select({ isForStaff: messages.isForStaff })
    .from(messages)
    .where(and(eq(messages.conversationId, conversationId), eq(messages.direction, 'in'), lt(messages.id, beforeId)))
    .orderBy(desc(messages.id))
    .get()?.isForStaff === true;

/**
 * The AI attendant gives a customer at most this many answers in ten minutes. Even a customer in a hurry needs only
 * about 20, but a robot would get hundreds.
 */
const MOST_ANSWERS = 40;
const COUNTED_FOR_MS = 10 * 60_000;

/** How many answers the AI attendant has given to each WhatsApp address, and since when they are counted. */
const answerCounts = new Map<string, { since: number; count: number }>();

/**
 * Counts one more answer to this customer. True if there were too many in ten minutes: the customer is probably a
 * robot, and the robot and the AI attendant would never stop answering each other.
 */
export function exceedsAnswerLimit(chat: Chat): boolean {
  const known = answerCounts.get(addressOf(chat));
  const current = known && steadyNow() - known.since < COUNTED_FOR_MS ? known : { since: steadyNow(), count: 0 };
  answerCounts.set(addressOf(chat), current);
  return ++current.count > MOST_ANSWERS;
}

const HAND_OVER_TEXTS: Record<HandOverReason, string> = {
  asked: 'O atendente virtual transferiu a conversa para a equipe.',
  forget: 'O cliente enviou EXCLUIR MEUS DADOS. Use "Excluir Cliente" no perfil dele.',
  late: 'O cliente escreveu enquanto o ZarnFood estava desligado.',
  restored: 'O cliente escreveu antes de um backup ser restaurado. Veja no celular se ele já foi respondido.',
  unanswered: 'O cliente escreveu e ninguém respondeu.',
  unread: 'O cliente escreveu e ninguém leu.',
  failed: 'O atendente virtual não conseguiu responder.',
  endless: 'O atendente virtual já respondeu dezenas de vezes em poucos minutos. O cliente pode ser um robô.',
};

/** Gives the chat to the staff and tells them why. A chat that they have taken over already stays `active`. */
export function handOver({ id, status, customer }: Chat, reason: HandOverReason, text = HAND_OVER_TEXTS[reason]): void {
  // With the reason "late", the AI attendant gets the chat back when the customer writes again. So "late" doesn't
  // replace an earlier reason, for which staff may still be needed.
  const keepsReason = status === 'transferred' && reason === 'late';
  if (status !== 'active' && !keepsReason) setStatus(id, 'transferred', reason);
  afterCommit(() => notificationsService.notifyHandOver(id, customer.name || customer.phone, text));
}

/**
 * The chats that have an unanswered message. A message that came while the AI attendant was off doesn't count once
 * staff have read it, because staff then take care of it.
 */
export const unansweredChats = (which?: SQL) =>
  db
    .selectDistinct({ id: messages.conversationId })
    .from(messages)
    .where(and(sql`${messages.awaitsAnswer} AND NOT ${messages.isReadByStaff}`, which));

export const isUnanswered = (conversationId: number): boolean =>
  unansweredChats(eq(messages.conversationId, conversationId)).get() !== undefined;

export function callStaffIfUnanswered(chat: Chat): boolean {
  if (!isUnanswered(chat.id)) return false;
  transaction(() => handOver(chat, wasLeftToStaff(chat.id) ? 'unread' : 'unanswered'));
  return true;
}

/**
 * Called when the AI attendant was switched off. From now on, staff must answer the messages that it hasn't answered.
 * Staff get a notification for each of these chats that they haven't read.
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

/**
 * Called after the AI attendant has answered. If staff were called meanwhile because the answer was missing, the
 * attendant gets the chat back.
 */
export function returnAnsweredChat(id: number): void {
  const { status, handOverReason } = findChat(id) ?? {};
  if (status === 'transferred' && handOverReason === 'unanswered' && awaitingMessages(id).length === 0)
    setStatus(id, 'bot');
}

/**
 * The SQL condition for the chats whose unread messages are counted on the staff's screens. Those are all open chats,
 * except the ones in which the AI attendant answers every message.
 */
export function hasNewsForStaff(): SQL | undefined {
  const { id, status, unreadCount } = conversations;
  const isLeftToStaff = isAttendantOn()
    ? exists(unansweredChats(and(eq(messages.conversationId, id), eq(messages.isForStaff, true))))
    : undefined;
  return or(inArray(status, ['active', 'transferred']), and(eq(status, 'bot'), gt(unreadCount, 0), isLeftToStaff));
}

export const markReadByStaff = (conversationId: number): void =>
  markAwaiting(conversationId, { isReadByStaff: true }, eq(messages.isForStaff, true));

export const markAnswered = (conversationId: number, which?: SQL): void =>
  markAwaiting(conversationId, { awaitsAnswer: false }, which);

/**
 * Gives a chat back to the AI attendant, which answers the unanswered messages of the last hour. Older ones count as
 * answered, because staff have seen them.
 */
export function returnToAttendant(conversationId: number): void {
  const chat = findChat(conversationId);
  if (chat) answerCounts.delete(addressOf(chat));
  for (const message of awaitingMessages(conversationId)) {
    if (!isRecent(message)) markAnswered(conversationId, eq(messages.id, message.id));
  }
  markAwaiting(conversationId, { isForStaff: false, isReadByStaff: false });
  setStatus(conversationId, 'bot');
}

function markAwaiting(conversationId: number, marks: Partial<typeof messages.$inferInsert>, which?: SQL): void {
  db.update(messages)
    .set(marks)
    .where(and(eq(messages.conversationId, conversationId), eq(messages.awaitsAnswer, true), which))
    .run();
}
