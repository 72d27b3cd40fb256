import type { ProductSummary } from '@shared/channels/menu';
import { mentions } from '@shared/utils/search';

/**
 * The products of a category that can be sold now. If there is a search text, products of all categories are searched.
 */
export function findProducts(
  products: ProductSummary[],
  search: string,
  categoryId: number | null = null,
): ProductSummary[] {
  const fits = search.trim()
    ? ({ name }: ProductSummary) => mentions(name, search)
    : (product: ProductSummary) => categoryId === null || product.categoryId === categoryId;
  return products.filter((product) => product.available && fits(product));
}
