import type { Failure } from '../types/outcome';
import type { Order } from '../types/records';
import type { OrderSource, OrderStatus, OrderType } from '../types/values';

/** The first and the last day of a report, such as "2026-12-25". Both days are included. */
export interface ReportPeriod {
  startDate: string;
  endDate: string;
}

/** The tabs of the reports page. Each of them can be exported. */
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

export type HourOfToday = {
  /** The start of the hour, from "00:00" to "23:00". */
  hour: string;
  totalRevenue: number;
  totalOrders: number;
} & { [Source in OrderSource]?: number } & { [Source in OrderSource as `${Source}Revenue`]?: number };

export interface DashboardStats {
  revenueToday: number;
  revenueYesterday: number;
  /** The number of orders that are neither delivered nor cancelled. Orders from earlier days count, too. */
  activeOrders: number;
  /** The number of today's orders from each of these sources, including cancelled orders. */
  ordersBySource: Record<'whatsapp' | 'ifood' | 'counter' | 'manual', number>;
  avgPrepTimeMin: number;
  topProducts: { name: string; count: number }[];
  recentOrders: Order[];
  /** Unfinished orders that haven't changed for longer than the setting `kitchen_alert_minutes` allows. */
  stuckOrders: Order[];
  chartData: HourOfToday[];
}

export interface SalesOfPeriod {
  /** The day, week or month: "2026-12-25", "2026-W51" or "2026-12". */
  date: string;
  revenue: number;
  orderCount: number;
  bySource: Partial<Record<OrderSource, number>>;
}

export interface SalesByMethod {
  /** The payment method as it is stored with the orders, such as "pix". Null for orders that have none yet. */
  method: string | null;
  total: number;
  count: number;
}

export interface ProductSales {
  productName: string;
  quantity: number;
  revenue: number;
  /**
   * `revenue` in per cent of all orders' totals. The totals include fees and discounts, so the products' percentages
   * may not add up to 100.
   */
  percentage: number;
}

export interface HourOfWeek {
  hour: number;
  count: number;
  /** The number of orders in this hour for each weekday, starting with Sunday. */
  byDayOfWeek: number[];
}

export interface CustomerReport {
  newCustomers: number;
  /** Customers who had ordered before this period and have ordered again in it. */
  returningCustomers: number;
  avgTicket: number;
  topCustomers: { id: number; name: string; spent: number; orderCount: number }[];
}

export interface OperationalReport {
  /** Average times in whole minutes. Both are missing if the request's dates are invalid. */
  avgTimeByStatus: { confirmed_to_ready?: number; ready_to_delivered?: number };
  cancellationRate: number;
  cancellationReasons: { reason: string; count: number }[];
  ordersBySource: { source: OrderSource; count: number }[];
}

export interface WaiterSales {
  waiterId: number;
  /** Null if the waiter was deleted. */
  waiterName: string | null;
  totalRevenue: number;
  ordersCount: number;
  avgOrderValue: number;
}

/**
 * A shift at the register with its expected and counted cash, for checking differences. Most fields are named after the
 * columns of `cash_sessions`.
 */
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
  /**
   * The part of `total_cashouts` that wasn't taken from the drawer: refunds by card, by Pix or through a marketplace.
   */
  total_refunds: number;
  total_cashin: number;
  differenceStatus: 'pending' | 'surplus' | 'shortage' | 'exact';
}

export interface CashierCheck {
  /** The money that the restaurant received, by payment method. */
  payments: SalesByMethod[];
  cancelled: { total: number; count: number };
  /** The cash sessions that were opened in the period, the latest first. */
  sessions: CheckedSession[];
}

export interface OrderHistoryRequest extends ReportPeriod {
  /** The greatest number of orders to return. Without a limit, all orders of the period are returned. */
  limit?: number;
  /**
   * The id of the last order that the screen already shows. Only the orders that follow it in the list are returned.
   */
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

/**
 * The figures of a report, or a `Failure` if it can't be made. Invalid dates give a report with empty or zero figures
 * instead.
 */
type Report<Figures> = Figures | Failure;

export interface ReportsChannels {
  'reports:dashboardStats': () => Report<DashboardStats>;
  /** Returns the sales by day (the default), week or month, the oldest first. Days without sales are left out. */
  'reports:salesByPeriod': (request: ReportPeriod & { groupBy?: 'day' | 'week' | 'month' }) => Report<SalesOfPeriod[]>;
  'reports:salesByPayment': (period: ReportPeriod) => Report<SalesByMethod[]>;
  /** Products by revenue, the highest first. Returns ten if no `limit` is given. */
  'reports:topProducts': (request: ReportPeriod & { limit?: number }) => Report<ProductSales[]>;
  'reports:ordersByHour': (period: ReportPeriod) => Report<HourOfWeek[]>;
  'reports:customerStats': (period: ReportPeriod) => Report<CustomerReport>;
  'reports:operationalStats': (period: ReportPeriod) => Report<OperationalReport>;
  /** Saves a report as a CSV file and returns its path. */
  'reports:exportCSV': (request: ReportPeriod & { type: ReportType }) => string;
  'reports:waiterStats': (period: ReportPeriod) => Report<WaiterSales[]>;
  'reports:cashierCheck': (period: ReportPeriod) => Report<CashierCheck>;
  /** Returns the orders of a period, including cancelled ones, the newest first. */
  'reports:orderHistory': (request: OrderHistoryRequest) => Report<OrderHistoryEntry[]>;
  /** Returns the number of orders in the current month, by source and order type. */
  'reports:getOrdersBySource': () => Report<{ source: OrderSource; orderType: OrderType; count: number }[]>;
}

export interface ReportsEvents {}
