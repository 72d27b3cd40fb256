import { Refusal } from '@main/utils/errors';
import type { IFoodOperation } from '@shared/channels/ifood';

import { getIntegration, ifood } from './access';
import { ordersPolling } from './polling';

/** Closed by hand, the store only stops asking for orders: iFood itself isn't told. */
export function setMerchantStatus({ operation }: { operation: 'open' | 'close' }): void {
  const isPaused = operation === 'close';
  if (!ifood.update({ settings: { pollingPaused: isPaused } })) throw new Refusal('Integração iFood não configurada.');
  if (isPaused) ordersPolling.stop();
  else ordersPolling.start();
}

export function getMerchantStatus(): { status: IFoodOperation[] } {
  const record = getIntegration();
  if (!record) throw new Refusal('Integração não configurada');
  const isPaused = ifood.getSettings(record).pollingPaused === true;
  return { status: [{ operation: 'DELIVERY', available: !isPaused, state: isPaused ? 'CLOSED' : 'OK' }] };
}
