/*
 * Connects the order channels to the order service, all of them open to all staff. No handler uses
 * `attempt`, so an error from the service rejects the request. Handlers with `done` answer `{
 * success: true }`, and the others return what the service gives.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { orderService } from '../services/order.service';
import { done } from './attempt';
import { senderOf } from './caller';
import { handle } from './register';

export function registerOrderHandlers(): void {
  handle(IpcChannel.ORDERS_LIST, (_event, filters) => orderService.listOrders(filters), 'staff');
  handle(IpcChannel.ORDERS_COUNT, (_event, filters) => orderService.countOrders(filters), 'staff');
  handle(IpcChannel.ORDERS_GET, (_event, id) => orderService.getOrder(id), 'staff');
  // The sender is worked out from the caller, not read from the request, and must be known before
  // the order is created.
  handle(
    IpcChannel.ORDERS_CREATE,
    async (caller, request) => orderService.createOrder(request, await senderOf(caller)),
    'staff',
  );
  handle(IpcChannel.ORDERS_UPDATE_STATUS, (_event, { id, status }) => orderService.updateStatus(id, status), 'staff');
  handle(IpcChannel.ORDERS_CANCEL, (_event, { id, reason }) => orderService.cancelOrder(id, reason), 'staff');
  handle(IpcChannel.ORDERS_ADD_NOTE, (_event, { id, note }) => done(() => orderService.addNote(id, note)), 'staff');
  // `{ id: 7 }` prints order 7 as `'full'`. The default replaces only a missing type; null is
  // passed on as null.
  handle(IpcChannel.ORDERS_PRINT, (_event, { id, type = 'full' }) => orderService.printOrder(id, type), 'staff');
  handle(IpcChannel.ORDERS_GET_STATS, () => orderService.getStats(), 'staff');
  handle(IpcChannel.ORDERS_PAY, (_event, payment) => done(() => orderService.payOrder(payment)), 'staff');
  handle(
    IpcChannel.ORDERS_ACKNOWLEDGE_ITEM_CANCELLATION,
    (_event, { id }) => done(() => orderService.acknowledgeItemCancellation(id)),
    'staff',
  );
}
