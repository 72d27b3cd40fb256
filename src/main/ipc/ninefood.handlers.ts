import type { NineFoodStatus } from '@shared/channels/ninefood';
import { IpcChannel } from '@shared/types/ipc.types';

import { handle } from './register';

const NOT_BOUND: NineFoodStatus = {
  connected: false,
  merchantId: null,
  shopId: null,
  appShopId: null,
  shopName: null,
  lastSyncAt: null,
  settings: {},
  lastPollSuccess: false,
};
const REFUSED = { success: false, error: 'Integração não configurada' } as const;

/** No store can be bound yet: everything answers as it does before the binding. */
export function registerNineFoodHandlers(): void {
  handle(IpcChannel.NINEFOOD_STATUS, () => NOT_BOUND, 'staff');
  handle(IpcChannel.NINEFOOD_DISCONNECT, () => ({ success: true }) as const);
  handle(IpcChannel.NINEFOOD_UPDATE_SETTINGS, () => REFUSED);
  handle(IpcChannel.NINEFOOD_GET_MERCHANT_STATUS, () => REFUSED, 'staff');
  handle(IpcChannel.NINEFOOD_SET_MERCHANT_STATUS, () => REFUSED);
  handle(IpcChannel.NINEFOOD_SYNC_CATALOG, () => REFUSED);
  handle(IpcChannel.NINEFOOD_DOWNLOAD_CATALOG, () => REFUSED);

  handle(IpcChannel.NINEFOOD_LIST_DISPUTES, () => [], 'staff');
  handle(IpcChannel.NINEFOOD_COUNT_PENDING_DISPUTES, () => ({ pending: 0, resolvedUnread: 0 }), 'staff');
  handle(IpcChannel.NINEFOOD_ACKNOWLEDGE_DISPUTE, () => REFUSED, 'staff');
}
