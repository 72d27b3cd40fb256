import type { OrderFields } from '../schemas/orders';
import type { DiningTable } from '../types/records';
import type { NewOrderLine } from './orders';

export interface FinalizeSaleRequest {
  /** The order's data. The default for `source` is `counter`. `status` is ignored. */
  order: OrderFields;
  items: NewOrderLine[];
  /** True if the receipt shouldn't be printed automatically. This doesn't affect the kitchen ticket. */
  silent?: boolean;
  /** The total on the screen, in reais. If a price has changed since, the sale is refused. */
  billTotal?: number;
}

export interface PosChannels {
  /** Stores a sale. A refused sale throws an error with a message for the cashier, and nothing is stored. */
  'pos:finalize': (sale: FinalizeSaleRequest) => { success: true; orderId: number };
  'pos:getTables': () => { tables: DiningTable[]; tableCount: number };
}

export interface PosEvents {}
