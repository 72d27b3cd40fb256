import type { orderDisputes } from '../db/schema';
import type { Outcome } from '../types/outcome';
import type { Order } from '../types/records';
import type { CatalogSyncEvents } from './catalog-sync';

/** What an integration keeps for itself, iFood's and 99Food's alike; each has keys of its own besides these. */
export interface IntegrationSettings {
  /** New orders start confirmed. */
  autoConfirm?: boolean;
  /** The restaurant has stopped taking orders from there. */
  pollingPaused?: boolean;
  widgetEnabled?: boolean;
  [key: string]: unknown;
}

export interface IFoodStatus {
  connected: boolean;
  /** Authorised, but nobody has chosen the store yet. */
  pendingMerchant: boolean;
  merchantId: string | null;
  lastSyncAt: string | null;
  settings: IntegrationSettings;
  /** Whether the last look for new orders reached iFood. */
  lastPollSuccess: boolean;
}

export interface IFoodOperation {
  operation: string;
  available: boolean;
  state?: string;
}

/** Those of 99Food have an `externalDisputeId` that begins "99food-". */
export type Dispute = typeof orderDisputes.$inferSelect & { order?: Order | null };

export interface DisputeCounts {
  pending: number;
  /** Settled, but nobody has seen it. */
  resolvedUnread: number;
}

export interface IFoodChannels {
  'ifood:status': () => IFoodStatus;
  'ifood:disconnect': () => Outcome;
  /** Keys that aren't given stay as they are. */
  'ifood:updateSettings': (change: { settings: IntegrationSettings }) => Outcome;
  'ifood:getMerchantStatus': () => Outcome<{ status: IFoodOperation[] }>;
  'ifood:setMerchantStatus': (change: { operation: 'open' | 'close' }) => Outcome;

  'ifood:listDisputes': () => Dispute[];
  'ifood:countPendingDisputes': () => DisputeCounts;
  'ifood:acknowledgeDispute': (dispute: { id: number }) => Outcome;
}

export interface IFoodEvents extends CatalogSyncEvents {
  'ifood:statusChanged': Partial<IFoodStatus>;
  /** New orders have not arrived since then. */
  'ifood:connectionError': { since: string };
  'ifood:pollingSuccess': null;
  /** Those of either marketplace. */
  'disputes:updated': null;
}
