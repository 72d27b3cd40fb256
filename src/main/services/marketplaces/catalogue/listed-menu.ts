import type { SyncProviderName } from '@shared/channels/catalog-sync';
import type { Product } from '@shared/types/records';
import type { SyncPlatform } from '@shared/types/values';

/** A category of a marketplace's menu or of the web menu. All menus are read into this form. Prices are in reais. */
export interface ListedCategory {
  /** The category's id at 99Food or on the web menu. It is our category's own id if our menu was uploaded there. */
  tie?: string;
  name: string;
  /** Whether the category is on sale. If this is left out, our category stays as it is. */
  isActive?: boolean;
  /** iFood's id of the category. */
  ifoodCategoryId?: string;
  products: ListedProduct[];
}

export interface ListedOption {
  /** The option's id at the marketplace. */
  tie?: string;
  name: string;
  price: number | null;
  isAvailable: boolean;
  /** The photo's address. */
  picture?: string | null;
}

export interface ListedProduct extends ListedOption {
  /** The product's id at the marketplace. */
  tie: string;
  description?: string | null;
  /** The code to store with our product. It contains the ids of iFood's item, see `ExternalCode`. */
  externalCode?: string;
  /** The id of 99Food's item, to be stored with our product. Left out if it is our product's own id. */
  ninefoodItem?: string;
  groups: ListedGroup[];
  /** The product's loose extras, if the menu lists them apart from its option groups. */
  extras?: ListedGroup;
}

export interface ListedGroup {
  name: string;
  min?: number | null;
  max?: number | null;
  /** Whether customers must choose an option. Left out if `min` says it. */
  isRequired?: boolean;
  options: ListedOption[];
}

/** Marketplaces only know option groups. A product's loose extras are sent to iFood as one more group of this name. */
export const EXTRAS_GROUP = 'Adicionais';

/** A place that a menu can come from: a marketplace or the web menu, with our columns and ids that belong to it. */
export interface MenuSource {
  platform: SyncPlatform;
  /** Our column with the price for this place alone. The web menu has no such price: it shows the general one. */
  priceColumn: 'price' | 'ifoodPrice' | 'ninefoodPrice';
  /**
   * The id that ties our product to the place. At iFood it is that of the item, once the two were matched or the
   * product was sent. At 99Food it is our own id, once our menu was uploaded. Empty before.
   */
  tieOf: (product: Product) => string;
  /** The id of the place's item for our product, even if staff created that item there. Defaults to `tieOf`. */
  itemOf?: (product: Product) => string;
  /**
   * Returns an item's id as it is stored in the setting `deleted_items`, where ids of different marketplaces must not
   * be confused. Defaults to the id itself.
   */
  keyOf?: (item: string) => string;
  /**
   * Whether the place gets a product's loose extras. If not, a group named `EXTRAS_GROUP` is a group like any other.
   */
  knowsExtras: boolean;
}

export interface Marketplace extends MenuSource {
  name: string;
  platform: Exclude<SyncPlatform, 'digital_menu'>;
  provider: SyncProviderName;
  priceColumn: 'ifoodPrice' | 'ninefoodPrice';
}
