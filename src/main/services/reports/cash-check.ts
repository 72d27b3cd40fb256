import { reader } from '@main/db/reader';
import type { CashierCheck, CheckedSession, ReportPeriod } from '@shared/channels/reports';
import { cashMovements, cashSessions, orders } from '@shared/db/schema';
import { roundToCents } from '@shared/utils/money';
import { and, count, desc, eq, getTableColumns, type SQL, sql } from 'drizzle-orm';

import { isWithin, type Period } from '../finance/period';
import { isCancelled, isReceived, sumOf } from '../finance/sales';
import { amountsByMethod, readPeriod } from './sales';

export async function cashierCheck(request: ReportPeriod): Promise<CashierCheck> {
  const period = readPeriod(request);
  const ofPeriod = isWithin(period, orders.createdAt);
  const [payments, [cancelled], sessions] = await Promise.all([
    amountsByMethod(and(ofPeriod, isReceived)),
    reader
      .select({ total: sumOf(orders.total), count: count() })
      .from(orders)
      .where(and(ofPeriod, isCancelled)),
    sessionsOpenedIn(period),
  ]);
  return { payments, cancelled: cancelled!, sessions };
}

/** The columns by their names in the database, such as `opened_at`, because the report's screen expects these names. */
const SESSION_COLUMNS = Object.fromEntries(
  Object.values(getTableColumns(cashSessions)).map((column) => [column.name, column]),
);

async function sessionsOpenedIn(period: Period): Promise<CheckedSession[]> {
  const rows = await reader
    .select({
      ...SESSION_COLUMNS,
      total_cashouts: moved('cashout'),
      total_refunds: moved('cashout', isNotCash),
      total_cashin: moved('cashin'),
    })
    .from(cashSessions)
    .leftJoin(cashMovements, and(eq(cashMovements.sessionId, cashSessions.id), eq(cashMovements.cancelled, false)))
    .where(isWithin(period, cashSessions.openedAt))
    .groupBy(cashSessions.id)
    .orderBy(desc(sql`datetime(${cashSessions.openedAt})`), desc(cashSessions.id));
  return (rows as unknown as Omit<CheckedSession, 'differenceStatus'>[]).map((session) => ({
    ...session,
    differenceStatus: statusOf(session.difference),
  }));
}

/**
 * Matches movements that weren't made in cash, such as a refund to a card. A movement without a payment method was made
 * in cash.
 */
const isNotCash = sql`ifnull(nullif(${cashMovements.paymentMethod}, ''), 'cash') <> 'cash'`;

const moved = (type: 'cashout' | 'cashin', counts?: SQL) =>
  sumOf(cashMovements.amount, and(eq(cashMovements.type, type), counts));

/** Says whether money was missing or left over. A difference of one cent counts as exact, as it comes from rounding. */
function statusOf(difference: number | null): CheckedSession['differenceStatus'] {
  if (difference === null) return 'pending';
  const cents = Math.round(roundToCents(difference) * 100);
  if (Math.abs(cents) <= 1) return 'exact';
  return cents > 0 ? 'surplus' : 'shortage';
}
