import { db } from '@main/db';
import { isRefusal, Refusal } from '@main/utils/errors';
import { categories, extraGroupItems, productExtraGroups, products } from '@shared/db/schema';
import { CHANGED } from '@shared/types/values';
import { eq, getTableColumns } from 'drizzle-orm';

import { loggerService } from '../../logger.service';
import { isMenuUploadedTo99Food, NINEFOOD } from '../../marketplaces/catalogue/marketplaces';
import { explainUnclear } from '../../marketplaces/catalogue/match-menus';
import { isOffered, readOffer } from '../../marketplaces/catalogue/offer';
import { hasDishes } from '../../menu/on-the-menu';
import {
  dueChangesFor,
  findQueuedMatch,
  postpone,
  type QueuedChange,
  removeIfUnchanged,
  settlePart,
} from '../../sync/queued-changes';
import { isOutage } from '../api';
import { sendCategoryStatus, sendStatus } from './client';
import { isSameName } from './listing';
import type { NinefoodMenuCache } from './menu-cache';
import { availability, optionId } from './payload';
import { isProcessingMenu, repeatAfterMenuProcessing } from './processing';

/*
 * A switch is a queued change that puts a dish, option or category on sale or off sale. 99Food gets it before all other
 * changes, so that customers can't order what is sold out.
 */

/** Deleting a dish in ZarnFood counts as a switch: at 99Food, the dish is only taken off sale. */
export const isSwitch = ({ entityType, action, changed }: QueuedChange): boolean =>
  action === 'delete'
    ? entityType === 'product'
    : ['product', 'category', 'extraGroupItem'].includes(entityType) && (changed & CHANGED.status) !== 0;

export async function sendSwitch(
  change: QueuedChange,
  menuCache: NinefoodMenuCache,
): Promise<'done' | 'sendWhole' | 'stillOnSale'> {
  const target = await findTarget(change, menuCache);
  if (!target) return 'done';

  const { id, name, isOnSale } = target;
  const { entityType, entityId, action, changed } = change;
  const areMenusMatched = findQueuedMatch('ninefood') === undefined;
  const canSendWhole = action === 'upsert' && areMenusMatched;
  if (id) {
    try {
      await (entityType === 'category' ? sendCategoryStatus : sendStatus)(id, availability(isOnSale));
    } catch (error) {
      if (isOutage(error) || !isRefusal(error)) throw error;
      if (entityType === 'product' && isProcessingMenu()) await switchFormerItem(entityId, isOnSale, menuCache);
      if (canSendWhole && isOnSale) return 'sendWhole';
      if (canSendWhole) {
        const menu = await menuCache.read();
        const mayBeListed = menu.partialReadError !== undefined || menu.findById(entityType, id) !== undefined;
        return mayBeListed ? 'stillOnSale' : 'sendWhole';
      }
      // The refusal only matters if 99Food has this dish, option or category. If not, there is nothing to switch.
      if ((await menuCache.readWhole()).findById(entityType, id)) throw error;
    }
    await menuCache.noteStatus(entityType, id, availability(isOnSale));
  } else {
    if (isOnSale && canSendWhole) return 'sendWhole';
    if (!isOnSale && !areMenusMatched) await refuseIfStillSold(change, name, menuCache);
  }

  if (action === 'upsert' && changed !== CHANGED.status) {
    const mayUploadedMenuUndoIt = isProcessingMenu();
    // If the menus aren't matched yet, the rest of the change can't be sent. The whole change is repeated later.
    if (mayUploadedMenuUndoIt) return canSendWhole ? 'sendWhole' : 'done';
    settlePart(change, CHANGED.status);
  }
  return 'done';
}

/** Until 99Food has processed our first menu, customers still order a dish under the id that it had before. */
async function switchFormerItem(dishId: number, isOnSale: boolean, menuCache: NinefoodMenuCache): Promise<void> {
  const formerId = (await menuCache.read()).findFormerId(dishId);
  if (!formerId) return;
  await sendStatus(formerId, availability(isOnSale));
  await menuCache.noteStatus('product', formerId, availability(isOnSale));
}

