import { db } from '@main/db';
import { cashSessions, restaurants } from '@shared/db/schema';
import { desc, eq } from 'drizzle-orm';

const prepare = () => ({
  findCashControl: db.select({ useCashControl: restaurants.useCashControl }).from(restaurants).limit(1).prepare(),
  findOpenSession: db
    .select()
    .from(cashSessions)
    .where(eq(cashSessions.status, 'open'))
    .orderBy(desc(cashSessions.openedAt), desc(cashSessions.id))
    .limit(1)
    .prepare(),
});

let prepared: ReturnType<typeof prepare> | undefined;

/** Prepared only when first used, because the tables don't exist before the migrations have run. */
export const statements = () => (prepared ??= prepare());
