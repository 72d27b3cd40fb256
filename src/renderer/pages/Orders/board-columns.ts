import type { OrderListEntry } from '@shared/channels/orders';
import type { OrderStatus } from '@shared/types/values';
import { ACTIVE_STATUSES } from '@shared/utils/order-flow';

const waitsForStaff = (order: OrderListEntry) => order.status === 'new' && !order.isBeingConfirmed;

export function boardColumns(orders: OrderListEntry[], isAutoConfirmed: boolean): OrderStatus[] {
  const showsNew = !isAutoConfirmed || orders.some(waitsForStaff);
  return ACTIVE_STATUSES.filter((status) => status !== 'new' || showsNew);
}
