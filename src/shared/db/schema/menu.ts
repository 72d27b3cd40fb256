import { integer, primaryKey, real, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';

import { PRODUCT_TYPES, SYNC_ACTIONS, SYNC_ENTITY_TYPES, SYNC_PLATFORMS, SYNC_STATUSES } from '../../types/values';
import { now } from './now';

export const categories = sqliteTable('categories', {
  id: integer().primaryKey({ autoIncrement: true }),
  name: text().notNull(),
  description: text(),
  sortOrder: integer('sort_order').notNull().default(0),
  active: integer({ mode: 'boolean' }).notNull().default(true),
  imagePath: text('image_path'),
  ifoodCategoryId: text('ifood_category_id'),
});

export const products = sqliteTable('products', {
  id: integer().primaryKey({ autoIncrement: true }),
  categoryId: integer('category_id')
    .notNull()
    .references(() => categories.id),
  name: text().notNull(),
  description: text(),
  price: real().notNull(),
  ifoodPrice: real('ifood_price'),
  ninefoodPrice: real('ninefood_price'),
  imagePath: text('image_path'),
  available: integer({ mode: 'boolean' }).notNull().default(true),
  /**
   * True if the product went off sale because its stock ran out. If the setting `stock_auto_enable` is on, the product
   * goes on sale again when goods arrive.
   */
  soldOut: integer('sold_out', { mode: 'boolean' }).notNull().default(false),
  integrationsAvailable: integer('integrations_available', { mode: 'boolean' }).notNull().default(true),
  externalCode: text('external_code'),
  /**
   * The dish's id at 99Food, if staff created the dish on 99Food's own page. Null if 99Food uses the id from this
   * table.
   */
  ninefoodItem: text('ninefood_item'),
  sortOrder: integer('sort_order').notNull().default(0),
  preparationTimeMin: integer('preparation_time_min').notNull().default(15),
  needsPreparation: integer('needs_preparation', { mode: 'boolean' }).notNull().default(true),
  manageStock: integer('manage_stock', { mode: 'boolean' }).notNull().default(false),
  stockQuantity: real('stock_quantity').notNull().default(0),
  productType: text('product_type', { enum: PRODUCT_TYPES }).notNull().default('finished'),
  stockUnit: text('stock_unit').notNull().default('un'),
  costPrice: real('cost_price').notNull().default(0),
  avgCostPrice: real('avg_cost_price').notNull().default(0),
  costInvoiceDate: text('cost_invoice_date'),
  minStockThreshold: real('min_stock_threshold').notNull().default(0),
  maxStockThreshold: real('max_stock_threshold').notNull().default(0),
  lastStockUpdate: text('last_stock_update'),
  ncmCode: text('ncm_code'),
  eanBarcode: text('ean_barcode'),
  createdAt: text('created_at').notNull().default(now),
  updatedAt: text('updated_at').notNull().default(now),
});

export const productExtraGroups = sqliteTable('product_extra_groups', {
  id: integer().primaryKey({ autoIncrement: true }),
  productId: integer('product_id')
    .notNull()
    .references(() => products.id, { onDelete: 'cascade' }),
  name: text().notNull(),
  minSelections: integer('min_selections').notNull().default(0),
  maxSelections: integer('max_selections').notNull().default(1),
  required: integer({ mode: 'boolean' }).notNull().default(false),
});

export const extraGroupItems = sqliteTable('extra_group_items', {
  id: integer().primaryKey({ autoIncrement: true }),
  groupId: integer('group_id')
    .notNull()
    .references(() => productExtraGroups.id, { onDelete: 'cascade' }),
  name: text().notNull(),
  price: real().notNull().default(0),
  ifoodPrice: real('ifood_price'),
  ninefoodPrice: real('ninefood_price'),
  available: integer({ mode: 'boolean' }).notNull().default(true),
  imagePath: text('image_path'),
});

export const productExtras = sqliteTable('product_extras', {
  id: integer().primaryKey({ autoIncrement: true }),
  productId: integer('product_id')
    .notNull()
    .references(() => products.id, { onDelete: 'cascade' }),
  name: text().notNull(),
  price: real().notNull().default(0),
  ifoodPrice: real('ifood_price'),
  ninefoodPrice: real('ninefood_price'),
  maxQuantity: integer('max_quantity').notNull().default(1),
  available: integer({ mode: 'boolean' }).notNull().default(true),
  imagePath: text('image_path'),
});

export const menuSyncQueue = sqliteTable(
  'menu_sync_queue',
  {
    id: integer().primaryKey({ autoIncrement: true }),
    platform: text({ enum: SYNC_PLATFORMS }).notNull(),
    /**
     * What this entry is for: a changed record, such as a product, or the task to compare the marketplace's menu with
     * ZarnFood's (`listing`).
     */
    entityType: text('entity_type', { enum: SYNC_ENTITY_TYPES }).notNull(),
    entityId: integer('entity_id').notNull().default(0),
    action: text({ enum: SYNC_ACTIONS }).notNull(),
    changed: integer().notNull().default(7),
    /** The product's id at the marketplace. After the product is deleted, only this entry still knows that id. */
    externalCode: text('external_code'),
    /**
     * True for a change that is sent after all others because it isn't urgent, such as a dish's new position in the
     * menu.
     */
    canWait: integer('can_wait', { mode: 'boolean' }).notNull().default(false),
    status: text({ enum: SYNC_STATUSES }).notNull().default('pending'),
    attempts: integer().notNull().default(0),
    version: integer().notNull().default(1),
    lastError: text('last_error'),
    scheduledFor: text('scheduled_for').notNull(),
  },
  (table) => [uniqueIndex('unq_sync_target').on(table.platform, table.entityType, table.entityId)],
);

/** The pictures that marketplaces already have, with their URLs. This avoids uploading a picture twice. */
export const sentPictures = sqliteTable(
  'sent_pictures',
  {
    /** The store that has the picture: "99food", or "ifood" and the store's id, such as "ifood 1a2b". */
    store: text().notNull(),
    picture: text().notNull(),
    address: text().notNull(),
  },
  (table) => [primaryKey({ columns: [table.store, table.picture] })],
);
