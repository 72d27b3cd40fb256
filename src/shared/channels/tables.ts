import type { Outcome } from '../types/outcome';
import type { Customer, DiningTable, Order, OrderItem, OrderItemExtra } from '../types/records';
import type { NewOrderLine } from './orders';
import type { PreBillItem } from './printer';

/** A table as the dining room shows it: occupied means that it has an open bill. */
export interface TableSummary extends DiningTable {
  activeOrderCount: number;
  /** What its open orders come to, their discounts taken off. */
  totalAmount: number;
  occupiedSince: string | null;
}

export interface BillLine extends OrderItem {
  extras: OrderItemExtra[];
}

/** An unpaid order of a table, with its settled lines too. */
export interface TableOrderDetails extends Order {
  items: BillLine[];
  customer: Customer | null;
}

export interface TableDetails extends DiningTable {
  /** The open bill, newest first. */
  orders: TableOrderDetails[];
  totalAmount: number;
  /** What its open orders still have to take off: a payment that uses some of it leaves less. */
  discount: number;
  occupiedSince: string | null;
}

export type NewTable = Pick<DiningTable, 'number'> &
  Partial<Pick<DiningTable, 'label' | 'seats' | 'posX' | 'posY' | 'shape' | 'area'>>;

/** Fields that aren't given stay as they are; those that are no column are passed over. */
export type TableChange = Pick<DiningTable, 'id'> & Partial<Omit<TableSummary, 'id'>>;

export interface TableOrderRequest {
  tableNumber: number;
  items: NewOrderLine[];
  paymentMethod?: string | null;
  discount?: number;
  notes?: string | null;
  /** The caller's own mark for one order: sent again after a lost answer, it reaches the kitchen once. */
  requestId?: string | null;
}

export interface PayItemsRequest {
  tableNumber: number;
  /** A third of a unit is 0.3333. */
  selectedItems: { orderItemId: number; quantityToPay: number }[];
  paymentMethod: string;
  /** Never more than the payment comes to. */
  discount?: number;
  /** An amount, not a percentage. */
  serviceFee?: number;
  userName?: string;
  /** What the payment came to on the screen, and the bill's discount there: refused when they have changed since. */
  total?: number;
  billDiscount?: number;
  /** The caller's own mark for one payment: sent again after a lost answer, it is taken once. */
  requestId?: string | null;
}

export interface CancelItemRequest {
  orderItemId: number;
  quantity: number;
  reason: string;
  userName?: string;
  /** Asked again after a lost answer, it is taken back once. */
  requestId?: string | null;
}

export interface PreBillRequest {
  tableNumber: number;
  /** None or an empty list: the whole table. */
  selectedItems?: PreBillItem[] | null;
  /** Counts for selected items only; yes when absent. */
  includeServiceFee?: boolean;
  /** Of the selected items. */
  discount?: number;
}

export interface CloseBillRequest {
  tableNumber: number;
  paymentMethod: string;
  /** Comes on top of what the orders have taken off already. */
  discount?: number;
  serviceFee?: number;
  /** What the orders came to when they were shown, before this discount and fee: refused when it has changed since. */
  billTotal?: number;
}

export interface SplitBillRequest {
  tableNumber: number;
  splitCount: number;
  payments?: { method?: string }[];
}

/** A guest asks for somebody, from the web menu at the table. */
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
  /** By number. */
  'tables:list': () => TableSummary[];
  'tables:get': (id: number) => TableDetails | null;
  'tables:create': (table: NewTable) => Outcome<{ id: number }>;
  'tables:update': (change: TableChange) => Outcome;
  'tables:delete': (id: number) => Outcome;
  'tables:updateStatus': (change: { tableId: number; status: DiningTable['status'] }) => Outcome;
  /** Makes those of the tables 1 to `count` that are missing. */
  'tables:generate': (count: number) => Outcome<{ created: number }>;

  'tables:getOrders': (tableNumber: number) => TableOrderDetails[];
  /** A refusal is a failure whose message is for the user. */
  'tables:addOrder': (order: TableOrderRequest) => { success: true; orderId: number };
  'tables:transfer': (move: { fromTableNumber: number; toTableNumber: number }) => Outcome;
  /** Whatever takes money is refused with the code `register_closed` while no register is open. */
  'tables:payItems': (payment: PayItemsRequest) => Outcome<{ fullyPaid: boolean }>;
  'tables:cancelItem': (cancellation: CancelItemRequest) => Outcome;
  /** Answers once it has printed. */
  'tables:printPreconta': (bill: PreBillRequest) => Outcome;
  'tables:closeBill': (closing: CloseBillRequest) => Outcome<{ totalPaid: number; orderCount: number }>;
  'tables:splitBill': (
    split: SplitBillRequest,
  ) => Outcome<{ grandTotal: number; splitAmount: number; splitCount: number }>;
}

export interface TablesEvents {
  /** Tables or their bills changed; without a number, perhaps several. */
  'tables:updated': { tableNumber?: number };
  /** Nothing is left on its bill. */
  'tables:paid': { tableNumber: number };
  'table:call': TableCallRequest;
  /** Part of an order was taken back after it had been ordered. */
  'item:cancelled': ReturnedItem;
}
