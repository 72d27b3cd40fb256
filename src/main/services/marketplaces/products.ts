import { db } from '@main/db';
import { products } from '@shared/db/schema';
import { plain } from '@shared/utils/search';
import { asc, ne } from 'drizzle-orm';

import { ownCode, parseExternalCode } from '../menu/external-code';

/** How a marketplace names something that it sold. */
export interface SoldItem {
  /** The number that the product has here, where the marketplace was given that and nothing else. */
  productId?: string | null;
  /** What 99Food lists it as, which somebody may have made there. */
  ninefoodItem?: string | null;
  /** The code that it keeps for the item: our number, a person's own code, or the item's id there. */
  code?: string | null;
  name: string;
}

type Known = Pick<typeof products.$inferSelect, 'id' | 'name' | 'externalCode' | 'ninefoodItem'>;

/** Finds our product behind what was sold elsewhere. Ingredients may carry a supplier's code, and are never sold. */
export function findProductId({ productId, ninefoodItem, code, name }: SoldItem): number | null {
  const menu = db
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
  const isNamed = (product: Known) => name.trim() !== '' && plain(product.name.trim()) === plain(name.trim());
  const namesake = menu.find(isNamed);
  const isPlausible = (product: Known) => (namesake ? isNamed(product) : isAlike(product.name, name));
  const numbered = productId ? menu.find(({ id }) => String(id) === productId.trim()) : undefined;
  const known = code ? findByCode(menu, code.trim(), isPlausible) : undefined;
  // It went by its number there until somebody gave that to another one for a code.
  const wasNumbered = menu.find((product) => String(product.id) === code?.trim() && isNamed(product));
  // Of two that had one code, the second keeps it there until it is sent again.
  const isSecond = namesake && !ownCode(namesake.externalCode) && (isTied(namesake) || !(known && isTied(known)));
  const codeless = isSecond ? namesake : undefined;
  const found =
    (ninefoodItem && menu.find((product) => product.ninefoodItem === ninefoodItem)) ||
    // Until our menu is there, its numbers may be anybody's.
    (numbered && !isNamed(numbered) && namesake) ||
    numbered ||
    (known && !isNamed(known) && (wasNumbered ?? codeless)) ||
    known ||
    namesake;
  return found ? found.id : null;
}

/**
 * A product goes by its number only where it has no code, be that typed or named by the tie to its item there. A former
 * till's numbers stay with a store: taken for a drink of ours, a pizza would never be cooked.
 */
function findByCode(menu: Known[], code: string, isPlausible: (product: Known) => boolean): Known | undefined {
  const isCode = (product: Known) => parseExternalCode(product.externalCode).externalCode === code;
  return (
    menu.find((product) => isTied(product) && isCode(product)) ??
    menu.find((product) => !product.externalCode && String(product.id) === code && isPlausible(product)) ??
    menu.find(isCode) ??
    menu.find((product) => parseExternalCode(product.externalCode).itemId.toLowerCase() === code.toLowerCase())
  );
}

const isTied = ({ externalCode }: Known): boolean => externalCode?.includes(':') ?? false;

/** "Calabresa" and "Pizza calabresa grande" have a word in common. */
const isAlike = (one: string, other: string): boolean => wordsOf(one).some((word) => wordsOf(other).includes(word));
const wordsOf = (name: string): string[] => plain(name).match(/[a-z\d]{4,}/g) ?? [];
