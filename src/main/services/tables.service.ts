import { announce, onAnnounce } from '@main/events';
import { readInput } from '@main/utils/read-input';
import type { Events } from '@shared/channels';
import type { PreBillRequest } from '@shared/channels/tables';
import { preBill } from '@shared/schemas/tables';

import { printerService } from './printer.service';
import { audit } from './tables/audit';
import {
  changeTable,
  changeTableStatus,
  createTable,
  deleteTable,
  generateTables,
  getTable,
  listTables,
  releaseTable,
} from './tables/floor';
import { payItems } from './tables/item-payment';
import { returnItem } from './tables/item-return';
import { addOrder } from './tables/new-order';
import { findTable, hasOpenBill, openOrdersOf } from './tables/open-bill';
import { closeBill, findMovedBill, splitBill, transferBill } from './tables/whole-bill';

/** The restaurant's tables and their bills. A bill isn't stored: it consists of all unpaid orders of the table. */
export class TablesService {
  readonly list = listTables;
  readonly get = getTable;
  readonly create = createTable;
  readonly change = changeTable;
  readonly changeStatus = changeTableStatus;
  readonly delete = deleteTable;
  readonly generate = generateTables;

  readonly findByNumber = findTable;
  readonly release = releaseTable;

  readonly openOrdersOf = openOrdersOf;
  readonly addOrder = addOrder;
  readonly payItems = payItems;
  readonly returnItem = returnItem;
  readonly closeBill = closeBill;
  readonly splitBill = splitBill;
  readonly transferBill = transferBill;
  readonly findMovedBill = findMovedBill;

  /** Prints the bill, or the selected items, for the guests to check before they pay. */
  async printPreBill(request: PreBillRequest): Promise<void> {
    const { tableNumber, selectedItems, includeServiceFee, discount } = readInput(preBill, request);
    if (selectedItems.length > 0)
      await printerService.printPreConta(tableNumber, selectedItems, includeServiceFee ?? true, discount);
    else await printerService.printTableBill(tableNumber, openOrdersOf(tableNumber));
    const what = selectedItems.length > 0 ? 'itens selecionados' : 'completa';
    const details = `Imprimiu pré-conta da Mesa ${tableNumber} (${what})`;
    audit('bill_printed', { tableNumber, userName: 'Sistema', details });
  }
}

export const tablesService = new TablesService();

// When staff mark a table's last unpaid order as paid on the order board, this announces that the whole table is paid.
onAnnounce((event, payload) => {
  if (event !== 'order:statusChanged') return;
  const { status, tableNumber } = payload as Events['order:statusChanged'];
  if (status === 'paid' && tableNumber && !hasOpenBill(tableNumber)) announce('tables:paid', { tableNumber });
});
