import { errorText } from '@renderer/lib/errors';

import { logged } from './ask';

/** How long what the user has just chosen stands, whatever the marketplace still says. */
const MANUAL_CHANGE_STANDS = 60_000;

export type MerchantStatus = 'open' | 'closed';

/** What the stores of both marketplaces have in common. */
export interface MarketplaceState {
  /** Whether the restaurant takes orders there now; null until somebody knows. */
  merchantStatus: MerchantStatus | null;
  /** Since when no order has come through; null while all is well. */
  offlineSince: string | null;
  loading: boolean;
  /** Why the last operation failed. */
  error: string | null;
  /** When the user last opened or closed the restaurant there, in milliseconds since 1970. */
  lastManualChangeAt: number | null;

  fetchMerchantStatus: () => Promise<void>;
  /** Shows the new state at once, and the old one again if it fails. */
  setMerchantStatus: (operation: 'open' | 'close') => Promise<boolean>;
}

interface Marketplace {
  name: string;
  /** Undefined when the answer doesn't say. */
  readStatus: () => Promise<MerchantStatus | undefined>;
  writeStatus: (operation: 'open' | 'close') => Promise<unknown>;
}

type Set = (changes: Partial<MarketplaceState>) => void;

/** Runs an operation that shows its progress in the store; answers whether it succeeded. */
export async function showProgress(set: Set, failure: string, action: () => Promise<unknown>): Promise<boolean> {
  set({ loading: true, error: null });
  try {
    await action();
    return true;
  } catch (error) {
    set({ error: errorText(error, failure) });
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
  const hasJustChanged = () => Date.now() - (get().lastManualChangeAt ?? -Infinity) < MANUAL_CHANGE_STANDS;

  return {
    merchantStatus: null,
    offlineSince: null,
    loading: false,
    error: null,
    lastManualChangeAt: null,

    async fetchMerchantStatus() {
      if (hasJustChanged()) return;
      let merchantStatus: MerchantStatus | undefined = 'closed';
      await logged(`Falha ao buscar status da loja no ${name}`, async () => {
        merchantStatus = await readStatus();
      });
      // The answer may be from before the change.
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