/** The category, dish or option to put on sale or off sale. */
interface Target {
  /**
   * The id of the matching dish, option or category at 99Food. Undefined if there is none, or if several dishes there
   * could be the right one.
   */
  id: string | undefined;
  name: string;
  isOnSale: boolean;
}

/** Finds the dish, option or category to put on sale or off sale. Undefined if nothing has to be sent to 99Food. */
async function findTarget(change: QueuedChange, menuCache: NinefoodMenuCache): Promise<Target | undefined> {
  const { entityType, entityId, action } = change;
  if (action === 'delete') return findDeletedDish(change, menuCache);
  if (entityType === 'category') {
    const category = hasDishes(entityId) && db.select().from(categories).where(eq(categories.id, entityId)).get();
    if (!category) return undefined;
    const id = isMenuUploadedTo99Food()
      ? String(entityId)
      : (await menuCache.readWhole()).findCategory(category)?.app_category_id;
    return { id, name: category.name, isOnSale: category.active };
  }
  if (entityType === 'extraGroupItem') {
    const option = readOption(entityId);
    if (!option) return undefined;
    const id = isMenuUploadedTo99Food() ? optionId(option) : (await menuCache.readWhole()).findOptionId(option);
    return { id, name: option.name, isOnSale: option.available };
  }
  const dish = readOffer(entityId)?.product;
  if (!dish) return undefined;
  const id = NINEFOOD.matchedItemOf!(dish) || (await menuCache.readWhole()).findItem(dish)?.app_item_id;
  return { id, name: dish.name, isOnSale: isOffered(dish) };
}

async function findDeletedDish(
  { entityId, externalCode: ninefoodItem }: QueuedChange,
  menuCache: NinefoodMenuCache,
): Promise<Target | undefined> {
  const isBackOnMenu = readOffer(entityId) !== undefined;
  // True if the deleted dish's item at 99Food now belongs to another dish, so it must stay on sale.
  const hasSuccessor =
    ninefoodItem && db.select().from(products).where(eq(products.ninefoodItem, ninefoodItem)).get() !== undefined;
  if (isBackOnMenu || hasSuccessor) return undefined;
  const deleted = { name: '', isOnSale: false };
  if (ninefoodItem) return { ...deleted, id: ninefoodItem };
  const isKnownByNumber = isMenuUploadedTo99Food() || (await menuCache.readWhole()).wasUploadedFromZarnFood;
  return { ...deleted, id: isKnownByNumber ? String(entityId) : undefined };
}

const readOption = (id: number) =>
  db
    .select({ ...getTableColumns(extraGroupItems), productId: productExtraGroups.productId })
    .from(extraGroupItems)
    .innerJoin(productExtraGroups, eq(productExtraGroups.id, extraGroupItems.groupId))
    .where(eq(extraGroupItems.id, id))
    .get();

async function refuseIfStillSold(
  { entityType, entityId }: QueuedChange,
  name: string,
  menuCache: NinefoodMenuCache,
): Promise<void> {
  const { matched, unmatched } = await menuCache.readWhole();
  const isOfCategory = ([, { categoryId }]: (typeof matched)[number]) => categoryId === entityId;
  if (entityType === 'category' && matched.some((pair) => pair[0].isAvailable && isOfCategory(pair)))
    throw new Refusal(`A categoria ${name} não foi encontrada no 99Food. Desative os produtos dela.`);
  if (entityType === 'product' && unmatched.some((dish) => dish.isAvailable && isSameName(dish.name, name)))
    throw new Refusal(explainUnclear({ name }));
}

export async function sendSwitches(menuCache: NinefoodMenuCache, tried: Set<string>): Promise<void> {
  for (const change of dueChangesFor('ninefood', isSwitch).filter(isSwitch)) {
    const entry = JSON.stringify(change);
    if (tried.has(entry)) continue;
    try {
      const result = await sendSwitch(change, menuCache);
      if (result === 'sendWhole') tried.add(entry);
      if (result !== 'done') continue;
      repeatAfterMenuProcessing(change);
      removeIfUnchanged([change]);
    } catch (error) {
      if (isOutage(error)) return;
      loggerService.warn('99Food', 'Uma mudança do que está à venda fica para depois', error);
      postpone([change], error, { isRefused: true });
    }
  }
}
