import type { MatchedNFeItem, ParsedNFe } from '@shared/channels/purchase';
import type { InvoiceMatch } from '@shared/schemas/purchasing';
import type { Category } from '@shared/types/records';

/** What becomes of a line of an invoice: with neither a product nor `createNew` it changes no stock. */
export interface Decision {
  productId: number | null;
  createNew: boolean;
  /** Kept while something else is chosen: what was typed is there again on the way back. */
  newProductData: NonNullable<InvoiceMatch['newProductData']>;
}

const startingDecision = (
  { productId, itemName, unit }: MatchedNFeItem,
  categories: readonly Category[],
): Decision => ({
  productId,
  createNew: false,
  newProductData: {
    name: itemName,
    categoryId: categories[0]?.id ?? 1,
    price: 0,
    productType: 'ingredient',
    stockUnit: unit || 'un',
    minStockThreshold: 0,
  },
});

export const startingDecisions = ({ items }: ParsedNFe, categories: readonly Category[]): Decision[] =>
  items.map((item) => startingDecision(item, categories));

export const isIgnored = ({ productId, createNew }: Decision): boolean => productId === null && !createNew;
