import type { IntegrationSettings } from '../schemas/integrations';
import type { CategoryPricesChange, ProductsPricesChange } from '../schemas/price-adjustment';
import type { Failure, Outcome } from '../types/outcome';
import type { Dispute, DisputeAnswer, DisputeCounts, DisputeDetails } from './disputes';

/** Who takes orders on: 1, the 99Food tablet in the restaurant; 2, this program. */
export type ConfirmMethod = 1 | 2;

export interface NineFoodSettings extends IntegrationSettings {
  /** Left out, nobody has chosen here yet: this program takes them. */
  confirmMethod?: ConfirmMethod;
  /** The menu here has changes that 99Food doesn't know. */
  syncPending?: boolean;
}

export interface NineFoodStatus {
  connected: boolean;
  /** Another of the restaurant's computers gets the orders. */
  pairedElsewhere: boolean;
  merchantId: string | null;
  shopId: string | null;
  appShopId: string | null;
  shopName: string | null;
  /** When the whole menu was last uploaded. */
  lastSyncAt: string | null;
  /** It lists what isn't here: changes wait until somebody has brought it here, or put ours in its place. */
  isUndecided: boolean;
  settings: NineFoodSettings;
  /** Whether the last look for new orders brought everything that was there. */
  lastPollSuccess: boolean;
}

/** A store that 99Food lets us speak for. */
export interface NineFoodShop {
  shopId: string;
  name: string;
}

export type NineFoodBinding =
  | { success: true; connected: true; shopId: string | null; appShopId: string | null; shopName: string }
  /** With a list of stores, nothing has failed: one of them is to be chosen, and its `shopId` sent. */
  | (Failure & { requiresSelection?: true; boundShops?: NineFoodShop[]; pendingShops?: NineFoodShop[] });

/** How the store stands at 99Food itself. */
export interface NineFoodShopStatus {
  shopId: string | null;
  appShopId: string | null;
  name: string | null;
  logoUrl: string | null;
  address: string | null;
  isOpen: boolean;
  /** 99Food's own numbers for why it is closed. */
  bizStatus: number | null;
  subBizStatus: number | null;
  promiseProduceTime: number | null;
}

export interface NineFoodChannels {
  '99food:status': () => NineFoodStatus;
  /** The page at 99Food on which the restaurant's owner lets us in. */
  '99food:getBindUrl': (options: { appShopId?: string }) => Outcome<{ url: string }>;
  /** Once that is done. Without a `shopId`, the only store there is. */
  '99food:connect': (choice: { shopId?: string; appShopId?: string }) => NineFoodBinding;
  /** For a store whose two ids are known, without the page. */
  '99food:bindDirect': (shop: { shopId: string; appShopId: string }) => NineFoodBinding;
  '99food:disconnect': () => Outcome;
  /** From now on this computer gets the store's orders, and no other of the restaurant. */
  '99food:takeOver': () => Outcome;
  /** Keys that aren't given stay as they are. */
  '99food:updateSettings': (change: { settings: NineFoodSettings }) => Outcome;
  '99food:getMerchantStatus': () => Outcome<{ status: NineFoodShopStatus }>;
  '99food:setMerchantStatus': (change: { operation: 'open' | 'close' }) => Outcome;
  /** `settings.confirmMethod` holds what 99Food took. */
  '99food:setConfirmMethod': (change: { method: ConfirmMethod }) => Outcome;
  /** An order that never was at 99Food, to try the kitchen with. */
  '99food:simulateOrder': () => Outcome<{ orderId: string }>;

  /** Uploads the whole menu. */
  '99food:syncCatalog': () => Outcome;
  /** Brings the menu from there, after emptying the one here if asked. */
  '99food:downloadCatalog': (options: {
    wipeLocal: boolean;
  }) => Outcome<{ importedCategories: number; importedProducts: number }>;
  '99food:adjustCategoryPrices': (change: CategoryPricesChange) => Outcome;
  '99food:adjustProductsPrices': (change: ProductsPricesChange) => Outcome;
  /** These send one thing as it stands here. */
  '99food:updateCategory': (category: { categoryId: number }) => Outcome;
  '99food:updateItem': (product: { productId: number }) => Outcome;
  '99food:updateModifierGroup': (group: { extraGroupId: number }) => Outcome;
  /** And these its availability alone: 1 puts it on sale, anything else takes it off. */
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
  /** New orders have not arrived since then. */
  '99food:connectionError': { since: string };
  '99food:pollingSuccess': null;
}
