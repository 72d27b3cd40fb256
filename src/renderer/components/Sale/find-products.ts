import type { ProductSummary } from '@shared/channels/menu';
import { mentions } from '@shared/utils/search';

/** Returns the available products of a category. A search text is looked up in all categories. */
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
