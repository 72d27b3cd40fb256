import { useMayManage } from '@renderer/lib/useMayManage';
import { useRequest } from '@renderer/lib/useRequest';
import { IpcChannel } from '@shared/types/ipc.types';
import type { OrderStatus } from '@shared/types/values';

const IN_PROGRESS: OrderStatus[] = ['new', 'confirmed', 'preparing', 'ready'];
/** Browsers on the restaurant's network need this polling, because they receive no events from the back end. */
const POLL_MS = 30_000;

/** The numbers of open orders, occupied tables and stock alerts for the sidebar. */
export function useSidebarCounts() {
  const mayManage = useMayManage();
  const orders = useRequest(IpcChannel.ORDERS_COUNT, [{ status: IN_PROGRESS }], {
    reloadOn: ['order:new', 'order:statusChanged'],
    every: POLL_MS,
  });
  const tables = useRequest(IpcChannel.TABLES_LIST, [], { reloadOn: ['tables:updated'], every: POLL_MS });
  const alerts = useRequest(IpcChannel.STOCK_GET_ALERTS, mayManage ? [{ status: 'pending' }] : null, {
    reloadOn: ['stock:updated'],
    every: POLL_MS,
  });

  return {
    activeOrdersCount: orders.data ?? 0,
    openTablesCount: tables.data?.filter(({ status }) => status === 'occupied').length ?? 0,
    stockAlertCount: alerts.data?.length ?? 0,
  };
}
