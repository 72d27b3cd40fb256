import type { IntegrationSettings } from '../schemas/integrations';
import type { CategoryPricesChange, ProductsPricesChange } from '../schemas/price-adjustment';
import type { Failure, Outcome } from '../types/outcome';
import type { Dispute, DisputeAnswer, DisputeCounts, DisputeDetails } from './disputes';

/** Where new 99Food orders are accepted: 1 on 99Food's tablet in the restaurant, 2 in ZarnFood. */
export type ConfirmMethod = 1 | 2;

export interface NineFoodSettings extends IntegrationSettings {
  /** If it is missing, orders are accepted in ZarnFood. */
  confirmMethod?: ConfirmMethod;
  /** True if our menu has changes that 99Food doesn't have yet. */
  syncPending?: boolean;
  /** 99Food's ids for our menu uploads that it hasn't processed yet, the oldest first. */
  uploadTasks?: string[];
  deletesUnread?: boolean;
}

export interface NineFoodStatus {
  connected: boolean;
  /** True if another of the restaurant's computers gets the store's orders. */
  pairedElsewhere: boolean;
  merchantId: string | null;
  shopId: string | null;
  appShopId: string | null;
  shopName: string | null;
  /** When our whole menu was last uploaded to 99Food. Null if never. */
  lastSyncAt: string | null;
  /**
   * True while staff must choose between 99Food's menu and ZarnFood's. Until they have chosen, ZarnFood only tells
   * 99Food what goes on or off sale.
   */
  isUndecided: boolean;
  settings: NineFoodSettings;
  /** False if an error occurred when ZarnFood last fetched new orders. */
  lastPollSuccess: boolean;
}

/** A store at 99Food that the owner allows ZarnFood to use. */
export interface NineFoodShop {
  shopId: string;
  name: string;
}

export type NineFoodBinding =
  | { success: true; connected: true; shopId: string | null; appShopId: string | null; shopName: string }
  /**
   * If the response lists stores, the user must choose one of them. The screen then sends `99food:connect` again with
   * the `shopId` of that store.
   */
  | (Failure & {
      requiresSelection?: true;
      /** Stores that are already linked to the restaurant's cloud account. */
      boundShops?: NineFoodShop[];
      /** Stores that aren't linked to the restaurant's cloud account yet. */
      pendingShops?: NineFoodShop[];
    });

export interface NineFoodShopStatus {
  shopId: string | null;
  appShopId: string | null;
  name: string | null;
  logoUrl: string | null;
  address: string | null;
  isOpen: boolean;
  /** Two codes of 99Food that say why the store is closed. */
  bizStatus: number | null;
  subBizStatus: number | null;
  promiseProduceTime: number | null;
}

export interface NineFoodChannels {
  '99food:status': () => NineFoodStatus;
  /**
   * First step of connecting a store: returns the address of the 99Food page on which the owner authorises ZarnFood.
   */
  '99food:getBindUrl': (options: { appShopId?: string }) => Outcome<{ url: string }>;
  /** Second step, after the owner has authorised ZarnFood. `shopId` is only needed if the owner has several stores. */
  '99food:connect': (choice: { shopId?: string; appShopId?: string }) => NineFoodBinding;
  /** Connects a store whose two ids are known, without the two steps above. */
  '99food:bindDirect': (shop: { shopId: string; appShopId: string }) => NineFoodBinding;
  '99food:disconnect': () => Outcome;
  /** Makes this computer the one that gets the store's orders, instead of another computer of the restaurant. */
  '99food:takeOver': () => Outcome;
  /** Changes some settings. Those that are left out keep their value. */
  '99food:updateSettings': (change: { settings: NineFoodSettings }) => Outcome;
  '99food:getMerchantStatus': () => Outcome<{ status: NineFoodShopStatus }>;
  '99food:setMerchantStatus': (change: { operation: 'open' | 'close' }) => Outcome;
  /** Sets whether staff accept new orders on 99Food's tablet or in ZarnFood. Stored only if 99Food agrees. */
  '99food:setConfirmMethod': (change: { method: ConfirmMethod }) => Outcome;
  /**
   * Creates a test order that is shown and printed like a real order from 99Food, so that staff can see what happens.
   */
  '99food:simulateOrder': () => Outcome<{ orderId: string }>;

  /** Replaces 99Food's menu with ZarnFood's. */
  '99food:syncCatalog': () => Outcome;
  /**
   * Adds dishes from 99Food's menu that are missing in ZarnFood's. If `wipeLocal` is true, 99Food's menu replaces
   * ZarnFood's.
   */
  '99food:downloadCatalog': (options: {
    wipeLocal: boolean;
  }) => Outcome<{ importedCategories: number; importedProducts: number }>;
  '99food:adjustCategoryPrices': (change: CategoryPricesChange) => Outcome;
  '99food:adjustProductsPrices': (change: ProductsPricesChange) => Outcome;
  /** These three requests send one category, product or option group to 99Food, as it is in ZarnFood. */
  '99food:updateCategory': (category: { categoryId: number }) => Outcome;
  '99food:updateItem': (product: { productId: number }) => Outcome;
  '99food:updateModifierGroup': (group: { extraGroupId: number }) => Outcome;
  /** These two requests put a category or product on sale at 99Food (`status` 1) or off sale (any other number). */
  '99food:updateCategoryStatus': (change: { categoryId: number; status: number }) => Outcome;
  '99food:updateItemStatus': (change: { productId: number; status: number }) => Outcome;

  '99food:listDisputes': () => Dispute[];
  '99food:getDispute': (id: number) => DisputeDetails | null;
  '99food:respondDispute': (answer: DisputeAnswer) => Outcome;
  '99food:countPendingDisputes': () => DisputeCounts;
  '99food:acknowledgeDispute': (dispute: { id: number }) => Outcome;
}

export interface NineFoodEvents {
  '99food:statusChanged': Partial<NineFoodStatus>;
  /** ZarnFood can't get new orders from 99Food. `since` is the time of the first failure, as ISO text. */
  '99food:connectionError': { since: string };
  '99food:pollingSuccess': null;
}
