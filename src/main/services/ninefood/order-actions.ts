import type { OrderStatus } from '@shared/types/values';

import { loggerService } from '../logger.service';
import { CONCLUDED, findByExternalId } from '../marketplaces/orders';
import { noteReachable } from '../outages';
import type { StatusAnswer } from '../outlets';
import { ninefood } from './access';
import { askNinefood, mayTryAgain } from './api';
import { isSimulated } from './simulated-order';

/** For each status that is sent to 99Food: the last part of the request's path (`name`), and the request's body. */
const ACTIONS: Partial<Record<OrderStatus, { name: string; body?: object }>> = {
  confirmed: { name: 'confirm', body: {} },
  ready: { name: 'ready' },
  delivered: { name: 'delivered' },
  cancelled: { name: 'cancel', body: { reason_id: 1080, reason: 'Cancelado pelo operador via PDV' } },
};

export async function updateOrderStatus(externalOrderId: string, status: OrderStatus): Promise<StatusAnswer> {
  const action = ACTIONS[status];
  if (!action || isSimulated(externalOrderId)) return 'accepted';
  // Staff have disconnected the store. The status is only noted, and sent if they pair the same store again.
  if (ninefood.isGivenUp()) {
    ninefood.noteMissedStep(externalOrderId, status);
    return 'accepted';
  }
  if (!ninefood.isActive()) noteReachable('99food', false);

  if (status === 'delivered' && findByExternalId(externalOrderId)?.externalStatus === CONCLUDED) return 'accepted';

  if (!(await ninefood.ensureValidToken())) return 'tryAgain';
  loggerService.info('99Food', `Enviando atualização de status da 99Food (${status}) para ${externalOrderId}...`);
  const answer = await askNinefood(`/v1/order/order/${action.name}`, {
    orderId: externalOrderId,
    body: action.body,
    maxTries: 1,
  });
  if (answer.errno === 0) return 'accepted';
  return mayTryAgain(answer) ? 'tryAgain' : 'refusedOrAlreadySet';
}
