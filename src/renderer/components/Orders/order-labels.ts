import { formatShortDate, formatTime, parseDbDate } from '@renderer/lib';
import type { Customer, Order } from '@shared/types/records';
import type { OrderSource, OrderStatus } from '@shared/types/values';

export const ORDER_STATUS_LABELS: Readonly<Record<OrderStatus, string>> = {
  new: 'Novo',
  confirmed: 'Confirmado',
  preparing: 'Preparando',
  ready: 'Pronto',
  delivering: 'Entregando',
  delivered: 'Entregue',
  cancelled: 'Cancelado',
};

export type OrderChannel = OrderSource | 'table';

/** The names of the sources where customers order themselves. All other orders were entered by staff. */
export const SOURCE_NAMES: Readonly<Record<string, string>> = {
  cardapio: 'Cardápio Digital - Site',
  ifood: 'iFood',
  '99food': '99Food',
  whatsapp: 'WhatsApp',
};
export const MANUAL_SOURCE = 'Lançamento Manual';

/** The channel for badges and filters. An order for a table always counts as "table", even if it came by WhatsApp. */
export const channelOf = ({ orderType, source }: Pick<Order, 'orderType' | 'source'>): OrderChannel =>
  orderType === 'table' ? 'table' : source;

export const CHANNEL_FILTERS: readonly { value: OrderChannel | 'all'; label: string }[] = [
  { value: 'all', label: 'Todos Canais' },
  { value: 'whatsapp', label: 'WhatsApp' },
  { value: 'ifood', label: 'iFood' },
  { value: '99food', label: '99Food' },
  { value: 'cardapio', label: 'Cardápio Digital' },
  { value: 'counter', label: 'Balcão' },
  { value: 'table', label: 'Mesa' },
];

export function orderTypeLabel({ orderType, tableNumber }: Pick<Order, 'orderType' | 'tableNumber'>): string {
  if (orderType === 'table') return `Mesa ${tableNumber ?? ''}`;
  return orderType === 'delivery' ? 'Entrega' : 'Retirada';
}

type NamedOrder = Pick<Order, 'externalCustomerName'> & { customer?: Pick<Customer, 'name'> | null };

export const customerNameOf = ({ customer, externalCustomerName }: NamedOrder): string | undefined =>
  customer?.name || externalCustomerName || undefined;

const weekday = new Intl.DateTimeFormat('pt-BR', { weekday: 'long' });

/** Formats a scheduled time as "sexta-feira, 12/07 às 19:30". Undefined if it is missing or invalid. */
export function formatSchedule(deliveryDateTime: string | null): string | undefined {
  const date = parseDbDate(deliveryDateTime);
  return date ? `${weekday.format(date)}, ${formatShortDate(date)} às ${formatTime(date)}` : undefined;
}
