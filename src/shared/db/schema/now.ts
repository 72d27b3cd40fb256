import { sql } from 'drizzle-orm';

/** The default of date columns: the present time in UTC, as "YYYY-MM-DD HH:MM:SS". */
export const now = sql`(datetime('now'))`;
