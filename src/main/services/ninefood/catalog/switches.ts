import { db } from '@main/db';
import { isRefusal, Refusal } from '@main/utils/errors';
import { categories, extraGroupItems, productExtraGroups, products } from '@shared/db/schema';
import { CHANGED } from '@shared/types/values';
import { eq, getTableColumns } from 'drizzle-orm';

import { loggerService } from '../../logger.service';
import { NINEFOOD } from '../../marketplaces/catalogue/marketplaces';
import { explainUnclear } from '../../marketplaces/catalogue/match-menus';
import { isOffered, readOffer } from '../../marketplaces/catalogue/offer';
import { hasDishes } from '../../menu/on-the-menu';
import {
  dueChangesFor,
  findQueuedMatch,
  postpone,
  type QueuedChange,
  settle,
  settlePart,
} from '../../sync/queued-changes';
import { ninefood } from '../access';
import { isOutage } from '../api';
import { sendCategoryStatus, sendStatus } from './client';
import { isSameName } from './listing';
import { availability, optionId } from './payload';
import { isProcessingMenu, repeatIfUndone } from './processing';
import type { Look } from './there';

/*
 * What goes on or off sale here does so there at once, whatever else waits: for somebody's choice between two menus, or for
 * pictures that take minutes.
 */

export const isSwitch = ({ entityType, action, changed }: QueuedChange): boolean =>
  action === 'delete'
    ? entityType === 'product'
    : ['product', 'category', 'extraGroupItem'].includes(entityType) && (changed & CHANGED.status) !== 0;

/** Answers whether nothing else of the change is to be told now. Otherwise it goes there whole. */
export async function sendSwitch(change: QueuedChange, look: Look): Promise<boolean> {
  const target = await findTarget(change, look);
  // It is here again, or gone altogether.
  if (!target) return true;
  const { id, name, isOnSale } = target;
  const { entityType, action, changed } = change;
  const isUnknown = findQueuedMatch('ninefood') !== undefined;
  const mayGoWhole = action === 'upsert' && !isUnknown;
  try {
    if (id) await (entityType === 'category' ? sendCategoryStatus : sendStatus)(id, availability(isOnSale));
    else if (mayGoWhole && isOnSale) return false;
    else if (isUnknown && !isOnSale) await refuseUnclear(change, name, look);
  } catch (error) {
    if (isOutage(error) || !isRefusal(error)) throw error;
    if (mayGoWhole) return false;
    // What isn't there needn't go off sale.
    if (!id || (await look.readWhole()).get(entityType, id)) throw error;
  }
  if (id) await look.noteStatus(entityType, id, availability(isOnSale));
  // The status stays with the rest of the change: both are sent again once 99Food has processed the menu.
  if (mayGoWhole && changed !== CHANGED.status && isProcessingMenu()) return false;
  if (action === 'upsert' && changed !== CHANGED.status) settlePart(change, CHANGED.status);
  return true;
}

interface Target {
  /** What 99Food lists it as; missing where that is nothing, or nobody knows. */
  id: string | undefined;
  name: string;
  isOnSale: boolean;
}

async function findTarget(change: QueuedChange, look: Look): Promise<Target | undefined> {
  const { entityType, entityId, action, externalCode } = change;
  const isOurs = Boolean(ninefood.get()?.lastSyncAt);
  if (entityType === 'category') {
    const category = hasDishes(entityId) && db.select().from(categories).where(eq(categories.id, entityId)).get();
    if (!category) return undefined;
    const id = isOurs ? String(entityId) : (await look.readWhole()).findCategory(category)?.app_category_id;
    return { id, name: category.name, isOnSale: category.active };
  }
  if (entityType === 'extraGroupItem') {
    const option = readOption(entityId);
    if (!option) return undefined;
    const id = isOurs ? optionId(option) : (await look.readWhole()).findOption(option);
    return { id, name: option.name, isOnSale: option.available };
  }
  const dish = readOffer(entityId)?.product;
  if (action !== 'delete') {
    const id = dish && (NINEFOOD.itemOf!(dish) || (await look.readWhole()).find(dish)?.app_item_id);
    return dish && { id, name: dish.name, isOnSale: isOffered(dish) };
  }
  // Typed in again and brought here meanwhile, another dish may be the one there.
  const isAnothers = externalCode && db.select().from(products).where(eq(products.ninefoodItem, externalCode)).get();
  if (dish || isAnothers) return undefined;
  const isNumbered = !externalCode && (isOurs || (await look.readWhole()).isOurs);
  return { id: isNumbered ? String(entityId) : (externalCode ?? undefined), name: '', isOnSale: false };
}

const readOption = (id: number) =>
  db
    .select({ ...getTableColumns(extraGroupItems), productId: productExtraGroups.productId })
    .from(extraGroupItems)
    .innerJoin(productExtraGroups, eq(productExtraGroups.id, extraGroupItems.groupId))
    .where(eq(extraGroupItems.id, id))
    .get();

/** It may go on selling there, and nobody knows which one it is. */
async function refuseUnclear({ entityType, entityId }: QueuedChange, name: string, look: Look): Promise<void> {
  const { others, known } = await look.readWhole();
  if (entityType === 'category' && known.some(([dish, { categoryId }]) => dish.isAvailable && categoryId === entityId))
    throw new Refusal(`O 99Food não lista a categoria ${name}. Tire de venda os pratos dela.`);
  if (entityType === 'product' && others.some((dish) => dish.isAvailable && isSameName(dish.name, name)))
    throw new Refusal(explainUnclear({ name }));
}

/** For whoever holds up the others for long. */
export async function sendSwitches(look: Look): Promise<void> {
  for (const change of dueChangesFor('ninefood', isSwitch).filter(isSwitch)) {
    try {
      if (!(await sendSwitch(change, look))) continue;
      repeatIfUndone(change);
      settle([change]);
    } catch (error) {
      if (isOutage(error)) return;
      loggerService.warn('99Food', 'Uma mudança do que está à venda fica para depois', error);
      postpone([change], error, { isRefused: true });
    }
  }
}
