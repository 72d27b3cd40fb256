import type { conversations } from '../db/schema';
import type { CustomerBlock, CustomerChange, CustomerListFilters, NewCustomer } from '../schemas/customers';
import type { Customer, Order, OrderItem } from '../types/records';

/** One element of a customer's `addresses`, which is a JSON list. */
export interface CustomerAddress {
  id?: number | string;
  label?: string;
  street?: string;
  number?: string;
  complement?: string;
  neighborhood?: string;
  city?: string;
  zip?: string;
  default?: boolean;
}

export interface CustomerPage {
  data: Customer[];
  totalCount: number;
  page: number;
  totalPages: number;
}

export type CustomerOrder = Order & { items: OrderItem[] };
export type Conversation = typeof conversations.$inferSelect;

export type RegisteredCustomer = Customer & {
  /** Somebody with another name has this phone: nothing was written. */
  isTaken?: true;
};

export interface CustomersChannels {
  'customers:list': (filters?: CustomerListFilters) => CustomerPage;
  'customers:get': (id: number) => Customer | undefined;
  /**
   * Whoever has this phone already is changed to what is given, and keeps their other addresses. With 'name' nobody is
   * renamed.
   */
  'customers:create': (customer: NewCustomer, keep?: 'name') => RegisteredCustomer;
  /**
   * `addresses` takes the place of the stored list; with 'changes' it names the changed ones alone: the new, and the
   * `removed`.
   */
  'customers:update': (change: CustomerChange, only?: 'changes') => Customer | undefined;
  'customers:delete': (id: number) => { success: true };
  'customers:block': (block: CustomerBlock) => Customer | undefined;
  'customers:unblock': (id: number) => Customer | undefined;
  'customers:getOrders': (id: number | string) => CustomerOrder[];
  'customers:getConversations': (id: number | string) => Conversation[];
  /** Null when it failed. */
  'customers:recalculateStats': (id: number | string) => { totalOrders: number; totalSpent: number } | null;
}

export interface CustomersEvents {
  'customers:updated': { id: number };
}
