import type { OrderStatus } from '@shared/types/values';

import { connectOutlet } from '../outlets';
import { IFoodCatalogService, linkedItems } from './catalog/catalog.service';

/** No store is paired yet: there is nothing to poll and nobody to tell. */
class IFoodService {
  readonly catalog = new IFoodCatalogService();

  autoStart(): Promise<void> {
    return Promise.resolve();
  }

  updateOrderStatus(_externalId: string, _status: OrderStatus): Promise<void> {
    return Promise.resolve();
  }
}

export const ifoodService = new IFoodService();

connectOutlet('ifood', {
  pushStatus: ({ externalId }, status) => ifoodService.updateOrderStatus(externalId!, status),
  optionsChanged: ({ productId }) => ifoodService.catalog.updateProductBg(productId, true),
  productsDeleted: (products) => ifoodService.catalog.pushItemsStatus(linkedItems(products), false),
});
