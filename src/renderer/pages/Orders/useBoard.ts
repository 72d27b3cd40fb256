import { useRequest } from '@renderer/lib';
import { toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { ACTIVE_STATUSES } from '@shared/utils/order-flow';
import { useCallback, useEffect, useRef } from 'react';

/** Browsers on the network hear no events: they look this often. */
const REFRESH_MS = 30_000;
/** Room for every open order of a full house, several times over. */
const MOST_ORDERS = 2_000;

/** Every order that somebody still has to deal with, newest first. */
export function useOpenOrders(search: string) {
  const orders = useRequest(IpcChannel.ORDERS_LIST, [{ search, status: [...ACTIVE_STATUSES], limit: MOST_ORDERS }], {
    reloadOn: ['order:new', 'order:statusChanged', 'orders:updated'],
    every: REFRESH_MS,
    keepPrevious: true,
  });
  useEffect(() => {
    if (orders.error) toast.error('Erro ao buscar pedidos', { id: 'open-orders', description: orders.error });
  }, [orders.error]);

  // One function for as long as the board is open: with a new one for every search, every card would be drawn again.
  const latestReload = useRef(orders.reload);
  useEffect(() => {
    latestReload.current = orders.reload;
  });
  const reload = useCallback(() => latestReload.current(), []);
  return { ...orders, reload };
}

/** Whether new orders are confirmed without anybody's doing. */
export function useAutoConfirm(): boolean {
  const config = useRequest(IpcChannel.AI_GET_CONFIG, [], { reloadOn: ['settings:updated'], every: REFRESH_MS });
  return config.data?.global_auto_confirm ?? false;
}
