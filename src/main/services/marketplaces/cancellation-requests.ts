import { afterCommit, transaction } from '@main/db';
import { announce } from '@main/events';
import type { Canceller } from '@shared/types/values';

import { cashierService } from '../cashier.service';
import { lowerPayout } from '../finance/payouts';
import { addToSpending } from '../orders/status-changes';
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
    cashierService.giveBack(order.id);
    changeOrder(externalId, { status: 'cancelled' });
    if (order.customerId) addToSpending(order.customerId, -order.total);
    afterCommit(() => announce('order:statusChanged', { orderId: order.id, status: 'cancelled' }));
  });
}
