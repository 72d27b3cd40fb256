import type { cashCategories } from '../db/schema';
import type { CashMovementRequest, MovementCancellation, CashReportConfig } from '../schemas/cash';
import type { Outcome } from '../types/outcome';
import type { CashMovement, CashSession, Order } from '../types/records';
import type { StaffRole } from '../types/values';
import type { Changes } from '../utils/changes';

export type CashCategory = typeof cashCategories.$inferSelect;

/** A team member who was identified by their PIN. */
export interface StaffMember {
  id: number;
  name: string;
  role: StaffRole;
}

/** The sums of a shift at the register, in reais. */
export interface SessionTotals {
  session: CashSession;
  /** How much cash should be in the drawer, including the money that was in it when the shift began. */
  expectedCash: number;
  expectedCard: number;
  expectedPix: number;
  totalExpected: number;
  totalSales: number;
  salesByMethod: { method: string; total: number; count: number }[];
  salesByChannel: { source: string; total: number; count: number }[];
  /** All money that was paid out during the shift, in cash or otherwise. */
  cashouts: number;
  /** The part of `cashouts` that wasn't paid in cash: refunds by card, by Pix or through a marketplace. */
  refunds: number;
  cashin: number;
  movements: CashMovement[];
}

export interface LabelledSales {
  method: string;
  label: string;
  total: number;
}

export type CurrentCash =
  | { session: CashSession; movements: CashMovement[]; blind: true }
  | {
      session: CashSession;
      movements: CashMovement[];
      blind: false;
      salesByMethod: (LabelledSales & { count: number })[];
      totalSales: number;
      cashouts: number;
      cashin: number;
      expectedCash: number;
    };

export interface CountedMoney {
  countedCash: number;
  countedCard: number;
  countedPix: number;
}

export interface CashCloseResult extends CountedMoney {
  session: CashSession;
  expectedCash: number;
  expectedCard: number;
  expectedPix: number;
  totalExpected: number;
  totalSales: number;
  cashouts: number;
  cashin: number;
  /** Counted money minus expected money, over cash, card and Pix together. Negative if money is missing. */
  difference: number;
  salesByMethod: LabelledSales[];
}

export interface PastCashSession extends CashSession {
  isReconciled: boolean;
  differenceStatus: 'pending' | 'surplus' | 'shortage' | 'exact';
}

export interface SessionOrder extends Order {
  customerName: string | null;
}

export interface CashSettings {
  /** True if the cashier must count the drawer without seeing how much should be in it. */
  cashBlindMode: boolean;
  cashReportConfig: CashReportConfig;
}

/** A refused request throws an error with a message for the user. Only `cash:verifyPin` returns the refusal instead. */
export interface CashChannels {
  'cash:verifyPin': (attempt: { pin: string; roles?: StaffRole[] }) => Outcome<{ user: StaffMember }>;
  /** Returns the open cash session, or null if there is none. Its sums are only included if `full` is true. */
  'cash:current': (view?: { full?: boolean }) => CurrentCash | null;
  'cash:open': (opening: { pin: string; initialFloat?: number }) => CashSession;
  'cash:movementAdd': (movement: CashMovementRequest & { pin: string }) => CashMovement;
  /** Returns how many movements were cancelled: 1, or 0 if there is no such movement. */
  'cash:movementCancel': (cancellation: MovementCancellation) => number;
  /**
   * `sessionId` is the shift whose money was counted. If it is already closed, the request is refused, so that no newer
   * shift is closed instead.
   */
  'cash:close': (closing: CountedMoney & { pin: string; notes?: string; sessionId?: number }) => CashCloseResult;
  'cash:categoryList': () => CashCategory[];
  'cash:categoryCreate': (category: { name: string }) => CashCategory;
  'cash:categoryDelete': (category: { id: number }) => number;
  'cash:sessionDetails': (session: { sessionId: number }) => SessionTotals;
  'cash:reconcile': (reconciliation: {
    sessionId: number;
    pin: string;
    finalCash: number;
    finalCard: number;
    finalPix: number;
    notes?: string;
  }) => CashSession;
  /** Prints the shift's closing report, and resolves when it is printed. */
  'cash:print': (session: { sessionId: number }) => { success: true };
  'cash:sessionOrders': (session: { sessionId: number }) => SessionOrder[];
  'cash:history': (page?: { limit?: number }) => PastCashSession[];
  'cash:getSettings': () => CashSettings;
  'cash:saveSettings': (changes: Changes<CashSettings>) => { success: true };
}

export interface CashEvents {}
