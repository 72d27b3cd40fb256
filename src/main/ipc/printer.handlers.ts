/*
 * Connects the channels of the main and kitchen printers to their settings, connections and print
 * jobs. Connecting and reading settings answer a failure with false or null, and saving answers
 * `success: false`. Print jobs use `done`, so a missing printer rejects the request and the sender
 * sees the reason. Printing orders and bills and reading the status or mode are open to all staff;
 * setting up the printers is not.
 */
import { readInput } from '@main/utils/read-input';
import { tableBillRequest } from '@shared/schemas/printer';
import { IpcChannel } from '@shared/types/ipc.types';

import { orderService } from '../services/order.service';
import { printerService } from '../services/printer.service';
import { listPrinterPorts } from '../services/printing/ports';
import { changePrinterConfig, readPrinterConfig } from '../services/printing/printer-config';
import { attempt, attemptOr, done } from './attempt';
import { handle } from './register';

const MODULE = 'PrinterService';
const UNREADABLE = 'A configuração da impressora está ilegível';

export function registerPrinterHandlers(): void {
  handle(IpcChannel.PRINTER_LIST_PORTS, () => listPrinterPorts());
  // Returns only whether the printer answers. If it doesn't, the reason is in the log.
  handle(IpcChannel.PRINTER_CONNECT, (_event, connection) =>
    attemptOr(false, MODULE, 'Erro ao conectar a impressora', () => printerService.connect(connection ?? {})),
  );
  handle(IpcChannel.PRINTER_KITCHEN_CONNECT, (_event, connection) =>
    attemptOr(false, MODULE, 'Erro ao conectar a cozinha', () => printerService.connectKitchen(connection ?? {})),
  );
  // Null has two meanings: nothing was saved yet, or the stored text can't be read.
  handle(IpcChannel.PRINTER_GET_CONFIG, () => attemptOr(null, MODULE, UNREADABLE, () => readPrinterConfig('main')));
  handle(IpcChannel.PRINTER_KITCHEN_GET_CONFIG, () =>
    attemptOr(null, MODULE, UNREADABLE, () => readPrinterConfig('kitchen')),
  );
  // The changes are merged into the stored settings. If those are unreadable, the save fails and
  // leaves them as they were.
  handle(IpcChannel.PRINTER_SAVE_SETTINGS, (_event, changes) =>
    attempt(MODULE, 'Erro ao salvar a impressora', () => changePrinterConfig('main', changes)),
  );
  handle(IpcChannel.PRINTER_KITCHEN_SAVE_SETTINGS, (_event, changes) =>
    attempt(MODULE, 'Erro ao salvar a impressora da cozinha', () => changePrinterConfig('kitchen', changes)),
  );
  handle(IpcChannel.PRINTER_DISCONNECT, () => done(() => printerService.disconnect()));
  handle(IpcChannel.PRINTER_KITCHEN_DISCONNECT, () => done(() => printerService.disconnectKitchen()));
  handle(IpcChannel.PRINTER_STATUS, () => ({ connected: printerService.isConnected() }), 'staff');
  handle(IpcChannel.PRINTER_KITCHEN_STATUS, () => ({ connected: printerService.isKitchenConnected() }), 'staff');
  handle(IpcChannel.PRINTER_PRINT_TEST, () => done(() => printerService.printTest()));
  handle(IpcChannel.PRINTER_KITCHEN_PRINT_TEST, () => done(() => printerService.printTestKitchen()));
  // Without a request the order id is undefined, and the service fails with `Order not found`.
  handle(
    IpcChannel.PRINTER_PRINT_ORDER,
    (_event, request) => done(() => orderService.printOrder(request?.orderId, request?.type)),
    'staff',
  );
  handle(
    IpcChannel.PRINTER_PRINT_TABLE_BILL,
    (_event, bill) =>
      done(() => {
        // An empty object stands in for a missing bill, so it fails the schema with the same
        // message as a bill without a table.
        const { tableNumber, orders } = readInput(tableBillRequest, bill ?? {});
        // The call is returned so that `done` receives its promise and a failed print rejects the
        // request.
        return printerService.printTableBill(tableNumber, orders);
      }),
    'staff',
  );
  handle(IpcChannel.PRINTER_GET_MODE, () => ({ mode: printerService.getPrinterMode() }), 'staff');
  // A missing request passes undefined as the mode. The service accepts `'single'` and `'dual'`;
  // `'Dual'` is answered with `Invalid mode`.
  handle(IpcChannel.PRINTER_SET_MODE, (_event, change) =>
    attempt(MODULE, 'Erro ao alterar o modo de impressão', () => printerService.setPrinterMode(change?.mode)),
  );
}
