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

/** Marks on the order board that the customer wants to cancel the order. The mark stays until staff have answered. */
export const markCancellationRequest = (externalId: string, reason: string, disputeId?: string): void =>
  changeOrder(externalId, {
    externalCancellationRequested: true,
    externalCancellationReason: reason,
    ...(disputeId && { externalCancellationDisputeId: disputeId }),
  });

/** Removes the mark "the customer wants to cancel" from the order. The customer's reason stays stored. */
export const clearCancellationRequest = (externalId: string): void =>
  changeOrder(externalId, { externalCancellationRequested: false, externalCancellationDisputeId: null });

/** Cancels an order in ZarnFood that is already cancelled at the marketplace. */
export function followCancellation(externalId: string, cancelledBy: Canceller): void {
  transaction(() => {
    clearCancellationRequest(externalId);
    const order = findByExternalId(externalId);
    if (order) lowerPayout(order.id, 0);
    if (followStatus(externalId, 'cancelled', cancelledBy)) return;
    if (!order || order.status === 'cancelled') return;
    // `followStatus` doesn't cancel a delivered order, so the following lines do. Its goods don't return to the stock.
    cashierService.bookRefund(order.id);
    changeOrder(externalId, { status: 'cancelled' });
    if (order.customerId) addToSpending(order.customerId, -order.total);
    afterCommit(() => announce('order:statusChanged', { orderId: order.id, status: 'cancelled' }));
  });
}

/**
 * Restores a cancelled order because the marketplace refused the cancellation. `reached` is its status there. The
 * kitchen ticket isn't printed again.
 */
export const undoCancellation = (externalId: string, reached: OrderStatus): Order | undefined =>
  transaction(() => {
    const order = findByExternalId(externalId);
    if (order?.status !== 'cancelled' || reached === 'cancelled') return undefined;
    // If the order was already delivered, only set "ready" here: the caller then marks it as delivered, which also
    // updates the customer's spending.
    const status = reached === 'delivered' ? 'ready' : reached;
    dropKnownStatuses(order.id, 'cancelled');
    changeOrder(externalId, { status, cancelReason: null });
    const hadGoodsPutBack = !order.deliveredAt;
    if (holdsStock(status) && hadGoodsPutBack) moveStock(order.id, 'decrement');
    afterCommit(() => announce('order:statusChanged', { orderId: order.id, status }));
    return order;
  });
