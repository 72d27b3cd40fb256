import type { conversations, messages } from '../db/schema';
import type { Customer } from '../types/records';
import type { ConversationStatus } from '../types/values';

export type Message = Omit<typeof messages.$inferSelect, 'externalId' | 'awaitsAnswer' | 'isForPeople' | 'isSeenTo'>;

export interface ConversationEntry extends Pick<
  typeof conversations.$inferSelect,
  'id' | 'customerId' | 'status' | 'unreadCount' | 'lastMessageAt' | 'provider' | 'externalId'
> {
  customerName: string | null;
  customerPhone: string | null;
}

/** How much of the history stays: nothing, a week or thirty days. */
export type KeptHistory = 'all' | '7days' | '1month';

export type ConversationFilter = 'all' | 'bot' | 'human' | 'unread' | 'resolved';

export interface ConversationQuery {
  /** Part of the customer's name or phone. */
  search?: string;
  filter?: ConversationFilter;
  /** How many at most: there are years of them. */
  limit?: number;
  /** One that is open on the screen is answered too, wherever it would stand. */
  openId?: number | null;
}

export interface ConversationsChannels {
  /** The latest message first. */
  'conversations:list': (query?: ConversationQuery) => ConversationEntry[];
  /** The unread messages that a person should see: those that the attendant answers don't count. */
  'conversations:countUnread': () => number;
  'conversations:get': (
    conversationId: number,
  ) => (typeof conversations.$inferSelect & { customer: Customer | null }) | null;
  /** The last 50, in the order in which they were sent. */
  'conversations:getMessages': (request: { conversationId: number }) => Message[];
  /** These two answer once it was sent. The message itself comes as an event; one that wasn't sent isn't kept. */
  'conversations:sendMessage': (message: { conversationId: number; content: string }) => { success: true };
  'conversations:sendMedia': (media: {
    conversationId: number;
    /** The file's bytes. */
    base64: string;
    fileName: string;
    mimetype: string;
    caption?: string;
  }) => { success: true };
  'conversations:markAsRead': (conversationId: number) => { success: true };
  /** From here on the attendant keeps quiet, also with an answer that it is thinking about. */
  'conversations:transferToHuman': (conversationId: number) => { success: true };
  'conversations:returnToBot': (conversationId: number) => { success: true };
  'conversations:resolve': (conversationId: number) => { success: true };
  /** The phone may be typed in any form. Refused by a failure whose message is for the user. */
  'conversations:start': (contact: { phone: string; name?: string }) => { id: number };
  /** Deletes what is older than the period; a backup comes first. Customers and orders stay. */
  'conversations:clear': (request: { period: KeptHistory }) => { success: true; deletedCount: number };
}

export interface ConversationsEvents {
  /** A message was stored, from the customer or to them. */
  'message:received': Message;
  /** What a voice note says or a picture shows has taken the place of its label, or its customer has deleted it. */
  'message:updated': Pick<Message, 'id' | 'type' | 'content'>;
  /** Whose turn it is has changed without anybody at the chat desk: the list is to be read again. */
  'conversation:updated': { id: number; status: ConversationStatus };
}
