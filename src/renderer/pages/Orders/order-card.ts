import { parseDbDate } from '@renderer/lib';
import type { OrderListEntry } from '@shared/channels/orders';
import type { Order } from '@shared/types/records';
import type { OrderStatus, OrderType, PaymentStatus } from '@shared/types/values';
import { minutesBetween } from '@shared/utils/dates';
import { isMarketplace } from '@shared/utils/order-totals';

import { channelOf, customerNameOf } from '../../components/Orders/order-labels';

export function minutesSinceCreation(createdAt: string, now = new Date()): number {
  const created = parseDbDate(createdAt);
  return created ? minutesBetween(created, now) : 0;
}

export const formatElapsedMinutes = (minutes: number): string => (minutes < 1 ? '< 1' : String(Math.floor(minutes)));

export function urgencyOf(minutes: number): 'calm' | 'due' | 'late' {
  if (minutes < 15) return 'calm';
  return minutes < 30 ? 'due' : 'late';
}

const HEADER_COLORS: Readonly<Record<string, string>> = {
  table: 'bg-source-table text-on-source',
  cardapio: 'bg-source-cardapio text-on-source',
  ifood: 'bg-source-ifood text-on-source',
  '99food': 'bg-source-99food text-ink',
  whatsapp: 'bg-source-whatsapp text-ink',
};

export const channelHeaderColor = (order: Order): string =>
  HEADER_COLORS[channelOf(order)] ?? 'bg-source-counter text-on-source';

export function cardCustomerName(order: OrderListEntry): string {
  if (order.orderType === 'table') return customerNameOf(order) ?? 'MESA';
  // For marketplace orders, show the customer's name as the marketplace sent it, because its courier asks for the order
  // by that name.
  const name = isMarketplace(order.source) ? order.externalCustomerName : customerNameOf(order);
  return (name || 'CLIENTE').toLocaleUpperCase('pt-BR');
}

const HAND_OVER_LABELS: Record<OrderType, string> = { table: 'SERVIR', pickup: 'RETIRADO', delivery: 'DESPACHAR' };

/** The label of the button on an order's card. Undefined if the order is finished and needs no button. */
export function nextActionLabel(
  status: OrderStatus,
  orderType: OrderType,
  paymentStatus: PaymentStatus,
): string | undefined {
  switch (status) {
    case 'new':
      return 'CONFIRMAR';
    case 'confirmed':
      return 'PREPARAR';
    case 'preparing':
      return 'PRONTO';
    case 'ready':
      return HAND_OVER_LABELS[orderType];
    case 'delivering':
      return paymentStatus === 'pending' ? 'RECEBER' : 'FINALIZAR';
    default:
      return undefined;
  }
}
