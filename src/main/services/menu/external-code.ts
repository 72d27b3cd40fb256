/**
 * A product's stored code is either what a person typed or "itemId:code:productId", which ties the product to its item
 * at iFood. Older links are a bare item id.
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

/** Ties a product to its item. A colon in iFood's own code would break the tie. */
export const linkCode = ({ itemId, externalCode, productId = '' }: ExternalCode): string =>
  `${itemId}:${externalCode && !isComposite(externalCode) ? externalCode : itemId}:${productId}`;

/** The code as people know it. */
export const getDisplayExternalCode = (stored: string | null): string | null =>
  parseExternalCode(stored).externalCode || null;

/** The code that a person or a former till gave. A tie without one names the item in its place. */
export function ownCode(stored: string | null): string | undefined {
  const { itemId, externalCode } = parseExternalCode(stored);
  return externalCode && externalCode !== itemId ? externalCode : undefined;
}

/** Ties a product to an item, whose code it takes over only where it has none. A tie that stands stays as it is. */
export const tieTo = (stored: string | null, link: ExternalCode): string =>
  stored && isComposite(stored) && parseExternalCode(stored).itemId === link.itemId
    ? stored
    : linkCode({ ...link, externalCode: ownCode(stored) ?? link.externalCode });

/** What to store when a person leaves or changes the shown code: the link to the item at iFood stays. */
export function withTypedCode(stored: string | null, typed: string | null): string | null {
  if (!stored || !isComposite(stored) || (typed && isComposite(typed))) return typed;
  if (!typed || typed === getDisplayExternalCode(stored)) return stored;
  const [itemId, , productId = ''] = stored.split(':');
  return `${itemId}:${typed}:${productId}`;
}

const isComposite = (code: string): boolean => code.includes(':');
