import { customers, orders } from '@shared/db/schema';
import { type SQL, sql } from 'drizzle-orm';

/** Whoever isn't a known customer may have left a name for this one order. */
export const customerName: SQL<string | null> = sql`coalesce(${customers.name}, ${orders.externalCustomerName})`;
