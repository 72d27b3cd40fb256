import { afterCommit, transaction } from '@main/db';
import { announce } from '@main/events';
import type { Order } from '@shared/types/records';
import type { Canceller, OrderStatus } from '@shared/types/values';

import { cashierService } from '../cashier.service';
import { lowerPayout } from '../finance/payouts';
import { addToSpending } from '../orders/status-changes';
import { dropKnownStatuses } from '../orders/status-outbox';
import { holdsStock, moveStock } from '../orders/stock';
import { changeOrder, findByExternalId, followStatus } from './orders';

/** The board shows that the customer wants the order called off, until somebody has answered. */
export const markCancellationRequest = (externalId: string, reason: string, disputeId?: string): void =>
  changeOrder(externalId, {
    externalCancellationRequested: true,
    externalCancellationReason: reason,
    ...(disputeId && { externalCancellationDisputeId: disputeId }),
  });

/** The reason stays with the order. */
export const clearCancellationRequest = (externalId: string): void =>
  changeOrder(externalId, { externalCancellationRequested: false, externalCancellationDisputeId: null });

/**
 * The one way in which a marketplace's order is off, whoever wanted it: the marketplace knows already. What was handed over
 * brings no goods back, but its money is gone.
 */
export function followCancellation(externalId: string, cancelledBy: Canceller): void {
  transaction(() => {
    clearCancellationRequest(externalId);
    const order = findByExternalId(externalId);
    if (order) lowerPayout(order.id, 0);
    if (followStatus(externalId, 'cancelled', cancelledBy)) return;
    if (!order || order.status === 'cancelled') return;
    cashierService.bookRefund(order.id);
    changeOrder(externalId, { status: 'cancelled' });
    if (order.customerId) addToSpending(order.customerId, -order.total);
    afterCommit(() => announce('order:statusChanged', { orderId: order.id, status: 'cancelled' }));
  });
}

/**
 * The marketplace goes on with an order that is off here: it stands again as it does there. Nothing is printed, as the
 * kitchen may still have its ticket. Answers undefined when the order wasn't off.
 */
export const undoCancellation = (externalId: string, reached: OrderStatus): Order | undefined =>
  transaction(() => {
    const order = findByExternalId(externalId);
    if (order?.status !== 'cancelled' || reached === 'cancelled') return undefined;
    // What a delivery brings comes with its own step.
    const status = reached === 'delivered' ? 'ready' : reached;
    dropKnownStatuses(order.id, 'cancelled');
    changeOrder(externalId, { status, cancelReason: null });
    // What had been handed over brought no goods back.
    if (holdsStock(status) && !order.deliveredAt) moveStock(order.id, 'decrement');
    afterCommit(() => announce('order:statusChanged', { orderId: order.id, status }));
    return order;
  });
