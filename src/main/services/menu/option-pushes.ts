import { afterCommit, db } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { integrations, productExtraGroups } from '@shared/db/schema';
import { eq } from 'drizzle-orm';

import { ifoodService } from '../ifood/ifood.service';
import { loggerService } from '../logger.service';
import { ninefoodService } from '../ninefood/ninefood.service';

/** The setting that says that the web menu lacks changes made here. */
export const SYNC_PENDING = 'digital_menu_sync_pending';

/** An option group changed: iFood gets its product whole, 99Food the group alone. */
export function pushGroup(group: { id: number; productId: number }): void {
  republishAtIfood(group.productId, 'Erro ao sincronizar grupo de extras no iFood');
  inBackground('Erro ao sincronizar grupo de extras no 99Food', () => ninefoodService.updateModifierGroup(group.id));
}

export function pushDeletedGroup(group: { productId: number }): void {
  republishAtIfood(group.productId, 'Erro ao sincronizar grupo de extras no iFood');
}

export function pushItem(item: { id: number; groupId: number }): void {
  republishGroupAtIfood(item.groupId);
  inBackground('Erro ao sincronizar grupo de extras no 99Food', () =>
    ninefoodService.updateModifierGroup(item.groupId),
  );
  inBackground('Erro ao sincronizar item de extras no 99Food', () => ninefoodService.updateExtraItem(item.id));
}

export function pushDeletedItem(item: { groupId: number }): void {
  republishGroupAtIfood(item.groupId);
  inBackground('Erro ao sincronizar item de extras no 99Food', () => ninefoodService.updateModifierGroup(item.groupId));
}

function republishGroupAtIfood(groupId: number): void {
  const group = db.select().from(productExtraGroups).where(eq(productExtraGroups.id, groupId)).get();
  if (group) republishAtIfood(group.productId, 'Erro ao sincronizar item de extras no iFood');
}

const republishAtIfood = (productId: number, failure: string): void =>
  inBackground(failure, () => ifoodService.updateProductBg(productId, true));

/** Started once the change is kept; nobody waits for it and its failure is only logged. */
export function inBackground(failure: string, push: () => Promise<unknown>): void {
  afterCommit(() => void push().catch((error: unknown) => loggerService.error('Menu', failure, error)));
}

/** Marks that the web menu and 99Food lack a change. A failure leaves the change itself as it is. */
export function markMenuSyncPending(): void {
  try {
    if (readSetting(SYNC_PENDING) !== true) writeSetting(SYNC_PENDING, true);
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
  } catch (error) {
    loggerService.error('Menu', 'Erro ao marcar sincronizacao pendente', error);
  }
}
