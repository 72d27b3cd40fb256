import { afterCommit, db } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { productExtraGroups } from '@shared/db/schema';
import { eq } from 'drizzle-orm';

import { loggerService } from '../logger.service';
import { connectedOutlets, type OptionsChange, type Outlet } from '../outlets';
import { enqueueWebMenu } from '../sync/sync-queue';

export const pushGroup = ({ id: groupId, productId }: { id: number; productId: number }): void =>
  tellOfOptions({ productId, groupId });

export const pushDeletedGroup = ({ productId }: { productId: number }): void => tellOfOptions({ productId });

export function pushItem({ id: itemId, groupId }: { id: number; groupId: number }): void {
  const productId = productOf(groupId);
  if (productId) tellOfOptions({ productId, groupId, itemId });
}

export function pushDeletedItem({ groupId }: { groupId: number }): void {
  const productId = productOf(groupId);
  if (productId) tellOfOptions({ productId, groupId });
}

const productOf = (groupId: number): number | undefined =>
  db.select().from(productExtraGroups).where(eq(productExtraGroups.id, groupId)).get()?.productId;

const tellOfOptions = (change: OptionsChange): void =>
  tellOutlets('Erro ao sincronizar opções com um canal de venda', (outlet) => outlet.optionsChanged?.(change));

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
