import type { MatchedNFeItem, ParsedNFe } from '@shared/channels/purchase';
import type { InvoiceMatch } from '@shared/schemas/purchasing';
import type { Category } from '@shared/types/records';

/** What staff chose for a line of an invoice. If `productId` is null and `createNew` is false, the line is ignored. */
export interface Decision {
  productId: number | null;
  createNew: boolean;
  /** The fields for a new product. They are kept while another choice is selected, in case staff change their mind. */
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
