import type { OrderStatus } from '@shared/types/values';

/** No store is bound yet: there is nothing to poll and nobody to tell. */
class NineFoodService {
  autoStart(): Promise<void> {
    return Promise.resolve();
  }

  updateOrderStatus(_externalId: string, _status: OrderStatus): Promise<void> {
    return Promise.resolve();
  }
}

export const ninefoodService = new NineFoodService();
