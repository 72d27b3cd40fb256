import { IpcChannel } from '@shared/types/ipc.types';

import { tablesService } from '../services/tables.service';
import { handle } from './register';

export function registerTablesHandlers(): void {
  handle(IpcChannel.TABLES_LIST, () => tablesService.list(), 'staff');
}
