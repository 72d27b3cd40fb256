import type { SyncProviderName } from '@shared/channels/catalog-sync';
import type { Product } from '@shared/types/records';
import type { SyncPlatform } from '@shared/types/values';

/** A menu as a marketplace lists it, already read: nothing here depends on which one it was. Prices are in reais. */
export interface ListedCategory {
  /** What the marketplace knows it by. */
  tie?: string;
  name: string;
  /** Left out where the marketplace doesn't say. */
  isActive?: boolean;
  /** Its id at iFood, where it comes from there. */
  ifoodCategoryId?: string;
  products: ListedProduct[];
}

export interface ListedOption {
  /** What the marketplace knows it by. */
  tie?: string;
  name: string;
  price: number | null;
  isAvailable: boolean;
  /** The address of its picture. */
  picture?: string | null;
}

export interface ListedProduct extends ListedOption {
  /** What the marketplace knows it by; see `Marketplace`. */
  tie: string;
  description?: string | null;
  /** The code that ties the product here to it from now on. */
  externalCode?: string;
  /** The same at 99Food. */
  ninefoodItem?: string;
  groups: ListedGroup[];
  /** Its loose extras, where they are told from its groups. */
  extras?: ListedGroup;
}

export interface ListedGroup {
  name: string;
  min?: number | null;
  max?: number | null;
  /** Left out where the least number says it. */
  isRequired?: boolean;
  options: ListedOption[];
}

/** Marketplaces know nothing but groups: this one holds a product's loose extras. */
export const EXTRAS_GROUP = 'Adicionais';

/** Where a menu comes from, and what of ours belongs to that place. */
export interface MenuSource {
  platform: SyncPlatform;
  /** Where it has a price of its own. */
  priceColumn: 'price' | 'ifoodPrice' | 'ninefoodPrice';
  /** What the place knows a product by; empty for one that it was never told of. */
  tieOf: (product: Product) => string;
  /** What it lists a product as, where that is known before it was told of ours. */
  itemOf?: (product: Product) => string;
  /** What it lists a product as, told from what others do. */
  keyOf?: (item: string) => string;
  /** Whether it gets a product's loose extras. Otherwise it has no say in them, and a group of that name is one like others. */
  knowsExtras: boolean;
}

export interface Marketplace extends MenuSource {
  name: string;
  platform: Exclude<SyncPlatform, 'digital_menu'>;
  provider: SyncProviderName;
  priceColumn: 'ifoodPrice' | 'ninefoodPrice';
}
