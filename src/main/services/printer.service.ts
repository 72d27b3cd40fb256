/*
 * Prints receipts, kitchen tickets, bills and reports on a main printer and, in two-printer mode,
 * on a second one in the kitchen. The printing methods choose a printer and pass a layout function
 * to the private `print`, which reads the paper settings and the restaurant, encodes the lines and
 * hands the bytes to the `Printer` of that role. Connections go through `connectPrinter`, which
 * saves a printer only after it could be opened. `init` uses what was saved to connect the
 * printers at the next start.
 */
import { db } from '@main/db';
import { readSetting } from '@main/db/settings';
import { beforeQuit } from '@main/shell/system';
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { SessionTotals } from '@shared/channels/cash';
import type { OrderDetails } from '@shared/channels/orders';
import { type PreBillItem, PRINTER_MODES, type PrinterMode } from '@shared/channels/printer';
import { restaurants } from '@shared/db/schema';
import type { CashReportConfig } from '@shared/schemas/cash';
import { type BillOrder, type PrinterConfig, printerConfig } from '@shared/schemas/printer';
import type { CashSession, Order, Restaurant } from '@shared/types/records';
import type { OrderPaper } from '@shared/types/values';
import { isSerialPath } from '@shared/utils/serial-path';

import { changeSetting } from './configuration.service';
import { loggerService } from './logger.service';
import { cashReport } from './printing/cash-report';
import { CONNECTION_CHECK, encodeDocument } from './printing/escpos';
import { kitchenTicket } from './printing/kitchen-ticket';
import { orderReceipt } from './printing/order-receipt';
import type { Line } from './printing/paper';
import { openPrinterLink } from './printing/ports';
import { type BeforePrint, type OpenLink, Printer } from './printing/printer';
import { changePrinterConfig, type PrinterRole, readPaper, readPrinterConfig } from './printing/printer-config';
import { selectionBill, tableBill } from './printing/table-bill';
import { testPage } from './printing/test-page';

/**
 * The most copies of a receipt, whatever the settings say: a typing error there must not use up the whole paper roll.
 */
const MOST_COPIES = 20;

/**
 * Called inside `print`, once the paper's columns and the restaurant are known. The restaurant is
 * undefined while its table is empty.
 */
type Layout = (columns: number, restaurant: Restaurant | undefined) => Line[];

/** Don't await the printing methods in a sale, or a jammed printer would hold up the sale. */
export class PrinterService {
  private readonly printers: Record<PrinterRole, Printer>;

  constructor(openLink: OpenLink = openPrinterLink, pauseMs = 1500) {
    this.printers = {
      main: new Printer({
        name: 'printToMain',
        notConnected: 'Impressora principal nao conectada. Verifique a conexao.',
        openLink,
        pauseMs,
      }),
      kitchen: new Printer({
        name: 'printToKitchen',
        notConnected: 'Impressora de cozinha nao conectada. Verifique a conexao.',
        openLink,
        pauseMs,
      }),
    };
  }

  /** Connects the printers from the settings. A printer that is still off is connected when it gets its next job. */
  async init(): Promise<void> {
    // Registered before the first connection, which may take a while, so that quitting in the
    // meantime also waits for the printers.
    beforeQuit(() => this.whenIdle());
    await this.connectSaved('main');
    // A main printer that fails doesn't keep the kitchen's from being connected, because
    // `connectSaved` logs errors and doesn't throw them.
    if (this.getPrinterMode() === 'dual') await this.connectSaved('kitchen');
  }

  /**
   * Resolves to false if the printer can't be opened or no port is given. The settings then keep
   * the previous printer.
   */
  connect(connection: PrinterConfig): Promise<boolean> {
    return this.connectPrinter('main', readInput(printerConfig, connection));
  }

  connectKitchen(connection: PrinterConfig): Promise<boolean> {
    return this.connectPrinter('kitchen', readInput(printerConfig, connection));
  }

  /** Disconnects the main printer until staff connect it again or the program restarts. */
  disconnect(): Promise<void> {
    return this.printers.main.disconnect();
  }

  /**
   * Leaves the settings as they are, so `setPrinterMode('dual')`, or a restart in two-printer
   * mode, can connect the printer again.
   */
  disconnectKitchen(): Promise<void> {
    return this.printers.kitchen.disconnect();
  }

  isConnected(): boolean {
    return this.printers.main.isConnected;
  }

  isKitchenConnected(): boolean {
    return this.printers.kitchen.isConnected;
  }

  getPrinterMode(): PrinterMode {
    return readSetting('printer_mode');
  }

  async setPrinterMode(mode: PrinterMode): Promise<void> {
    if (!PRINTER_MODES.includes(mode)) throw new Refusal('Invalid mode');
    // Stored before connecting, so the mode stays 'dual' even if the kitchen's printer can't be
    // reached now.
    changeSetting('printer_mode', mode);
    if (mode === 'single') await this.disconnectKitchen();
    else if (!this.isKitchenConnected()) await this.connectSaved('kitchen');
  }

