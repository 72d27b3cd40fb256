import { db } from '@main/db';
import { isRefusal, Refusal } from '@main/utils/errors';
import { categories, extraGroupItems, productExtraGroups, products } from '@shared/db/schema';
import { eq } from 'drizzle-orm';

import { loggerService } from '../../logger.service';
import { readOffer } from '../../marketplaces/catalogue/offer';
import { hasDishes } from '../../menu/on-the-menu';
import { readExtraGroups } from '../../menu/product-options';
import { getSettings, ninefood } from '../access';
import { NOT_PAIRED } from '../api';
import { inTurn, NOT_THERE, sendChange, sendGroup, sendOption } from './client';
import { availability, buildGroup, buildItem, buildOption } from './payload';
import { publishPicture } from './pictures';
import { uploadMenu } from './upload';

/**
 * Single things as they are now: 99Food shows them at once, where a whole menu takes its time. Nothing is to be done for
 * what is gone here.
 */

/** With its options, whose prices may have changed in the same dialog. An ingredient is nobody's to order. */
export async function syncProduct(productId: number): Promise<void> {
  const offer = readOffer(productId);
  if (!offer) return;
  const picture = await publishPicture(offer.product);
  await bringUpToDate(`Item ${productId}`, async () => {
    const current = readOffer(productId);
    if (!current) return;
    for (const option of current.groups.flatMap(({ items }) => items)) await sendOption(buildOption(option));
    for (const group of current.groups) await sendGroup(buildGroup(group));
    await sendChange('item/updateItem', buildItem(current, picture));
  });
}

export async function syncGroup(groupId: number): Promise<void> {
  if (!readGroup(groupId)) return;
  await bringUpToDate(`Grupo de modificadores ${groupId}`, async () => {
    const group = readGroup(groupId);
    if (group) await sendGroup(buildGroup(group));
  });
}

export async function syncOption(itemId: number): Promise<void> {
  if (!readOption(itemId)) return;
  await bringUpToDate(`Complemento ${itemId}`, async () => {
    const option = readOption(itemId);
    if (option) await sendOption(buildOption(option));
  });
}

export async function syncCategory(categoryId: number): Promise<void> {
  if (!hasDishes(categoryId)) return;
  await bringUpToDate(`Categoria ${categoryId}`, async () => {
    const category = readCategory(categoryId);
    if (!category) return;
    await sendChange('category/updateCategory', {
      app_category_id: String(categoryId),
      category_name: category.name,
      sequence: category.sortOrder,
      status: availability(category.active),
    });
  });
}

const readCategory = (id: number) => db.select().from(categories).where(eq(categories.id, id)).get();
const readProduct = (id: number) => db.select().from(products).where(eq(products.id, id)).get();
const readOption = (id: number) => db.select().from(extraGroupItems).where(eq(extraGroupItems.id, id)).get();

function readGroup(groupId: number) {
  const group = db.select().from(productExtraGroups).where(eq(productExtraGroups.id, groupId)).get();
  return group && readExtraGroups(group.productId).find(({ id }) => id === groupId);
}

/** The same for somebody who asks for one of them by its number. */
const orRefuse =
  (read: (id: number) => unknown, sync: (id: number) => Promise<void>, refusal: (id: number) => string) =>
  async (id: number): Promise<void> => {
    if (!read(id)) throw new Refusal(refusal(id));
    await sync(id);
  };

export const updateItem = orRefuse(readProduct, syncProduct, (id) => `Produto local ID ${id} não encontrado.`);
export const updateModifierGroup = orRefuse(
  readGroup,
  syncGroup,
  (id) => `Grupo de modificadores ID ${id} não encontrado.`,
);
export const updateCategory = orRefuse(readCategory, syncCategory, (id) => `Categoria ID ${id} não encontrada.`);

/** Until our menu is there, its numbers may stand for anything; and what is new comes there with the whole menu. */
async function bringUpToDate(what: string, send: () => Promise<void>): Promise<void> {
  if (!ninefood.isActive()) throw new Refusal('Integração inativa ou token inválido', { code: NOT_PAIRED });
  let refusal: Refusal | undefined;
  try {
    if (ninefood.get()?.lastSyncAt) return await inTurn(send);
  } catch (error) {
    if (!isRefusal(error, NOT_THERE)) throw error;
    refusal = error;
  }
  loggerService.warn('99Food', `${what} não existe no 99Food. Executando sincronização completa do cardápio...`);
  try {
    await uploadMenu();
  } catch (error) {
    // An outage is still one to whoever tries again.
    throw refusal && isRefusal(error) ? new Refusal(refusal.message, { code: error.code, cause: error }) : error;
  }
}

/** Whatever it is here. */
export const updateCategoryStatus = (categoryId: number, status: number): Promise<void> =>
  inTurn(() =>
    sendChange('category/updateCategoryStatus', {
      app_category_id: String(categoryId),
      status: availability(status === 1),
    }),
  );

export const updateItemStatusQuick = (productId: number, status: number): Promise<void> =>
  inTurn(() =>
    sendChange('item/updateItemStatus', { app_item_id: String(productId), status: availability(status === 1) }),
  );

/** They are gone from the menu here, and nothing will send them again; one may have come back from there. */
export async function takeOffSale(productIds: number[]): Promise<void> {
  if (!ninefood.get()?.lastSyncAt) {
    const { hasOwnMenu, hadOurs } = getSettings();
    // Until our menu is there under its numbers, only the whole one says what is gone.
    if (!hasOwnMenu || hadOurs) await uploadMenu();
    return;
  }
  for (const id of productIds) {
    if (readOffer(id)) continue;
    try {
      await updateItemStatusQuick(id, 2);
    } catch (error) {
      if (!isRefusal(error, NOT_THERE)) throw error;
    }
  }
}
