export interface IfoodIdsAndCode {
  itemId: string;
  externalCode: string;
  productId?: string;
}

export function parseExternalCode(stored: string | null | undefined): IfoodIdsAndCode {
  if (!stored) return { itemId: '', externalCode: '' };
  if (isComposite(stored)) {
    const [itemId = '', code, productId] = stored.split(':');
    return { itemId, externalCode: code || itemId, ...(productId && { productId }) };
  }
  // A value without colons is the dish's code, or, from earlier versions, the id of its item at iFood.
  const isItemId = stored.length === 36 && stored.includes('-');
  return { itemId: isItemId ? stored : '', externalCode: stored };
}

export function linkCode({ itemId, externalCode, productId = '' }: IfoodIdsAndCode): string {
  const isUsable = externalCode !== '' && !isComposite(externalCode);
  return `${itemId}:${isUsable ? externalCode : itemId}:${productId}`;
}

export const getDisplayExternalCode = (stored: string | null): string | null =>
  parseExternalCode(stored).externalCode || null;

export function ownCode(stored: string | null): string | undefined {
  const { itemId, externalCode } = parseExternalCode(stored);
  const isOnlyItemId = externalCode === itemId;
  return externalCode && !isOnlyItemId ? externalCode : undefined;
}

export const withIfoodIds = (stored: string | null, link: IfoodIdsAndCode): string =>
  stored && isComposite(stored) && parseExternalCode(stored).itemId === link.itemId
    ? stored
    : linkCode({ ...link, externalCode: ownCode(stored) ?? link.externalCode });

export function withTypedCode(stored: string | null, typed: string | null): string | null {
  if (!stored || !isComposite(stored) || (typed && isComposite(typed))) return typed;
  // If staff have emptied the field, the old code stays, because iFood's orders still name the dish by this code.
  if (!typed || typed === getDisplayExternalCode(stored)) return stored;
  const [itemId, , productId = ''] = stored.split(':');
  return `${itemId}:${typed}:${productId}`;
}

const isComposite = (code: string): boolean => code.includes(':');
