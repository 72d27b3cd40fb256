import { integer, real, sqliteTable, text } from 'drizzle-orm/sqlite-core';

import {
  STOCK_ALERT_STATUSES,
  STOCK_ALERT_TYPES,
  STOCK_COUNT_STATUSES,
  STOCK_MOVEMENT_TYPES,
} from '../../types/values';
import { categories, products } from './menu';
import { now } from './now';
import { orders } from './orders';
import { purchaseOrders, suppliers } from './purchasing';

export const productRecipes = sqliteTable('product_recipes', {
  id: integer().primaryKey({ autoIncrement: true }),
  productId: integer('product_id')
    .notNull()
    .references(() => products.id, { onDelete: 'cascade' }),
  ingredientId: integer('ingredient_id')
    .notNull()
    .references(() => products.id, { onDelete: 'cascade' }),
  quantity: real().notNull(),
  unit: text().notNull().default('un'),
  unitCost: real('unit_cost').notNull().default(0),
  totalCost: real('total_cost').notNull().default(0),
  notes: text(),
  sortOrder: integer('sort_order').notNull().default(0),
  createdAt: text('created_at').notNull().default(now),
  updatedAt: text('updated_at').notNull().default(now),
});

export const stockMovements = sqliteTable('stock_movements', {
  id: integer().primaryKey({ autoIncrement: true }),
  productId: integer('product_id')
    .notNull()
    .references(() => products.id),
  type: text({ enum: STOCK_MOVEMENT_TYPES }).notNull(),
  quantity: real().notNull(),
  previousStock: real('previous_stock').notNull(),
  newStock: real('new_stock').notNull(),
  unitCost: real('unit_cost'),
  totalCost: real('total_cost'),
  orderId: integer('order_id').references(() => orders.id),
  purchaseOrderId: integer('purchase_order_id').references(() => purchaseOrders.id),
  supplierId: integer('supplier_id').references(() => suppliers.id),
  stockCountId: integer('stock_count_id'),
  parentProductId: integer('parent_product_id'),
  locationId: integer('location_id'),
  reason: text(),
  adjustmentCategory: text('adjustment_category'),
  batchNumber: text('batch_number'),
  expirationDate: text('expiration_date'),
  createdBy: text('created_by').notNull().default('Sistema'),
  createdAt: text('created_at').notNull().default(now),
});

export const stockAlerts = sqliteTable('stock_alerts', {
  id: integer().primaryKey({ autoIncrement: true }),
  productId: integer('product_id')
    .notNull()
    .references(() => products.id),
  type: text({ enum: STOCK_ALERT_TYPES }).notNull(),
  currentStock: real('current_stock').notNull(),
  threshold: real().notNull().default(0),
  status: text({ enum: STOCK_ALERT_STATUSES }).notNull().default('pending'),
  acknowledgedBy: text('acknowledged_by'),
  acknowledgedAt: text('acknowledged_at'),
  resolvedAt: text('resolved_at'),
  createdAt: text('created_at').notNull().default(now),
});

/** The ids of requests that were carried out. A retry sends the same id, and isn't carried out again. */
export const handledRequests = sqliteTable('handled_requests', {
  requestId: text('request_id').primaryKey(),
  handledAt: text('handled_at').notNull().default(now),
});

export const stockCounts = sqliteTable('stock_counts', {
  id: integer().primaryKey({ autoIncrement: true }),
  status: text({ enum: STOCK_COUNT_STATUSES }).notNull().default('draft'),
  name: text().notNull(),
  categoryId: integer('category_id').references(() => categories.id),
  totalProducts: integer('total_products').notNull().default(0),
  totalDivergences: integer('total_divergences').notNull().default(0),
  totalAdjustmentValue: real('total_adjustment_value').notNull().default(0),
  startedBy: text('started_by').notNull().default(''),
  startedAt: text('started_at'),
  completedBy: text('completed_by'),
  completedAt: text('completed_at'),
  approvedBy: text('approved_by'),
  approvedAt: text('approved_at'),
  notes: text(),
  createdAt: text('created_at').notNull().default(now),
  updatedAt: text('updated_at').notNull().default(now),
});
