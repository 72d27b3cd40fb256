/*
 * Connects the point-of-sale channels, open to all staff, to the order and table services. A
 * finished sale is stored together with its sender, taken from the caller.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { orderService } from '../services/order.service';
import { tablesService } from '../services/tables.service';
import { senderOf } from './caller';
import { handle } from './register';

export function registerPosHandlers(): void {
  handle(
    IpcChannel.POS_FINALIZE,
    async (caller, sale) => orderService.finalizeSale(sale, await senderOf(caller)),
    'staff',
  );
  handle(
    IpcChannel.POS_GET_TABLES,
    () => {
      // The count comes from the same list, so the two can't disagree.
      const tables = tablesService.list();
      return { tables, tableCount: tables.length };
    },
    'staff',
  );
}
