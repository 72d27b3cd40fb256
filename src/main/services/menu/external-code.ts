/**
 * What the column `external_code` of a product holds. It is either a code that staff typed, or "itemId:code:productId",
 * where the first and the last are ids at iFood. Earlier versions stored only the item's id.
 */
export interface ExternalCode {
  itemId: string;
  externalCode: string;
  productId?: string;
}

export function parseExternalCode(stored: string | null | undefined): ExternalCode {
  if (!stored) return { itemId: '', externalCode: '' };
  if (isComposite(stored)) {
    const [itemId = '', code, productId] = stored.split(':');
    return { itemId, externalCode: code || itemId, ...(productId && { productId }) };
  }
  const isItemId = stored.length === 36 && stored.includes('-');
  return { itemId: isItemId ? stored : '', externalCode: stored };
}

/**
 * Joins the three parts with colons. A code that is empty, or contains a colon itself, is replaced by the item's id.
 */
export const linkCode = ({ itemId, externalCode, productId = '' }: ExternalCode): string =>
  `${itemId}:${externalCode && !isComposite(externalCode) ? externalCode : itemId}:${productId}`;

export const getDisplayExternalCode = (stored: string | null): string | null =>
  parseExternalCode(stored).externalCode || null;

/** The code that staff or the restaurant's former program gave the dish. Undefined if the dish has none. */
export function ownCode(stored: string | null): string | undefined {
  const { itemId, externalCode } = parseExternalCode(stored);
  return externalCode && externalCode !== itemId ? externalCode : undefined;
}

/**
 * The new value of `external_code` when a product is matched with an item of iFood. A product without a code gets the
 * item's code. If the product already has this item's id, the stored value stays.
 */
export const tieTo = (stored: string | null, link: ExternalCode): string =>
  stored && isComposite(stored) && parseExternalCode(stored).itemId === link.itemId
    ? stored
    : linkCode({ ...link, externalCode: ownCode(stored) ?? link.externalCode });

/** The new value of `external_code` after staff have saved a product with the code `typed`. */
export function withTypedCode(stored: string | null, typed: string | null): string | null {
  if (!stored || !isComposite(stored) || (typed && isComposite(typed))) return typed;
  // The stored value also contains the ids of the product's item at iFood, which must stay.
  if (!typed || typed === getDisplayExternalCode(stored)) return stored;
  const [itemId, , productId = ''] = stored.split(':');
  return `${itemId}:${typed}:${productId}`;
}

const isComposite = (code: string): boolean => code.includes(':');
