import type { conversations, messages } from '../db/schema';
import type { Customer } from '../types/records';
import type { ConversationStatus } from '../types/values';

export type Message = Omit<
  typeof messages.$inferSelect,
  'externalId' | 'awaitsAnswer' | 'isForStaff' | 'isReadByStaff'
>;

export interface ConversationEntry extends Pick<
  typeof conversations.$inferSelect,
  'id' | 'customerId' | 'status' | 'unreadCount' | 'lastMessageAt' | 'provider' | 'externalId'
> {
  customerName: string | null;
  customerPhone: string | null;
}

/** Which messages to delete. `all`: all of them. `7days` and `1month`: only those that are older than 7 or 30 days. */
export type HistoryToDelete = 'all' | '7days' | '1month';

export type ConversationFilter = 'all' | 'bot' | 'human' | 'unread' | 'resolved';

export interface ConversationQuery {
  /** A part of the customer's name or phone number. */
  search?: string;
  filter?: ConversationFilter;
  /** The maximum number of chats to return. If it is missing, all chats are returned. */
  limit?: number;
  /** The id of the chat that is open on the screen. This chat is always returned, even if it doesn't match `filter`. */
  openId?: number | null;
}

export interface ConversationsChannels {
  /** Lists chats, the one with the latest message first. */
  'conversations:list': (query?: ConversationQuery) => ConversationEntry[];
  /** Counts the unread messages that staff should read. Messages that the AI attendant answers don't count. */
  'conversations:countUnread': () => number;
  'conversations:get': (
    conversationId: number,
  ) => (typeof conversations.$inferSelect & { customer: Customer | null }) | null;
  /** Returns the chat's last 50 messages, the oldest first. */
  'conversations:getMessages': (request: { conversationId: number }) => Message[];
  /** These two requests resolve when the message is sent. A message that can't be sent isn't stored. */
  'conversations:sendMessage': (message: { conversationId: number; content: string }) => { success: true };
  'conversations:sendMedia': (media: {
    conversationId: number;
    base64: string;
    fileName: string;
    mimetype: string;
    caption?: string;
  }) => { success: true };
  'conversations:markAsRead': (conversationId: number) => { success: true };
  /** Lets staff take over the chat. The AI attendant sends no more answers, not even one that it has already begun. */
  'conversations:transferToHuman': (conversationId: number) => { success: true };
  'conversations:returnToBot': (conversationId: number) => { success: true };
  'conversations:resolve': (conversationId: number) => { success: true };
  /** Returns the id of the chat with this phone number, and creates the chat if needed. */
  'conversations:start': (contact: { phone: string; name?: string }) => { id: number };
  /**
   * Makes a backup, and then deletes the messages that `period` selects. Chats that have no messages left are deleted,
   * too. Customers and orders stay.
   */
  'conversations:clear': (request: { period: HistoryToDelete }) => { success: true; deletedCount: number };
}

export interface ConversationsEvents {
  /** A message from or to a customer was stored. */
  'message:received': Message;
  /** A message's text has changed, for example because a voice note was turned into text. */
  'message:updated': Pick<Message, 'id' | 'type' | 'content'>;
  /** A chat's status has changed, either by staff or automatically. Screens must load the list of chats again. */
  'conversation:updated': { id: number; status: ConversationStatus };
}
