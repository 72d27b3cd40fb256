import type { SyncProviderName } from '@shared/channels/catalog-sync';
import type { Product } from '@shared/types/records';
import type { SyncPlatform } from '@shared/types/values';

/** A category of a marketplace's menu or of the web menu. All menus are read into this form. Prices are in reais. */
export interface ListedCategory {
  sourceId?: string;
  name: string;
  /** Whether the category is on sale. If this is left out, our category stays as it is. */
  isActive?: boolean;
  ifoodCategoryId?: string;
  products: ListedProduct[];
}

export interface ListedOption {
  sourceId?: string;
  name: string;
  price: number | null;
  isAvailable: boolean;
  /** The URL of the photo. */
  picture?: string | null;
}

export interface ListedProduct extends ListedOption {
  sourceId: string;
  description?: string | null;
  externalCode?: string;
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

/** Describes a marketplace or the web menu, so that its menu can be compared with ZarnFood's. */
export interface MenuSource {
  platform: SyncPlatform;
  /** The column with our price for this marketplace. The web menu shows the general price, `price`. */
  priceColumn: 'price' | 'ifoodPrice' | 'ninefoodPrice';
  sourceIdOf: (product: Product) => string;
  matchedItemOf?: (product: Product) => string;
  deletedItemKey?: (item: string) => string;
  listsUngroupedExtras: boolean;
}

export interface Marketplace extends MenuSource {
  name: string;
  platform: Exclude<SyncPlatform, 'digital_menu'>;
  provider: SyncProviderName;
  priceColumn: 'ifoodPrice' | 'ninefoodPrice';
}
