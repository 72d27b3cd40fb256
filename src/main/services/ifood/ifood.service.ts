/*
 * Gathers the iFood functions behind one object and connects iFood to the program's outlets. Most
 * members pass straight through to the functions of the neighbouring modules, and the dispute
 * lists are narrowed to iFood's own. Loading this module creates the shared instance and registers
 * it, so status changes reach iFood through `updateOrderStatus`. `autoStart` is separate from that
 * and has to be called to begin serving the store.
 */
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { Dispute, DisputeCounts } from '@shared/channels/disputes';
import type { IFoodStatus } from '@shared/channels/ifood';
import type { IntegrationSettings } from '@shared/schemas/integrations';
import { integrationSettings } from '@shared/schemas/integrations';

import { loggerService } from '../logger.service';
import { acknowledgeDispute, countDisputes, getDispute, listDisputes } from '../marketplaces/disputes';
import { connectOutlet } from '../outlets';
import { ensureValidToken, getStatus, ifood } from './access';
import { IFoodCatalogService } from './catalog/catalog.service';
import { migrateExternalCodes } from './catalog/legacy-codes';
import { fetchEvidence, isIfoodDispute, respondDispute } from './disputes';
import {
  dispatchOrder,
  getCancellationReasons,
  readyToPickupOrder,
  requestCancellation,
  respondToCancellationRequest,
  updateOrderStatus,
  validateOrderCode,
} from './order-actions';
import {
  authenticate,
  disconnect,
  generateUserCode,
  lookForStore,
  selectMerchant,
  startServing,
  takeOver,
  watchForTakeOver,
} from './pairing';
import { ordersPolling } from './polling';
import { getMerchantStatus, setMerchantStatus } from './store';

/** All functions for the restaurant's store at iFood that other parts of the program use. */
export class IFoodService {
  readonly catalog = new IFoodCatalogService();

  /**
   * These fields hold the imported functions themselves, so they don't depend on `this` and can be
   * passed on by themselves.
   */
  readonly generateUserCode = generateUserCode;
  readonly authenticate = authenticate;
  readonly selectMerchant = selectMerchant;
  readonly disconnect = disconnect;
  readonly takeOver = takeOver;
  readonly ensureValidToken = ensureValidToken;
  readonly getMerchantStatus = getMerchantStatus;
  readonly setMerchantStatus = setMerchantStatus;

  readonly updateOrderStatus = updateOrderStatus;
  readonly dispatchOrder = dispatchOrder;
  readonly readyToPickupOrder = readyToPickupOrder;
  readonly getCancellationReasons = getCancellationReasons;
  readonly requestCancellation = requestCancellation;
  readonly respondToCancellationRequest = respondToCancellationRequest;
  readonly validateOrderCode = validateOrderCode;

  readonly getDispute = getDispute;
  readonly respondDispute = respondDispute;
  readonly fetchEvidence = fetchEvidence;

  /**
   * The preparations come before `isActive` is asked, so the decision rests on the state after
   * foreign tokens were dropped. Only the part inside `try` is shielded: an error there is logged
   * and doesn't reach the caller.
   */
  async autoStart(): Promise<void> {
    migrateExternalCodes();
    ifood.dropForeignTokens();
    watchForTakeOver();
    try {
      if (ifood.isActive()) startServing();
      else await lookForStore(); // reconnects the store if the central server has its tokens
    } catch (error) {
      loggerService.warn('IFood', 'Erro no autoStart', error);
    }
  }

  getStatus(): IFoodStatus {
    // Calls the imported `getStatus`, not this method, and adds the time of the last poll, which
    // the polling object keeps.
    return { ...getStatus(), lastPollSuccess: ordersPolling.lastPollSuccess };
  }

  /** Changes the given settings; the others stay. */
  updateSettings({ settings }: { settings: IntegrationSettings }): void {
    // The input is read through the schema before it is stored. `update` gives a falsy result if
    // there is no integration to change, which becomes a refusal.
    if (!ifood.update({ settings: readInput(integrationSettings, settings) })) {
      throw new Refusal('Integração não encontrada.');
    }
  }

  listDisputes(): Dispute[] {
    // The shared table also holds 99Food's disputes, and this condition leaves them out.
    // `countPendingDisputes` uses the same one, so both cover the same marketplace.
    return listDisputes(isIfoodDispute);
  }

  countPendingDisputes(): DisputeCounts {
    return countDisputes(isIfoodDispute);
  }

  /**
   * Takes the numeric id of the stored row, not iFood's dispute id as `respondDispute` does.
   */
  acknowledgeDispute({ id }: { id: number }): void {
    const message = 'Disputa finalizada/lida pelo atendente';
    acknowledgeDispute(id, { source: 'MERCHANT', status: 'CONCLUDED', message });
  }
}

export const ifoodService = new IFoodService();

connectOutlet('ifood', {
  // The outlet must only pass orders that have an external id, because the `!` doesn't check it at
  // run time.
  pushStatus: ({ externalId }, status) => ifoodService.updateOrderStatus(externalId!, status),
  accountConnected: lookForStore,
});
