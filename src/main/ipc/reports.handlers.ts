import { IpcChannel } from '@shared/types/ipc.types';

import { reportsService } from '../services/reports.service';
import { attemptOr } from './attempt';
import { handle } from './register';

const NO_CUSTOMERS = { newCustomers: 0, returningCustomers: 0, avgTicket: 0, topCustomers: [] };
const NO_OPERATION = { avgTimeByStatus: {}, cancellationRate: 0, cancellationReasons: [], ordersBySource: [] };
const NO_CASH = { payments: [], cancelled: { total: 0, count: 0 }, sessions: [] };

export function registerReportsHandlers(): void {
  handle(IpcChannel.REPORTS_DASHBOARD_STATS, () =>
    reportOr(null, 'calcular REPORTS_DASHBOARD_STATS', () => reportsService.dashboardStats()),
  );
  handle(IpcChannel.REPORTS_SALES_BY_PERIOD, (_event, request) =>
    reportOr([], 'calcular REPORTS_SALES_BY_PERIOD', () => reportsService.salesByPeriod(request)),
  );
  handle(IpcChannel.REPORTS_SALES_BY_PAYMENT, (_event, period) =>
    reportOr([], 'calcular REPORTS_SALES_BY_PAYMENT', () => reportsService.salesByPayment(period)),
  );
  handle(IpcChannel.REPORTS_TOP_PRODUCTS, (_event, request) =>
    reportOr([], 'calcular REPORTS_TOP_PRODUCTS', () => reportsService.topProducts(request)),
  );
  handle(IpcChannel.REPORTS_ORDERS_BY_HOUR, (_event, period) =>
    reportOr([], 'calcular REPORTS_ORDERS_BY_HOUR', () => reportsService.ordersByHour(period)),
  );
  handle(IpcChannel.REPORTS_CUSTOMER_STATS, (_event, period) =>
    reportOr(NO_CUSTOMERS, 'calcular REPORTS_CUSTOMER_STATS', () => reportsService.customerStats(period)),
  );
  handle(IpcChannel.REPORTS_OPERATIONAL_STATS, (_event, period) =>
    reportOr(NO_OPERATION, 'calcular REPORTS_OPERATIONAL_STATS', () => reportsService.operationalStats(period)),
  );
  // The file is saved and shown on this computer.
  handle(IpcChannel.REPORTS_EXPORT_CSV, (_event, request) => reportsService.exportCsv(request), 'window');
  handle(IpcChannel.REPORTS_WAITER_STATS, (_event, period) =>
    reportOr([], 'calcular REPORTS_WAITER_STATS', () => reportsService.waiterStats(period)),
  );
  handle(IpcChannel.REPORTS_CASHIER_CHECK, (_event, period) =>
    reportOr(NO_CASH, 'calcular REPORTS_CASHIER_CHECK', () => reportsService.cashierCheck(period)),
  );
  handle(IpcChannel.REPORTS_ORDER_HISTORY, (_event, request) =>
    reportOr([], 'recuperar REPORTS_ORDER_HISTORY', () => reportsService.orderHistory(request)),
  );
  handle(IpcChannel.REPORTS_GET_ORDERS_BY_SOURCE, () =>
    reportOr([], 'carregar REPORTS_GET_ORDERS_BY_SOURCE', () => reportsService.ordersBySource()),
  );
}

const reportOr = <Report, Nothing>(nothing: Nothing, action: string, report: () => Promise<Report>) =>
  attemptOr(nothing, 'Reports', `Erro ao ${action}`, report);
