import { tables } from '@shared/db/schema';
import { IpcChannel } from '@shared/types/ipc.types';
import { asc } from 'drizzle-orm';

import { db } from '../db';
import { orderService } from '../services/order.service';
import { handle } from './register';

export function registerPosHandlers(): void {
  handle(IpcChannel.POS_FINALIZE, (window, sale) => orderService.finalizeSale(sale, { isOnNetwork: !window }), 'staff');
  handle(
    IpcChannel.POS_GET_TABLES,
    () => {
      const all = db.select().from(tables).orderBy(asc(tables.number)).all();
      return { tables: all, tableCount: all.length };
    },
    'staff',
  );
}
