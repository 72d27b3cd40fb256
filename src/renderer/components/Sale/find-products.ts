import type { ProductSummary } from '@shared/channels/menu';
import { mentions } from '@shared/utils/search';

/**
 * Returns the available products whose names match the search text. Without a search text, returns those of the
 * category, or all if it is null.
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
