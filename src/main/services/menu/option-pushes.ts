import { afterCommit, db } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { productExtraGroups } from '@shared/db/schema';
import { eq } from 'drizzle-orm';

import { loggerService } from '../logger.service';
import { connectedOutlets, type Outlet } from '../outlets';
import { enqueueWebMenu } from '../sync/sync-queue';

/** Options are sold with their product: it is the one that changed for whoever sells it outside. */
export const tellOfOptions = (productId: number): void =>
  tellOutlets('Erro ao sincronizar opções com um canal de venda', (outlet) => outlet.optionsChanged?.(productId));

export function tellOfGroup(groupId: number): void {
  const group = db.select().from(productExtraGroups).where(eq(productExtraGroups.id, groupId)).get();
  if (group) tellOfOptions(group.productId);
}

/** Told once the change is kept; nobody waits for an outlet, and its failure is only logged. */
export function tellOutlets(failure: string, tell: (outlet: Outlet) => Promise<unknown> | undefined): void {
  for (const outlet of connectedOutlets()) {
    afterCommit(() => void tell(outlet)?.catch((error: unknown) => loggerService.error('Menu', failure, error)));
  }
}

/** Marks that the web menu and whoever takes the menu whole lack a change. A failure leaves the change itself as it is. */
export function markMenuSyncPending(): void {
  enqueueWebMenu();
  try {
    if (!readSetting('digital_menu_sync_pending')) writeSetting('digital_menu_sync_pending', true);
    for (const outlet of connectedOutlets()) outlet.menuIsAhead?.();
  } catch (error) {
    loggerService.error('Menu', 'Erro ao marcar sincronizacao pendente', error);
  }
}
