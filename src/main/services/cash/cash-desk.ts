/*
 * Answers the requests of the cash register screens by checking the PIN where one is needed,
 * passing the work to cashierService and shaping its results for display. Opening, closing,
 * reconciling and adding a movement wait for the PIN check first, and take the name to be recorded
 * from the staff member it returns, not from the request. The class keeps no state of its own.
 */
import { Refusal } from '@main/utils/errors';
import type {
  CashChannels,
  CashCloseResult,
  CurrentCash,
  LabelledSales,
  PastCashSession,
  SessionOrder,
  SessionTotals,
} from '@shared/channels/cash';
import type { CashMovement, CashSession } from '@shared/types/records';
import { paymentMethodLabel } from '@shared/utils/payment-methods';

import { cashierService } from '../cashier.service';

type Request<Channel extends keyof CashChannels> = NonNullable<Parameters<CashChannels[Channel]>[0]>;

class CashDesk {
  async open({ pin, initialFloat }: Request<'cash:open'>): Promise<CashSession> {
    const { id, name } = await cashierService.verifyPin(pin);
    // A missing or non-numeric float counts as 0.
    return cashierService.openSession({ initialFloat: Number(initialFloat) || 0, openedBy: name, openedByUserId: id });
  }

  /**
   * The PIN is split off here, so that it isn't passed on with the movement's fields.
   */
  async addMovement({ pin, ...movement }: Request<'cash:movementAdd'>): Promise<CashMovement> {
    const { name } = await cashierService.verifyPin(pin);
    return cashierService.addMovement(movement, name);
  }

  async close({ pin, ...counted }: Request<'cash:close'>): Promise<CashCloseResult> {
    const { id, name } = await cashierService.verifyPin(pin);
    return summarize(cashierService.closeSession({ ...counted, closedBy: name, closedByUserId: id }));
  }

  async reconcile({ pin, notes, ...confirmed }: Request<'cash:reconcile'>): Promise<CashSession> {
    // Here the PIN must belong to an admin: a cashier's PIN, which is enough to close a session,
    // is rejected.
    const { id, name } = await cashierService.verifyPin(pin, ['admin']);
    return cashierService.reconcileSession({
      ...confirmed,
      reconciledBy: name,
      reconciledByUserId: id,
      finalNotes: notes,
    });
  }

  /**
   * Returns the open shift. Without `full`, the sums are left out, so that cashiers count the drawer without knowing
   * how much should be in it.
   */
  getCurrent({ full = false }: Request<'cash:current'> = {}): CurrentCash | null {
    const open = cashierService.getCurrentSession();
    if (!open) return null;
    const { session, movements, salesByMethod, totalSales, cashouts, cashin, expectedCash } =
      cashierService.getSessionTotals(open.id);
    if (!full) return { session, movements, blind: true };
    return {
      session,
      movements,
      blind: false,
      salesByMethod: salesByMethod.map((sales) => ({ ...labelled(sales), count: sales.count })),
      totalSales,
      cashouts,
      cashin,
      expectedCash,
    };
  }

  listPast(limit?: number): PastCashSession[] {
    return cashierService.listSessions(limit).map((session) => ({
      ...session,
      isReconciled: session.reconciledAt !== null,
      differenceStatus: differenceStatus(session.difference),
    }));
  }

  getTotals(request: Request<'cash:sessionDetails'>): SessionTotals {
    return cashierService.getSessionTotals(sessionIdOf(request));
  }

  getOrders(request: Request<'cash:sessionOrders'>): SessionOrder[] {
    return cashierService.getSessionOrders(sessionIdOf(request));
  }

  async print(request: Request<'cash:print'>): Promise<void> {
    await cashierService.printSession(sessionIdOf(request));
  }
}

/**
 * The totals are read again after closing, so they come from the sales stored with the session.
 * The two underscored names exist only to drop those fields from the result. Counts that are null
 * become 0.
 */
function summarize(session: CashSession): CashCloseResult {
  const {
    movements: _movements,
    salesByChannel: _salesByChannel,
    ...totals
  } = cashierService.getSessionTotals(session.id);
  return {
    ...totals,
    session,
    countedCash: session.countedCash ?? 0,
    countedCard: session.countedCard ?? 0,
    countedPix: session.countedPix ?? 0,
    difference: session.difference ?? 0,
    salesByMethod: totals.salesByMethod.map(labelled),
  };
}

/**
 * Leaves out the number of sales, which getCurrent adds again for its own result.
 */
const labelled = ({ method, total }: SessionTotals['salesByMethod'][number]): LabelledSales => ({
  method: method || 'unknown',
  label: paymentMethodLabel(method, 'Outro'),
  total,
});

/**
 * Null and 0 must stay apart: null means that no difference has been recorded yet, 0 that the
 * count matched. A difference of -1 is a shortage.
 */
function differenceStatus(difference: number | null): PastCashSession['differenceStatus'] {
  if (difference === null) return 'pending';
  if (difference === 0) return 'exact';
  return difference > 0 ? 'surplus' : 'shortage';
}

/**
 * Refuses an id of 0 as well as a missing one, before any query runs.
 */
function sessionIdOf(request: { sessionId: number } | undefined): number {
  if (!request?.sessionId) throw new Refusal('ID da sessão é obrigatório.');
  return request.sessionId;
}

export const cashDesk = new CashDesk();
