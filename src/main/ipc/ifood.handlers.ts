import type { IFoodStatus } from '@shared/channels/ifood';
import { IpcChannel } from '@shared/types/ipc.types';

import { registerIFoodCatalogHandlers } from './ifood-catalog.handlers';
import { handle } from './register';

const NOT_PAIRED: IFoodStatus = {
  connected: false,
  pendingMerchant: false,
  merchantId: null,
  lastSyncAt: null,
  settings: {},
  lastPollSuccess: false,
};
const REFUSED = { success: false, error: 'Integração iFood não configurada.' } as const;

/** No store can be paired yet: everything answers as it does before the pairing. */
export function registerIFoodHandlers(): void {
  handle(IpcChannel.IFOOD_STATUS, () => NOT_PAIRED, 'staff');
  handle(IpcChannel.IFOOD_DISCONNECT, () => ({ success: true }) as const);
  handle(IpcChannel.IFOOD_UPDATE_SETTINGS, () => ({ success: false, error: 'Integração não encontrada.' }));
  handle(IpcChannel.IFOOD_GET_MERCHANT_STATUS, () => REFUSED, 'staff');
  handle(IpcChannel.IFOOD_SET_MERCHANT_STATUS, () => REFUSED);

  handle(IpcChannel.IFOOD_LIST_DISPUTES, () => [], 'staff');
  handle(IpcChannel.IFOOD_COUNT_PENDING_DISPUTES, () => ({ pending: 0, resolvedUnread: 0 }), 'staff');
  handle(IpcChannel.IFOOD_ACKNOWLEDGE_DISPUTE, () => REFUSED, 'staff');

  registerIFoodCatalogHandlers();
}
