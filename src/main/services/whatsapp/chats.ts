import { afterCommit, db, transaction } from '@main/db';
import { announce } from '@main/events';
import type { Message } from '@shared/channels/conversations';
import { conversations, customers, messages } from '@shared/db/schema';
import type { Customer } from '@shared/types/records';
import type { ConversationStatus, HandOverReason, MessageSender, MessageType } from '@shared/types/values';
import { and, asc, eq, getTableColumns, ne } from 'drizzle-orm';

import { markGreeted } from '../ai/session';

const {
  externalId: _externalId,
  awaitsAnswer: _awaitsAnswer,
  isForStaff: _isForStaff,
  isReadByStaff: _isReadByStaff,
  ...columns
} = getTableColumns(messages);

/** The columns of a message that the screens get. */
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

/** The chat in which the customer's next message is stored. Undefined if that message will begin a new chat. */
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

/** Where answers are sent: to the WhatsApp address that the customer last wrote from, or to their phone number. */
export const addressOf = ({ externalId, customer }: Chat): string => externalId ?? customer.phone;

export interface SentMessage {
  content: string;
  sentBy: MessageSender;
  type?: MessageType;
  mediaPath?: string;
}

/** Stores a message that was sent to a customer, and shows it on the screens. */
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
        // Once staff have answered, the reason why they were called is out of date.
        ...(sent.sentBy === 'human' && { handOverReason: null }),
      })
      .where(eq(conversations.id, conversationId))
      .returning()
      .get();
    if (sent.sentBy === 'human') {
      markGreeted(conversationId); // or else the AI attendant would greet the customer in the middle of a conversation
      if (!findOpenChat(customerId)) setStatus(conversationId, 'active');
    }
    afterCommit(() => announce('message:received', message));
    return message;
  });
}

/** Call it when staff begin or reopen a chat: the customer's reply then goes to them, not to the AI attendant. */
export function reopen(conversationId: number): void {
  markGreeted(conversationId);
  setStatus(conversationId, 'active');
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
