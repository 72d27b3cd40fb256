import { sql } from 'drizzle-orm';

/** UTC in the form "YYYY-MM-DD HH:MM:SS". */
export const now = sql`(datetime('now'))`;