  async printOrder(order: OrderDetails, type: OrderPaper, beforePrint?: BeforePrint): Promise<void> {
    const copies = type === 'full' ? receiptCopies(order) : 1;
    // Copies print one after the other. If one fails, the remaining ones are skipped and the
    // caller gets the error. `beforePrint` is passed along with each copy.
    for (let copy = 0; copy < copies; copy++) await this.printOnce(order, type, beforePrint);
  }

  printOnce(order: OrderDetails, type: OrderPaper, beforePrint?: BeforePrint): Promise<void> {
    loggerService.info('PrinterService', `Pedido #${order.id}: ${type}`);
    const layOut: Layout = (columns, restaurant) =>
      type === 'full' ? orderReceipt(order, restaurant, columns) : kitchenTicket(order, columns);
    return this.print(this.printerOf(type), 'Print order error', layOut, beforePrint);
  }

  /**
   * Reads the mode at each call, so a change of mode counts from the next job. In one-printer
   * mode, kitchen tickets go to the main printer.
   */
  printerOf(type: OrderPaper): PrinterRole {
    return type !== 'full' && this.getPrinterMode() === 'dual' ? 'kitchen' : 'main';
  }

  printTableBill(tableNumber: number, orders: BillOrder[]): Promise<void> {
    return this.print('main', 'Print table bill error', (columns, restaurant) =>
      tableBill(tableNumber, orders, restaurant, columns),
    );
  }

  /** Prints a bill for only the items that one guest wants to pay. */
  printPreConta(tableNumber: number, items: PreBillItem[], includeServiceFee = true, discount = 0): Promise<void> {
    return this.print('main', 'Print pre-conta error', (columns, restaurant) =>
      selectionBill(tableNumber, items, { includeServiceFee, discount }, restaurant, columns),
    );
  }

  printSessionReport(session: CashSession, totals: SessionTotals, sections: CashReportConfig = {}): Promise<void> {
    return this.print('main', 'Print session report error', (columns, restaurant) =>
      cashReport(session, totals, sections, restaurant, columns),
    );
  }

  printTest(): Promise<void> {
    return this.print('main', 'Test print error', (columns) => testPage('TESTE DE IMPRESSAO', columns));
  }

  printTestKitchen(): Promise<void> {
    return this.print(this.printerOf('kitchen'), 'Test print error', (columns) =>
      testPage('TESTE DA COZINHA', columns),
    );
  }

  private async whenIdle(): Promise<void> {
    await Promise.all([this.printers.main.whenIdle(), this.printers.kitchen.whenIdle()]);
  }

  /**
   * Errors in a layout are caught here as well as errors of the printer. Both are logged and then
   * passed on, so callers must handle a rejection.
   */
  private async print(role: PrinterRole, failure: string, layOut: Layout, beforePrint?: BeforePrint): Promise<void> {
    try {
      const paper = readPaper(role);
      const restaurant = db.select().from(restaurants).get();
      await this.printers[role].print(encodeDocument(layOut(paper.columns, restaurant), paper), beforePrint);
    } catch (error) {
      loggerService.error('PrinterService', failure, error);
      throw error;
    }
  }

  private async connectSaved(role: PrinterRole): Promise<void> {
    try {
      const config = readPrinterConfig(role);
      if (config?.enabled && config.portPath) await this.connectPrinter(role, config);
    } catch (error) {
      loggerService.error('PrinterService', 'Init error', error);
    }
  }

  private async connectPrinter(role: PrinterRole, connection: PrinterConfig): Promise<boolean> {
    const { portPath, type = 'EPSON', characterSet = 'PC860_PORTUGUESE' } = connection;
    // '19200' becomes 19200, while a missing value, 0 or a word becomes 9600.
    const baudRate = Number(connection.baudRate) || 9600; // it may have been stored as text
    const printer = this.printers[role];
    if (!portPath) {
      await printer.disconnect();
      return false;
    }
    if (!(await printer.connect({ portPath, baudRate }))) return false;
    changePrinterConfig(role, { portPath, baudRate, type, characterSet, enabled: true });
    // Not awaited, and its failure is ignored: the port could be opened and is already saved, so
    // the result stays true.
    if (isSerialPath(portPath)) printer.print(CONNECTION_CHECK).catch(() => {});
    return true;
  }
}

/**
 * A setting of 3 gives 3 copies, and 25 gives 20. There is no lower limit here, so `readSetting`
 * must return at least 1, or a delivery receipt would not print at all.
 */
export function receiptCopies({ orderType }: Order): number {
  return orderType === 'delivery' ? Math.min(readSetting('global_delivery_print_copies'), MOST_COPIES) : 1;
}

/**
 * Creating the service connects nothing yet. That waits for `init` or a call of `connect`.
 */
export const printerService = new PrinterService();
