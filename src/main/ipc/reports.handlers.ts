/*
 * Answers the requests for sales, customer, operational and cash reports. Except for the CSV
 * export, each handler runs its query through `report`, which logs a failure and turns it into a
 * return value, so the screen gets an answer instead of a rejected request. What that value is
 * depends on the kind of error and on whether the channel supplies an empty report.
 */
import { IpcChannel } from '@shared/types/ipc.types';
import type { Failure } from '@shared/types/outcome';

import { loggerService } from '../services/logger.service';
import { reportsService } from '../services/reports.service';
import { isRefusal } from '../utils/errors';
import { failureOf } from './attempt';
import { handle } from './register';

/**
 * The empty reports have the fields that a screen reads from a real one. The same objects serve
 * all requests, so nothing may change them in place.
 */
const NO_CUSTOMERS = { newCustomers: 0, returningCustomers: 0, avgTicket: 0, topCustomers: [] };
const NO_OPERATION = { avgTimeByStatus: {}, cancellationRate: 0, cancellationReasons: [], ordersBySource: [] };
const NO_CASH = { payments: [], cancelled: { total: 0, count: 0 }, sessions: [] };

export function registerReportsHandlers(): void {
  // No empty report is given here, so even a refused request is answered with a failure.
  handle(IpcChannel.REPORTS_DASHBOARD_STATS, () =>
    report('calcular REPORTS_DASHBOARD_STATS', () => reportsService.dashboardStats()),
  );
  handle(IpcChannel.REPORTS_SALES_BY_PERIOD, (_event, request) =>
    report('calcular REPORTS_SALES_BY_PERIOD', () => reportsService.salesByPeriod(request), []),
  );
  handle(IpcChannel.REPORTS_SALES_BY_PAYMENT, (_event, period) =>
    report('calcular REPORTS_SALES_BY_PAYMENT', () => reportsService.salesByPayment(period), []),
  );
  handle(IpcChannel.REPORTS_TOP_PRODUCTS, (_event, request) =>
    report('calcular REPORTS_TOP_PRODUCTS', () => reportsService.topProducts(request), []),
  );
  handle(IpcChannel.REPORTS_ORDERS_BY_HOUR, (_event, period) =>
    report('calcular REPORTS_ORDERS_BY_HOUR', () => reportsService.ordersByHour(period), []),
  );
  handle(IpcChannel.REPORTS_CUSTOMER_STATS, (_event, period) =>
    report('calcular REPORTS_CUSTOMER_STATS', () => reportsService.customerStats(period), NO_CUSTOMERS),
  );
  handle(IpcChannel.REPORTS_OPERATIONAL_STATS, (_event, period) =>
    report('calcular REPORTS_OPERATIONAL_STATS', () => reportsService.operationalStats(period), NO_OPERATION),
  );
  // Only for this computer's own windows: the file is saved on this computer and shown in its folder.
  handle(IpcChannel.REPORTS_EXPORT_CSV, (_event, request) => reportsService.exportCsv(request), 'window');
  handle(IpcChannel.REPORTS_WAITER_STATS, (_event, period) =>
    report('calcular REPORTS_WAITER_STATS', () => reportsService.waiterStats(period), []),
  );
  handle(IpcChannel.REPORTS_CASHIER_CHECK, (_event, period) =>
    report('calcular REPORTS_CASHIER_CHECK', () => reportsService.cashierCheck(period), NO_CASH),
  );
  handle(IpcChannel.REPORTS_ORDER_HISTORY, (_event, request) =>
    report('recuperar REPORTS_ORDER_HISTORY', () => reportsService.orderHistory(request), []),
  );
  handle(IpcChannel.REPORTS_GET_ORDERS_BY_SOURCE, () =>
    report('carregar REPORTS_GET_ORDERS_BY_SOURCE', () => reportsService.ordersBySource()),
  );
}

/**
 * Without `emptyReport`, its type stays `never` and drops out of the result type, which leaves the
 * figures or a failure.
 */
async function report<Figures, EmptyReport = never>(
  action: string,
  read: () => Promise<Figures>,
  emptyReport?: EmptyReport,
): Promise<Figures | EmptyReport | Failure> {
  try {
    // The `await` is needed: without it, a rejected promise would leave this function without
    // passing through the `catch` block.
    return await read();
  } catch (error) {
    loggerService.error('Reports', `Erro ao ${action}`, error);
    const isInvalidRequest = isRefusal(error);
    // For example, a sales request that the service refuses is answered with `[]`, but a database
    // error on the same channel gives `failureOf(error)`, so a real fault doesn't look like a
    // period without sales.
    return isInvalidRequest && emptyReport !== undefined ? emptyReport : failureOf(error);
  }
}
