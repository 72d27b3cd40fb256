import { IpcChannel } from '@shared/types/ipc.types';

import { orderService } from '../services/order.service';
import { tablesService } from '../services/tables.service';
import { handle } from './register';

export function registerPosHandlers(): void {
  handle(
    IpcChannel.POS_FINALIZE,
    ({ window }, sale) => orderService.finalizeSale(sale, { isOnNetwork: !window }),
    'staff',
  );
  handle(
    IpcChannel.POS_GET_TABLES,
    () => {
      const tables = tablesService.list();
      return { tables, tableCount: tables.length };
    },
    'staff',
  );
}
