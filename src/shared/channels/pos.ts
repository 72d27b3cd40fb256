import type { OrderFields } from '../schemas/orders';
import type { DiningTable } from '../types/records';
import type { NewOrderLine } from './orders';

export interface FinalizeSaleRequest {
  /** `source` is `counter` if it is missing. A `status` in the request is ignored. */
  order: OrderFields;
  items: NewOrderLine[];
  /** True if no receipt prints automatically. The kitchen's ticket still does. */
  silent?: boolean;
  /**
   * The total that the screen showed, in reais. The sale is refused if the total has changed since, for example because
   * of a new price on the menu.
   */
  billTotal?: number;
}

export interface PosChannels {
  /** Stores a sale. A refused sale throws an error with a message for the cashier, and nothing is stored. */
  'pos:finalize': (sale: FinalizeSaleRequest) => { success: true; orderId: number };
  'pos:getTables': () => { tables: DiningTable[]; tableCount: number };
}

export interface PosEvents {}
