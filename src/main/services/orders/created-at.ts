import { orders } from '@shared/db/schema';
import { type SQL, sql } from 'drizzle-orm';

/**
 * When an order was created, in one form, whichever form is stored: as text the two don't compare. It is what the
 * indexes on orders hold, so that sorting and filtering by it read only the rows they need.
 */
export const createdAt: SQL<string> = sql<string>`datetime(${orders.createdAt})`;

/** Any stored form of a time as `createdAt` has it. */
export const instant = (time: string): SQL<string> => sql<string>`datetime(${time})`;
