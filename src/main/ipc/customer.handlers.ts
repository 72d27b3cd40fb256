import { IpcChannel } from '@shared/types/ipc.types';

import { customerService } from '../services/customer.service';
import { loggerService } from '../services/logger.service';
import { handle } from './register';

export function registerCustomerHandlers(): void {
  handle(IpcChannel.CUSTOMERS_LIST, (_event, filters) => customerService.list(filters), 'staff');
  handle(IpcChannel.CUSTOMERS_GET, (_event, id) => customerService.get(id), 'staff');
  handle(IpcChannel.CUSTOMERS_CREATE, (_event, customer) => customerService.register(customer), 'staff');
  handle(IpcChannel.CUSTOMERS_UPDATE, (_event, change) => customerService.update(change), 'staff');
  handle(IpcChannel.CUSTOMERS_DELETE, (_event, id) => {
    customerService.delete(id);
    return { success: true } as const;
  });
  handle(IpcChannel.CUSTOMERS_BLOCK, (_event, block) => customerService.block(block));
  handle(IpcChannel.CUSTOMERS_UNBLOCK, (_event, id) => customerService.unblock(id));
  handle(
    IpcChannel.CUSTOMERS_GET_ORDERS,
    (_event, id) => readOr([], 'CUSTOMERS_GET_ORDERS', () => customerService.getOrders(Number(id))),
    'staff',
  );
  handle(
    IpcChannel.CUSTOMERS_GET_CONVERSATIONS,
    (_event, id) => readOr([], 'CUSTOMERS_GET_CONVERSATIONS', () => customerService.getConversations(Number(id))),
    'staff',
  );
  handle(IpcChannel.CUSTOMERS_RECALCULATE_STATS, (_event, id) =>
    readOr(null, 'CUSTOMERS_RECALCULATE_STATS', () => customerService.recalculateStats(Number(id))),
  );
}

/** The profile opens without the part that can't be read. */
function readOr<Result, Fallback>(fallback: Fallback, request: string, read: () => Result): Result | Fallback {
  try {
    return read();
  } catch (error) {
    loggerService.error('Customers', `[IPC] Erro em ${request}:`, error);
    return fallback;
  }
}
