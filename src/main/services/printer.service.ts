import { db } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { Refusal } from '@main/utils/errors';
import type { CashReportConfig, SessionTotals } from '@shared/channels/cash';
import type { OrderDetails } from '@shared/channels/orders';
import {
  type BillOrder,
  type PreBillItem,
  PRINTER_MODES,
  type PrinterConfig,
  type PrinterMode,
} from '@shared/channels/printer';
import { restaurants } from '@shared/db/schema';
import type { CashSession, Restaurant } from '@shared/types/records';
import { isSerialPath } from '@shared/utils/serial-path';

import { loggerService } from './logger.service';
import { cashReport } from './printing/cash-report';
import { CONNECTION_CHECK, encodeDocument } from './printing/escpos';
import { kitchenTicket } from './printing/kitchen-ticket';
import { orderReceipt } from './printing/order-receipt';
import type { Line } from './printing/paper';
import { openPrinterLink } from './printing/ports';
import { type OpenLink, Printer } from './printing/printer';
import { changePrinterConfig, type PrinterRole, readPaper, readPrinterConfig } from './printing/printer-config';
import { selectionBill, tableBill } from './printing/table-bill';
import { testPage } from './printing/test-page';

type Layout = (columns: number, restaurant: Restaurant | undefined) => Line[];

/**
 * The restaurant's paper. Whatever prints here ends when the paper is out and fails when it doesn't come: whoever
 * has a sale to finish doesn't wait for it.
 */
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

  /** Connects the printers that were in use. One that is still off is looked for again at its first job. */
  async init(): Promise<void> {
    await this.connectSaved('main');
    if (this.getPrinterMode() === 'dual') await this.connectSaved('kitchen');
  }

  connect(connection: PrinterConfig): Promise<boolean> {
    return this.connectPrinter('main', connection);
  }

  connectKitchen(connection: PrinterConfig): Promise<boolean> {
    return this.connectPrinter('kitchen', connection);
  }

  /** Until the next start. */
  disconnect(): Promise<void> {
    return this.printers.main.disconnect();
  }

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
    writeSetting('printer_mode', mode);
    if (mode === 'single') await this.disconnectKitchen();
  }

  /** Prints what it is asked for and nothing else. */
  async printOrder(order: OrderDetails, type: 'full' | 'kitchen'): Promise<void> {
    loggerService.info('PrinterService', `Pedido #${order.id}: ${type}`);
    if (type !== 'full') {
      return this.print(this.kitchenTicketPrinter(), 'Print order error', (columns) => kitchenTicket(order, columns));
    }
    for (let copy = 0; copy < receiptCopies(order); copy++) {
      await this.print('main', 'Print order error', (columns, restaurant) => orderReceipt(order, restaurant, columns));
    }
  }

  printTableBill(tableNumber: number, orders: BillOrder[]): Promise<void> {
    return this.print('main', 'Print table bill error', (columns, restaurant) =>
      tableBill(tableNumber, orders, restaurant, columns),
    );
  }

  /** The bill of what one guest chose to pay. */
  printPreConta(tableNumber: number, items: PreBillItem[], includeServiceFee = true): Promise<void> {
    return this.print('main', 'Print pre-conta error', (columns, restaurant) =>
      selectionBill(tableNumber, items, includeServiceFee, restaurant, columns),
    );
  }

  /** A section that the configuration leaves out follows the report's own default. */
  printSessionReport(session: CashSession, totals: SessionTotals, sections: CashReportConfig = {}): Promise<void> {
    return this.print('main', 'Print session report error', (columns, restaurant) =>
      cashReport(session, totals, sections, restaurant, columns),
    );
  }

  printTest(): Promise<void> {
    return this.print('main', 'Test print error', (columns) => testPage('TESTE DE IMPRESSAO', columns));
  }

  printTestKitchen(): Promise<void> {
    const printer = this.kitchenTicketPrinter();
    return this.print(printer, 'Test print error', (columns) => testPage('TESTE DA COZINHA', columns));
  }

  private kitchenTicketPrinter(): PrinterRole {
    return this.getPrinterMode() === 'dual' ? 'kitchen' : 'main';
  }

  private async print(role: PrinterRole, failure: string, layOut: Layout): Promise<void> {
    try {
      const paper = readPaper(role);
      const restaurant = db.select().from(restaurants).get();
      await this.printers[role].print(encodeDocument(layOut(paper.columns, restaurant), paper));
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
    const { portPath, baudRate = 9600, type = 'EPSON', characterSet = 'PC860_PORTUGUESE' } = connection;
    const printer = this.printers[role];
    if (!portPath) {
      await printer.disconnect();
      return false;
    }
    if (!(await printer.connect({ portPath, baudRate }))) return false;
    changePrinterConfig(role, { portPath, baudRate, type, characterSet, enabled: true });
    if (isSerialPath(portPath)) printer.print(CONNECTION_CHECK).catch(() => {});
    return true;
  }
}

/** The customer's, the courier's, the counter's: as many as the settings ask for, for deliveries only. */
function receiptCopies({ orderType }: OrderDetails): number {
  return orderType === 'delivery' ? readSetting('global_delivery_print_copies') : 1;
}

export const printerService = new PrinterService();
