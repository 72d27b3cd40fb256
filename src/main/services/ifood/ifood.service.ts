import type { Outcome } from '@shared/types/outcome';
import type { OrderStatus } from '@shared/types/values';

import type { ExternalCode } from './external-code';

/** No store is paired yet: there is nothing to poll and nobody to tell. */
class IFoodService {
  autoStart(): Promise<void> {
    return Promise.resolve();
  }

  updateOrderStatus(_externalId: string, _status: OrderStatus): Promise<void> {
    return Promise.resolve();
  }

  /** Publishes a product again, with `full` whole and with its options. */
  updateProductBg(_productId: number, _full: boolean): Promise<void> {
    return Promise.resolve();
  }

  /** Puts a category and its products on sale or takes them off. */
  pushCategoryStatus(_categoryId: number, _active: boolean): Promise<Outcome> {
    return Promise.resolve({ success: true });
  }

  /** The same for single items, which may be gone from the menu here already. */
  pushItemsStatus(items: ExternalCode[], _active: boolean): Promise<Outcome> {
    return Promise.resolve(
      items.length === 0 ? { success: true } : { success: false, error: 'Integração iFood não configurada.' },
    );
  }
}

export const ifoodService = new IFoodService();
