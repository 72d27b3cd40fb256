import type { messages } from '../db/schema';

export interface ConversationsChannels {}

export interface ConversationsEvents {
  /** A message was stored, from the customer or to them. */
  'message:received': typeof messages.$inferSelect;
}
