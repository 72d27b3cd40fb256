import type { OrderStatus } from '@shared/types/values';

/** No store is paired yet: there is nothing to poll and nobody to tell. */
class IFoodService {
  autoStart(): Promise<void> {
    return Promise.resolve();
  }

  updateOrderStatus(_externalId: string, _status: OrderStatus): Promise<void> {
    return Promise.resolve();
  }
}

export const ifoodService = new IFoodService();
