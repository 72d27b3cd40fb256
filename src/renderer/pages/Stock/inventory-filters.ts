import type { InventoryProduct } from '@shared/channels/stock';
import type { Product } from '@shared/types/records';
import { mentions } from '@shared/utils/search';
import { type StockLevel, stockLevel } from '@shared/utils/stock';

/** What is bought to cook with, and what is sold as it came. */
export type InventoryPart = 'ingredients' | 'finished';

export interface InventoryFilters {
  part: InventoryPart;
  search: string;
  /** Null for all. */
  categoryId: number | null;
  level: StockLevel | null;
}

/** What is both sold and cooked with is counted with the ingredients. */
export const isOfPart = ({ productType }: Pick<Product, 'productType'>, part: InventoryPart): boolean =>
  (productType === 'finished') === (part === 'finished');

/** By its name or its code. */
export const isFound = ({ name, externalCode }: Pick<Product, 'name' | 'externalCode'>, search: string): boolean =>
  mentions(name, search) || mentions(externalCode, search);

export const filterInventory = (
  products: InventoryProduct[],
  { part, search, categoryId, level }: InventoryFilters,
): InventoryProduct[] =>
  products.filter(
    (product) =>
      isOfPart(product, part) &&
      isFound(product, search) &&
      (categoryId === null || product.categoryId === categoryId) &&
      (level === null || stockLevel(product) === level),
  );
