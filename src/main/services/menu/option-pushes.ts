import { db } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { productExtraGroups } from '@shared/db/schema';
import { CHANGED } from '@shared/types/values';
import { eq } from 'drizzle-orm';

import { loggerService } from '../logger.service';
import { connectedOutlets } from '../outlets';
import { enqueueSync } from '../sync/sync-queue';

/**
 * Queues the product to be sent again after its options changed, because platforms only get options together with their
 * product.
 */
export const enqueueOptionsOf = (productId: number, changed: number = CHANGED.options): void =>
  enqueueSync('product', productId, 'upsert', 'soon', changed);

export function enqueueGroup(groupId: number, changed?: number): void {
  const group = db.select().from(productExtraGroups).where(eq(productExtraGroups.id, groupId)).get();
  if (group) enqueueOptionsOf(group.productId, changed);
}

export function markMenuSyncPending(): void {
  try {
    if (!readSetting('digital_menu_sync_pending')) writeSetting('digital_menu_sync_pending', true);
    for (const outlet of connectedOutlets()) outlet.optionsChanged?.(); // only 99Food has this function
  } catch (error) {
    loggerService.error('Menu', 'Erro ao marcar sincronizacao pendente', error);
  }
}
