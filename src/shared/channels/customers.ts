import type { conversations } from '../db/schema';
import type { CustomerBlock, CustomerChange, CustomerListFilters, NewCustomer } from '../schemas/customers';
import type { Customer, Order, OrderItem } from '../types/records';

/** One address in the column `addresses`, which holds a list as JSON. */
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
  hasOtherName?: true;
};

export interface CustomersChannels {
  'customers:list': (filters?: CustomerListFilters) => CustomerPage;
  'customers:get': (id: number) => Customer | undefined;
  'customers:create': (customer: NewCustomer, keep?: 'name') => RegisteredCustomer;
  /**
   * By default, `addresses` replaces the stored list. With `only: 'changes'`, pass only added, edited or removed ones
   * (marked as `removed`); the others stay.
   */
  'customers:update': (change: CustomerChange, only?: 'changes') => Customer | undefined;
  'customers:delete': (id: number) => { success: true };
  'customers:block': (block: CustomerBlock) => Customer | undefined;
  'customers:unblock': (id: number) => Customer | undefined;
  'customers:getOrders': (id: number | string) => CustomerOrder[];
  'customers:getConversations': (id: number | string) => Conversation[];
  /** Calculates the customer's number of orders and total spending again. Returns null if that failed. */
  'customers:recalculateStats': (id: number | string) => { totalOrders: number; totalSpent: number } | null;
}

export interface CustomersEvents {
  'customers:updated': { id: number };
}
