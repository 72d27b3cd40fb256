import { Refusal } from '@main/utils/errors';
import type { CancellationReason } from '@shared/channels/ifood-orders';
import type { OrderStatus } from '@shared/types/values';
import { isRecord, parseJson, recordsOf } from '@shared/utils/json';
import { isFinalStatus, isStatusAdvance } from '@shared/utils/status.utils';

import { loggerService } from '../logger.service';
import { followCancellation, clearCancellationRequest } from '../marketplaces/cancellation-requests';
import { findDispute } from '../marketplaces/disputes';
import { findByExternalId, followStatus } from '../marketplaces/orders';
import { noteReachable } from '../outages';
import type { StatusAnswer } from '../outlets';
import { ifood } from './access';
import { askIfood, isRejected, path, tellIfood } from './api';
import { respondDispute } from './disputes';

const ORDER_HAS_LEFT = 'O pedido ja saiu para entrega e nao pode ser cancelado.';
const CANCELLED_HERE = 'Cancelado pelo operador via PDV ZarnFood';

/**
 * The end of the URL with which we report each status to iFood. Of the other statuses, only cancellations are reported.
 */
const ACTIONS: Partial<Record<OrderStatus, string>> = {
  confirmed: 'confirm',
  preparing: 'startPreparation',
  ready: 'readyToPickup',
  delivering: 'dispatch',
};

/** Our status for each status in iFood's order details. */
const STATUSES = new Map<unknown, OrderStatus>([
  ['PLACED', 'new'],
  ['CONFIRMED', 'confirmed'],
  ['PREPARATION_STARTED', 'preparing'],
  ['READY_TO_PICKUP', 'ready'],
  ['DISPATCHED', 'delivering'],
  ['CONCLUDED', 'delivered'],
  ['CANCELLED', 'cancelled'],
]);

/** Sends an order's new status to iFood. Throws if iFood gives no clear answer, so that the caller tries again. */
export async function updateOrderStatus(externalOrderId: string, status: OrderStatus): Promise<StatusAnswer> {
  if (ifood.isGivenUp()) {
    ifood.noteMissedStep(externalOrderId, status);
    return 'accepted';
  }
  const isStoreDisconnected = !ifood.isActive();
  if (isStoreDisconnected) noteReachable('ifood', false);
  // When iFood gets the status "ready", it asks the customer to pick up the order. So this status isn't sent for
  // deliveries.
  if (status === 'ready' && findByExternalId(externalOrderId)?.orderType !== 'pickup') return 'accepted';
  const action = status === 'cancelled' ? 'requestCancellation' : ACTIONS[status];
  if (!action) return 'accepted';

  const body = { cancellationCode: '801', reason: CANCELLED_HERE, fullDescription: CANCELLED_HERE };
  loggerService.info('IFood', `Atualizando status do pedido ${externalOrderId} para ${action}...`);
  const answer = await askIfood(path`/order/v1.0/orders/${externalOrderId}/${action}`, {
    ...(status === 'cancelled' && { body }),
  });
  if (answer.ok) return 'accepted';
  const reached = answer.status < 500 ? await readStatus(externalOrderId) : undefined;
  if (reached && hasReached(reached, status)) return 'accepted';
  if (reached && isRejected(answer)) return 'refused';
  throw new Refusal(`O iFood não aceitou "${action}": HTTP ${answer.status} ${answer.text}`);
}

/** Confirms a new order at iFood and resolves to its status there. Rejects if iFood doesn't say what the status is. */
export async function confirmOrder(externalOrderId: string): Promise<OrderStatus> {
  const answer = await askIfood(path`/order/v1.0/orders/${externalOrderId}/confirm`, { type: 'ORDER_CONFIRM' });
  if (answer.ok) return 'confirmed';
  // iFood may have accepted an earlier try whose response got lost, so we read the order's status.
  const reached = isRejected(answer) ? await readStatus(externalOrderId) : undefined;
  if (!reached) throw new Refusal(`O iFood não confirmou o pedido: HTTP ${answer.status} ${answer.text}`);
  return reached;
}

function hasReached(reached: OrderStatus, wanted: OrderStatus): boolean {
  if (wanted === 'cancelled') return reached === 'cancelled';
  return isFinalStatus(reached) || !isStatusAdvance(reached, wanted);
}

