import { useRequest } from '@renderer/lib';
import type { CategorySummary, ProductSummary } from '@shared/channels/menu';
import { IpcChannel } from '@shared/types/ipc.types';

export interface Catalog {
  categories: CategorySummary[];
  products: ProductSummary[];
  deliveryFee: number;
  serviceFeePercent: number;
}

/** What the counter sells, read once. All of it or nothing: without the fees a delivery would be too cheap. */
export function useCatalog() {
  const categories = useRequest(IpcChannel.MENU_GET_CATEGORIES, []);
  const products = useRequest(IpcChannel.MENU_GET_PRODUCTS, []);
  const restaurant = useRequest(IpcChannel.RESTAURANT_GET, []);
  const requests = [categories, products, restaurant];

  const catalog: Catalog | undefined = requests.every(({ loading, error }) => !loading && !error)
    ? {
        categories: categories.data ?? [],
        products: products.data ?? [],
        deliveryFee: restaurant.data?.deliveryFee ?? 0,
        serviceFeePercent: restaurant.data?.serviceFeePercent ?? 0,
      }
    : undefined;
  return {
    catalog,
    failed: requests.some(({ error }) => error),
    reload: () => Promise.all(requests.map(({ reload }) => reload())),
  };
}
