import type { SyncProviderName } from '@shared/channels/catalog-sync';
import type { Product } from '@shared/types/records';
import type { SyncPlatform } from '@shared/types/values';

/**
 * One category of a listed menu. iFood's, 99Food's and the web menu are all read into this form. Prices are in reais.
 */
export interface ListedCategory {
  /** The category's id at 99Food or on the web menu. If our menu was uploaded there, it is our own number. */
  tie?: string;
  name: string;
  /** Whether the category is on sale. Left out if ours stays as it is. */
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
  /** The id of 99Food's item, to be stored with our product. Left out if it is our product's own number. */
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
   * The id that ties a product to the place, such as its item's at iFood, or our own number at 99Food once our menu was
   * uploaded. Empty while there is no tie.
   */
  tieOf: (product: Product) => string;
  /**
   * The id of the item that a product is there, also of one that staff made on the place's own page. Defaults to
   * `tieOf`.
   */
  itemOf?: (product: Product) => string;
  /**
   * How an item's id is written in the setting `deleted_items`, which the marketplaces share. Defaults to the id
   * itself.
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
