/*
 * Holds the restaurant's own profile and options, the accounts and staff who work with the
 * program, and what is remembered about backups and devices for push messages. `users` and
 * `waiters` are separate lists with no link between them; orders and push subscriptions refer to
 * waiters. No other table module is imported here, so the others can import this one without a
 * cycle.
 */
import { integer, real, sqliteTable, text } from 'drizzle-orm/sqlite-core';

import { STAFF_ROLES, USER_ROLES } from '../../types/values';
import { now } from './now';

/**
 * `openingHours` and `acceptedPayments` hold JSON as plain text, so callers must parse and
 * serialize them themselves. The two messages and `aiPersona` default to an empty string but may
 * also be null.
 */
export const restaurants = sqliteTable('restaurants', {
  id: integer().primaryKey({ autoIncrement: true }),
  name: text().notNull().default(''),
  cnpj: text(),
  phone: text(),
  address: text(),
  addressStreet: text('address_street'),
  addressNumber: text('address_number'),
  addressComplement: text('address_complement'),
  addressNeighborhood: text('address_neighborhood'),
  addressCity: text('address_city'),
  addressState: text('address_state'),
  addressZip: text('address_zip'),
  logoPath: text('logo_path'),
  openingHours: text('opening_hours').notNull().default('{}'),
  welcomeMessage: text('welcome_message').default(''),
  farewellMessage: text('farewell_message').default(''),
  aiEnabled: integer('ai_enabled', { mode: 'boolean' }).notNull().default(false),
  aiPersona: text('ai_persona').default(''),
  aiTimeoutMinutes: integer('ai_timeout_minutes').notNull().default(15),
  deliveryEnabled: integer('delivery_enabled', { mode: 'boolean' }).notNull().default(true),
  minOrderValue: real('min_order_value').notNull().default(0),
  deliveryFee: real('delivery_fee').notNull().default(0),
  deliveryRadiusKm: real('delivery_radius_km').notNull().default(5),
  pixKey: text('pix_key'),
  acceptedPayments: text('accepted_payments').notNull().default('["pix","cash","credit","debit"]'),
  tableCount: integer('table_count').notNull().default(0),
  serviceFeePercent: real('service_fee_percent').notNull().default(0),
  useCashControl: integer('use_cash_control', { mode: 'boolean' }).notNull().default(true),
  createdAt: text('created_at').notNull().default(now),
  updatedAt: text('updated_at').notNull().default(now),
});

/**
 * SQLite compares text by exact case, so `email` values that differ only in capitals count as two
 * accounts.
 */
export const users = sqliteTable('users', {
  id: integer().primaryKey({ autoIncrement: true }),
  name: text().notNull(),
  email: text().notNull().unique(),
  passwordHash: text('password_hash').notNull(),
  role: text({ enum: USER_ROLES }).notNull().default('operator'),
  active: integer({ mode: 'boolean' }).notNull().default(true),
  lastLoginAt: text('last_login_at'),
});

/**
 * Orders refer to this table without a delete rule, so with foreign keys enforced a waiter who has
 * orders can't be deleted. Setting `active` to false keeps the row for them.
 */
export const waiters = sqliteTable('waiters', {
  id: integer().primaryKey({ autoIncrement: true }),
  name: text().notNull(),
  pin: text().notNull(),
  role: text({ enum: STAFF_ROLES }).notNull().default('operator'),
  active: integer({ mode: 'boolean' }).notNull().default(true),
  createdAt: text('created_at').notNull().default(now),
  updatedAt: text('updated_at').notNull().default(now),
});

/**
 * Each key has one row, so saving an existing key needs an update or upsert. Values are text:
 * numbers and booleans must be converted both ways.
 */
export const settings = sqliteTable('settings', {
  key: text().primaryKey(),
  value: text().notNull(),
  updatedAt: text('updated_at').notNull().default(now),
});

/**
 * `numbers` is parsed and serialized by Drizzle, but `$type` is checked only at compile time. The
 * order in each pair matters: `[0, 500]` means a shift of 0 here and 500 in the backup.
 */
export const backupMarks = sqliteTable('backup_marks', {
  id: integer().primaryKey({ autoIncrement: true }),
  mark: text().notNull().unique(),
  numbers: text({ mode: 'json' }).$type<Record<string, [idShiftHere: number, idShiftInBackup: number]>>(),
});

/**
 * A waiter may have several devices, but an endpoint has only one row. If another waiter uses the
 * same device, change `waiterId` in that row, because a second insert fails.
 */
export const pushSubscriptions = sqliteTable('push_subscriptions', {
  id: integer().primaryKey({ autoIncrement: true }),
  waiterId: integer('waiter_id')
    .notNull()
    .references(() => waiters.id, { onDelete: 'cascade' }),
  endpoint: text().notNull().unique(),
  keys: text().notNull(),
  deviceName: text('device_name').notNull().default('Dispositivo'),
  createdAt: text('created_at').notNull().default(now),
  updatedAt: text('updated_at').notNull().default(now),
});
