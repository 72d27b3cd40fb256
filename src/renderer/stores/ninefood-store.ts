/*
 * Keeps the state that the screen shows for 99Food and runs its connection, menu and settings
 * actions. They all go through `showProgress`, so they share one `loading` and one `error`.
 * Disconnecting, sending the menu and saving settings end with `fetchStatus`, which replaces
 * `connectionStatus` with what the back end reports.
 */
import type { NineFoodStatus } from '@shared/channels/ninefood';
import type { IntegrationSettings } from '@shared/schemas/integrations';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Outcome } from '@shared/types/outcome';
import { create } from 'zustand';

import { ask } from './ask';
import { createMarketplaceState, type MarketplaceState, showProgress } from './marketplace';

interface NineFoodState extends MarketplaceState {
  connectionStatus: NineFoodStatus | null;

  fetchStatus: () => Promise<void>;
  disconnect: () => Promise<boolean>;
  /** Sends our menu to 99Food, where it replaces the old one. */
  syncCatalog: () => Promise<boolean>;
  /** Downloads 99Food's menu. If `wipeLocal` is true, it replaces our menu, otherwise the two are merged. */
  downloadCatalog: (wipeLocal: boolean) => Promise<Outcome<{ importedCategories: number; importedProducts: number }>>;
  updateSettings: (changes: IntegrationSettings) => Promise<boolean>;
}

export const useNineFoodStore = create<NineFoodState>()((set, get) => ({
  ...createMarketplaceState(set, get, {
    name: '99Food',
    // Any successful answer gives a definite status: a missing `isOpen` counts as closed.
    readStatus: async () => ((await ask(IpcChannel.NINEFOOD_GET_MERCHANT_STATUS)).status.isOpen ? 'open' : 'closed'),
    writeStatus: (operation) => ask(IpcChannel.NINEFOOD_SET_MERCHANT_STATUS, { operation }),
  }),
  connectionStatus: null,

  async fetchStatus() {
    await showProgress(set, 'Falha ao buscar status do 99Food', async () =>
      set({ connectionStatus: await ask(IpcChannel.NINEFOOD_STATUS) }),
    );
  },

  disconnect: () =>
    showProgress(set, 'Falha ao desconectar do 99Food', async () => {
      await ask(IpcChannel.NINEFOOD_DISCONNECT);
      await get().fetchStatus();
      // Back to unknown, so that the last status isn't shown for a store that is no longer
      // connected.
      set({ merchantStatus: null });
    }),

  syncCatalog: () =>
    showProgress(set, 'Falha ao sincronizar catálogo no 99Food', async () => {
      await ask(IpcChannel.NINEFOOD_SYNC_CATALOG);
      await get().fetchStatus();
    }),

  async downloadCatalog(wipeLocal) {
    const failure = 'Falha ao baixar catálogo do 99Food';
    // `showProgress` returns only whether the action succeeded, so the counts leave it through
    // this variable. The zeros are never returned, since a failure yields the error instead.
    let imported = { importedCategories: 0, importedProducts: 0 };
    const done = await showProgress(set, failure, async () => {
      imported = await ask(IpcChannel.NINEFOOD_DOWNLOAD_CATALOG, { wipeLocal });
    });
    // `showProgress` has already stored the message in `error`, and `failure` covers the case that
    // it is null.
    return done ? { ...imported, success: true } : { success: false, error: get().error ?? failure };
  },

  updateSettings: (changes) =>
    showProgress(set, 'Falha ao atualizar configurações', async () => {
      await ask(IpcChannel.NINEFOOD_UPDATE_SETTINGS, { settings: changes });
      // The new settings aren't merged locally but read back with the status. If only this reading
      // fails, the result is still true.
      await get().fetchStatus();
    }),
}));
