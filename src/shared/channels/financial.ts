import type { Outcome } from '../types/outcome';
import type { FinancialRecord, FinancialRecordItem, Order } from '../types/records';
import type { CashCategory } from './cash';

interface DerivedEntry extends Pick<
  FinancialRecord,
  'type' | 'description' | 'amount' | 'netAmount' | 'dueDate' | 'status' | 'categoryId' | 'integrationId'
> {
  /** "cm_7" or "ord_7". */
  id: string;
}

/** Money that was taken out of the drawer for a reason. It is changed at the register. */
export interface CashExpenseEntry extends DerivedEntry {
  fromCash: true;
}

/** A paid order that no marketplace pays out. It is changed as an order. */
export interface SaleEntry extends DerivedEntry {
  fromOrders: true;
}

export type FinancialEntry = FinancialRecord | CashExpenseEntry | SaleEntry;

/** Only these can be changed and deleted as entries, and only those without `integrationId` by hand. */
export const isStoredRecord = (entry: FinancialEntry): entry is FinancialRecord => typeof entry.id === 'number';

/** Local calendar days, "2026-12-25", both included. With neither, only what is stored is listed. */
export interface EntriesRequest {
  startDate?: string;
  endDate?: string;
  /** For a screen that lists some at a time: a year of sales is hundreds of thousands. The statement is of them all. */
  status?: FinancialRecord['status'];
  limit?: number;
  offset?: number;
}

export interface StatementLine {
  /** The category's; 0 is what has none. */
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

/** What comes in and what goes out, whatever line of the statement it stands in. */
export interface BalanceTotals {
  totalReceivables: number;
  totalPayables: number;
  netBalance: number;
}

export interface FinancialEntries {
  /** Stored ones first, latest due date first; then cash expenses, then sales. */
  records: FinancialEntry[];
  /** Of the whole period, whatever part of it `records` holds. */
  dreData: IncomeStatement;
  totals: BalanceTotals;
  /** What was paid at each marketplace and stands in no line. */
  withoutPayout: { source: Order['source']; total: number }[];
  /** How many entries there are of each origin. */
  debug: { startDate?: string; endDate?: string; fromDb: number; fromCash: number; fromOrders: number };
}

/** One order of a marketplace's payout. */
export interface PayoutLine {
  item: FinancialRecordItem;
  orderExternalId: string | null;
  orderCustomerName: string | null;
}

/** With an `id` the given fields are changed, without one a record is made, which needs the first three. */
export type RecordInput = {
  id?: number;
  /** The screen's own mark for a new one: sent again after a lost answer, it isn't owed twice. */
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

/** What the page shows, as it shows it. */
export interface StatementExport extends BalanceTotals {
  dreData: IncomeStatement;
  /** Empty where the period is open. */
  startDate: string;
  endDate: string;
}

export interface FinancialChannels {
  'financial:getRecords': (request?: EntriesRequest) => Outcome<FinancialEntries>;
  'financial:getRecordItems': (record: { recordId: FinancialEntry['id'] }) => Outcome<{ items: PayoutLine[] }>;
  /** Also those that are no longer offered. */
  'financial:getCategories': () => Outcome<{ categories: CashCategory[] }>;
  'financial:upsertRecord': (record: RecordInput) => Outcome;
  'financial:deleteRecord': (record: { id: FinancialEntry['id'] }) => Outcome;
  'financial:upsertCategory': (category: CategoryInput) => Outcome;
  'financial:deleteCategory': (category: { id: number }) => Outcome;
  /** Writes the statement as a page, and opens it where this computer has a program for that. */
  'financial:exportDre': (statement: StatementExport) => Outcome<{ filePath: string; isOpen: boolean }>;
}

export interface FinancialEvents {
  /** Somebody wrote into the books by hand, or changed their categories. */
  'financial:updated': null;
}
