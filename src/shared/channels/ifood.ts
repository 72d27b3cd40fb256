import type { IntegrationSettings } from '../schemas/integrations';
import type { Outcome } from '../types/outcome';
import type { CatalogSyncEvents } from './catalog-sync';
import type { Dispute, DisputeAnswer, DisputeCounts, DisputeDetails } from './disputes';

export interface IFoodStatus {
  connected: boolean;
  /** True if iFood has authorised ZarnFood, but staff haven't chosen the store yet. */
  pendingMerchant: boolean;
  /** True if another of the restaurant's computers gets the store's orders. */
  pairedElsewhere: boolean;
  merchantId: string | null;
  lastSyncAt: string | null;
  settings: IntegrationSettings;
  /** True if the last request for new orders succeeded. */
  lastPollSuccess: boolean;
}

export interface IFoodOperation {
  operation: string;
  available: boolean;
  state?: string;
}

/** A store that iFood has authorised ZarnFood to work with. */
export interface IFoodMerchant {
  id: string;
  name: string;
  address?: string;
}

export interface IFoodChannels {
  'ifood:status': () => IFoodStatus;
  'ifood:testConnection': () => { success: boolean };
  /**
   * First step of connecting a store: returns a code that the owner must enter at iFood's partner portal, and the
   * portal's address.
   */
  'ifood:generateUserCode': () => Outcome<{ userCode: string; verificationUrl: string }>;
  /**
   * Second step: sends the code from iFood's portal. `pendingMerchant` means that the user must type the store's id.
   */
  'ifood:connect': (pairing: {
    authorizationCode: string;
  }) => Outcome<{ merchants?: IFoodMerchant[]; pendingMerchant?: true; message?: string }>;
  /** Third step: connects the store that the user has chosen, or whose id the user has typed. */
  'ifood:selectMerchant': (choice: { merchantId: string }) => Outcome;
  'ifood:disconnect': () => Outcome;
  /** Makes this computer the one that gets the store's orders, instead of another computer of the restaurant. */
  'ifood:takeOver': () => Outcome;
  /** Changes some settings. Those that are left out keep their value. */
  'ifood:updateSettings': (change: { settings: IntegrationSettings }) => Outcome;
  'ifood:getMerchantStatus': () => Outcome<{ status: IFoodOperation[] }>;
  'ifood:setMerchantStatus': (change: { operation: 'open' | 'close' }) => Outcome;

  'ifood:listDisputes': () => Dispute[];
  /** Returns a dispute of iFood or 99Food by its id in our database. */
  'ifood:getDispute': (id: number) => DisputeDetails | null;
  'ifood:respondDispute': (answer: DisputeAnswer) => Outcome;
  /** Loads a picture that a customer has added to a dispute. Returns it as a data URL. */
  'ifood:fetchEvidence': (picture: { url: string }) => Outcome<{ base64: string }>;
  'ifood:countPendingDisputes': () => DisputeCounts;
  'ifood:acknowledgeDispute': (dispute: { id: number }) => Outcome;
}

export interface IFoodEvents extends CatalogSyncEvents {
  'ifood:statusChanged': Partial<IFoodStatus>;
  /** ZarnFood can't get new orders from iFood. `since` is the time of the first failure, as ISO text. */
  'ifood:connectionError': { since: string };
  'ifood:pollingSuccess': null;
  /** A dispute at iFood or 99Food has changed. */
  'disputes:updated': null;
}
