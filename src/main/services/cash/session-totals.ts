/*
 * Computes how much money a cash session should hold, by payment method, from its orders and its
 * cash movements. An open session is summed live from the orders, while a closed one uses its
 * stored sales. Both come as rows per method and source, from which the expected amounts and the
 * two breakdowns are derived. Cancelled movements are left out from the start.
 */
import { db } from '@main/db';
import { Refusal } from '@main/utils/errors';
import type { SessionTotals } from '@shared/channels/cash';
import { cashMovements, cashSessions, orders, type ShiftSales } from '@shared/db/schema';
import type { CashMovement, CashSession } from '@shared/types/records';
import { groupBy } from '@shared/utils/group-by';
import { roundToCents, sumMoney } from '@shared/utils/money';
import { changesDrawer } from '@shared/utils/payment-methods';
import { and, asc, eq, sql } from 'drizzle-orm';

import { isReceived, paymentCount, amountPaidWithMethod, sumOf } from '../finance/sales';

export function getSessionTotals(sessionId: number): SessionTotals {
  const session = findSession(sessionId);
  if (!session) throw new Refusal('Sessão não encontrada.');

  const movements = db
    .select()
    .from(cashMovements)
    .where(and(eq(cashMovements.sessionId, sessionId), eq(cashMovements.cancelled, false)))
    .orderBy(asc(cashMovements.id))
    .all();
  // A closed session uses the sales stored when its cash was counted, so orders cancelled later don't change its
  // totals.
  const sales = session.countedSales ?? salesOf(sessionId);
  const salesByMethod = sumsBy(sales, 'method').map(([method, sums]) => ({ method, ...sums }));
  const salesByChannel = sumsBy(sales, 'source').map(([source, sums]) => ({ source, ...sums }));
  // Adds up sales and movements for the given payment methods. A movement without a method counts
  // as cash. With cash sales of 50, a deposit of 5 and a withdrawal of 25, the result for cash is
  // 30.
  const expectedFrom = (...methods: string[]) => {
    const sold = sales.filter(({ method }) => methods.includes(method)).map(({ total }) => total);
    // Count only movements by these payment methods: a refund that iFood pays, for example, takes no cash from the
    // drawer.
    const moved = movements.filter(({ paymentMethod }) => methods.includes(paymentMethod || 'cash'));
    return roundToCents(sumMoney(sold) + sumMovements(moved, 'cashin') - sumMovements(moved, 'cashout'));
  };

  // The initial float belongs to cash alone: with a float of 100 and 30 from sales and movements,
  // 130 is expected in the drawer.
  const expectedCash = roundToCents(session.initialFloat + expectedFrom('cash'));
  const expectedCard = expectedFrom('credit', 'debit');
  const expectedPix = expectedFrom('pix');
  return {
    session,
    expectedCash,
    expectedCard,
    expectedPix,
    totalExpected: sumMoney([expectedCash, expectedCard, expectedPix]),
    totalSales: sumMoney(sales.map(({ total }) => total)),
    salesByMethod,
    salesByChannel,
    cashouts: sumMovements(movements, 'cashout'),
    refunds: sumMovements(
      movements.filter((movement) => !changesDrawer(movement)),
      'cashout',
    ),
    cashin: sumMovements(movements, 'cashin'),
    movements,
  };
}

export const findSession = (id: number): CashSession | undefined =>
  db.select().from(cashSessions).where(eq(cashSessions.id, id)).get();

/**
 * Returns one row for each pair of payment method and source, so the same method can occur in
 * several rows. Orders that don't pass isReceived are left out.
 */
export const salesOf = (sessionId: number): ShiftSales[] =>
  db
    .select({
      method: sql<string>`${orders.paymentMethod}`,
      source: orders.source,
      total: sumOf(amountPaidWithMethod),
      count: paymentCount,
    })
    .from(orders)
    .where(and(eq(orders.cashSessionId, sessionId), isReceived))
    .groupBy(orders.paymentMethod, orders.source)
    .all();

/**
 * Merges the rows that share a method or a source: cash rows of 30 from one source and 20 from
 * another become a single cash entry of 50, with their counts added.
 */
const sumsBy = (sales: ShiftSales[], key: 'method' | 'source') =>
  [...groupBy(sales, (each) => each[key])].map(([name, group]) => {
    const orderCount = group.reduce((sum, each) => sum + each.count, 0);
    return [name, { total: sumMoney(group.map(({ total }) => total)), count: orderCount }] as const;
  });

const sumMovements = (movements: CashMovement[], type: 'cashin' | 'cashout'): number =>
  sumMoney(movements.filter((movement) => movement.type === type).map(({ amount }) => amount));
