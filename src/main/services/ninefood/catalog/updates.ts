import { db } from '@main/db';
import { isRefusal, Refusal } from '@main/utils/errors';
import { categories, extraGroupItems, productExtraGroups, products } from '@shared/db/schema';
import { CHANGED } from '@shared/types/values';
import { eq } from 'drizzle-orm';

import { loggerService } from '../../logger.service';
import { type Offer, readOffer } from '../../marketplaces/catalogue/offer';
import { hasDishes } from '../../menu/on-the-menu';
import { readExtraGroups } from '../../menu/product-options';
import { unsentParts } from '../../sync/queued-changes';
import { ninefood } from '../access';
import { NOT_PAIRED } from '../api';
import { NOT_THERE, sendCategoryStatus, sendChange, sendStatus } from './client';
import type { MatchedMenu } from './matched-menu';
import { NinefoodMenuCache } from './menu-cache';
import { availability, buildCategory, buildGroup, buildItem, buildOption } from './payload';
import { photoFor } from './pictures';
import { isInLastMenuUpload } from './processing';
import { uploadMenu } from './upload';

/*
 * These functions send 99Food a single dish, option group, option or category. 99Food shows it at once, while a whole
 * menu takes minutes.
 */

export async function syncProduct(productId: number, menuCache = new NinefoodMenuCache()): Promise<void> {
  if (!readOffer(productId)) return; // deleted, or an ingredient
  await sendOrUpload('product', productId, menuCache, async () => {
    const { product } = readOffer(productId) ?? {};
    const photo = product && (await photoFor(product, await menuCache.read()));
    const matchedMenu = await menuCache.read();
    // Read the dish again, because it may have changed while its photo was sent.
    const offer = readOffer(productId);
    if (!offer) return;
    const sendDish = () => sendChange('item/updateItem', buildItem(offer, photo, matchedMenu));
    // If 99Food's menu couldn't be fully read, sending the options may fail. So send the dish first: then at least its
    // new price arrives.
    if (matchedMenu.partialReadError) await sendDish();
    if (unsentParts('ninefood', productId) & CHANGED.options) await sendChoices(offer, matchedMenu);
    // Usually, the dish is sent after its option groups, because it refers to them.
    if (!matchedMenu.partialReadError) await sendDish();
  });
}

/**
 * Sends a dish's options and option groups. Options that are already equal at 99Food are skipped, because a dish may
 * have dozens.
 */
async function sendChoices({ groups }: Offer, matchedMenu: MatchedMenu): Promise<void> {
  for (const option of groups.flatMap(({ items }) => items)) {
    const item = buildOption(option, matchedMenu);
    const listedItem = matchedMenu.items.get(item.app_item_id);
    if (!listedItem || Object.entries(item).some(([key, value]) => listedItem[key] !== value))
      await sendChange('item/updateItem', item);
  }
  for (const group of groups) await sendChange('item/updateModifierGroup', buildGroup(group, matchedMenu));
}

export async function syncGroup(groupId: number, menuCache = new NinefoodMenuCache()): Promise<void> {
  if (!readGroup(groupId)) return;
  await sendOrUpload('extraGroup', groupId, menuCache, async () => {
    const matchedMenu = await menuCache.read();
    const group = readGroup(groupId);
    if (group) await sendChange('item/updateModifierGroup', buildGroup(group, matchedMenu));
  });
}

export async function syncOption(itemId: number, menuCache = new NinefoodMenuCache()): Promise<void> {
  if (!readOption(itemId)) return;
  await sendOrUpload('extraGroupItem', itemId, menuCache, async () => {
    const matchedMenu = await menuCache.read();
    const option = readOption(itemId);
    if (option) await sendChange('item/updateItem', buildOption(option, matchedMenu));
  });
}

export async function syncCategory(categoryId: number, menuCache = new NinefoodMenuCache()): Promise<void> {
  if (!hasDishes(categoryId)) return;
  await sendOrUpload('category', categoryId, menuCache, async () => {
    const matchedMenu = await menuCache.read();
    const category = readCategory(categoryId);
    if (!category) return;
    try {
      await sendChange('category/updateCategory', buildCategory(category, matchedMenu));
    } catch (error) {
      // If 99Food doesn't have a category that is off sale, that isn't an error: our uploads leave such categories out.
      if (category.active || !isRefusal(error, NOT_THERE)) throw error;
    }
  });
}

const readCategory = (id: number) => db.select().from(categories).where(eq(categories.id, id)).get();
const readProduct = (id: number) => db.select().from(products).where(eq(products.id, id)).get();
const readOption = (id: number) => db.select().from(extraGroupItems).where(eq(extraGroupItems.id, id)).get();

function readGroup(groupId: number) {
  const group = db.select().from(productExtraGroups).where(eq(productExtraGroups.id, groupId)).get();
  return group && readExtraGroups(group.productId).find(({ id }) => id === groupId);
}

/** Wraps `sync` so that it rejects if no row has the given id. */
const refuseMissing =
  (read: (id: number) => unknown, sync: (id: number) => Promise<void>, refusal: (id: number) => string) =>
  async (id: number): Promise<void> => {
    if (!read(id)) throw new Refusal(refusal(id));
    await sync(id);
  };

export const updateItem = refuseMissing(readProduct, syncProduct, (id) => `Produto local ID ${id} não encontrado.`);
export const updateModifierGroup = refuseMissing(
  readGroup,
  syncGroup,
  (id) => `Grupo de modificadores ID ${id} não encontrado.`,
);
export const updateCategory = refuseMissing(readCategory, syncCategory, (id) => `Categoria ID ${id} não encontrada.`);

const LOG_NAMES = {
  product: 'Item',
  extraGroup: 'Grupo de modificadores',
  extraGroupItem: 'Complemento',
  category: 'Categoria',
};

/** Sends a single change, or uploads our whole menu if 99Food doesn't have the changed entry yet. */
async function sendOrUpload(
  type: keyof typeof LOG_NAMES,
  id: number,
  menuCache: NinefoodMenuCache,
  send: () => Promise<void>,
): Promise<void> {
  if (!ninefood.isActive()) throw new Refusal('Integração inativa ou token inválido', { code: NOT_PAIRED });
  let refusal: Refusal | undefined;
  try {
    if (ninefood.get()?.lastSyncAt) return await send();
  } catch (error) {
    if (!isRefusal(error, NOT_THERE)) throw error;
    // 99Food doesn't know the changed entry. If our last upload contained it, that upload is still being processed or
    // was refused, so another wouldn't help.
    if (isInLastMenuUpload(type, id)) return;
    refusal = error;
  }
  loggerService.warn(
    '99Food',
    `${LOG_NAMES[type]} ${id} não existe no 99Food. Executando sincronização completa do cardápio...`,
  );
  try {
    await uploadMenu({ menuCache });
  } catch (error) {
    // Combines both errors: staff see why 99Food refused the change, and the queue learns from the upload error's code
    // when to retry.
    throw refusal && isRefusal(error) ? new Refusal(refusal.message, { code: error.code, cause: error }) : error;
  }
}

/** Puts a category on sale or off sale at 99Food only. Its status in ZarnFood is neither read nor changed. */
export const updateCategoryStatus = (categoryId: number, status: number): Promise<void> =>
  sendCategoryStatus(String(categoryId), availability(status === 1));

export const updateItemStatusQuick = (productId: number, status: number): Promise<void> =>
  sendStatus(String(productId), availability(status === 1));
