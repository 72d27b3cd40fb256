import type { StaffMember } from './channels/cash';
import type { NewOrderLine } from './channels/orders';
import type { CloseBillRequest, TableOrderDetails, TableSummary } from './channels/tables';
import type { Category, DiningTable, ExtraGroup, ExtraGroupItem, Product } from './types/records';

/** The path of the waiters' API, on the server that the phone has loaded its page from. */
export const COMANDA_API_BASE = '/comanda/api';

/** The response header with a new session token, which keeps an open screen's session from expiring. */
export const NEXT_TOKEN = 'X-Next-Token';

/** The requests of the waiters' phones. All except the sign-in need the header "Authorization: Bearer <token>". */
export interface WaiterApi {
  'POST /auth': (signIn: { pin: string }) => SignedInWaiter;

  'GET /tables': () => WaiterTable[];
  'GET /tables/:number': () => WaiterTableDetails;
  /** The table's unpaid orders, newest first. */
  'GET /tables/:number/orders': () => TableOrderDetails[];
  /** Marks the table as free again after it was cleaned. */
  'POST /tables/:number/release': () => Done;
  'POST /tables/:number/close-bill': (payment: WaiterPayment) => Done;
  /** Tells the counter that the guests want their bill. */
  'POST /tables/:number/bill-request': () => Done;

  'GET /menu': () => MenuCategory[];
  /** If the guests have moved to another table, nothing is ordered, and `movedTo` is their new table's number. */
  'POST /orders': (order: WaiterOrder) => { success: true; orderId: number } | { movedTo: number };
  'POST /orders/:id/serve': () => Done;
}

export interface ApiError {
  error: string;
  /** Set only for some errors, such as `register_closed`. For all others, the client just shows `error`. */
  code?: string;
}

interface Done {
  success: true;
}

export interface SignedInWaiter {
  token: string;
  waiter: StaffMember;
}

export interface WaiterTable extends Omit<TableSummary, 'occupiedSince'> {
  hasReadyOrders: boolean;
}

/** A table and its open orders. A table with open orders is occupied, even if its `status` is `cleaning`. */
export interface WaiterTableDetails extends DiningTable {
  orders: TableOrderDetails[];
  /** What the guests have to pay, in reais: after the discounts, but without the service fee. */
  totalAmount: number;
  serviceFeePercent: number;
  /** True while no register is open. Waiters can't send orders then. */
  isRegisterClosed: boolean;
}

export interface WaiterPayment extends Omit<CloseBillRequest, 'tableNumber'> {
  requestId?: string;
  /**
   * The table's `totalAmount` as the waiter saw it. If it has changed since, the payment is refused. Without
   * `billTotal`, this isn't checked.
   */
  billTotal?: number;
}

export interface MenuCategory extends Category {
  products: MenuProduct[];
}

export interface MenuProduct extends Product {
  extraGroups: (ExtraGroup & { items: ExtraGroupItem[] })[];
}

export interface WaiterOrder {
  tableNumber: number;
  bill?: number[];
  items: NewOrderLine[];
  notes?: string;
  /** A new id for each order. A retry sends the same id, so that the kitchen gets the order only once. */
  requestId?: string;
}
