import type { SyncProviderName } from '@shared/channels/catalog-sync';
import type { Product } from '@shared/types/records';
import type { SyncPlatform } from '@shared/types/values';

/** A category of a marketplace's menu or of the web menu. All menus are read into this form. Prices are in reais. */
export interface ListedCategory {
  /**
   * The category's id at 99Food or on the web menu. For a category that was uploaded from ZarnFood, it is our own id.
   */
  tie?: string;
  name: string;
  /** Whether the category is on sale. If this is left out, our category stays as it is. */
  isActive?: boolean;
  ifoodCategoryId?: string;
  products: ListedProduct[];
}

export interface ListedOption {
  /** The option's id at the marketplace. */
  tie?: string;
  name: string;
  price: number | null;
  isAvailable: boolean;
  /** The URL of the photo. */
  picture?: string | null;
}

export interface ListedProduct extends ListedOption {
  /** The product's id at the marketplace. */
  tie: string;
  description?: string | null;
  /** Only for iFood: the item's ids and its code in one text, as our product stores them (see `ExternalCode`). */
  externalCode?: string;
  /** The id of 99Food's item, to be stored with our product. Left out if it is our product's own id. */
  ninefoodItem?: string;
  groups: ListedGroup[];
  /** The product's extras that belong to no option group. Only the web menu lists them apart from the groups. */
  extras?: ListedGroup;
}

export interface ListedGroup {
  name: string;
  min?: number | null;
  max?: number | null;
  /** Whether customers must choose an option. Defaults to true if `min` is above 0. */
  isRequired?: boolean;
  options: ListedOption[];
}

/**
 * iFood only accepts extras in option groups. The group with this name holds those that belong to no group in ZarnFood.
 */
export const EXTRAS_GROUP = 'Adicionais';

/**
 * Where a listed menu comes from: a marketplace or the web menu. The fields say which of our columns and ids belong to
 * this source.
 */
export interface MenuSource {
  platform: SyncPlatform;
  /** The column with our price for this marketplace. The web menu shows the general price, `price`. */
  priceColumn: 'price' | 'ifoodPrice' | 'ninefoodPrice';
  /**
   * Returns the id that our product has at this source, or an empty text if it has none yet. iFood assigns an id of its
   * own to each item. 99Food gets our ids when our menu is uploaded.
   */
  tieOf: (product: Product) => string;
  /**
   * Only for 99Food: returns the id of the product's item at 99Food, even if staff have created it on 99Food's own
   * page.
   */
  itemOf?: (product: Product) => string;
  /**
   * Returns the text under which an item's id is stored in the setting `deleted_items`. 99Food's ids get a prefix, so
   * that they aren't confused with iFood's. Defaults to the id itself.
   */
  keyOf?: (item: string) => string;
  /** True if this source also gets the extras that belong to no option group. */
  knowsExtras: boolean;
}

export interface Marketplace extends MenuSource {
  name: string;
  platform: Exclude<SyncPlatform, 'digital_menu'>;
  provider: SyncProviderName;
  priceColumn: 'ifoodPrice' | 'ninefoodPrice';
}
