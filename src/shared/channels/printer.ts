import type { BillOrder, PrinterConfig } from '../schemas/printer';
import type { Outcome } from '../types/outcome';
import type { OrderItemExtra } from '../types/records';
import type { OrderPaper } from '../types/values';

/** One printer prints everything, or the kitchen has one of its own. */
export const PRINTER_MODES = ['single', 'dual'] as const;
export type PrinterMode = (typeof PRINTER_MODES)[number];

/** Where a printer may be found: a serial port's path or the name of a printer in Windows. */
export interface PrinterPort {
  path: string;
  type: 'serial' | 'printer';
  description: string;
}

export type PrinterConnection = PrinterConfig & { portPath: string };

export type BillExtra = Pick<OrderItemExtra, 'extraName' | 'extraPrice' | 'quantity'>;

/** What one guest chose to pay. `unitPrice` leaves the extras out. */
export interface PreBillItem {
  productName: string;
  quantity: number;
  unitPrice: number;
  extras?: BillExtra[];
  /** What paying it comes to: the equal parts of a unit may differ by a cent. Worked out when absent. */
  amount?: number;
}

/** Whatever prints answers once the paper is out, and fails with a message for the user. */
export interface PrinterChannels {
  'printer:listPorts': () => PrinterPort[];
  /** Whether the printer is there. */
  'printer:connect': (connection: PrinterConnection) => boolean;
  'printer:disconnect': () => { success: true };
  'printer:status': () => { connected: boolean };
  /** Null when no printer was ever set up. */
  'printer:getConfig': () => PrinterConfig | null;
  'printer:getKitchenConfig': () => PrinterConfig | null;
  /** Fields that aren't given stay as they are. */
  'printer:saveSettings': (changes: PrinterConfig) => Outcome;
  'printer:saveKitchenSettings': (changes: PrinterConfig) => Outcome;
  'printer:printTest': () => { success: true };
  'printer:printOrder': (print: { orderId: number; type: OrderPaper }) => { success: true };
  'printer:printTableBill': (bill: { tableNumber: number; orders: BillOrder[] }) => { success: true };
  'printer:getMode': () => { mode: PrinterMode };
  'printer:setMode': (change: { mode: PrinterMode }) => Outcome;
  'printerKitchen:connect': (connection: PrinterConnection) => boolean;
  'printerKitchen:disconnect': () => { success: true };
  'printerKitchen:status': () => { connected: boolean };
  'printerKitchen:printTest': () => { success: true };
}

export interface PrinterEvents {}
