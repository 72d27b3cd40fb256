import type { Outcome } from '../types/outcome';
import type { Customer, DiningTable, Order, OrderItem, OrderItemExtra } from '../types/records';
import type { NewOrderLine } from './orders';
import type { PreBillItem } from './printer';

/** A table on the floor plan. `status` is `occupied` if the table has unpaid orders. */
export interface TableSummary extends DiningTable {
  activeOrderCount: number;
  /** The amount that the guests still have to pay, in reais, after discounts and before the service fee. */
  totalAmount: number;
  occupiedSince: string | null;
}

export interface BillLine extends OrderItem {
  extras: OrderItemExtra[];
}

/**
 * An order that the guests of a table haven't paid completely. `items` also contains the items that are already paid.
 */
export interface TableOrderDetails extends Order {
  items: BillLine[];
  customer: Customer | null;
}

export interface TableDetails extends DiningTable {
  /** The table's unpaid orders, newest first. */
  orders: TableOrderDetails[];
  totalAmount: number;
  /** The discount on the unpaid orders, in reais. It is already subtracted from `totalAmount`. */
  discount: number;
  occupiedSince: string | null;
}

export type NewTable = Pick<DiningTable, 'number'> &
  Partial<Pick<DiningTable, 'label' | 'seats' | 'posX' | 'posY' | 'shape' | 'area'>>;

/** Fields that can't be set, such as `totalAmount`, are ignored. */
export type TableChange = Pick<DiningTable, 'id'> & Partial<Omit<TableSummary, 'id'>>;

export interface TableOrderRequest {
  tableNumber: number;
  items: NewOrderLine[];
  paymentMethod?: string | null;
  discount?: number;
  notes?: string | null;
  /** A new id for each order. A retry sends the same id, so that the kitchen gets the order only once. */
  requestId?: string | null;
}

export interface PayItemsRequest {
  tableNumber: number;
  /** The items to pay. `quantityToPay` may be a fraction, because guests can share an item: 0.3333 is a third of it. */
  selectedItems: { orderItemId: number; quantityToPay: number }[];
  paymentMethod: string;
  /** The discount in reais. If it is higher than the sum to pay, the payment is 0. */
  discount?: number;
  /** In reais, not in per cent. */
  serviceFee?: number;
  userName?: string;
  /**
   * The amount of this payment as the screen shows it, in reais. If the amount has changed since, the payment is
   * refused.
   */
  total?: number;
  /**
   * The discount that the table's orders already had, as the screen shows it. If it has changed since, the payment is
   * refused.
   */
  billDiscount?: number;
  /** A new id for each payment. A retry sends the same id, so that the payment is booked only once. */
  requestId?: string | null;
}

export interface CancelItemRequest {
  orderItemId: number;
  quantity: number;
  reason: string;
  userName?: string;
  /** A new id for each cancellation. A retry sends the same id, so that the item is cancelled only once. */
  requestId?: string | null;
}

export interface PreBillRequest {
  tableNumber: number;
  /** The items that one guest wants to pay. If the list is missing or empty, the whole table's bill is printed. */
  selectedItems?: PreBillItem[] | null;
  /** False to leave out the service fee. This only affects a bill for `selectedItems`, not the whole table's bill. */
  includeServiceFee?: boolean;
  /** The discount on the selected items, in reais. */
  discount?: number;
}

export interface CloseBillRequest {
  tableNumber: number;
  paymentMethod: string;
  /** The discount for this payment in reais, in addition to the discounts that the orders already have. */
  discount?: number;
  serviceFee?: number;
  /** The sum of the orders' `total` when the screen loaded them. If it has changed since, the request is refused. */
  billTotal?: number;
}

export interface SplitBillRequest {
  tableNumber: number;
  splitCount: number;
  payments?: { method?: string }[];
}

/** A guest has called a waiter or asked for the bill, on the web menu at the table. */
export interface TableCallRequest {
  id: number | string;
  tableNumber: number | string;
  type: 'WAITER' | 'BILL';
  name?: string;
  reason?: string | null;
  notes?: string | null;
  paymentMethod?: string | null;
  createdAt?: string;
}

export interface ReturnedItem {
  orderId: number;
  tableNumber: number | null;
  productName: string;
  quantity: number;
  reason: string;
}

export interface TablesChannels {
  /** Lists all tables, sorted by number. */
  'tables:list': () => TableSummary[];
  'tables:get': (id: number) => TableDetails | null;
  'tables:create': (table: NewTable) => Outcome<{ id: number }>;
  'tables:update': (change: TableChange) => Outcome;
  'tables:delete': (id: number) => Outcome;
  'tables:updateStatus': (change: { tableId: number; status: DiningTable['status'] }) => Outcome;
  /**
   * Creates the tables with the numbers 1 to `count`, except those that already exist. `created` is the number of new
   * tables.
   */
  'tables:generate': (count: number) => Outcome<{ created: number }>;

  'tables:getOrders': (tableNumber: number) => TableOrderDetails[];
  /** Sends an order to the kitchen. A refused order throws an error with a message for the user. */
  'tables:addOrder': (order: TableOrderRequest) => { success: true; orderId: number };
  'tables:transfer': (move: { fromTableNumber: number; toTableNumber: number }) => Outcome;
  /** Books a payment for some items. `fullyPaid` is true if nothing is left to pay on the table's bill. */
  'tables:payItems': (payment: PayItemsRequest) => Outcome<{ fullyPaid: boolean }>;
  'tables:cancelItem': (cancellation: CancelItemRequest) => Outcome;
  /** Prints the bill before it is paid. Resolves when it is printed. */
  'tables:printPreconta': (bill: PreBillRequest) => Outcome;
  /**
   * Books one payment for the whole bill. Like `tables:payItems` and `tables:splitBill`, it fails with the code
   * `register_closed` if staff must open the register first.
   */
  'tables:closeBill': (closing: CloseBillRequest) => Outcome<{ totalPaid: number; orderCount: number }>;
  'tables:splitBill': (
    split: SplitBillRequest,
  ) => Outcome<{ grandTotal: number; splitAmount: number; splitCount: number }>;
}

export interface TablesEvents {
  /** A table or its bill has changed. `tableNumber` is missing if several tables may have changed. */
  'tables:updated': { tableNumber?: number };
  /** A table's bill is completely paid. */
  'tables:paid': { tableNumber: number };
  'table:call': TableCallRequest;
  /** Staff have cancelled an item of an order after it was sent to the kitchen. */
  'item:cancelled': ReturnedItem;
}
