import type { Outcome } from '@shared/types/outcome';
import type { OrderStatus } from '@shared/types/values';

const NOT_CONNECTED = { success: false, error: 'Integração inativa ou token inválido' } as const;

/** No store is bound yet: there is nothing to poll and nobody to tell. */
class NineFoodService {
  autoStart(): Promise<void> {
    return Promise.resolve();
  }

  updateOrderStatus(_externalId: string, _status: OrderStatus): Promise<void> {
    return Promise.resolve();
  }

  updateModifierGroup(_groupId: number): Promise<Outcome> {
    return Promise.resolve(NOT_CONNECTED);
  }

  updateExtraItem(_itemId: number): Promise<Outcome> {
    return Promise.resolve(NOT_CONNECTED);
  }

  /** Puts products on sale or takes them off; they may be gone from the menu here already. */
  pushItemsStatus(_productIds: number[], _active: boolean): Promise<Outcome> {
    return Promise.resolve(NOT_CONNECTED);
  }

  /** Tells the main window how the connection stands, with what the caller adds. */
  notifyStatusChange(_changed: { settings?: Record<string, unknown> }): void {}
}

export const ninefoodService = new NineFoodService();
