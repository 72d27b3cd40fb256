/*
 * Bundles what the program can do with the 99Food store into one object, `ninefoodService`, and
 * registers the store as an outlet when the module is loaded. Most fields are the imported
 * functions themselves, so callers get their results and errors unchanged. The methods add a
 * little: they combine the stored state with that of the poll, or limit the shared dispute
 * functions to 99Food's disputes.
 */
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { Dispute, DisputeCounts } from '@shared/channels/disputes';
import type { NineFoodSettings, NineFoodStatus } from '@shared/channels/ninefood';
import { integrationSettings } from '@shared/schemas/integrations';

import { loggerService } from '../logger.service';
import { acknowledgeDispute, countDisputes, getDispute, listDisputes } from '../marketplaces/disputes';
import { connectOutlet } from '../outlets';
import { getStatus, ninefood } from './access';
import { NineFoodCatalogService } from './catalog/catalog.service';
import { IS_FROM_NINEFOOD, respondDispute } from './disputes';
import { updateOrderStatus } from './order-actions';
import { bindDirect, connect, disconnect, getBindUrl, lookForStore, takeOver, watchForTakeOver } from './pairing';
import { ordersPolling } from './polling';
import { simulateOrder } from './simulated-order';
import { getMerchantStatus, setConfirmMethod, setMerchantStatus } from './store';

/** Everything that other parts of the program do with the restaurant's store at 99Food. */
export class NineFoodService {
  readonly catalog = new NineFoodCatalogService();

  readonly getBindUrl = getBindUrl;
  readonly connect = connect;
  readonly bindDirect = bindDirect;
  readonly disconnect = disconnect;
  readonly takeOver = takeOver;
  readonly getMerchantStatus = getMerchantStatus;
  readonly setMerchantStatus = setMerchantStatus;
  readonly setConfirmMethod = setConfirmMethod;

  readonly updateOrderStatus = updateOrderStatus;
  readonly simulateOrder = simulateOrder;

  readonly getDispute = getDispute;
  readonly respondDispute = respondDispute;

  /**
   * Polls for orders if a store is paired, and otherwise looks for a store to pair again. A
   * failure in either step is logged and not passed on, so the caller can go on starting.
   */
  async autoStart(): Promise<void> {
    ninefood.dropForeignTokens();
    watchForTakeOver();
    try {
      if (ninefood.isActive()) ordersPolling.start();
      else await lookForStore();
    } catch (error) {
      loggerService.warn('99Food', 'Erro no autoStart da 99Food', error);
    }
  }

  getStatus(): NineFoodStatus {
    return { ...getStatus(), lastPollSuccess: ordersPolling.lastPollSuccess };
  }

  /** Changes the given settings. The others stay as they are. */
  updateSettings({ settings = {} }: { settings?: NineFoodSettings }): void {
    // `update` returns nothing usable if no store is paired, and that becomes an error for staff.
    // Without settings, an empty object is written, which changes nothing.
    if (!ninefood.update({ settings: readInput(integrationSettings, settings) })) {
      throw new Refusal('Integração não configurada');
    }
  }

  listDisputes(): Dispute[] {
    // The shared table also takes disputes from elsewhere. The filter keeps those whose external
    // id starts with "99food-".
    return listDisputes(IS_FROM_NINEFOOD);
  }

  countPendingDisputes(): DisputeCounts {
    return countDisputes(IS_FROM_NINEFOOD);
  }

  acknowledgeDispute({ id }: { id: number }): void {
    acknowledgeDispute(id);
  }
}

export const ninefoodService = new NineFoodService();

connectOutlet('99food', {
  // These are arrow functions, so the service is looked up when an outlet event occurs, not while
  // connecting.
  pushStatus: ({ externalId }, status) => ninefoodService.updateOrderStatus(externalId!, status),
  accountConnected: lookForStore,
  optionsChanged: () => ninefoodService.catalog.markSyncPending(),
});
