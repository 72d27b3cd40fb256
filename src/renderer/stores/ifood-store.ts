/*
 * Keeps the state that the screen shows for iFood: the connection, its settings and the widget
 * switch, plus one dispute list that also covers 99Food. The actions send requests through `ask`
 * and copy the answers into the state. Those wrapped in `showProgress` drive `loading` and
 * `error`, while those wrapped in `tryAndLog` aren't given `set` and leave both fields alone.
 * Loading or acknowledging disputes ends with a new count, so that the totals follow the list.
 */
import type { Dispute } from '@shared/channels/disputes';
import type { IFoodOperation, IFoodStatus } from '@shared/channels/ifood';
import type { IntegrationSettings } from '@shared/schemas/integrations';
import { IpcChannel } from '@shared/types/ipc.types';
import { parseUtc } from '@shared/utils/dates';
import { isNineFoodDispute } from '@shared/utils/disputes';
import { create } from 'zustand';

import { ask, tryAndLog } from './ask';
import { createMarketplaceState, type MarketplaceState, type MerchantStatus, showProgress } from './marketplace';

interface IFoodState extends MarketplaceState {
  connectionStatus: IFoodStatus | null;
  settings: IntegrationSettings | null;
  isWidgetEnabled: boolean;
  /** The disputes of iFood and 99Food in one list, the newest first. */
  disputes: Dispute[];
  pendingDisputesCount: number;
  /** The number of settled disputes whose result staff haven't seen yet. */
  resolvedUnreadCount: number;

  fetchStatus: () => Promise<void>;
  disconnect: () => Promise<boolean>;
  fetchDisputes: () => Promise<boolean>;
  countPendingDisputes: () => Promise<void>;
  acknowledgeDispute: (id: number) => Promise<boolean>;
  setWidgetEnabled: (isWidgetEnabled: boolean) => Promise<boolean>;
  /** Saves the settings in `changes`. All others stay unchanged. */
  updateSettings: (changes: IntegrationSettings) => Promise<boolean>;
}

export const useIfoodStore = create<IFoodState>()((set, get) => ({
  ...createMarketplaceState(set, get, {
    name: 'iFood',
    readStatus: async () => statusOf((await ask(IpcChannel.IFOOD_GET_MERCHANT_STATUS)).status),
    writeStatus: (operation) => ask(IpcChannel.IFOOD_SET_MERCHANT_STATUS, { operation }),
  }),
  connectionStatus: null,
  settings: null,
  isWidgetEnabled: false,
  disputes: [],
  pendingDisputesCount: 0,
  resolvedUnreadCount: 0,

  async fetchStatus() {
    await showProgress(set, 'Falha ao buscar status do iFood', async () => {
      const connectionStatus = await ask(IpcChannel.IFOOD_STATUS);
      const { settings } = connectionStatus;
      set({ connectionStatus, settings, isWidgetEnabled: Boolean(settings.widgetEnabled) });
    });
  },

  disconnect: () =>
    showProgress(set, 'Falha ao desconectar do iFood', async () => {
      await ask(IpcChannel.IFOOD_DISCONNECT);
      // `fetchStatus` catches its own failure, so if only this refresh fails, `error` is set but
      // `disconnect` still resolves to true.
      await get().fetchStatus();
    }),

  fetchDisputes: () =>
    showProgress(set, 'Falha ao listar disputas', async () => {
      // The state is written only after both marketplaces have answered. If one request fails, the
      // previous list stays whole.
      const [ofIfood, ofNineFood] = [
        await ask(IpcChannel.IFOOD_LIST_DISPUTES),
        await ask(IpcChannel.NINEFOOD_LIST_DISPUTES),
      ];
      const time = ({ createdAt }: Dispute) => parseUtc(createdAt).getTime();
      // Compares parsed times because the date texts can differ in form, such as "2026-12-25
      // 18:00:00" and "2026-12-25T18:00:00.000Z". With equal times, the stable sort keeps iFood's
      // dispute first.
      set({ disputes: [...ofIfood, ...ofNineFood].sort((one, other) => time(other) - time(one)) });
      await get().countPendingDisputes();
    }),

  async countPendingDisputes() {
    await tryAndLog('Falha ao contar disputas pendentes', async () => {
      const ofIfood = await ask(IpcChannel.IFOOD_COUNT_PENDING_DISPUTES);
      const ofNineFood = await ask(IpcChannel.NINEFOOD_COUNT_PENDING_DISPUTES);
      set({
        pendingDisputesCount: ofIfood.pending + ofNineFood.pending,
        resolvedUnreadCount: ofIfood.resolvedUnread + ofNineFood.resolvedUnread,
      });
    });
  },

  acknowledgeDispute: (id) =>
    tryAndLog('Falha ao marcar disputa como lida', async () => {
      // The external id decides which marketplace is told. A dispute that isn't in the loaded list
      // goes to iFood.
      const dispute = get().disputes.find((each) => each.id === id);
      await ask(
        dispute && isNineFoodDispute(dispute.externalDisputeId)
          ? IpcChannel.NINEFOOD_ACKNOWLEDGE_DISPUTE
          : IpcChannel.IFOOD_ACKNOWLEDGE_DISPUTE,
        { id },
      );
      await get().countPendingDisputes();
    }),

  // Expects the opposite of the current value, because a failed save is undone by negating the
  // argument.
  async setWidgetEnabled(isWidgetEnabled) {
    set({ isWidgetEnabled });
    const saved = await get().updateSettings({ widgetEnabled: isWidgetEnabled });
    if (!saved) set({ isWidgetEnabled: !isWidgetEnabled });
    return saved;
  },

  updateSettings: (changes) =>
    tryAndLog('Falha ao salvar configurações:', async () => {
      // Send only the changes: another window may have changed the other settings since this one loaded them.
      await ask(IpcChannel.IFOOD_UPDATE_SETTINGS, { settings: changes });
      // Merges into the settings as they are after the request, not before it. `isWidgetEnabled`
      // is a separate field and isn't touched here.
      set(({ settings }) => ({ settings: { ...settings, ...changes } }));
    }),
}));

function statusOf(operations: IFoodOperation[]): MerchantStatus | undefined {
  // Without a delivery operation, the first one counts. An empty list gives undefined, and
  // `fetchMerchantStatus` then keeps the status shown so far.
  const delivery = operations.find(({ operation }) => operation.toUpperCase() === 'DELIVERY') ?? operations[0];
  if (!delivery?.state) return undefined;
  // Both conditions must hold: an available operation in the state "CLOSED" counts as closed.
  return delivery.available && delivery.state === 'OK' ? 'open' : 'closed';
}
