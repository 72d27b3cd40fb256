import type { OrderStatus, OrderType } from '../types/values';

/** The board's columns: every order that still needs somebody. */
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

/** One step forward; a final status stays. Only a delivery goes out on the road. */
export function nextStatus(status: OrderStatus, orderType: OrderType): OrderStatus {
  if (status === 'ready' && orderType !== 'delivery') return 'delivered';
  return NEXT_STATUS[status] ?? status;
}
