import { customers, orders } from '@shared/db/schema';
import { type SQL, sql } from 'drizzle-orm';

/**
 * The name of an order's customer. If the order has no stored customer, it is the name given with the order, or null.
 */
export const customerName: SQL<string | null> = sql`coalesce(${customers.name}, ${orders.externalCustomerName})`;
