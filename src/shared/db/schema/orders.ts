import { integer, primaryKey, real, sqliteTable, text } from 'drizzle-orm/sqlite-core';

import {
  DISPUTE_EVENT_SOURCES,
  DISPUTE_STATUSES,
  INTEGRATION_PROVIDERS,
  INTEGRATION_STATUSES,
  ORDER_SOURCES,
  ORDER_STATUSES,
  ORDER_TYPES,
  OUTBOX_KINDS,
  PAYMENT_STATUSES,
} from '../../types/values';
import { cashSessions } from './cash';
import { conversations, customers } from './conversations';
import { products } from './menu';
import { now } from './now';
import { waiters } from './restaurant';

export const orders = sqliteTable('orders', {
  id: integer().primaryKey({ autoIncrement: true }),
  source: text({ enum: ORDER_SOURCES }).notNull(),
  isAi: integer('is_ai', { mode: 'boolean' }).notNull().default(false),
  customerId: integer('customer_id').references(() => customers.id),
  conversationId: integer('conversation_id').references(() => conversations.id),
  waiterId: integer('waiter_id').references(() => waiters.id),
  externalId: text('external_id'),
  externalStatus: text('external_status'),
  externalCustomerName: text('external_customer_name'),
  externalCustomerPhone: text('external_customer_phone'),
  status: text({ enum: ORDER_STATUSES }).notNull().default('new'),
  orderType: text('order_type', { enum: ORDER_TYPES }).notNull().default('delivery'),
  tableNumber: integer('table_number'),
  subtotal: real().notNull().default(0),
  discount: real().notNull().default(0),
  deliveryFee: real('delivery_fee').notNull().default(0),
  serviceFee: real('service_fee').notNull().default(0),
  total: real().notNull().default(0),
  paymentMethod: text('payment_method'),
  paymentStatus: text('payment_status', { enum: PAYMENT_STATUSES }).notNull().default('pending'),
  /**
   * The amount that was paid online, in reais, if the customer pays the rest on delivery. Otherwise 0, even if
   * everything was paid online.
   */
  paidOnline: real('paid_online').notNull().default(0),
  changeFor: real('change_for'),
  pickupCode: text('pickup_code'),
  customerDocument: text('customer_document'),
  orderTiming: text('order_timing'),
  deliveryDateTime: text('delivery_date_time'),
  paymentDetails: text('payment_details'),
  deliveryObservations: text('delivery_observations'),
  additionalFees: real('additional_fees').notNull().default(0),
  benefits: real().notNull().default(0),
  benefitsDetails: text('benefits_details'),
  addressSnapshot: text('address_snapshot'),
  notes: text(),
  cancelReason: text('cancel_reason'),
  estimatedTimeMin: integer('estimated_time_min'),
  printed: integer({ mode: 'boolean' }).notNull().default(false),
  itemCancelledAlert: integer('item_cancelled_alert', { mode: 'boolean' }).notNull().default(false),
  externalCancellationRequested: integer('external_cancellation_requested', { mode: 'boolean' })
    .notNull()
    .default(false),
  externalCancellationReason: text('external_cancellation_reason'),
  externalCancellationDisputeId: text('external_cancellation_dispute_id'),
  handshakeValidationType: text('handshake_validation_type'),
  createdAt: text('created_at').notNull().default(now),
  updatedAt: text('updated_at').notNull().default(now),
  confirmedAt: text('confirmed_at'),
  readyAt: text('ready_at'),
  deliveringAt: text('delivering_at'),
  deliveredAt: text('delivered_at'),
  cashSessionId: integer('cash_session_id').references(() => cashSessions.id),
  /** An id that the screen gives to each new sale. A retry sends the same id, so the sale is stored only once. */
  requestId: text('request_id').unique(),
  /**
   * True if this row is a payment for part of a table's bill, not an order. Don't count its dishes as sold: they are
   * already counted in the table's orders.
   */
  isBillPayment: integer('is_bill_payment', { mode: 'boolean' }).notNull().default(false),
  /**
   * True if the guests paid before the food was ready. The order then counts as delivered, but the kitchen still cooks
   * it.
   */
  isPaidAhead: integer('is_paid_ahead', { mode: 'boolean' }).notNull().default(false),
  /** If several orders were paid together, the id of the first one. The first order itself has null. */
  paymentId: integer('payment_id'),
});

