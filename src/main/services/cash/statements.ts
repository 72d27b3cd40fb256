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

/** What every sale asks of the register, put together at the first one: the tables don't exist before the migrations. */
export const statements = () => (prepared ??= prepare());
