/*
 * Defines for each report type its label, its icon and how its content is made. Each `read` asks
 * the back end through the tools it is given, waits for the answer and returns the tab's element
 * with the data filled in. So the tab components start with loaded data, and a refused request
 * rejects the whole `read`, leaving it to the caller to show the failure.
 */
import type { Succeeded } from '@renderer/lib/errors';
import type { ChannelName, Channels } from '@shared/channels';
import type { OrderHistoryEntry, ReportPeriod, ReportType } from '@shared/channels/reports';
import { IpcChannel } from '@shared/types/ipc.types';
import {
  BadgeDollarSign,
  CalendarCheck,
  ChartNoAxesCombined,
  ConciergeBell,
  Gauge,
  History,
  type LucideIcon,
  Package,
  Users,
} from 'lucide-react';
import type { ReactNode } from 'react';

import { CashierTab } from './tabs/CashierTab';
import { CustomersTab } from './tabs/CustomersTab';
import { HISTORY_PAGE, HistoryTab } from './tabs/HistoryTab';
import { OperationalTab } from './tabs/OperationalTab';
import { ProductsTab } from './tabs/ProductsTab';
import { SalesTab } from './tabs/SalesTab';
import { SummaryTab } from './tabs/SummaryTab';
import { WaiterTab } from './tabs/WaiterTab';

const PRODUCTS_SHOWN = 15;

export interface ReportTools {
  /** Sends a request to the back end. The promise rejects if the request is refused. */
  ask: <C extends ChannelName>(
    channel: C,
    ...args: Parameters<Channels[C]>
  ) => Promise<Succeeded<Awaited<ReturnType<Channels[C]>>>>;
  /**
   * Passed on to the history tab, where staff can open an order's details.
   */
  openOrder: (order: OrderHistoryEntry) => unknown;
}

interface Report {
  label: string;
  icon: LucideIcon;
  read: (tools: ReportTools, period: ReportPeriod) => Promise<ReactNode>;
}

/**
 * The Record type demands an entry for every ReportType, so a new type doesn't compile until its
 * report is defined here.
 */
export const REPORTS: Readonly<Record<ReportType, Report>> = {
  resumo: {
    label: 'Hoje',
    icon: CalendarCheck,
    // Takes no period: these numbers are the same whichever days are chosen.
    read: async ({ ask }) => <SummaryTab data={await ask(IpcChannel.REPORTS_DASHBOARD_STATS)} />,
  },
  vendas: {
    label: 'Vendas',
    icon: ChartNoAxesCombined,
    async read({ ask }, period) {
      // The three requests run at the same time. If one is refused, the tab shows none of the
      // results, rather than sales without their payments.
      const [sales, payments, { cancelled }] = await Promise.all([
        ask(IpcChannel.REPORTS_SALES_BY_PERIOD, { ...period, groupBy: 'day' }),
        ask(IpcChannel.REPORTS_SALES_BY_PAYMENT, period),
        ask(IpcChannel.REPORTS_CASHIER_CHECK, period),
      ]);
      // Of the cashier check, only the number of cancelled orders is used here; its payments and
      // sessions belong to the "caixa" tab.
      return <SalesTab data={{ sales, payments, cancelled: cancelled.count }} />;
    },
  },
  garcom: {
    label: 'Garçons',
    icon: ConciergeBell,
    read: async ({ ask }, period) => <WaiterTab data={await ask(IpcChannel.REPORTS_WAITER_STATS, period)} />,
  },
  caixa: {
    label: 'Conferência de Caixa',
    icon: BadgeDollarSign,
    read: async ({ ask }, period) => <CashierTab data={await ask(IpcChannel.REPORTS_CASHIER_CHECK, period)} />,
  },
  produtos: {
    label: 'Produtos',
    icon: Package,
    read: async ({ ask }, period) => (
      <ProductsTab data={await ask(IpcChannel.REPORTS_TOP_PRODUCTS, { ...period, limit: PRODUCTS_SHOWN })} />
    ),
  },
  clientes: {
    label: 'Clientes',
    icon: Users,
    read: async ({ ask }, period) => <CustomersTab data={await ask(IpcChannel.REPORTS_CUSTOMER_STATS, period)} />,
  },
  operacional: {
    label: 'Performance',
    icon: Gauge,
    read: async ({ ask }, period) => <OperationalTab data={await ask(IpcChannel.REPORTS_OPERATIONAL_STATS, period)} />,
  },
  historico: {
    label: 'Histórico',
    icon: History,
    async read({ ask, openOrder }, period) {
      // Without `after`, this reads the first page. The tab gets the same function for older
      // entries, so every page keeps this period and page size.
      const readFrom = (after?: number) =>
        ask(IpcChannel.REPORTS_ORDER_HISTORY, { ...period, limit: HISTORY_PAGE, after });
      return <HistoryTab data={await readFrom()} onReadOlder={readFrom} onViewDetails={openOrder} />;
    },
  },
};