export const orderItems = sqliteTable('order_items', {
  id: integer().primaryKey({ autoIncrement: true }),
  orderId: integer('order_id')
    .notNull()
    .references(() => orders.id, { onDelete: 'cascade' }),
  productId: integer('product_id').references(() => products.id),
  productName: text('product_name').notNull(),
  unitPrice: real('unit_price').notNull(),
  quantity: integer().notNull().default(1),
  subtotal: real().notNull(),
  notes: text(),
  paidQuantity: real('paid_quantity').notNull().default(0),
  cancelledQuantity: real('cancelled_quantity').notNull().default(0),
  cancelReason: text('cancel_reason'),
});

export const orderItemExtras = sqliteTable('order_item_extras', {
  id: integer().primaryKey({ autoIncrement: true }),
  orderItemId: integer('order_item_id')
    .notNull()
    .references(() => orderItems.id, { onDelete: 'cascade' }),
  extraName: text('extra_name').notNull(),
  extraPrice: real('extra_price').notNull().default(0),
  quantity: integer().notNull().default(1),
});

/** What must still be sent or printed for orders. Finished rows are deleted. */
export const outbox = sqliteTable('outbox', {
  id: integer().primaryKey({ autoIncrement: true }),
  orderId: integer('order_id')
    .notNull()
    .references(() => orders.id, { onDelete: 'cascade' }),
  kind: text({ enum: OUTBOX_KINDS }).notNull(),
  /** The order's status when this row was added. A row of the kind `status` sends this status to the marketplace. */
  status: text({ enum: ORDER_STATUSES }).notNull(),
  attempts: integer().notNull().default(0),
  notedAt: integer('noted_at').notNull(),
  /** When the next attempt is due, in milliseconds since 1970. 0 means at once. */
  dueAt: integer('due_at').notNull().default(0),
  /**
   * When printing or sending began. After a crash, a paper whose printing had begun isn't printed again, because the
   * kitchen might cook the dishes twice.
   */
  startedAt: integer('started_at'),
});

export const orderDisputes = sqliteTable('order_disputes', {
  id: integer().primaryKey({ autoIncrement: true }),
  externalDisputeId: text('external_dispute_id').notNull().unique(),
  orderId: text('order_id').notNull(),
  action: text().notNull(),
  status: text({ enum: DISPUTE_STATUSES }).notNull().default('PENDING'),
  message: text(),
  alternatives: text(),
  metadata: text(),
  timeoutAction: text('timeout_action'),
  expiresAt: text('expires_at'),
  createdAt: text('created_at').notNull().default(now),
  updatedAt: text('updated_at').notNull().default(now),
  acknowledged: integer({ mode: 'boolean' }).notNull().default(false),
});

export const orderDisputeEvents = sqliteTable('order_dispute_events', {
  id: integer().primaryKey({ autoIncrement: true }),
  disputeId: integer('dispute_id')
    .notNull()
    .references(() => orderDisputes.id, { onDelete: 'cascade' }),
  source: text({ enum: DISPUTE_EVENT_SOURCES }).notNull(),
  status: text({ enum: DISPUTE_STATUSES }).notNull(),
  message: text(),
  metadata: text(),
  createdAt: text('created_at').notNull().default(now),
});

/** Marketplace events that were already processed. If one arrives again, it is only acknowledged. */
export const handledEvents = sqliteTable(
  'handled_events',
  {
    provider: text({ enum: INTEGRATION_PROVIDERS }).notNull(),
    eventId: text('event_id').notNull(),
    /** When the event was processed, in milliseconds since 1970. */
    handledAt: integer('handled_at').notNull(),
  },
  (table) => [primaryKey({ columns: [table.provider, table.eventId] })],
);

export const integrations = sqliteTable('integrations', {
  id: integer().primaryKey({ autoIncrement: true }),
  provider: text({ enum: INTEGRATION_PROVIDERS }).notNull(),
  clientId: text('client_id'),
  clientSecret: text('client_secret'),
  merchantId: text('merchant_id'),
  status: text({ enum: INTEGRATION_STATUSES }).notNull().default('inactive'),
  accessToken: text('access_token'),
  refreshToken: text('refresh_token'),
  tokenExpiresAt: text('token_expires_at'),
  lastSyncAt: text('last_sync_at'),
  lastError: text('last_error'),
  settings: text().notNull().default('{}'),
  createdAt: text('created_at').notNull().default(now),
  updatedAt: text('updated_at').notNull().default(now),
});
