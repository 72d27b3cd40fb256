/*
 * Gathers the report functions from their modules into one object, so that callers such as the IPC
 * handlers and the tests depend on a single service. It holds no data of its own: each field
 * refers directly to a function.
 */
import { cashierCheck } from './reports/cash-check';
import { exportCsv } from './reports/csv-export';
import { customerStats, waiterStats } from './reports/customers-and-waiters';
import { dashboardStats } from './reports/dashboard';
import { orderHistory } from './reports/history';
import { operationalStats } from './reports/operation';
import { topProducts } from './reports/products';
import { ordersByHour, ordersBySource, salesByPayment, salesByPeriod } from './reports/sales';

/** Calculates reports from the database. The queries run in another thread, so they don't slow down sales. */
export class ReportsService {
  /**
   * The functions are fields and don't use "this", so they also work when passed on without the
   * service.
   */
  readonly dashboardStats = dashboardStats;
  readonly salesByPeriod = salesByPeriod;
  readonly salesByPayment = salesByPayment;
  readonly topProducts = topProducts;
  readonly ordersByHour = ordersByHour;
  readonly customerStats = customerStats;
  readonly operationalStats = operationalStats;
  readonly waiterStats = waiterStats;
  readonly cashierCheck = cashierCheck;
  readonly orderHistory = orderHistory;
  readonly ordersBySource = ordersBySource;
  readonly exportCsv = exportCsv;
}

/**
 * One instance is enough for all callers, as it has no state.
 */
export const reportsService = new ReportsService();
