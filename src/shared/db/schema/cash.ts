import { type AnySQLiteColumn, integer, real, sqliteTable, text } from 'drizzle-orm/sqlite-core';

import {
  CASH_CATEGORY_TYPES,
  CASH_MOVEMENT_TYPES,
  CASH_SESSION_STATUSES,
  FINANCIAL_RECORD_STATUSES,
  FINANCIAL_RECORD_TYPES,
} from '../../types/values';
import { now } from './now';
import { orders } from './orders';

/** A shift's sales with one payment method through one channel, such as all Pix payments at the counter. */
export interface ShiftSales {
  method: string;
  source: string;
  total: number;
  count: number;
}

export const cashSessions = sqliteTable('cash_sessions', {
  id: integer().primaryKey({ autoIncrement: true }),
  status: text({ enum: CASH_SESSION_STATUSES }).notNull().default('open'),
  openedAt: text('opened_at').notNull().default(now),
  closedAt: text('closed_at'),
  openedBy: text('opened_by').notNull().default(''),
  openedByUserId: integer('opened_by_user_id'),
  closedBy: text('closed_by'),
  closedByUserId: integer('closed_by_user_id'),
  initialFloat: real('initial_float').notNull().default(0),
  expectedCash: real('expected_cash').notNull().default(0),
  countedCash: real('counted_cash'),
  countedCard: real('counted_card'),
  countedPix: real('counted_pix'),
  difference: real(),
  /** The shift's sales when the drawer was counted. Stored, because cancelling an order later would change the sums. */
  countedSales: text('counted_sales', { mode: 'json' }).$type<ShiftSales[]>(),
  notes: text(),
  reconciledAt: text('reconciled_at'),
  reconciledBy: text('reconciled_by'),
  reconciledByUserId: integer('reconciled_by_user_id'),
  finalCash: real('final_cash'),
  finalCard: real('final_card'),
  finalPix: real('final_pix'),
  finalDifference: real('final_difference'),
  finalNotes: text('final_notes'),
});

export const cashCategories = sqliteTable('cash_categories', {
  id: integer().primaryKey({ autoIncrement: true }),
  name: text().notNull(),
  type: text({ enum: CASH_CATEGORY_TYPES }).notNull().default('expense'),
  parentId: integer('parent_id').references((): AnySQLiteColumn => cashCategories.id),
  showInPos: integer('show_in_pos', { mode: 'boolean' }).notNull().default(false),
  active: integer({ mode: 'boolean' }).notNull().default(true),
  /**
   * True if ZarnFood created this category itself, for entries that it books automatically, such as a marketplace's
   * payouts.
   */
  automatic: integer({ mode: 'boolean' }).notNull().default(false),
  createdAt: text('created_at').notNull().default(now),
});

export const cashMovements = sqliteTable('cash_movements', {
  id: integer().primaryKey({ autoIncrement: true }),
  sessionId: integer('session_id')
    .notNull()
    .references(() => cashSessions.id),
  type: text({ enum: CASH_MOVEMENT_TYPES }).notNull(),
  amount: real().notNull(),
  paymentMethod: text('payment_method'),
  description: text(),
  orderId: integer('order_id').references(() => orders.id),
  createdBy: text('created_by').notNull().default(''),
  createdAt: text('created_at').notNull().default(now),
  categoryId: integer('category_id').references(() => cashCategories.id),
  cancelled: integer({ mode: 'boolean' }).notNull().default(false),
  cancelReason: text('cancel_reason'),
  /**
   * An id that the screen gives to each new movement. A retry sends the same id, so the movement is recorded only once.
   */
  requestId: text('request_id').unique(),
  /** For a refund that settled a dispute: the dispute's id at the marketplace. Otherwise null. */
  disputeId: text('dispute_id'),
});

export const financialRecords = sqliteTable('financial_records', {
  id: integer().primaryKey({ autoIncrement: true }),
  type: text({ enum: FINANCIAL_RECORD_TYPES }).notNull(),
  description: text().notNull(),
  amount: real().notNull(),
  netAmount: real('net_amount').notNull(),
  dueDate: text('due_date').notNull(),
  paymentDate: text('payment_date'),
  status: text({ enum: FINANCIAL_RECORD_STATUSES }).notNull().default('pending'),
  categoryId: integer('category_id').references(() => cashCategories.id),
  integrationId: text('integration_id'),
  createdAt: text('created_at').notNull().default(now),
  updatedAt: text('updated_at').notNull().default(now),
});

export const financialRecordItems = sqliteTable('financial_record_items', {
  id: integer().primaryKey({ autoIncrement: true }),
  recordId: integer('record_id')
    .notNull()
    .references(() => financialRecords.id, { onDelete: 'cascade' }),
  orderId: integer('order_id').references(() => orders.id),
  grossAmount: real('gross_amount').notNull(),
  commissionFee: real('commission_fee').notNull().default(0),
  onlinePaymentFee: real('online_payment_fee').notNull().default(0),
  anticipationFee: real('anticipation_fee').notNull().default(0),
  netAmount: real('net_amount').notNull(),
  createdAt: text('created_at').notNull().default(now),
});
