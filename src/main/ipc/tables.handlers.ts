/*
 * Connects the table channels to `tablesService`, from setting up tables to orders, payments and
 * bills. What staff need while serving guests has `staff` access; creating, altering, removing and
 * generating tables keeps the default, `managers`. Apart from the reads and adding an order, each
 * call runs through `attempt`, with the module name and a Portuguese text that says what failed.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { tablesService } from '../services/tables.service';
import { attempt } from './attempt';
import { nameOf, senderOf } from './caller';
import { handle } from './register';

const MODULE = 'Tables';

export function registerTablesHandlers(): void {
  handle(IpcChannel.TABLES_LIST, () => tablesService.list(), 'staff');
  handle(IpcChannel.TABLES_GET, (_window, id) => tablesService.get(id), 'staff');
  handle(IpcChannel.TABLES_CREATE, (_window, table) =>
    attempt(MODULE, 'Erro ao criar mesa', () => tablesService.create(table)),
  );
  handle(IpcChannel.TABLES_UPDATE, (_window, change) =>
    attempt(MODULE, 'Erro ao alterar mesa', () => tablesService.change(change)),
  );
  handle(IpcChannel.TABLES_DELETE, (_window, id) =>
    attempt(MODULE, 'Erro ao remover mesa', () => tablesService.delete(id)),
  );
  handle(IpcChannel.TABLES_GENERATE, (_window, count) =>
    attempt(MODULE, 'Erro ao gerar mesas', () => tablesService.generate(count)),
  );
  // This is separate from TABLES_UPDATE, so that staff can change a table's status without being
  // allowed to alter the table itself.
  handle(
    IpcChannel.TABLES_UPDATE_STATUS,
    (_window, change) => attempt(MODULE, 'Erro ao mudar a mesa', () => tablesService.changeStatus(change)),
    'staff',
  );

  handle(IpcChannel.TABLES_GET_ORDERS, (_window, tableNumber) => tablesService.openOrdersOf(tableNumber), 'staff');
  // There is no `attempt` here, so the service's result and its errors reach the caller as they
  // are. The sender is resolved before the service is called.
  handle(
    IpcChannel.TABLES_ADD_ORDER,
    async (caller, order) => tablesService.addOrder(order, await senderOf(caller)),
    'staff',
  );
  // `userName` must follow the spread: the other way round, the name in the request would replace
  // the resolved one. The lookup runs inside `attempt`, so its errors are reported as a failed
  // payment.
  handle(
    IpcChannel.TABLES_PAY_ITEMS,
    (caller, payment) =>
      attempt(MODULE, 'Erro ao processar pagamento parcial', async () =>
        tablesService.payItems({ ...payment, userName: await nameOf(caller, payment.userName) }),
      ),
    'staff',
  );
  handle(
    IpcChannel.TABLES_CANCEL_ITEM,
    (caller, item) =>
      attempt(MODULE, 'Erro ao cancelar item', async () =>
        tablesService.returnItem({ ...item, userName: await nameOf(caller, item.userName) }),
      ),
    'staff',
  );
  handle(
    IpcChannel.TABLES_PRINT_PRECONTA,
    (_window, bill) => attempt(MODULE, 'Erro ao imprimir pré-conta', () => tablesService.printPreBill(bill)),
    'staff',
  );
  handle(
    IpcChannel.TABLES_CLOSE_BILL,
    (_window, closing) => attempt(MODULE, 'Erro ao fechar conta', () => tablesService.closeBill(closing)),
    'staff',
  );
  handle(
    IpcChannel.TABLES_SPLIT_BILL,
    (_window, split) => attempt(MODULE, 'Erro ao dividir conta', () => tablesService.splitBill(split)),
    'staff',
  );
  handle(
    IpcChannel.TABLES_TRANSFER,
    (_window, move) => attempt(MODULE, 'Erro ao transferir mesa', () => tablesService.transferBill(move)),
    'staff',
  );
}
