/*
 * Lets staff pause and resume orders, and reports that pause as the store's availability. Both
 * functions rest on the stored `pollingPaused` setting, which `pollOrders` and `startServing` also
 * obey.
 */
import { messageOf, Refusal } from '@main/utils/errors';
import { IFoodLogger } from '@main/utils/ifood-logger';
import type { IFoodOperation } from '@shared/channels/ifood';

import { getIntegration, ifood } from './access';
import { ordersPolling } from './polling';

/** Stops ("close") or resumes ("open") fetching the store's orders. The store's status at iFood isn't changed. */
export function setMerchantStatus(change: { operation: 'open' | 'close' }): void {
  const step = { method: 'INTERNAL', url: 'n/a' };
  IFoodLogger.logInteraction({ ...step, type: 'SET_MERCHANT_STATUS_ENTRY', body: change });
  try {
    pauseOrders(change.operation === 'close');
  } catch (error) {
    const response = { error: messageOf(error), stack: error instanceof Error ? error.stack : undefined };
    IFoodLogger.logInteraction({ ...step, type: 'SET_MERCHANT_STATUS_ERROR', response });
    // Thrown again after logging, so the caller still learns that the change failed.
    throw error;
  }
}

function pauseOrders(isPaused: boolean): void {
  // The setting is saved before polling is touched. Without a row there is nothing to save it in,
  // and the refusal leaves polling as it was.
  if (!ifood.update({ settings: { pollingPaused: isPaused } })) throw new Refusal('Integração iFood não configurada.');
  if (isPaused) ordersPolling.stop();
  else ordersPolling.start();
}

export function getMerchantStatus(): { status: IFoodOperation[] } {
  const record = getIntegration();
  if (!record) throw new Refusal('Integração não configurada');
  // A store whose setting was never saved counts as open.
  const isPaused = ifood.getSettings(record).pollingPaused === true;
  return { status: [{ operation: 'DELIVERY', available: !isPaused, state: isPaused ? 'CLOSED' : 'OK' }] };
}
