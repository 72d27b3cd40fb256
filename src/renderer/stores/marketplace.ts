import { errorText } from '@renderer/lib/errors';

import { tryAndLog } from './ask';

/**
 * For this many milliseconds after staff open or close the store, the marketplace's status is ignored, because it may
 * be outdated.
 */
const MANUAL_CHANGE_MS = 60_000;

export type MerchantStatus = 'open' | 'closed';

/** The part of the state that `useIfoodStore` and `useNineFoodStore` have in common. */
export interface MarketplaceState {
  /** Whether the restaurant's store at the marketplace is open. Null until it is known. */
  merchantStatus: MerchantStatus | null;
  /** When the marketplace became unreachable, so that no more orders arrive. Null while it can be reached. */
  offlineSince: string | null;
  loading: boolean;
  /** Why the last operation failed, as a message for the user. Null if it didn't fail. */
  error: string | null;
  /** When the user last opened or closed the store, in milliseconds since 1970. */
  lastManualChangeAt: number | null;

  fetchMerchantStatus: () => Promise<void>;
  /** Opens or closes the store. The new status is shown at once, and the old one again if the request fails. */
  setMerchantStatus: (operation: 'open' | 'close') => Promise<boolean>;
}

interface Marketplace {
  name: string;
  /** Asks the marketplace for the store's status. Undefined if the response doesn't contain it. */
  readStatus: () => Promise<MerchantStatus | undefined>;
  writeStatus: (operation: 'open' | 'close') => Promise<unknown>;
}

type Set = (changes: Partial<MarketplaceState>) => void;

/** Runs an action, and sets `loading` and `error` for the screen. Resolves to true if the action succeeded. */
export async function showProgress(set: Set, fallbackText: string, action: () => Promise<unknown>): Promise<boolean> {
  set({ loading: true, error: null });
  try {
    await action();
    return true;
  } catch (error) {
    set({ error: errorText(error, fallbackText) });
    return false;
  } finally {
    set({ loading: false });
  }
}

export function createMarketplaceState(
  set: Set,
  get: () => MarketplaceState,
  { name, readStatus, writeStatus }: Marketplace,
): MarketplaceState {
  const hasJustChanged = () => Date.now() - (get().lastManualChangeAt ?? -Infinity) < MANUAL_CHANGE_MS;

  return {
    merchantStatus: null,
    offlineSince: null,
    loading: false,
    error: null,
    lastManualChangeAt: null,

    async fetchMerchantStatus() {
      if (hasJustChanged()) return;
      // If the request fails, the store is shown as closed, because its orders probably don't arrive either.
      let merchantStatus: MerchantStatus | undefined = 'closed';
      await tryAndLog(`Falha ao buscar status da loja no ${name}`, async () => {
        merchantStatus = await readStatus();
      });
      // Ignore this response if the user has opened or closed the store meanwhile: it may contain the old status.
      if (merchantStatus && !hasJustChanged()) set({ merchantStatus });
    },

    async setMerchantStatus(operation) {
      const { merchantStatus: before } = get();
      set({ merchantStatus: operation === 'open' ? 'open' : 'closed', lastManualChangeAt: Date.now() });
      const done = await showProgress(set, 'Falha ao alterar status da loja', () => writeStatus(operation));
      if (!done) set({ merchantStatus: before });
      return done;
    },
  };
}
