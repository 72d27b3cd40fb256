/*
 * Who answers a WhatsApp chat: the AI attendant or the staff? The chat's `status` says it:
 * - `bot`: the AI attendant. While it is switched off, staff answer.
 * - `transferred`: staff, who were called and haven't answered yet.
 * - `active`: staff, who have taken the chat over or begun it.
 * - `resolved`: nobody. The customer's next message begins a new chat.
 */

import { afterCommit, db, transaction } from '@main/db';
import { isAmong } from '@main/db/conditions';
import { readSetting } from '@main/db/settings';
import { passedSince, steadyNow } from '@main/utils/clock';
import { conversations, messages } from '@shared/db/schema';
import type { ConversationStatus, HandOverReason } from '@shared/types/values';
import { parseUtc } from '@shared/utils/dates';
import { plain } from '@shared/utils/search';
import { and, asc, desc, eq, exists, gt, inArray, lt, lte, or, type SQL, sql } from 'drizzle-orm';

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
  // The message is from before a backup was restored. It may have been answered already, but the backup doesn't contain
  // that answer.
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

export function returnUnattendedChat({ id, handOverReason }: Chat, isAttendantBack: boolean): void {
  const canAnswerAgain = handOverReason === 'late' || (isAttendantBack && handOverReason === 'unread');
  if (canAnswerAgain) setStatus(id, 'bot');
}

/**
 * True if nothing is unread and the chat has long been silent. The AI attendant can then answer the customer's next
 * message.
 */
export const isAbandoned = ({ unreadCount, lastMessageAt }: Omit<Chat, 'customer'>): boolean =>
  unreadCount === 0 && passedSince(parseUtc(lastMessageAt ?? '')) > NEW_CHAT_AFTER_MS;

const awaitingMessages = (conversationId: number) =>
  db
    .select({
      id: messages.id,
      sentAt: messages.sentAt,
      isForStaff: messages.isForStaff,
      isReadByStaff: messages.isReadByStaff,
    })
    .from(messages)
    .where(and(eq(messages.conversationId, conversationId), eq(messages.awaitsAnswer, true)))
    .orderBy(asc(messages.id))
    .all();

export const isRecent = ({ sentAt }: { sentAt: string }): boolean => passedSince(parseUtc(sentAt)) < OLDEST_ANSWERED_MS;

/** The unanswered messages of the last hour, oldest first, including those that are for the staff. */
export const recentUnanswered = (conversationId: number) => awaitingMessages(conversationId).filter(isRecent);

export function mayAttendantAnswer(
  id: number,
  messageIds: number[],
  expectedStatus: ConversationStatus = 'bot',
): boolean {
  if (statusOf(id) !== expectedStatus || !isAttendantOn()) return false;
  const left = db
    .select({ id: messages.id })
    .from(messages)
    .where(and(isAmong(messages.id, messageIds), eq(messages.awaitsAnswer, true), eq(messages.isForStaff, false)));
  return left.all().length === messageIds.length;
}

/** The ids of the unanswered messages that are for the staff, and that staff haven't read. Oldest first. */
export const unreadForStaff = (conversationId: number): number[] =>
  awaitingMessages(conversationId).flatMap(({ id, isForStaff, isReadByStaff }) =>
    isForStaff && !isReadByStaff ? id : [],
  );

/** True if the customer's last message was for the staff. With `beforeId`, only messages with a smaller id count. */
export const wasLeftToStaff = (conversationId: number, beforeId = Number.MAX_SAFE_INTEGER): boolean =>
  db
    .select({ isForStaff: messages.isForStaff })
    .from(messages)
    .where(and(eq(messages.conversationId, conversationId), eq(messages.direction, 'in'), lt(messages.id, beforeId)))
    .orderBy(desc(messages.id))
    .get()?.isForStaff === true;

/** The AI attendant gives a chat at most 40 answers in ten minutes. A customer who gets more is probably a robot. */
const MOST_ANSWERS = 40;
const COUNTED_FOR_MS = 10 * 60_000;

/** How many answers the AI attendant has given to each WhatsApp address, and since when they are counted. */
const answerCounts = new Map<string, { since: number; count: number }>();

/** Counts an answer, and returns true after too many: the customer is probably a robot that would never stop. */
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

export function handOver({ id, status, customer }: Chat, reason: HandOverReason, text = HAND_OVER_TEXTS[reason]): void {
  const keepsReason = status === 'transferred' && reason === 'late';
  if (status !== 'active' && !keepsReason) setStatus(id, 'transferred', reason);
  afterCommit(() => notificationsService.notifyHandOver(id, customer.name || customer.phone, text));
}

export const unansweredChats = (which?: SQL) =>
  db
    .selectDistinct({ id: messages.conversationId })
    .from(messages)
    .where(and(sql`${messages.awaitsAnswer} AND NOT ${messages.isReadByStaff}`, which));

export const isUnanswered = (conversationId: number): boolean =>
  unansweredChats(eq(messages.conversationId, conversationId)).get() !== undefined;

export function callStaffIfUnanswered(chat: Chat): boolean {
  if (!isUnanswered(chat.id)) return false;
  const isOwedByAttendant = awaitingMessages(chat.id).some(({ isForStaff }) => !isForStaff);
  transaction(() => handOver(chat, isOwedByAttendant ? 'unanswered' : 'unread'));
  return true;
}

/** Called when the AI attendant was switched off: staff must now answer the messages that it hasn't answered. */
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
 * Marks these messages as answered by the AI attendant. If staff were called only because nobody had answered yet, the
 * attendant gets the chat back.
 */
export function noteAnswered(id: number, messageIds: number[]): void {
  // If `isForStaff` stayed true, the AI attendant would later empty the customer's cart.
  markAwaiting(id, { awaitsAnswer: false, isForStaff: false }, isAmong(messages.id, messageIds));
  // Also mark earlier messages as answered, because the AI model has seen them. Leave out those that staff have read
  // and will answer.
  const lastId = messageIds.at(-1) ?? 0;
  markAnswered(id, and(lte(messages.id, lastId), eq(messages.isReadByStaff, false)));
  const { status, handOverReason } = findChat(id) ?? {};
  const hasNewMessage = awaitingMessages(id).some((message) => message.id > lastId);
  if (status === 'transferred' && handOverReason === 'unanswered' && !hasNewMessage) setStatus(id, 'bot');
}

export function concernsStaff(): SQL | undefined {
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
