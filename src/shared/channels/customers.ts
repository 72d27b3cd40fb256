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
  /** Somebody had this phone already. */
  isKnown: boolean;
};

export interface CustomersChannels {
  'customers:list': (filters?: CustomerListFilters) => CustomerPage;
  'customers:get': (id: number) => Customer | undefined;
  /** Of a phone that somebody has it answers them, as they were but for what was missing. */
  'customers:create': (customer: NewCustomer) => RegisteredCustomer;
  /** `addresses` names the changed ones alone: the new, and the `removed`. */
  'customers:update': (change: CustomerChange) => Customer | undefined;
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
