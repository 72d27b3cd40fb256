/*
 * Picks the open iFood orders created before the restore, asks iFood for the present status of
 * each one and applies it in a separate transaction, so an order that fails is logged and the
 * others still go through.
 */
import { db, transaction } from '@main/db';
import { readSetting } from '@main/db/settings';
import { inParallel } from '@main/utils/in-parallel';
import { orders } from '@shared/db/schema';
import { parseUtc } from '@shared/utils/dates';
import { and, eq, notInArray } from 'drizzle-orm';

import { loggerService } from '../logger.service';
import { ifoodOrders } from './events';
import { readStatus } from './order-actions';

const ORDERS_AT_ONCE = 6;

/**
 * After a backup was restored, updates the status of its open orders from iFood, because iFood doesn't send old events
 * again.
 */
export async function catchUpAfterRestore(): Promise<void> {
  const restoredAt = readSetting('backup_restored_at');
  const isOpen = and(eq(orders.source, 'ifood'), notInArray(orders.status, ['delivered', 'cancelled']));
  // The age is checked after the query, as createdAt must first go through parseUtc to be
  // comparable with the restore time.
  const old = db
    .select()
    .from(orders)
    .where(isOpen)
    .all()
    .filter(({ createdAt }) => parseUtc(createdAt).getTime() < restoredAt);
  await inParallel(old, ORDERS_AT_ONCE, async ({ externalId }) => {
    try {
      const status = await readStatus(externalId!);
      const isTicketPrinted = status === 'confirmed';
      if (!status || isTicketPrinted) return;
      const follow = await ifoodOrders.prepareStatus(externalId!, status, new Date());
      // All waiting for iFood is over by now, so no transaction stays open across a request.
      transaction(follow);
    } catch (error) {
      loggerService.warn('IFood', `O pedido ${externalId} não pôde ser conferido no iFood`, error);
    }
  });
}
