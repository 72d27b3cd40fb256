import type { OrderFields, OrderListFilters, PayOrderRequest } from '../schemas/orders';
import type { Outcome } from '../types/outcome';
import type { Customer, Order, OrderItem, OrderItemExtra } from '../types/records';
import type { OrderPaper, OrderSource, OrderStatus } from '../types/values';
import type { IFoodOrderChannels } from './ifood-orders';

export interface OrderLine extends OrderItem {
  extras: OrderItemExtra[];
  /** True if the kitchen must prepare this item, false for example for a canned drink. */
  needsPreparation: boolean;
}

export interface OrderDetails extends Order {
  items: OrderLine[];
  customer: Customer | null;
}

/** An order in a list. It has `items` if `includeDetails` was requested, and `itemsCount` otherwise. */
export interface OrderListEntry extends Order {
  customer: Customer | null;
  itemsCount?: number;
  items?: OrderLine[];
  /**
   * True while ZarnFood is telling the marketplace that the restaurant accepts the order. Staff needn't do anything.
   */
  isBeingConfirmed?: boolean;
}

/**
 * The data of a new order that is sent to the screens. In a test notification, only `id`, `source` and `total` are set.
 */
export interface IncomingOrderNews extends Partial<Omit<OrderDetails, 'id' | 'source'>> {
  id: number | string;
  source: string;
  total: number;
  /** The order's short number, which the marketplace shows to the customer and the courier. */
  displayId?: string | null;
}

export interface OrderStats {
  today: { count: number; total: number };
}

export interface NewOrderExtra {
  name: string;
  price: number;
  quantity: number;
}

/** One item of a new order or of a cart. `unitPrice` is the price without extras. */
export interface NewOrderLine {
  productId: number | null;
  productName: string;
  unitPrice: number;
  quantity: number;
  notes?: string | null;
  extras?: NewOrderExtra[];
}

export interface CreateOrderRequest {
  order: OrderFields & { source: OrderSource };
  items: NewOrderLine[];
  /** True if nothing should be printed when the order is created. */
  silent?: boolean;
  /** True if staff must confirm the order, even if the settings say that orders are confirmed automatically. */
  needsDecision?: boolean;
}

/**
 * A refused request throws an error with a message for the user. Requests with the response type `Outcome` return the
 * refusal instead.
 */
export interface OrdersChannels extends IFoodOrderChannels {
  /** Lists orders, the newest first. */
  'orders:list': (filters?: OrderListFilters) => OrderListEntry[];
  'orders:count': (filters?: OrderListFilters) => number;
  'orders:get': (id: number) => OrderDetails | null;
  'orders:create': (request: CreateOrderRequest) => { success: true; orderId: number };
  'orders:updateStatus': (change: { id: number; status: OrderStatus }) => Outcome;
  'orders:cancel': (cancellation: { id: number; reason: string }) => Outcome;
  'orders:addNote': (note: { id: number; note: string }) => { success: true };
  /** Prints the order's receipt, or its kitchen ticket if `type` is 'kitchen'. Resolves when the paper is printed. */
  'orders:print': (print: { id: number; type?: OrderPaper }) => void;
  'orders:getStats': () => OrderStats;
  'orders:pay': (payment: PayOrderRequest) => { success: true };
  'orders:acknowledgeItemCancellation': (order: { id: number }) => { success: true };
}

export interface OrdersEvents {
  /** Tells the order board to reload, for example because a customer wants to cancel a marketplace order. */
  'orders:updated': null;
  'order:new': IncomingOrderNews & { orderId: number | string };
  /** An order has changed. `status` is missing if only another detail has changed, such as the table number. */
  'order:statusChanged': {
    orderId: number;
    status?: OrderStatus | 'paid' | 'item_cancelled';
    waiterId?: number | null;
    tableNumber?: number | null;
  };
}
