import { db } from '@main/db';
import { products } from '@shared/db/schema';
import type { ExtraGroup, ExtraGroupItem, Product, ProductExtra } from '@shared/types/records';
import { and, eq } from 'drizzle-orm';

import { isOnTheMenu } from '../../menu/on-the-menu';
import { type Priced, readExtraGroups, readExtras } from '../../menu/product-options';
import type { MenuSource } from './listed-menu';

/** A product with its option groups, and with the extras that belong to no group. */
export interface Offer {
  product: Product;
  /** Groups without options are left out. */
  groups: (ExtraGroup & { items: ExtraGroupItem[] })[];
  extras: ProductExtra[];
}

/** Reads a product with its options. Undefined if the product was deleted or is an ingredient. */
export function readOffer(productId: number): Offer | undefined {
  const isAsked = eq(products.id, productId);
  const product = db.select().from(products).where(and(isAsked, isOnTheMenu)).get();
  if (!product) return undefined;
  const groups = readExtraGroups(productId).filter(({ items }) => items.length > 0);
  return { product, groups, extras: readExtras(productId) };
}

/** The price at a marketplace: the one that is set for this marketplace alone, or else the general price. */
export const priceAt = ({ priceColumn }: Pick<MenuSource, 'priceColumn'>, row: Priced): number =>
  row[priceColumn] ?? row.price;

export const priceUnlessGeneral = (listed: number | null, ...general: (number | undefined)[]): number | null =>
  listed !== null && general.includes(listed) ? null : listed;

/** Whether marketplaces may sell the product now. */
export const isOffered = ({ available, integrationsAvailable }: Product): boolean => available && integrationsAvailable;
