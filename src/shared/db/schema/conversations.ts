import { integer, real, sqliteTable, text } from 'drizzle-orm/sqlite-core';

import {
  CONVERSATION_STATUSES,
  HAND_OVER_REASONS,
  MESSAGE_DIRECTIONS,
  MESSAGE_SENDERS,
  MESSAGE_TYPES,
} from '../../types/values';
import { now } from './now';

export const customers = sqliteTable('customers', {
  id: integer().primaryKey({ autoIncrement: true }),
  name: text().notNull().default(''),
  phone: text().notNull().unique(),
  birthday: text(),
  addresses: text().notNull().default('[]'),
  notes: text(),
  tags: text().notNull().default('[]'),
  vip: integer({ mode: 'boolean' }).notNull().default(false),
  blocked: integer({ mode: 'boolean' }).notNull().default(false),
  blockReason: text('block_reason'),
  totalOrders: integer('total_orders').notNull().default(0),
  totalSpent: real('total_spent').notNull().default(0),
  createdAt: text('created_at').notNull().default(now),
  updatedAt: text('updated_at').notNull().default(now),
});

export const conversations = sqliteTable('conversations', {
  id: integer().primaryKey({ autoIncrement: true }),
  customerId: integer('customer_id')
    .notNull()
    .references(() => customers.id),
  status: text({ enum: CONVERSATION_STATUSES }).notNull().default('bot'),
  /** Why staff were called to this chat. Reset to null when staff answer, or when the AI attendant takes over again. */
  handOverReason: text('hand_over_reason', { enum: HAND_OVER_REASONS }),
  provider: text().notNull().default('whatsapp'),
  /** The WhatsApp address that the customer last wrote from. Answers are sent to it. Null if they never wrote. */
  externalId: text('external_id'),
  lastMessageAt: text('last_message_at'),
  /** Chats are sorted by this id, because `lastMessageAt` is wrong if the computer's clock was set back. */
  lastMessageId: integer('last_message_id'),
  unreadCount: integer('unread_count').notNull().default(0),
  createdAt: text('created_at').notNull().default(now),
});

export const messages = sqliteTable('messages', {
  id: integer().primaryKey({ autoIncrement: true }),
  conversationId: integer('conversation_id')
    .notNull()
    .references(() => conversations.id),
  direction: text({ enum: MESSAGE_DIRECTIONS }).notNull(),
  content: text().notNull(),
  type: text({ enum: MESSAGE_TYPES }).notNull().default('text'),
  mediaPath: text('media_path'),
  sentAt: text('sent_at').notNull().default(now),
  /** Not used. */
  readAt: text('read_at'),
  sentBy: text('sent_by', { enum: MESSAGE_SENDERS }).notNull().default('human'),
  /** WhatsApp's id of a customer's message. It is unique, so a message that WhatsApp delivers twice is stored once. */
  externalId: text('external_id').unique(),
  /** True for a customer's message that neither the AI attendant nor the staff have answered yet. */
  awaitsAnswer: integer('awaits_answer', { mode: 'boolean' }).notNull().default(false),
  /** True if the message was left to staff because the AI attendant was off. It stays true after they have answered. */
  isForStaff: integer('is_for_people', { mode: 'boolean' }).notNull().default(false),
  /**
   * True once staff have read a message that was left to them (`isForStaff`). For all other messages it stays false.
   */
  isReadByStaff: integer('is_seen_to', { mode: 'boolean' }).notNull().default(false),
});

export const aiSessions = sqliteTable('ai_sessions', {
  id: integer().primaryKey({ autoIncrement: true }),
  conversationId: integer('conversation_id')
    .notNull()
    .unique()
    .references(() => conversations.id),
  state: text().notNull().default('{}'),
  cart: text().notNull().default('[]'),
  lastActivityAt: text('last_activity_at').notNull().default(now),
});

export const aiUsageLogs = sqliteTable('ai_usage_logs', {
  id: integer().primaryKey({ autoIncrement: true }),
  sessionId: integer('session_id').references(() => aiSessions.id),
  inputTokens: integer('input_tokens').notNull(),
  outputTokens: integer('output_tokens').notNull(),
  totalTokens: integer('total_tokens').notNull(),
  model: text(),
  createdAt: text('created_at').notNull().default(now),
});

export const aiMonthlyStats = sqliteTable('ai_monthly_stats', {
  id: integer().primaryKey({ autoIncrement: true }),
  month: integer().notNull(),
  year: integer().notNull(),
  inputTokens: integer('input_tokens').notNull().default(0),
  outputTokens: integer('output_tokens').notNull().default(0),
  messagesCount: integer('messages_count').notNull().default(0),
  lastSyncAt: text('last_sync_at'),
  updatedAt: text('updated_at').notNull().default(now),
});
