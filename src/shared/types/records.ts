/*
 * Derives a row type from each of these Drizzle tables, so a column that is added, renamed or
 * retyped in the schema changes its type here without an edit. `import type` is erased when
 * compiled, so using these types doesn't load the schema's code.
 */
import type * as schema from '../db/schema';

/** The types of the database's rows. Screens and services import them from this file. */
export type Restaurant = typeof schema.restaurants.$inferSelect;
/**
 * `$inferSelect` describes a row as it is read: a nullable column can be null, and a column with a
 * default is a required field. Data for an insert has a different type, `$inferInsert`, where such
 * columns are optional.
 */
export type Category = typeof schema.categories.$inferSelect;
export type Product = typeof schema.products.$inferSelect;
export type ExtraGroup = typeof schema.productExtraGroups.$inferSelect;
export type ExtraGroupItem = typeof schema.extraGroupItems.$inferSelect;
export type ProductExtra = typeof schema.productExtras.$inferSelect;
export type Customer = typeof schema.customers.$inferSelect;
export type Order = typeof schema.orders.$inferSelect;
export type OrderItem = typeof schema.orderItems.$inferSelect;
export type OrderItemExtra = typeof schema.orderItemExtras.$inferSelect;
export type DiningTable = typeof schema.tables.$inferSelect;
export type CashSession = typeof schema.cashSessions.$inferSelect;
export type CashMovement = typeof schema.cashMovements.$inferSelect;
export type FinancialRecord = typeof schema.financialRecords.$inferSelect;
export type FinancialRecordItem = typeof schema.financialRecordItems.$inferSelect;
export type StockMovement = typeof schema.stockMovements.$inferSelect;
export type Supplier = typeof schema.suppliers.$inferSelect;
export type ProductSupplier = typeof schema.productSuppliers.$inferSelect;
export type PurchaseOrder = typeof schema.purchaseOrders.$inferSelect;
export type PurchaseOrderItem = typeof schema.purchaseOrderItems.$inferSelect;
