import type { ProductSummary } from '@shared/channels/menu';
import { mentions } from '@shared/utils/search';

/** The products that can be sold now, by category. A search finds products of all categories. */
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
