import type { OrderStatus, OrderType } from '../types/values';

/** The statuses of orders that aren't finished yet. Each is a column of the order board. */
export const ACTIVE_STATUSES = [
  'new',
  'confirmed',
  'preparing',
  'ready',
  'delivering',
] as const satisfies OrderStatus[];

export const KITCHEN_STATUSES = ['confirmed', 'preparing'] as const satisfies OrderStatus[];

const NEXT_STATUS: Partial<Record<OrderStatus, OrderStatus>> = {
  new: 'confirmed',
  confirmed: 'preparing',
  preparing: 'ready',
  ready: 'delivering',
  delivering: 'delivered',
};

/** Returns the status that follows. Only deliveries get the status `delivering`. A finished order keeps its status. */
export function nextStatus(status: OrderStatus, orderType: OrderType): OrderStatus {
  if (status === 'ready' && orderType !== 'delivery') return 'delivered';
  return NEXT_STATUS[status] ?? status;
}
