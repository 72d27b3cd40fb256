import { useRequest } from '@renderer/lib';
import type { CategorySummary, ProductSummary } from '@shared/channels/menu';
import { IpcChannel } from '@shared/types/ipc.types';

export interface Catalog {
  categories: CategorySummary[];
  products: ProductSummary[];
  deliveryFee: number;
  serviceFeePercent: number;
}

/**
 * Loads ZarnFood's menu and the fees for a sale. `catalog` stays undefined until both are there, so that no delivery is
 * sold without its fee.
 */
export function useCatalog() {
  const categories = useRequest(IpcChannel.MENU_GET_CATEGORIES, [], { reloadOn: ['menu:updated'] });
  const products = useRequest(IpcChannel.MENU_GET_PRODUCTS, [], { reloadOn: ['menu:updated'] });
  const restaurant = useRequest(IpcChannel.RESTAURANT_GET, [], { reloadOn: ['restaurant:updated'] });
  const requests = [categories, products, restaurant];

  const catalog: Catalog | undefined =
    categories.data && products.data && restaurant.data
      ? {
          categories: categories.data,
          products: products.data,
          deliveryFee: restaurant.data.deliveryFee,
          serviceFeePercent: restaurant.data.serviceFeePercent,
        }
      : undefined;
  return {
    catalog,
    failed: requests.some(({ error }) => error),
    reload: () => Promise.all(requests.map(({ reload }) => reload())),
  };
}
