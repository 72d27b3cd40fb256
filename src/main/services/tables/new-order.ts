import { afterCommit, transaction } from '@main/db';
import { announce } from '@main/events';
import { orderService } from '@main/services/order.service';
import { readInput } from '@main/utils/read-input';
import type { TableOrderRequest } from '@shared/channels/tables';
import { tableOrder } from '@shared/schemas/tables';

import type { Sender } from '../orders/order-fields';
import { setTableStatus } from './open-bill';

/**
 * Adds an order to a table's bill, but only once if the same request is sent twice. `waiterName` is only given for
 * orders from a waiter's phone.
 */
export function addOrder(
  request: TableOrderRequest,
  sender?: Sender,
  waiterName?: string,
): { success: true; orderId: number } {
  const { items, ...order } = readInput(tableOrder, request);
  return transaction(() => {
    const known = orderService.findRequest(order.requestId);
    if (known) return { success: true, orderId: known.id };

    const placed = {
      ...order,
      externalCustomerName: waiterName,
      source: 'counter',
      orderType: 'table',
      status: 'confirmed',
      paymentStatus: 'pending',
    } as const;
    const added = orderService.createOrder({ order: placed, items }, sender);
    if (!waiterName) setTableStatus(order.tableNumber, 'occupied');
    afterCommit(() => announce('tables:updated', { tableNumber: order.tableNumber }));
    return added;
  });
}
