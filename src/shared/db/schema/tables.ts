import { integer, real, sqliteTable, text } from 'drizzle-orm/sqlite-core';

import { TABLE_SHAPES, TABLE_STATUSES } from '../../types/values';
import { now } from './now';

export const tables = sqliteTable('tables', {
  id: integer().primaryKey({ autoIncrement: true }),
  number: integer().notNull().unique(),
  label: text(),
  seats: integer().notNull().default(4),
  posX: real('pos_x').notNull().default(0),
  posY: real('pos_y').notNull().default(0),
  status: text({ enum: TABLE_STATUSES }).notNull().default('available'),
  shape: text({ enum: TABLE_SHAPES }).notNull().default('square'),
  area: text().notNull().default('Salão'),
  active: integer({ mode: 'boolean' }).notNull().default(true),
  createdAt: text('created_at').notNull().default(now),
  updatedAt: text('updated_at').notNull().default(now),
});

export const auditLogs = sqliteTable('audit_logs', {
  id: integer().primaryKey({ autoIncrement: true }),
  action: text().notNull(),
  tableNumber: integer('table_number'),
  details: text().notNull(),
  userName: text('user_name'),
  createdAt: text('created_at').notNull().default(now),
});
