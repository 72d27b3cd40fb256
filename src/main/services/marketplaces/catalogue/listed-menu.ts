import { db } from '@main/db';
import type { SyncProviderName } from '@shared/channels/catalog-sync';
import { categories, products } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import type { SyncPlatform } from '@shared/types/values';
import { groupBy } from '@shared/utils/group-by';
import { plain } from '@shared/utils/search';
import { asc, eq } from 'drizzle-orm';

import { isOnTheMenu } from '../../menu/on-the-menu';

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
  groups: ListedGroup[];
}

export interface ListedGroup {
  name: string;
  min?: number | null;
  max?: number | null;
  options: ListedOption[];
}

/** Marketplaces know nothing but groups: this one holds a product's loose extras. */
export const EXTRAS_GROUP = 'Adicionais';

/** What of our menu belongs to one marketplace. */
export interface Marketplace {
  name: string;
  platform: Exclude<SyncPlatform, 'digital_menu'>;
  provider: SyncProviderName;
  /** Where it has a price of its own. */
  priceColumn: 'ifoodPrice' | 'ninefoodPrice';
  /** What the marketplace knows a product by; empty for one that it was never told of. */
  tieOf: (product: Product) => string;
  /** Whether it gets a product's loose extras. Otherwise it has no say in them, and a group of that name is one like others. */
  knowsExtras: boolean;
}

interface Signs {
  tie: string;
  name: string;
  category: string;
}

/** From the surest to the weakest. Shops sell a "Calabresa" in each size: the category tells them apart. */
const SIGNS: ((signs: Signs) => string)[] = [
  ({ tie }) => tie,
  ({ name, category }) => JSON.stringify([category, name]),
  ({ name }) => name,
  ({ name, category }) => JSON.stringify([plain(category.trim()), plain(name.trim())]),
  ({ name }) => plain(name.trim()),
];

/**
 * Finds our products in a listed menu. None stands for two listed ones, or the second would take its price and its code
 * away. Ingredients are never sold, whatever their name or code.
 */
export function matchProducts(menu: ListedCategory[], { tieOf }: Marketplace): Map<ListedProduct, Product> {
  let unmatched = menu.flatMap((category) =>
    category.products.map((product) => ({ product, signs: { ...product, category: category.name } })),
  );
  let free = readDishes().map(({ product, category }) => ({
    product,
    signs: { tie: tieOf(product), name: product.name, category },
  }));

  const matches = new Map<ListedProduct, Product>();
  for (const sign of SIGNS) {
    const candidates = groupBy(free, ({ signs }) => sign(signs));
    unmatched = unmatched.filter(({ product, signs }) => {
      const match = sign(signs) && candidates.get(sign(signs))?.shift();
      if (match) matches.set(product, match.product);
      return !match;
    });
    const taken = new Set(matches.values());
    free = free.filter(({ product }) => !taken.has(product));
  }
  return matches;
}

export const readDishes = () =>
  db
    .select({ product: products, category: categories.name })
    .from(products)
    .innerJoin(categories, eq(categories.id, products.categoryId))
    .where(isOnTheMenu)
    .orderBy(asc(products.id))
    .all();
