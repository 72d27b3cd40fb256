import { db } from '@main/db';
import { isRefusal } from '@main/utils/errors';
import { categories } from '@shared/db/schema';
import { CHANGED } from '@shared/types/values';
import { eq } from 'drizzle-orm';

import { loggerService } from '../../logger.service';
import { isOffered, readOffer } from '../../marketplaces/catalogue/offer';
import { hasDishes } from '../../menu/on-the-menu';
import { dueChangesFor, listingFor, postpone, type QueuedChange, settle, settlePart } from '../../sync/queued-changes';
import { ninefood } from '../access';
import { isOutage } from '../api';
import { sendChange, sendStatus } from './client';
import { availability } from './payload';
import type { Look } from './there';

/*
 * What goes on or off sale here does so there at once, whatever else waits: for somebody's choice between two menus, or for
 * pictures that take minutes.
 */

export const isSwitch = ({ entityType, action, changed }: QueuedChange): boolean =>
  action === 'delete'
    ? entityType === 'product'
    : ['product', 'category'].includes(entityType) && (changed & CHANGED.status) !== 0;

/** Answers whether nothing else of the change is to be told now. Otherwise it goes there whole. */
export async function sendSwitch(change: QueuedChange, look: Look): Promise<boolean> {
  const { entityType, entityId, action, changed } = change;
  const isOnSale = entityType === 'product' ? readDish(entityId) : readCategory(entityId)?.active;
  // It is here again, or gone altogether.
  if ((action === 'delete') !== (isOnSale === undefined)) return true;
  const isUnknown = listingFor('ninefood') !== undefined;
  const goesWhole = action === 'upsert' && !isUnknown;
  try {
    const isThere = await tell(change, isOnSale ?? false, look);
    // What isn't there needn't go off sale.
    if (!isThere && isOnSale && goesWhole) return false;
  } catch (error) {
    if (goesWhole && isRefusal(error) && !isOutage(error)) return false;
    throw error;
  }
  if (action === 'upsert' && changed !== CHANGED.status) settlePart(change, CHANGED.status);
  return true;
}

/** By the id under which 99Food lists it, whoever made the menu there. False where it lists nothing of the kind. */
async function tell({ entityType, entityId, name }: QueuedChange, isOnSale: boolean, look: Look): Promise<boolean> {
  const isOurs = ninefood.get()?.lastSyncAt && !listingFor('ninefood');
  const there = isOurs ? undefined : await look.read();
  const status = availability(isOnSale);
  if (entityType === 'category') {
    const id = there ? there.idOfCategory(readCategory(entityId)!.name) : String(entityId);
    if (id) await sendChange('category/updateCategoryStatus', { app_category_id: id, status });
    return id !== undefined;
  }
  const id = there ? there.idOfDish(entityId, name) : String(entityId);
  if (!id) return false;
  try {
    await sendStatus(id, status);
    return true;
  } catch (error) {
    if (isOutage(error) || (await look.read()).items.has(id)) throw error;
    return false;
  } finally {
    if (isOurs) look.forget();
  }
}

/** For whoever holds up the others for long. */
export async function sendSwitches(look: Look): Promise<void> {
  for (const change of dueChangesFor('ninefood', isSwitch).filter(isSwitch)) {
    try {
      if (await sendSwitch(change, look)) settle([change]);
    } catch (error) {
      if (isOutage(error)) return;
      loggerService.warn('99Food', 'Uma mudança do que está à venda fica para depois', error);
      postpone([change], error, { isRefused: true });
    }
  }
}

/** Undefined for what isn't on the menu any more. */
function readDish(id: number): boolean | undefined {
  const dish = readOffer(id)?.product;
  return dish && isOffered(dish);
}

const readCategory = (id: number) =>
  hasDishes(id) ? db.select().from(categories).where(eq(categories.id, id)).get() : undefined;
