import { db } from '@main/db';
import { products } from '@shared/db/schema';
import { plain } from '@shared/utils/search';
import { asc, ne } from 'drizzle-orm';

import { ownCode, parseExternalCode } from '../menu/external-code';

/** An item of an order, as the marketplace or the web menu describes it. */
export interface SoldItem {
  productId?: string | null;
  ninefoodItem?: string | null;
  code?: string | null;
  name: string;
}

type Known = Pick<typeof products.$inferSelect, 'id' | 'name' | 'externalCode' | 'ninefoodItem'>;

/**
 * Finds our product for an item that a customer has ordered: by 99Food's item id, then by our product id, the item's
 * code or its name.
 */
export function findProductId({ productId, ninefoodItem, code, name }: SoldItem): number | null {
  const menu = readMenuWithoutIngredients();
  const isNamed = (product: Known) => name.trim() !== '' && plain(product.name.trim()) === plain(name.trim());
  const namesake = menu.find(isNamed);

  const byItem = ninefoodItem && menu.find((product) => product.ninefoodItem === ninefoodItem);
  if (byItem) return byItem.id;

  const byId = productId && menu.find(({ id }) => String(id) === productId.trim());
  // If id and name fit different products, the name decides: the id may come from an older menu.
  if (byId) return isNamed(byId) ? byId.id : (namesake ?? byId).id;

  const hasFittingName = (product: Known) => (namesake ? isNamed(product) : isAlike(product.name, name));
  const byCode = code && findByCode(menu, code.trim(), hasFittingName);
  if (byCode) return isNamed(byCode) ? byCode.id : (findFormerOwner(menu.filter(isNamed), code, byCode) ?? byCode).id;

  return namesake?.id ?? null;
}

const readMenuWithoutIngredients = (): Known[] =>
  db
    .select({
      id: products.id,
      name: products.name,
      externalCode: products.externalCode,
      ninefoodItem: products.ninefoodItem,
    })
    .from(products)
    .where(ne(products.productType, 'ingredient'))
    .orderBy(asc(products.id))
    .all();

function findFormerOwner(namesakes: Known[], code: string, owner: Known): Known | undefined {
  // If a product has no code, ZarnFood sends the marketplace the product's id as its code.
  const byId = namesakes.find(({ id }) => String(id) === code.trim());
  if (byId) return byId;
  const [namesake] = namesakes;
  if (!namesake) return undefined;
  const isOnlyOwnerAtIfood = hasIfoodItem(owner) && !hasIfoodItem(namesake);
  const hasAnotherCode = ownCode(namesake.externalCode) !== undefined;
  return isOnlyOwnerAtIfood || hasAnotherCode ? undefined : namesake;
}

/** Finds the product that a marketplace means by this code. The surest way to find it is tried first. */
function findByCode(menu: Known[], code: string, hasFittingName: (product: Known) => boolean): Known | undefined {
  const isCode = (product: Known) => parseExternalCode(product.externalCode).externalCode === code;
  return (
    menu.find((product) => hasIfoodItem(product) && isCode(product)) ??
    menu.find((product) => !product.externalCode && String(product.id) === code && hasFittingName(product)) ??
    menu.find(isCode) ??
    // If an item has no code, iFood's order contains the item's id instead.
    menu.find((product) => parseExternalCode(product.externalCode).itemId.toLowerCase() === code.toLowerCase())
  );
}

/**
 * True if the product's external code contains an iFood item's id. Only such codes have colons, as in
 * "itemId:17:productId".
 */
const hasIfoodItem = ({ externalCode }: Known): boolean => externalCode?.includes(':') ?? false;

/** True if both names share a word of at least four letters, such as "Calabresa" and "Pizza calabresa grande". */
const isAlike = (one: string, other: string): boolean => wordsOf(one).some((word) => wordsOf(other).includes(word));
const wordsOf = (name: string): string[] => plain(name).match(/[a-z\d]{4,}/g) ?? [];
