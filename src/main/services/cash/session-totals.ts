import { db } from '@main/db';
import { Refusal } from '@main/utils/errors';
import type { SessionTotals } from '@shared/channels/cash';
import { cashMovements, cashSessions, orders } from '@shared/db/schema';
import type { CashMovement, CashSession } from '@shared/types/records';
import { roundToCents, sumMoney } from '@shared/utils/money';
import { and, asc, count, eq, sql } from 'drizzle-orm';

import { isReceived, sumOf } from '../finance/sales';

/**
 * Worked out afresh from the rows as they stand: an order that is paid or cancelled later changes its session, even
 * a closed one.
 */
export function getSessionTotals(sessionId: number): SessionTotals {
  const session = findSession(sessionId);
  if (!session) throw new Refusal('Sessão não encontrada.');

  const movements = db
    .select()
    .from(cashMovements)
    .where(and(eq(cashMovements.sessionId, sessionId), eq(cashMovements.cancelled, false)))
    .orderBy(asc(cashMovements.id))
    .all();
  const salesByMethod = salesBy(orders.paymentMethod, sessionId).map(({ group, ...sales }) => ({
    method: group,
    ...sales,
  }));
  const salesByChannel = salesBy(orders.source, sessionId).map(({ group, ...sales }) => ({ source: group, ...sales }));
  const soldBy = (...methods: string[]) =>
    sumMoney(salesByMethod.filter(({ method }) => methods.includes(method)).map(({ total }) => total));

  const expectedCash = roundToCents(
    session.initialFloat +
      soldBy('cash') +
      movedBy(movements.filter(touchesDrawer), 'cashin') -
      movedBy(movements.filter(touchesDrawer), 'cashout'),
  );
  const expectedCard = soldBy('credit', 'debit');
  const expectedPix = soldBy('pix');
  return {
    session,
    expectedCash,
    expectedCard,
    expectedPix,
    totalExpected: sumMoney([expectedCash, expectedCard, expectedPix]),
    totalSales: sumMoney(salesByMethod.map(({ total }) => total)),
    salesByMethod,
    salesByChannel,
    cashouts: movedBy(movements, 'cashout'),
    cashin: movedBy(movements, 'cashin'),
    movements,
  };
}

export const findSession = (id: number): CashSession | undefined =>
  db.select().from(cashSessions).where(eq(cashSessions.id, id)).get();

/** What a session received, by one of the orders' columns. */
const salesBy = (column: typeof orders.paymentMethod | typeof orders.source, sessionId: number) =>
  db
    .select({ group: sql<string>`${column}`, total: sumOf(orders.total), count: count() })
    .from(orders)
    .where(and(eq(orders.cashSessionId, sessionId), isReceived))
    .groupBy(column)
    .all();

const movedBy = (movements: CashMovement[], type: 'cashin' | 'cashout'): number =>
  sumMoney(movements.filter((movement) => movement.type === type).map(({ amount }) => amount));

/** A refund that the platform pays takes nothing out of the drawer. */
const touchesDrawer = ({ paymentMethod }: CashMovement): boolean => !paymentMethod || paymentMethod === 'cash';
