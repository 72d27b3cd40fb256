import { setTimeout as wait } from 'node:timers/promises';

import { transaction } from '@main/db';
import { steadyNow } from '@main/utils/clock';
import { isRefusal } from '@main/utils/errors';
import { messages } from '@shared/db/schema';
import { lte } from 'drizzle-orm';

import { addressOf, type Chat, keepSent } from './chats';
import { NOT_CONNECTED } from './client';
import { newMessageId, sendText } from './sending';
import { whatsappService } from './whatsapp.service';
import { markAnswered, noteAnswered, OLDEST_ANSWERED_MS } from './who-answers';

const FIRST_PAUSE_MS = 500;
const LONGEST_PAUSE_MS = 15_000;

/**
 * Calls `send`, and retries for up to an hour while WhatsApp can't be reached. Returns undefined once `isWanted` is
 * false.
 */
export async function sendWhenReachable<Result>(
  send: (id: string) => Promise<Result>,
  isWanted: () => boolean = () => true,
): Promise<Result | undefined> {
  // All attempts use this id, so that the customer gets the message only once.
  const id = newMessageId();
  const until = steadyNow() + OLDEST_ANSWERED_MS;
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
 * Sends a text of the AI attendant, unless `isWanted` returns false right before the text is sent. `answeredIds` are
 * the customer's messages that the text answers.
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
      noteAnswered(chat.id, answeredIds);
    });
  }, isWanted);
}

/**
 * For each chat, a promise that settles when the staff's answer is sent. The AI attendant waits for it before it
 * answers.
 */
const sentByStaff = new Map<number, Promise<void>>();

/**
 * Sends a staff member's answer, then marks the customer's earlier messages as answered. Messages that arrive while it
 * is being sent stay unanswered.
 */
export async function answerAsStaff({ id, lastMessageId }: Chat, send: () => Promise<void>): Promise<void> {
  const sent = send().then(() => markAnswered(id, lte(messages.id, lastMessageId ?? 0)));
  sentByStaff.set(id, sent);
  try {
    await sent;
  } finally {
    if (sentByStaff.get(id) === sent) sentByStaff.delete(id);
  }
}

/** Resolves when staff's message to this chat is sent, or has failed. Undefined if they aren't sending one. */
export const untilStaffHaveSent = (conversationId: number): Promise<void> | undefined =>
  sentByStaff.get(conversationId)?.catch(() => undefined);
