import { useRequest } from '@renderer/lib/useRequest';
import type { InventoryProduct } from '@shared/channels/stock';
import { IpcChannel } from '@shared/types/ipc.types';
import type { OrderStatus } from '@shared/types/values';

const IN_PROGRESS: OrderStatus[] = ['new', 'confirmed', 'preparing', 'ready'];
/** The list comes in pages; this one holds any evening's orders. */
const ALL = 10_000;
/** Browsers hear no events. */
const EVERY = 30_000;

/** What waits for somebody, for the sidebar's badges. */
export function useSidebarCounts() {
  const orders = useRequest(IpcChannel.ORDERS_LIST, [{ status: IN_PROGRESS, limit: ALL }], {
    reloadOn: ['order:new', 'order:statusChanged'],
    every: EVERY,
  });
  const tables = useRequest(IpcChannel.TABLES_LIST, [], { reloadOn: ['tables:updated'], every: EVERY });
  const stock = useRequest(IpcChannel.STOCK_GET_PRODUCTS, [], { reloadOn: ['stock:updated'], every: EVERY });

  return {
    activeOrdersCount: orders.data?.length ?? 0,
    openTablesCount: tables.data?.filter(({ status }) => status === 'occupied').length ?? 0,
    stockAlertCount: stock.data?.filter(isShort).length ?? 0,
  };
}

const isShort = ({ stockQuantity, minStockThreshold }: InventoryProduct) => stockQuantity <= minStockThreshold;
