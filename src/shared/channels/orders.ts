import type { OrderFields, OrderListFilters, PayOrderRequest } from '../schemas/orders';
import type { Outcome } from '../types/outcome';
import type { Customer, Order, OrderItem, OrderItemExtra } from '../types/records';
import type { OrderPaper, OrderSource, OrderStatus } from '../types/values';
import type { IFoodOrderChannels } from './ifood-orders';

export interface OrderLine extends OrderItem {
  extras: OrderItemExtra[];
  /** Whether the kitchen has anything to do for it. */
  needsPreparation: boolean;
}

/** An order as dialogs, printers and phones read it. */
export interface OrderDetails extends Order {
  items: OrderLine[];
  customer: Customer | null;
}

/** A row of a list: it carries its lines when `includeDetails` asked for them, else how many there are. */
export interface OrderListEntry extends Order {
  customer: Customer | null;
  itemsCount?: number;
  items?: OrderLine[];
  /** Its marketplace was asked for its yes just now: nobody has to do anything about it. */
  isBeingConfirmed?: boolean;
}

/** An order that has just come in. A test notice tells of one that isn't stored, and no more than these. */
export interface IncomingOrderNews extends Partial<Omit<OrderDetails, 'id' | 'source'>> {
  id: number | string;
  source: string;
  total: number;
  /** What a marketplace's customers and couriers call it. */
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

/** One line of a sale: also a line of the counter's cart. `unitPrice` leaves the extras out. */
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
  /** Nothing prints by itself. */
  silent?: boolean;
  /** It stays new until somebody confirms it, whatever the settings say. */
  needsDecision?: boolean;
}

/** Every request but the two status changes is refused by a failure whose message is for the user. */
export interface OrdersChannels extends IFoodOrderChannels {
  /** Newest first. */
  'orders:list': (filters?: OrderListFilters) => OrderListEntry[];
  'orders:count': (filters?: OrderListFilters) => number;
  'orders:get': (id: number) => OrderDetails | null;
  'orders:create': (request: CreateOrderRequest) => { success: true; orderId: number };
  'orders:updateStatus': (change: { id: number; status: OrderStatus }) => Outcome;
  'orders:cancel': (cancellation: { id: number; reason: string }) => Outcome;
  'orders:addNote': (note: { id: number; note: string }) => { success: true };
  /** Answers once it has printed. */
  'orders:print': (print: { id: number; type?: OrderPaper }) => void;
  'orders:getStats': () => OrderStats;
  'orders:pay': (payment: PayOrderRequest) => { success: true };
  'orders:acknowledgeItemCancellation': (order: { id: number }) => { success: true };
}

export interface OrdersEvents {
  /**
   * A marketplace changed something about orders besides their status: what they cost, or what their customers want.
   */
  'orders:updated': null;
  'order:new': IncomingOrderNews & { orderId: number | string };
  /** Something about the order changed. Without a status it was rewritten or an alert was acknowledged. */
  'order:statusChanged': {
    orderId: number;
    status?: OrderStatus | 'paid' | 'item_cancelled';
    waiterId?: number | null;
    tableNumber?: number | null;
  };
}
