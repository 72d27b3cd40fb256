import type { conversations, messages } from '../db/schema';
import type { Outcome } from '../types/outcome';

export type Message = typeof messages.$inferSelect;

export interface ConversationEntry extends Pick<
  typeof conversations.$inferSelect,
  'id' | 'customerId' | 'status' | 'unreadCount' | 'lastMessageAt' | 'provider' | 'externalId'
> {
  customerName: string | null;
  customerPhone: string | null;
}

export interface ConversationsChannels {
  /** The latest message first. */
  'conversations:list': () => ConversationEntry[];
  /** The last 50, in the order in which they were sent. */
  'conversations:getMessages': (request: { conversationId: number }) => Message[];
  'conversations:sendMessage': (message: { conversationId: number; content: string }) => Outcome;
  'conversations:sendMedia': (media: {
    conversationId: number;
    base64: string;
    fileName: string;
    mimetype: string;
    caption: string;
  }) => Outcome;
  'conversations:markAsRead': (conversationId: number) => Outcome;
  'conversations:transferToHuman': (conversationId: number) => Outcome;
  'conversations:returnToBot': (conversationId: number) => Outcome;
  'conversations:resolve': (conversationId: number) => Outcome;
  /** Refused by a failure whose message is for the user. */
  'conversations:start': (contact: { phone: string; name: string }) => { id: number };
  /** Deletes what is older than the period; a backup comes first. */
  'conversations:clear': (request: { period: 'all' | '7days' | '30days' }) => Outcome<{ deletedCount: number }>;
}

export interface ConversationsEvents {
  /** A message was stored, from the customer or to them. */
  'message:received': Message;
}
