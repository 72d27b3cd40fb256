/*
 * Passes requests about customers to the customer service. Staff may read, create and change
 * customers, but deleting, blocking and unblocking aren't marked 'staff'. Errors in those basic
 * requests are thrown, while the extra data of a profile falls back to an empty value.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { customerService } from '../services/customer.service';
import { attemptOr, done } from './attempt';
import { handle } from './register';

const MODULE = 'Customers';

export function registerCustomerHandlers(): void {
  handle(IpcChannel.CUSTOMERS_LIST, (_event, filters) => customerService.list(filters), 'staff');
  handle(IpcChannel.CUSTOMERS_GET, (_event, id) => customerService.get(id), 'staff');
  handle(IpcChannel.CUSTOMERS_CREATE, (_event, customer, keep) => customerService.register(customer, keep), 'staff');
  handle(IpcChannel.CUSTOMERS_UPDATE, (_event, change, only) => customerService.update(change, only), 'staff');
  handle(IpcChannel.CUSTOMERS_DELETE, (_event, id) => done(() => customerService.delete(id)));
  handle(IpcChannel.CUSTOMERS_BLOCK, (_event, block) => customerService.block(block));
  handle(IpcChannel.CUSTOMERS_UNBLOCK, (_event, id) => customerService.unblock(id));

  // If the orders or chats can't be read, the customer's profile still opens, with an empty list.
  handle(
    IpcChannel.CUSTOMERS_GET_ORDERS,
    (_event, id) => attemptOr([], MODULE, 'Erro ao ler os pedidos', () => customerService.getOrders(Number(id))),
    'staff',
  );
  // `Number` also accepts an id that arrives as text: '12' becomes 12.
  handle(
    IpcChannel.CUSTOMERS_GET_CONVERSATIONS,
    (_event, id) =>
      attemptOr([], MODULE, 'Erro ao ler as conversas', () => customerService.getConversations(Number(id))),
    'staff',
  );
  // The fallback is null, not an empty list, so the caller can tell a failed recount from a
  // result.
  handle(
    IpcChannel.CUSTOMERS_RECALCULATE_STATS,
    (_event, id) =>
      attemptOr(null, MODULE, 'Erro ao recontar os pedidos', () => customerService.recalculateStats(Number(id))),
    'staff',
  );
}
