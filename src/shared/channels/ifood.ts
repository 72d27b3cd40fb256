import type { IntegrationSettings } from '../schemas/integrations';
import type { Outcome } from '../types/outcome';
import type { CatalogSyncEvents } from './catalog-sync';
import type { Dispute, DisputeAnswer, DisputeCounts, DisputeDetails } from './disputes';

export interface IFoodStatus {
  connected: boolean;
  /** Authorised, but nobody has chosen the store yet. */
  pendingMerchant: boolean;
  /** Another of the restaurant's computers gets the orders. */
  pairedElsewhere: boolean;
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

/** One of the stores that an authorisation is good for. */
export interface IFoodMerchant {
  id: string;
  name: string;
  address?: string;
}

export interface IFoodChannels {
  'ifood:status': () => IFoodStatus;
  'ifood:testConnection': () => { success: boolean };
  /** The code for iFood's partner portal, and the portal's address. */
  'ifood:generateUserCode': () => Outcome<{ userCode: string; verificationUrl: string }>;
  /**
   * Takes the code that the portal gave in return. With `merchants`, one of them is still to be chosen; with
   * `pendingMerchant`, the store's id must be typed.
   */
  'ifood:connect': (pairing: {
    authorizationCode: string;
  }) => Outcome<{ merchants?: IFoodMerchant[]; pendingMerchant?: true; message?: string }>;
  'ifood:selectMerchant': (choice: { merchantId: string }) => Outcome;
  'ifood:disconnect': () => Outcome;
  /** From now on this computer gets the store's orders, and no other of the restaurant. */
  'ifood:takeOver': () => Outcome;
  /** Keys that aren't given stay as they are. */
  'ifood:updateSettings': (change: { settings: IntegrationSettings }) => Outcome;
  'ifood:getMerchantStatus': () => Outcome<{ status: IFoodOperation[] }>;
  'ifood:setMerchantStatus': (change: { operation: 'open' | 'close' }) => Outcome;

  'ifood:listDisputes': () => Dispute[];
  /** Those of either marketplace, by the number that they have here. */
  'ifood:getDispute': (id: number) => DisputeDetails | null;
  'ifood:respondDispute': (answer: DisputeAnswer) => Outcome;
  /** A picture that only the restaurant may see, as a data URL. */
  'ifood:fetchEvidence': (picture: { url: string }) => Outcome<{ base64: string }>;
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
