import type { conversations } from '../db/schema';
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

export interface CustomerListFilters {
  /** Part of the name or of the phone. */
  search?: string;
  vip?: boolean;
  blocked?: boolean;
  /** 1 is January. */
  birthdayMonth?: number;
  page?: number;
  limit?: number;
}

export interface CustomerPage {
  data: Customer[];
  totalCount: number;
  page: number;
  totalPages: number;
}

export type CustomerFields = Partial<Omit<Customer, 'id'>>;
export type CustomerOrder = Order & { items: OrderItem[] };
export type Conversation = typeof conversations.$inferSelect;

export interface CustomersChannels {
  'customers:list': (filters?: CustomerListFilters) => CustomerPage;
  'customers:get': (id: number) => Customer | undefined;
  /** A phone that is known already updates its customer. */
  'customers:create': (customer: CustomerFields & { phone: string }) => Customer;
  'customers:update': (change: CustomerFields & { id: number }) => Customer | undefined;
  'customers:delete': (id: number) => { success: true };
  'customers:block': (block: { id: number; reason: string }) => Customer | undefined;
  'customers:unblock': (id: number) => Customer | undefined;
  'customers:getOrders': (id: number | string) => CustomerOrder[];
  'customers:getConversations': (id: number | string) => Conversation[];
  /** Null when it failed. */
  'customers:recalculateStats': (id: number | string) => { totalOrders: number; totalSpent: number } | null;
}

export interface CustomersEvents {}
