import type { Failure } from '../types/outcome';
import type { Order } from '../types/records';
import type { OrderSource, OrderStatus, OrderType } from '../types/values';

/**
 * Local calendar days, the last one included. "2026-12-25" is that day; an instant stands for the day that it falls on
 * here.
 */
export interface ReportPeriod {
  startDate: string;
  endDate: string;
}

/** The tabs of the reports page. Each can be exported. */
export const REPORT_TYPES = [
  'resumo',
  'vendas',
  'garcom',
  'caixa',
  'produtos',
  'clientes',
  'operacional',
  'historico',
] as const;
export type ReportType = (typeof REPORT_TYPES)[number];

/** One hour of today. Only the channels that sold in it have their two fields. */
export type HourOfToday = {
  /** "00:00" to "23:00". */
  hour: string;
  totalRevenue: number;
  totalOrders: number;
} & { [Source in OrderSource]?: number } & { [Source in OrderSource as `${Source}Revenue`]?: number };

export interface DashboardStats {
  revenueToday: number;
  revenueYesterday: number;
  /** On their way, of whatever day. */
  activeOrders: number;
  /** Today's, the cancelled ones too. */
  ordersBySource: Record<'whatsapp' | 'ifood' | 'counter' | 'manual', number>;
  avgPrepTimeMin: number;
  topProducts: { name: string; count: number }[];
  recentOrders: Order[];
  /** Nobody has touched them for longer than the kitchen's alert allows. */
  stuckOrders: Order[];
  chartData: HourOfToday[];
}

export interface SalesOfPeriod {
  /** "2026-12-25", "2026-W51" or "2026-12". */
  date: string;
  revenue: number;
  orderCount: number;
  bySource: Partial<Record<OrderSource, number>>;
}

export interface SalesByMethod {
  /** Null where nobody has said yet how it will be paid. */
  method: string | null;
  total: number;
  count: number;
}

export interface ProductSales {
  productName: string;
  quantity: number;
  revenue: number;
  /** Of the period's whole revenue, which holds fees and discounts too. */
  percentage: number;
}

export interface HourOfWeek {
  hour: number;
  count: number;
  /** From Sunday on. */
  byDayOfWeek: number[];
}

export interface CustomerReport {
  newCustomers: number;
  /** Known before the period, and back in it. */
  returningCustomers: number;
  avgTicket: number;
  topCustomers: { id: number; name: string; spent: number; orderCount: number }[];
}

export interface OperationalReport {
  /** Whole minutes. Empty without a period. */
  avgTimeByStatus: { confirmed_to_ready?: number; ready_to_delivered?: number };
  cancellationRate: number;
  cancellationReasons: { reason: string; count: number }[];
  ordersBySource: { source: OrderSource; count: number }[];
}

export interface WaiterSales {
  waiterId: number;
  /** Null when the waiter is deleted. */
  waiterName: string | null;
  totalRevenue: number;
  ordersCount: number;
  avgOrderValue: number;
}

/** A cash session under the names of its columns. */
export interface CheckedSession {
  id: number;
  status: 'open' | 'closed';
  opened_at: string;
  closed_at: string | null;
  opened_by: string;
  opened_by_user_id: number | null;
  closed_by: string | null;
  closed_by_user_id: number | null;
  initial_float: number;
  expected_cash: number;
  counted_cash: number | null;
  counted_card: number | null;
  counted_pix: number | null;
  difference: number | null;
  notes: string | null;
  reconciled_at: string | null;
  reconciled_by: string | null;
  reconciled_by_user_id: number | null;
  final_cash: number | null;
  final_card: number | null;
  final_pix: number | null;
  final_difference: number | null;
  final_notes: string | null;
  total_cashouts: number;
  /** Those of the cash-outs that went back by card, by Pix or through a marketplace. */
  total_refunds: number;
  total_cashin: number;
  differenceStatus: 'pending' | 'surplus' | 'shortage' | 'exact';
}

export interface CashierCheck {
  /** What was received. */
  payments: SalesByMethod[];
  /** The sales tab shows this count too. */
  cancelled: { total: number; count: number };
  /** Those opened in the period, latest first. */
  sessions: CheckedSession[];
}

export interface OrderHistoryRequest extends ReportPeriod {
  /** All when absent: a year has hundreds of thousands, so a screen asks for as many as it shows. */
  limit?: number;
  /** The last row that the screen has: what follows it is answered. */
  after?: number;
}

export interface OrderHistoryEntry {
  id: number;
  externalId: string | null;
  customerId: number | null;
  customerName: string | null;
  source: OrderSource;
  status: OrderStatus;
  total: number;
  paymentStatus: 'pending' | 'paid';
  paymentMethod: string | null;
  cancelReason: string | null;
  createdAt: string;
  updatedAt: string;
}

/** Without a period, a report answers that nothing happened. */
type Report<Figures> = Figures | Failure;

export interface ReportsChannels {
  'reports:dashboardStats': () => Report<DashboardStats>;
  /** Oldest first. */
  'reports:salesByPeriod': (request: ReportPeriod & { groupBy?: 'day' | 'week' | 'month' }) => Report<SalesOfPeriod[]>;
  'reports:salesByPayment': (period: ReportPeriod) => Report<SalesByMethod[]>;
  /** By revenue, highest first; ten unless it is said. */
  'reports:topProducts': (request: ReportPeriod & { limit?: number }) => Report<ProductSales[]>;
  'reports:ordersByHour': (period: ReportPeriod) => Report<HourOfWeek[]>;
  'reports:customerStats': (period: ReportPeriod) => Report<CustomerReport>;
  'reports:operationalStats': (period: ReportPeriod) => Report<OperationalReport>;
  /** Answers the file's path. */
  'reports:exportCSV': (request: ReportPeriod & { type: ReportType }) => string;
  'reports:waiterStats': (period: ReportPeriod) => Report<WaiterSales[]>;
  'reports:cashierCheck': (period: ReportPeriod) => Report<CashierCheck>;
  /** Newest first, the cancelled ones too. */
  'reports:orderHistory': (request: OrderHistoryRequest) => Report<OrderHistoryEntry[]>;
  /** Of the current month. */
  'reports:getOrdersBySource': () => Report<{ source: OrderSource; orderType: OrderType; count: number }[]>;
}

export interface ReportsEvents {}
