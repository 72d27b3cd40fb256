import type { DiningTable } from '../types/records';

/** A table as the dining room shows it: occupied means that it has an open bill. */
export interface TableSummary extends DiningTable {
  activeOrderCount: number;
  totalAmount: number;
  occupiedSince: string | null;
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

export interface TablesChannels {
  /** By number. */
  'tables:list': () => TableSummary[];
}

export interface TablesEvents {
  /** Tables or their bills changed; without a number, perhaps several. */
  'tables:updated': { tableNumber?: number };
  'table:call': TableCallRequest;
}
