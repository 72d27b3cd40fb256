import type { Outcome } from '../types/outcome';
import type { Dispute, DisputeAnswer, DisputeCounts } from './disputes';
import type { IntegrationSettings } from './ifood';

export interface NineFoodStatus {
  connected: boolean;
  merchantId: string | null;
  shopId: string | null;
  appShopId: string | null;
  shopName: string | null;
  lastSyncAt: string | null;
  settings: IntegrationSettings;
  /** Whether the last look for new orders reached 99Food. */
  lastPollSuccess: boolean;
}

export interface NineFoodChannels {
  '99food:status': () => NineFoodStatus;
  '99food:disconnect': () => Outcome;
  /** Keys that aren't given stay as they are. */
  '99food:updateSettings': (change: { settings: IntegrationSettings }) => Outcome;
  '99food:getMerchantStatus': () => Outcome<{ status: { isOpen: boolean } }>;
  '99food:setMerchantStatus': (change: { operation: 'open' | 'close' }) => Outcome;
  /** Uploads the whole menu. */
  '99food:syncCatalog': () => Outcome;
  /** Brings the menu from there, after emptying the one here if asked. */
  '99food:downloadCatalog': (options: {
    wipeLocal: boolean;
  }) => Outcome<{ importedCategories: number; importedProducts: number }>;

  '99food:listDisputes': () => Dispute[];
  '99food:respondDispute': (answer: DisputeAnswer) => Outcome;
  '99food:countPendingDisputes': () => DisputeCounts;
  '99food:acknowledgeDispute': (dispute: { id: number }) => Outcome;
}

export interface NineFoodEvents {
  '99food:statusChanged': Partial<NineFoodStatus>;
}
