/*
 * Connects the cash register's requests to two services: the cash desk, for opening, closing,
 * totals and printing, and the cashier service, for PINs, categories, settings and cancelled
 * movements. What staff need during a shift is marked 'staff'; the other requests keep the default
 * access of `handle`. Except for the PIN check, errors are thrown to the caller.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { cashDesk } from '../services/cash/cash-desk';
import { cashierService } from '../services/cashier.service';
import { attempt, done } from './attempt';
import { handle } from './register';

export function registerCashHandlers(): void {
  // A wrong PIN is answered with `{ success: false }` instead of an exception, because the request only asks whether
  // the PIN is right.
  handle(
    IpcChannel.CASH_VERIFY_PIN,
    (_event, { pin, roles }) =>
      attempt('CASHIER', 'PIN não aceito', async () => ({ user: await cashierService.verifyPin(pin, roles) })),
    'staff',
  );

  handle(IpcChannel.CASH_CURRENT, (_event, view) => cashDesk.getCurrent(view), 'staff');
  handle(IpcChannel.CASH_OPEN, (_event, opening) => cashDesk.open(opening), 'staff');
  handle(IpcChannel.CASH_MOVEMENT_ADD, (_event, movement) => cashDesk.addMovement(movement), 'staff');
  // Unlike adding a movement, cancelling one isn't marked 'staff'.
  handle(IpcChannel.CASH_MOVEMENT_CANCEL, (_event, cancellation) => cashierService.cancelMovement(cancellation));
  handle(IpcChannel.CASH_CLOSE, (_event, closing) => cashDesk.close(closing), 'staff');

  handle(IpcChannel.CASH_CATEGORY_LIST, () => cashierService.listCategories(), 'staff');
  handle(IpcChannel.CASH_CATEGORY_CREATE, (_event, category) => cashierService.createCategory(category));
  handle(IpcChannel.CASH_CATEGORY_DELETE, (_event, { id }) => cashierService.deleteCategory(id));

  handle(IpcChannel.CASH_SESSION_DETAILS, (_event, request) => cashDesk.getTotals(request));
  handle(IpcChannel.CASH_RECONCILE, (_event, reconciliation) => cashDesk.reconcile(reconciliation));
  handle(IpcChannel.CASH_PRINT, (_event, request) => done(() => cashDesk.print(request)));
  handle(IpcChannel.CASH_SESSION_ORDERS, (_event, request) => cashDesk.getOrders(request));
  // The page may be left out; the limit is then undefined, and the cash desk has to cope with
  // that.
  handle(IpcChannel.CASH_HISTORY, (_event, page) => cashDesk.listPast(page?.limit));

  // Staff may read the settings, but saving them isn't marked 'staff'.
  handle(IpcChannel.CASH_GET_SETTINGS, () => cashierService.getSettings(), 'staff');
  handle(IpcChannel.CASH_SAVE_SETTINGS, (_event, settings) => done(() => cashierService.saveSettings(settings)));
}
