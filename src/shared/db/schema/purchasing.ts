/*
 * Stores the buying side of the stock: who sells goods, at what cost each product comes from them,
 * and what was bought. A purchase may name a supplier, its lines belong to the purchase, and a
 * line may point to a product. The cost flows back the other way, since a product's link to a
 * supplier names the purchase that set its cost. Nothing here calculates a total, so the code that
 * writes a purchase must keep its amounts and those of its lines in agreement.
 */
import { integer, real, sqliteTable, text } from 'drizzle-orm/sqlite-core';

import { PURCHASE_MATCH_STATUSES, PURCHASE_SOURCES, PURCHASE_STATUSES } from '../../types/values';
import { products } from './menu';
import { now } from './now';

/**
 * Only `name` is required. Deleting a supplier also deletes its rows in `productSuppliers`, but
 * `purchaseOrders` has no delete rule, so with foreign keys enforced SQLite refuses while a
 * purchase still names the supplier. Setting `active` to false keeps all of these links.
 */
export const suppliers = sqliteTable('suppliers', {
  id: integer().primaryKey({ autoIncrement: true }),
  name: text().notNull(),
  tradeName: text('trade_name'),
  cnpj: text(),
  ie: text(),
  im: text(),
  phone: text(),
  phone2: text(),
  email: text(),
  contactName: text('contact_name'),
  website: text(),
  addressStreet: text('address_street'),
  addressNumber: text('address_number'),
  addressComplement: text('address_complement'),
  addressNeighborhood: text('address_neighborhood'),
  addressCity: text('address_city'),
  addressState: text('address_state'),
  addressZip: text('address_zip'),
  paymentTerms: text('payment_terms'),
  notes: text(),
  active: integer({ mode: 'boolean' }).notNull().default(true),
  createdAt: text('created_at').notNull().default(now),
  updatedAt: text('updated_at').notNull().default(now),
});

/**
 * `unitCost`, `costInvoiceDate` and `costOrderId` describe one fact, so change them together.
 * `costOrderId` points to a table declared further down. That works because `references` takes a
 * function, which runs only after the whole module has loaded. The pair of product and supplier
 * isn't declared unique, and neither is `isPreferred` per product, so queries shouldn't count on a
 * single row.
 */
export const productSuppliers = sqliteTable('product_suppliers', {
  id: integer().primaryKey({ autoIncrement: true }),
  productId: integer('product_id')
    .notNull()
    .references(() => products.id, { onDelete: 'cascade' }),
  supplierId: integer('supplier_id')
    .notNull()
    .references(() => suppliers.id, { onDelete: 'cascade' }),
  supplierProductCode: text('supplier_product_code'),
  supplierProductName: text('supplier_product_name'),
  unitCost: real('unit_cost').notNull().default(0),
  /**
   * The date of the newest invoice that has set `unitCost`. Older invoices don't change the cost. Null if no invoice
   * has set it.
   */
  costInvoiceDate: text('cost_invoice_date'),
  /** The purchase that set the present `unitCost`. Null if staff typed the cost. */
  costOrderId: integer('cost_order_id').references(() => purchaseOrders.id),
  minOrderQuantity: real('min_order_quantity'),
  leadTimeDays: integer('lead_time_days'),
  isPreferred: integer('is_preferred', { mode: 'boolean' }).notNull().default(false),
  lastPurchaseAt: text('last_purchase_at'),
  createdAt: text('created_at').notNull().default(now),
  updatedAt: text('updated_at').notNull().default(now),
});

/**
 * `supplierId` may be null, so a purchase can be saved before its supplier is known. Amounts are
 * floating-point numbers: 0.1 + 0.2 isn't exactly 0.3, so round before comparing sums. Deleting a
 * purchase deletes its lines, but is refused under enforced foreign keys while a `costOrderId`
 * points to it.
 */
export const purchaseOrders = sqliteTable('purchase_orders', {
  id: integer().primaryKey({ autoIncrement: true }),
  supplierId: integer('supplier_id').references(() => suppliers.id),
  source: text({ enum: PURCHASE_SOURCES }).notNull().default('manual'),
  status: text({ enum: PURCHASE_STATUSES }).notNull().default('draft'),
  invoiceNumber: text('invoice_number'),
  invoiceSeries: text('invoice_series'),
  invoiceKey: text('invoice_key'),
  invoiceXml: text('invoice_xml'),
  invoiceDate: text('invoice_date'),
  totalIcms: real('total_icms').notNull().default(0),
  totalIpi: real('total_ipi').notNull().default(0),
  totalPis: real('total_pis').notNull().default(0),
  totalCofins: real('total_cofins').notNull().default(0),
  totalIss: real('total_iss').notNull().default(0),
  totalTaxes: real('total_taxes').notNull().default(0),
  subtotal: real().notNull().default(0),
  discount: real().notNull().default(0),
  shippingCost: real('shipping_cost').notNull().default(0),
  otherCosts: real('other_costs').notNull().default(0),
  totalCost: real('total_cost').notNull().default(0),
  notes: text(),
  receivedAt: text('received_at'),
  receivedBy: text('received_by'),
  createdBy: text('created_by').notNull().default('Sistema'),
  createdAt: text('created_at').notNull().default(now),
  updatedAt: text('updated_at').notNull().default(now),
});

/**
 * The line keeps its own name, codes and unit, so it stays readable while `productId` is null.
 * Quantities may be fractions, and goods can arrive in parts: with 10 ordered and 4 received, 6
 * are outstanding. `unitCost` and `totalCost` have no default, so an insert without either fails.
 */
export const purchaseOrderItems = sqliteTable('purchase_order_items', {
  id: integer().primaryKey({ autoIncrement: true }),
  purchaseOrderId: integer('purchase_order_id')
    .notNull()
    .references(() => purchaseOrders.id, { onDelete: 'cascade' }),
  productId: integer('product_id').references(() => products.id),
  itemName: text('item_name').notNull(),
  itemCode: text('item_code'),
  itemEan: text('item_ean'),
  itemNcm: text('item_ncm'),
  itemCfop: text('item_cfop'),
  quantityOrdered: real('quantity_ordered').notNull(),
  quantityReceived: real('quantity_received').notNull().default(0),
  unit: text().notNull().default('un'),
  unitCost: real('unit_cost').notNull(),
  totalCost: real('total_cost').notNull(),
  icmsBase: real('icms_base').notNull().default(0),
  icmsValue: real('icms_value').notNull().default(0),
  icmsRate: real('icms_rate').notNull().default(0),
  icmsStBase: real('icms_st_base').notNull().default(0),
  icmsStValue: real('icms_st_value').notNull().default(0),
  ipiValue: real('ipi_value').notNull().default(0),
  ipiRate: real('ipi_rate').notNull().default(0),
  pisValue: real('pis_value').notNull().default(0),
  cofinsValue: real('cofins_value').notNull().default(0),
  matchStatus: text('match_status', { enum: PURCHASE_MATCH_STATUSES }).notNull().default('unmatched'),
  createdAt: text('created_at').notNull().default(now),
  updatedAt: text('updated_at').notNull().default(now),
});
