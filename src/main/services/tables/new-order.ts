import { afterCommit, transaction } from '@main/db';
import { announce } from '@main/events';
import { orderService } from '@main/services/order.service';
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { TableOrderRequest } from '@shared/channels/tables';
import { tableOrder } from '@shared/schemas/tables';
import type { Order } from '@shared/types/records';
import { toSqlUtc } from '@shared/utils/dates';
import { linesTotal } from '@shared/utils/order-totals';

import { findTable } from './open-bill';

/** Puts an order on a table's bill. Sent again after a lost answer, it is the same one. */
export function addOrder(
  request: TableOrderRequest,
  waiter: Partial<Pick<Order, 'waiterId' | 'externalCustomerName'>> = {},
): { success: true; orderId: number } {
  const { items, ...order } = readInput(tableOrder, request);
  return transaction(() => {
    const known = orderService.findRequest(order.requestId);
    if (known) return { success: true, orderId: known.id };
    // Nobody would ever see the bill of a table that isn't there.
    if (!findTable(order.tableNumber)) throw new Refusal('Mesa não encontrada');

    const subtotal = linesTotal(items);
    const added = orderService.createOrder({
      order: {
        ...order,
        ...waiter,
        source: 'counter',
        orderType: 'table',
        subtotal,
        total: subtotal - order.discount,
        status: 'confirmed',
        paymentStatus: 'pending',
        confirmedAt: toSqlUtc(new Date()),
      },
      items,
    });
    afterCommit(() => announce('tables:updated', { tableNumber: order.tableNumber }));
    return added;
  });
}
