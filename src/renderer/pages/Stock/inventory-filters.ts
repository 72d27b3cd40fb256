import type { InventoryProduct } from '@shared/channels/stock';
import type { Product } from '@shared/types/records';
import { mentions } from '@shared/utils/search';
import { type StockLevel, stockLevel } from '@shared/utils/stock';

/** 'ingredients' are products that the kitchen uses. 'finished' ones, such as drinks, are only sold. */
export type InventoryPart = 'ingredients' | 'finished';

export interface InventoryFilters {
  part: InventoryPart;
  search: string;
  /** Null for all categories. */
  categoryId: number | null;
  level: StockLevel | null;
}

/**
 * True if the product belongs to this part of the inventory. Products that are both sold and used as ingredients count
 * as 'ingredients'.
 */
export const isOfPart = ({ productType }: Pick<Product, 'productType'>, part: InventoryPart): boolean =>
  (productType === 'finished') === (part === 'finished');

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
