import type {
  CashCloseResult,
  CurrentCash,
  LabelledSales,
  PastCashSession,
  SessionTotals,
  StaffMember,
} from '@shared/channels/cash';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Outcome } from '@shared/types/outcome';
import type { CashSession } from '@shared/types/records';
import type { StaffRole } from '@shared/types/values';
import { paymentMethodLabel } from '@shared/utils/payment-methods';

import { cashierService } from '../services/cashier.service';
import { messageOf, Refusal } from '../utils/errors';
import { handle } from './register';

const DONE = { success: true } as const;

export function registerCashHandlers(): void {
  handle(IpcChannel.CASH_VERIFY_PIN, (_event, { pin, roles }) => verifyPin(pin, roles), 'staff');
  handle(IpcChannel.CASH_CURRENT, (_event, view) => currentCash(view?.full === true), 'staff');
  handle(
    IpcChannel.CASH_OPEN,
    async (_event, { pin, initialFloat }) => {
      const { id, name } = await cashierService.verifyPin(pin);
      return cashierService.openSession({
        initialFloat: Number(initialFloat) || 0,
        openedBy: name,
        openedByUserId: id,
      });
    },
    'staff',
  );
  handle(
    IpcChannel.CASH_MOVEMENT_ADD,
    async (_event, { pin, ...movement }) => {
      const { name } = await cashierService.verifyPin(pin);
      return cashierService.addMovement(movement, name);
    },
    'staff',
  );
  handle(IpcChannel.CASH_MOVEMENT_CANCEL, (_event, cancellation) => cashierService.cancelMovement(cancellation));
  handle(
    IpcChannel.CASH_CLOSE,
    async (_event, { pin, ...counted }) => {
      const { id, name } = await cashierService.verifyPin(pin);
      return closingSummary(cashierService.closeSession({ ...counted, closedBy: name, closedByUserId: id }));
    },
    'staff',
  );
  handle(IpcChannel.CASH_CATEGORY_LIST, () => cashierService.listCategories(), 'staff');
  handle(IpcChannel.CASH_CATEGORY_CREATE, (_event, category) => cashierService.createCategory(category));
  handle(IpcChannel.CASH_CATEGORY_DELETE, (_event, { id }) => cashierService.deleteCategory(id));
  handle(IpcChannel.CASH_SESSION_DETAILS, (_event, request) => cashierService.getSessionTotals(sessionIdOf(request)));
  handle(IpcChannel.CASH_RECONCILE, async (_event, { pin, notes, ...reconciliation }) => {
    const { id, name } = await cashierService.verifyPin(pin, ['admin']);
    return cashierService.reconcileSession({
      ...reconciliation,
      reconciledBy: name,
      reconciledByUserId: id,
      finalNotes: notes,
    });
  });
  handle(IpcChannel.CASH_PRINT, async (_event, request) => {
    await cashierService.printSession(sessionIdOf(request));
    return DONE;
  });
  handle(IpcChannel.CASH_SESSION_ORDERS, (_event, request) => cashierService.getSessionOrders(sessionIdOf(request)));
  handle(IpcChannel.CASH_HISTORY, (_event, page) => cashierService.listSessions(page?.limit).map(asPastSession));
  handle(IpcChannel.CASH_GET_SETTINGS, () => cashierService.getSettings(), 'staff');
  handle(IpcChannel.CASH_SAVE_SETTINGS, (_event, settings) => {
    cashierService.saveSettings(settings);
    return DONE;
  });
}

/** A wrong PIN is an everyday answer, not a failure to report. */
async function verifyPin(pin: string, roles?: StaffRole[]): Promise<Outcome<{ user: StaffMember }>> {
  try {
    return { success: true, user: await cashierService.verifyPin(pin, roles) };
  } catch (error) {
    return { success: false, error: messageOf(error) };
  }
}

function currentCash(full: boolean): CurrentCash | null {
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

function closingSummary(session: CashSession): CashCloseResult {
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

const labelled = ({ method, total }: SessionTotals['salesByMethod'][number]): LabelledSales => ({
  method: method || 'unknown',
  label: paymentMethodLabel(method, 'Outro'),
  total,
});

function asPastSession(session: CashSession): PastCashSession {
  const { difference, reconciledAt } = session;
  return { ...session, isReconciled: reconciledAt !== null, differenceStatus: differenceStatus(difference) };
}

function differenceStatus(difference: number | null): PastCashSession['differenceStatus'] {
  if (difference === null) return 'pending';
  if (difference === 0) return 'exact';
  return difference > 0 ? 'surplus' : 'shortage';
}

function sessionIdOf(request: { sessionId: number } | undefined): number {
  if (!request?.sessionId) throw new Refusal('ID da sessão é obrigatório.');
  return request.sessionId;
}
