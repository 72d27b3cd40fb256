import type { OrderListEntry } from '@shared/channels/orders';
import type { OrderStatus } from '@shared/types/values';
import { mentions } from '@shared/utils/search';
import { isFinalStatus } from '@shared/utils/status.utils';

import {
  channelOf,
  customerNameOf,
  ORDER_STATUS_LABELS,
  type OrderChannel,
  orderTypeLabel,
} from '../../components/Orders/order-labels';

export const STATUS_FILTERS = [
  { value: 'all', label: 'Todos os Status' },
  { value: 'active', label: 'Em Andamento' },
  { value: 'delivered', label: 'Finalizados' },
  { value: 'cancelled', label: 'Cancelados' },
] as const;

export interface HistoryFilters {
  search: string;
  status: (typeof STATUS_FILTERS)[number]['value'];
  channel: OrderChannel | 'all';
}

/** The start and end of today in local time, converted to UTC like the stored times. */
export function localDay(now = new Date()): { start: string; end: string } {
  const midnight = (offset: number) => new Date(now.getFullYear(), now.getMonth(), now.getDate() + offset).getTime();
  return { start: new Date(midnight(0)).toISOString(), end: new Date(midnight(1) - 1).toISOString() };
}

export function filterOrders(orders: OrderListEntry[], { search, status, channel }: HistoryFilters): OrderListEntry[] {
  return orders
    .filter(
      (order) =>
        [historyCustomerName(order), String(order.id), order.externalId].some((text) => mentions(text, search)) &&
        (channel === 'all' || channelOf(order) === channel) &&
        (status === 'all' || (status === 'active' ? !isFinalStatus(order.status) : order.status === status)),
    )
    .sort((one, other) => other.id - one.id);
}

export const historyStatusLabel = (status: OrderStatus): string =>
  status === 'delivered' ? 'Finalizado' : (ORDER_STATUS_LABELS[status] ?? status);

export const historyCustomerName = (order: OrderListEntry): string =>
  customerNameOf(order) ?? (order.orderType === 'table' ? orderTypeLabel(order) : 'Cliente');
