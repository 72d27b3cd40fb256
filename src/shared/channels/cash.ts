import type { cashCategories } from '../db/schema';
import type { CashMovementRequest, MovementCancellation, CashReportConfig } from '../schemas/cash';
import type { Outcome } from '../types/outcome';
import type { CashMovement, CashSession, Order } from '../types/records';
import type { StaffRole } from '../types/values';
import type { Changes } from '../utils/changes';

export type CashCategory = typeof cashCategories.$inferSelect;

/** Whom a PIN identifies. */
export interface StaffMember {
  id: number;
  name: string;
  role: StaffRole;
}

/** What a session comes to, from its orders and movements as they stand. */
export interface SessionTotals {
  session: CashSession;
  expectedCash: number;
  expectedCard: number;
  expectedPix: number;
  totalExpected: number;
  totalSales: number;
  salesByMethod: { method: string; total: number; count: number }[];
  salesByChannel: { source: string; total: number; count: number }[];
  cashouts: number;
  /** Those of the cash-outs that went back by card, by Pix or through a marketplace. */
  refunds: number;
  cashin: number;
  /** The cancelled ones are left out. */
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
  /** What was counted less what was expected, over all three. */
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
  /** Whoever closes the register isn't shown what it should hold. */
  cashBlindMode: boolean;
  cashReportConfig: CashReportConfig;
}

/** A refusal is a failure whose message is for the user; only the PIN test answers it. */
export interface CashChannels {
  'cash:verifyPin': (attempt: { pin: string; roles?: StaffRole[] }) => Outcome<{ user: StaffMember }>;
  /** Null while no register is open. The sums come only with `full`. */
  'cash:current': (view?: { full?: boolean }) => CurrentCash | null;
  'cash:open': (opening: { pin: string; initialFloat?: number }) => CashSession;
  'cash:movementAdd': (movement: CashMovementRequest & { pin: string }) => CashMovement;
  /** Answers how many rows changed. */
  'cash:movementCancel': (cancellation: MovementCancellation) => number;
  /** `sessionId` is the one that was counted: another may have been opened since. */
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
  /** Answers once it has printed. */
  'cash:print': (session: { sessionId: number }) => { success: true };
  'cash:sessionOrders': (session: { sessionId: number }) => SessionOrder[];
  'cash:history': (page?: { limit?: number }) => PastCashSession[];
  'cash:getSettings': () => CashSettings;
  'cash:saveSettings': (changes: Changes<CashSettings>) => { success: true };
}

export interface CashEvents {}
