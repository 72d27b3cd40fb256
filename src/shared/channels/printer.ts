import type { BillOrder, PrinterConfig } from '../schemas/printer';
import type { Outcome } from '../types/outcome';
import type { OrderItemExtra } from '../types/records';
import type { OrderPaper } from '../types/values';

/** `single`: one printer prints everything. `dual`: the kitchen has its own printer. */
export const PRINTER_MODES = ['single', 'dual'] as const;
export type PrinterMode = (typeof PRINTER_MODES)[number];

/**
 * A place where a printer may be connected. `path` is a serial port, such as "COM3", or a printer's name in Windows.
 */
export interface PrinterPort {
  path: string;
  type: 'serial' | 'printer';
  description: string;
}

export type PrinterConnection = PrinterConfig & { portPath: string };

export type BillExtra = Pick<OrderItemExtra, 'extraName' | 'extraPrice' | 'quantity'>;

/** An item that a guest wants to pay. `unitPrice` is the price without extras. */
export interface PreBillItem {
  productName: string;
  quantity: number;
  unitPrice: number;
  extras?: BillExtra[];
  /** What the guest pays for this line, in reais. If missing, its full price is due. */
  amount?: number;
}

/**
 * A request that prints something resolves when the paper is printed. If printing fails, it throws an error with a
 * message for the user.
 */
export interface PrinterChannels {
  'printer:listPorts': () => PrinterPort[];
  /** Connects the printer and saves its settings. Returns false if the printer can't be reached. */
  'printer:connect': (connection: PrinterConnection) => boolean;
  'printer:disconnect': () => { success: true };
  'printer:status': () => { connected: boolean };
  /** Returns null if no printer was ever set up. */
  'printer:getConfig': () => PrinterConfig | null;
  'printer:getKitchenConfig': () => PrinterConfig | null;
  /** Changes some settings of the printer. Those that are left out keep their value. */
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
