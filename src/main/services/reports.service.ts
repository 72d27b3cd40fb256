import { showInFolder } from '../shell/system';
import { loggerService } from './logger.service';
import { cashierCheck } from './reports/cash-check';
import { exportCsv } from './reports/csv-export';
import { dashboardStats } from './reports/dashboard';
import { orderHistory } from './reports/history';
import { operationalStats } from './reports/operation';
import { customerStats, waiterStats } from './reports/people';
import { topProducts } from './reports/products';
import { ordersByHour, ordersBySource, salesByPayment, salesByPeriod } from './reports/sales';

/** Figures worked out on demand from what is stored. Nothing is written, and the main thread goes on selling. */
export class ReportsService {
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

  /** Answers the file's path and shows the file, without waiting for the system to do so. */
  async exportCsv(request: Parameters<typeof exportCsv>[0]): Promise<string> {
    const file = await exportCsv(request);
    showInFolder(file).catch((error: unknown) =>
      loggerService.warn('Reports', 'A pasta do relatório não pôde ser aberta', error),
    );
    return file;
  }
}

export const reportsService = new ReportsService();
