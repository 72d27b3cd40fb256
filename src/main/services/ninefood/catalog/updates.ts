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
import { availability, buildCategory, buildGroup, buildItem, buildOption } from './payload';
import { pictureFor } from './pictures';
import { isNewestMenuUnderWay } from './processing';
import { Look, type There } from './there';
import { uploadMenu } from './upload';

/**
 * Single things as they are now: 99Food shows them at once, where a whole menu takes its time. Nothing is to be done for
 * what is gone here.
 */

/** An ingredient is nobody's to order. */
export async function syncProduct(productId: number, look = new Look()): Promise<void> {
  if (!readOffer(productId)) return;
  await bringUpToDate(`Item ${productId}`, look, async () => {
    const { product } = readOffer(productId) ?? {};
    const picture = product && (await pictureFor(product, await look.read()));
    const there = await look.read();
    const offer = readOffer(productId);
    if (!offer) return;
    if (unsentParts('ninefood', productId) & CHANGED.options) await sendChoices(offer, there);
    await sendChange('item/updateItem', buildItem(offer, picture, there));
  });
}

/** A dish may have many options: only those are sent that are different there. */
async function sendChoices({ groups }: Offer, there: There): Promise<void> {
  for (const option of groups.flatMap(({ items }) => items)) {
    const sent = buildOption(option, there);
    const listed = there.items.get(sent.app_item_id);
    if (!listed || Object.entries(sent).some(([key, value]) => listed[key] !== value))
      await sendChange('item/updateItem', sent);
  }
  for (const group of groups) await sendChange('item/updateModifierGroup', buildGroup(group, there));
}

export async function syncGroup(groupId: number, look = new Look()): Promise<void> {
  if (!readGroup(groupId)) return;
  await bringUpToDate(`Grupo de modificadores ${groupId}`, look, async () => {
    const there = await look.read();
    const group = readGroup(groupId);
    if (group) await sendChange('item/updateModifierGroup', buildGroup(group, there));
  });
}

export async function syncOption(itemId: number, look = new Look()): Promise<void> {
  if (!readOption(itemId)) return;
  await bringUpToDate(`Complemento ${itemId}`, look, async () => {
    const there = await look.read();
    const option = readOption(itemId);
    if (option) await sendChange('item/updateItem', buildOption(option, there));
  });
}

export async function syncCategory(categoryId: number, look = new Look()): Promise<void> {
  if (!hasDishes(categoryId)) return;
  await bringUpToDate(`Categoria ${categoryId}`, look, async () => {
    const there = await look.read();
    const category = readCategory(categoryId);
    if (!category) return;
    try {
      await sendChange('category/updateCategory', buildCategory(category, there));
    } catch (error) {
      // A whole menu leaves out categories that are off: an upload wouldn't bring this one to 99Food.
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
async function bringUpToDate(what: string, look: Look, send: () => Promise<void>): Promise<void> {
  if (!ninefood.isActive()) throw new Refusal('Integração inativa ou token inválido', { code: NOT_PAIRED });
  let refusal: Refusal | undefined;
  try {
    if (ninefood.get()?.lastSyncAt) return await send();
  } catch (error) {
    if (!isRefusal(error, NOT_THERE)) throw error;
    if (isNewestMenuUnderWay()) return;
    refusal = error;
  }
  loggerService.warn('99Food', `${what} não existe no 99Food. Executando sincronização completa do cardápio...`);
  try {
    await uploadMenu({ look });
  } catch (error) {
    // An outage is still one to whoever tries again.
    throw refusal && isRefusal(error) ? new Refusal(refusal.message, { code: error.code, cause: error }) : error;
  }
}

/** Whatever it is here. */
export const updateCategoryStatus = (categoryId: number, status: number): Promise<void> =>
  sendCategoryStatus(String(categoryId), availability(status === 1));

export const updateItemStatusQuick = (productId: number, status: number): Promise<void> =>
  sendStatus(String(productId), availability(status === 1));