/**
 * Asks iFood for the order's status. Returns `otherwise` for an unknown status, and undefined if iFood answers with an
 * error.
 */
export async function readStatus(
  externalOrderId: string,
  otherwise: OrderStatus = 'new',
): Promise<OrderStatus | undefined> {
  const { ok, text } = await askIfood(path`/order/v1.0/orders/${externalOrderId}`, { method: 'GET' });
  const details = ok ? parseJson(text) : undefined;
  return isRecord(details) ? (STATUSES.get(details.orderStatus) ?? otherwise) : undefined;
}

export async function dispatchOrder({ externalOrderId }: { externalOrderId: string }): Promise<void> {
  await tellIfood(path`/order/v1.0/orders/${externalOrderId}/dispatch`, { type: 'ORDER_DISPATCH' });
  followStatus(externalOrderId, 'delivering');
}

export async function readyToPickupOrder({ externalOrderId }: { externalOrderId: string }): Promise<void> {
  await tellIfood(path`/order/v1.0/orders/${externalOrderId}/readyToPickup`, { type: 'ORDER_READY_TO_PICKUP' });
  followStatus(externalOrderId, 'ready');
}

export async function getCancellationReasons(order: { externalOrderId: string }): Promise<CancellationReason[]> {
  const { ok, status, text } = await askIfood(path`/order/v1.0/orders/${order.externalOrderId}/cancellationReasons`, {
    method: 'GET',
  });
  if (!ok) throw new Error(`HTTP ${status} ${text}`);
  return recordsOf(parseJson(text)).map(({ cancelCodeId, description }) => ({
    cancelCodeId: String(cancelCodeId),
    description: String(description),
  }));
}

interface Cancellation {
  externalOrderId: string;
  reasonCode: string;
}

export async function requestCancellation({ externalOrderId, reasonCode }: Cancellation): Promise<void> {
  await tellIfood(path`/order/v1.0/orders/${externalOrderId}/requestCancellation`, {
    type: 'ORDER_CANCEL_REQUEST',
    body: { cancellationCode: reasonCode, details: 'Cancelamento via PDV ZarnFood' },
  });
  followCancellation(externalOrderId, 'restaurant');
}

/**
 * Accepts or denies a customer's request to cancel an order. If iFood has opened a dispute about it, the answer goes
 * there.
 */
export async function respondToCancellationRequest(request: {
  externalOrderId: string;
  action: 'accept' | 'deny';
}): Promise<void> {
  const { externalOrderId: id, action } = request;
  const agrees = action === 'accept';
  const disputeId = findByExternalId(id)?.externalCancellationDisputeId;
  if (disputeId) {
    const reason = agrees ? 'OTHER_REASONS' : ORDER_HAS_LEFT;
    await respondDispute({ disputeId, action: agrees ? 'accept' : 'reject', payload: { reason } });
    // If the dispute is stored, `respondDispute` has already updated the order.
    if (findDispute(disputeId)) return;
  } else {
    await tellIfood(path`/order/v1.0/orders/${id}/${agrees ? 'acceptCancellation' : 'denyCancellation'}`, {
      type: 'ORDER_CANCEL_RESPOND',
      ...(!agrees && { body: { rejectionReason: ORDER_HAS_LEFT } }),
    });
  }
  if (agrees) followCancellation(id, 'customer');
  else clearCancellationRequest(id);
}

/** Sends iFood the code that the customer has told the staff or the courier. iFood checks it. */
export async function validateOrderCode(handOver: {
  externalOrderId: string;
  code: string;
  type: 'pickup' | 'delivery';
}): Promise<void> {
  const { externalOrderId, code, type } = handOver;
  const isPickup = type === 'pickup';
  const action = isPickup ? 'validatePickupCode' : 'validateDeliveryCode';
  await tellIfood(path`/order/v1.0/orders/${externalOrderId}/${action}`, {
    type: `ORDER_CODE_VALIDATE_${isPickup ? 'PICKUP' : 'DELIVERY'}`,
    body: isPickup ? { pickupCode: code } : { deliveryCode: code },
  });
  loggerService.info(
    'IFood',
    `Código de ${isPickup ? 'pickup' : 'delivery'} validado para o pedido ${externalOrderId}`,
  );
}
