import type { Outcome } from '../types/outcome';
import type { FinancialRecord, FinancialRecordItem, Order } from '../types/records';
import type { CashCategory } from './cash';

interface DerivedEntry extends Pick<
  FinancialRecord,
  'type' | 'description' | 'amount' | 'netAmount' | 'dueDate' | 'status' | 'categoryId' | 'integrationId'
> {
  /** The id of the cash movement or order that this entry comes from, such as "cm_7" or "ord_7". */
  id: string;
}

/** An expense that was paid from the register. Staff can't change it on the financial page, only at the register. */
export interface CashExpenseEntry extends DerivedEntry {
  fromCash: true;
}

/** A sale that was paid directly to the restaurant, not through a marketplace. */
export interface SaleEntry extends DerivedEntry {
  fromOrders: true;
}

export type FinancialEntry = FinancialRecord | CashExpenseEntry | SaleEntry;

/**
 * True for entries from the table `financial_records`. Staff can delete these, and can edit them unless they are
 * marketplace payouts.
 */
export const isStoredRecord = (entry: FinancialEntry): entry is FinancialRecord => typeof entry.id === 'number';

export interface EntriesRequest {
  startDate?: string;
  endDate?: string;
  /**
   * `status`, `limit` and `offset` only restrict the list of entries. The sums in the response always include all
   * entries of the period.
   */
  status?: FinancialRecord['status'];
  limit?: number;
  offset?: number;
}

export interface StatementLine {
  /** The category's id. 0 stands for entries without a category. */
  id: number;
  name: string;
  total: number;
}

/** The income statement (DRE) of a period. */
export interface IncomeStatement {
  revenues: StatementLine[];
  expenses: StatementLine[];
  totalRevenues: number;
  totalExpenses: number;
}

/** The sums of a period's receivables and payables in reais, whether they are paid yet or not. */
export interface BalanceTotals {
  totalReceivables: number;
  totalPayables: number;
  netBalance: number;
}

export interface FinancialEntries {
  /** The stored records come first, sorted by due date (the latest first). Cash expenses and sales follow. */
  records: FinancialEntry[];
  /** The income statement of the whole period, even if `records` holds only a part of it. */
  dreData: IncomeStatement;
  totals: BalanceTotals;
  /**
   * For each marketplace, the sum of the online payments for orders that are in no payout record. `dreData` and
   * `totals` leave this sum out.
   */
  withoutPayout: { source: Order['source']; total: number }[];
  /**
   * The number of entries from each source: `fromDb` are stored records, `fromCash` expenses paid from the register,
   * and `fromOrders` sales.
   */
  debug: { startDate?: string; endDate?: string; fromDb: number; fromCash: number; fromOrders: number };
}

/** One order in a marketplace's payout. */
export interface PayoutLine {
  item: FinancialRecordItem;
  orderExternalId: string | null;
  orderCustomerName: string | null;
}

/** Without an `id`, this is a new record, which needs `type`, `description` and `dueDate`. */
export type RecordInput = {
  id?: number;
  /** An id that the screen gives to each new record. A retry sends the same id, so the record is stored only once. */
  requestId?: string;
} & Partial<
  Pick<
    FinancialRecord,
    | 'type'
    | 'description'
    | 'dueDate'
    | 'amount'
    | 'netAmount'
    | 'paymentDate'
    | 'status'
    | 'categoryId'
    | 'integrationId'
  >
>;

export type CategoryInput = { id?: number } & Partial<
  Pick<CashCategory, 'name' | 'type' | 'parentId' | 'showInPos' | 'active'>
>;

/** The income statement that the screen shows. The screen sends it to the back end to save it as a file. */
export interface StatementExport extends BalanceTotals {
  dreData: IncomeStatement;
  /** An empty string if the period has no start. */
  startDate: string;
  /** An empty string if the period has no end. */
  endDate: string;
}

export interface FinancialChannels {
  'financial:getRecords': (request?: EntriesRequest) => Outcome<FinancialEntries>;
  'financial:getRecordItems': (record: { recordId: FinancialEntry['id'] }) => Outcome<{ items: PayoutLine[] }>;
  /** Returns all categories, including inactive ones. */
  'financial:getCategories': () => Outcome<{ categories: CashCategory[] }>;
  'financial:upsertRecord': (record: RecordInput) => Outcome;
  'financial:deleteRecord': (record: { id: FinancialEntry['id'] }) => Outcome;
  'financial:upsertCategory': (category: CategoryInput) => Outcome;
  'financial:deleteCategory': (category: { id: number }) => Outcome;
  /** `isOpen` is false if the file was saved, but couldn't be opened in the browser. */
  'financial:exportDre': (statement: StatementExport) => Outcome<{ filePath: string; isOpen: boolean }>;
}

export interface FinancialEvents {
  /** Staff have changed a financial record or a category. */
  'financial:updated': null;
}
