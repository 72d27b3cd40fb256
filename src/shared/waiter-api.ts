import type { StaffMember } from './channels/cash';
import type { NewOrderLine } from './channels/orders';
import type { CloseBillRequest, TableOrderDetails, TableSummary } from './channels/tables';
import type { Category, DiningTable, ExtraGroup, ExtraGroupItem, Product } from './types/records';

/** Under the address that the pages came from. */
export const COMANDA_API_BASE = '/comanda/api';

/** The answer's header with the token to go on with, for the screens that are open day and night. */
export const NEXT_TOKEN = 'X-Next-Token';

/**
 * What the waiters' phones send and are answered, as JSON under /comanda/api, on the address that their pages came
 * from. Every path but the sign-in needs the header "Authorization: Bearer <token>". A refusal has the status 400,
 * 401 (sign in again) or 404 and an `ApiError` whose text is for the waiter.
 */
export interface WaiterApi {
  'POST /auth': (signIn: { pin: string }) => SignedInWaiter;

  'GET /tables': () => WaiterTable[];
  'GET /tables/:number': () => WaiterTableDetails;
  /** The open bill, newest first. */
  'GET /tables/:number/orders': () => TableOrderDetails[];
  /** The table was cleaned. */
  'POST /tables/:number/release': () => Done;
  'POST /tables/:number/close-bill': (payment: WaiterPayment) => Done;
  /** Asks for the bill at the counter. */
  'POST /tables/:number/bill-request': () => Done;

  'GET /menu': () => MenuCategory[];
  /** Or where its guests sit by now: nothing was ordered. */
  'POST /orders': (order: WaiterOrder) => { success: true; orderId: number } | { movedTo: number };
  /** The order has reached its table. */
  'POST /orders/:id/serve': () => Done;
}

export interface ApiError {
  error: string;
  /** Which refusal it is, where programs tell them apart. */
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

/** Its `status` is the stored one: `cleaning` shows even when somebody has ordered already. */
export interface WaiterTableDetails extends DiningTable {
  orders: TableOrderDetails[];
  /** What is to be paid: the orders' own discounts are taken off already. */
  totalAmount: number;
  serviceFeePercent: number;
  /** No order is taken before somebody opens it. */
  isRegisterClosed: boolean;
}

export interface WaiterPayment extends Omit<CloseBillRequest, 'tableNumber'> {
  requestId?: string;
  /** What the waiter asked the guests for. Refused when they have ordered, or paid, meanwhile. */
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
  /** The open orders that its guests had when it was taken: they say whose it is, wherever they sit by now. */
  bill?: number[];
  items: NewOrderLine[];
  notes?: string;
  /** New for each order, the same when it is sent again after a lost answer: the kitchen gets it once. */
  requestId?: string;
}
