import { afterCommit, db } from '@main/db';
import { integrations } from '@shared/db/schema';
import type { Outcome } from '@shared/types/outcome';
import type { OrderStatus } from '@shared/types/values';
import { eq } from 'drizzle-orm';

import { connectOutlet } from '../outlets';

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

connectOutlet('99food', {
  pushStatus: ({ externalId }, status) => ninefoodService.updateOrderStatus(externalId!, status),
  optionsChanged: ({ groupId, itemId }) =>
    Promise.all([
      groupId === undefined ? undefined : ninefoodService.updateModifierGroup(groupId),
      itemId === undefined ? undefined : ninefoodService.updateExtraItem(itemId),
    ]),
  productsDeleted: (products) =>
    ninefoodService.pushItemsStatus(
      products.map(({ id }) => id),
      false,
    ),
  menuIsAhead: markSyncPending,
});

function markSyncPending(): void {
  const ninefood = db.select().from(integrations).where(eq(integrations.provider, 'ninefood')).get();
  if (!ninefood) return;
  const settings = JSON.parse(ninefood.settings || '{}') as Record<string, unknown>;
  if (settings.syncPending === true) return;
  settings.syncPending = true;
  db.update(integrations)
    .set({ settings: JSON.stringify(settings), updatedAt: new Date().toISOString() })
    .where(eq(integrations.id, ninefood.id))
    .run();
  afterCommit(() => ninefoodService.notifyStatusChange({ settings }));
}
