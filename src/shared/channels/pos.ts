import type { OrderFields } from '../schemas/orders';
import type { DiningTable } from '../types/records';
import type { NewOrderLine } from './orders';

export interface FinalizeSaleRequest {
  /** The source is the counter unless it says otherwise; the status is never the caller's choice. */
  order: OrderFields;
  items: NewOrderLine[];
  /** Holds back the receipt, not the kitchen's ticket. */
  silent?: boolean;
  /** What it comes to on the screen: refused when the menu says something else by now. */
  billTotal?: number;
}

export interface PosChannels {
  /** A refused sale fails with a message for the cashier, and nothing of it is kept. */
  'pos:finalize': (sale: FinalizeSaleRequest) => { success: true; orderId: number };
  'pos:getTables': () => { tables: DiningTable[]; tableCount: number };
}

export interface PosEvents {}
