import { setTimeout as wait } from 'node:timers/promises';

import { db } from '@main/db';
import { isRefusal, messageOf, Refusal, textFor } from '@main/utils/errors';
import type { UploadedMenu } from '@shared/channels/ifood-catalog';
import { categories, products } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { CHANGED } from '@shared/types/values';
import { and, asc, eq, getTableColumns } from 'drizzle-orm';

import { loggerService } from '../../logger.service';
import { exchangeMenu, type Report } from '../../marketplaces/catalogue/exchange';
import { IFOOD } from '../../marketplaces/catalogue/marketplaces';
import { isOnTheMenu } from '../../menu/on-the-menu';
import { ifood } from '../access';
import { syncCategory } from './categories';
import { deleteCategory, deleteProduct, type IFoodCategory, NOT_PAIRED, UNREACHABLE } from './client';
import { matchIfoodMenuIfQueued } from './download';
import { IfoodMenuCache } from './menu-cache';
import { syncProduct } from './publishing';
import { readTiedDishes, untie } from './ties';

/** The pause between two requests, as iFood refuses too many at once. */
const PAUSE_MS = 100;
/** The upload is stopped if iFood doesn't answer for this many dishes in a row. */
const UNANSWERED_IN_A_ROW = 3;
/** A notice names at most this many refused dishes, because it has no room for more. */
const NAMED_REFUSALS = 3;

/**
 * Replaces iFood's menu with ZarnFood's. Old dishes are deleted last, so that iFood still has a menu if the upload
 * fails.
 */
export const syncLocalToIfood = (): Promise<UploadedMenu> =>
  exchangeMenu('ifood', upload, ({ refusedProducts }) => describe(refusedProducts));

async function upload(report: Report): Promise<UploadedMenu> {
  report({ step: 'Lendo o cardápio do iFood...' });
  const menuCache = new IfoodMenuCache();
  await matchIfoodMenuIfQueued(menuCache);
  const tied = readTiedDishes();
  const before = await menuCache.read();
  const listed = new Set(before.flatMap(({ items }) => items.map(({ id }) => id)));
  untie(tied.filter((dish) => !listed.has(IFOOD.sourceIdOf(dish))));

  const dishes = readDishesOfActiveCategories();
  const refusedProducts: string[] = [];
  let unanswered = 0;
  for (const [index, { id, name }] of dishes.entries()) {
    report({ step: `Enviando ${name}...`, current: index + 1, total: dishes.length });
    try {
      await syncProduct(id, CHANGED.all | CHANGED.onlyOurOptions, menuCache);
      unanswered = 0;
    } catch (error) {
      unanswered = isRefusal(error, UNREACHABLE) ? unanswered + 1 : 0;
      if (unanswered === UNANSWERED_IN_A_ROW || isRefusal(error, NOT_PAIRED)) throw error;
      loggerService.error('IFood', `Erro ao subir produto ${name}`, error);
      const reason = textFor(error);
      refusedProducts.push(reason.includes(name) ? reason : `${name}: ${reason}`);
    }
    await wait(PAUSE_MS);
  }
  for (const { id } of readActiveCategories()) await syncCategory(id, CHANGED.all, menuCache);
  const publishedProducts = dishes.length - refusedProducts.length;
  if (publishedProducts === 0) {
    throw new Refusal(`Nenhum produto foi publicado no iFood. ${describe(refusedProducts)}`.trim());
  }

  report({ step: 'Retirando do iFood o que não está no cardápio...' });
  await removeOthers(before);
  ifood.update({ lastSyncAt: new Date().toISOString() });
  return { publishedProducts, refusedProducts };
}

function describe(refused: string[]): string {
  if (refused.length === 0) return '';
  const others = refused.length > NAMED_REFUSALS ? ' ...' : '';
  return `${refused.length} produto(s) não aceito(s). ${refused.slice(0, NAMED_REFUSALS).join(' ')}${others}`;
}

/** Deletes all categories and dishes at iFood, except for our active categories and their dishes. */
async function removeOthers(before: IFoodCategory[]): Promise<void> {
  const ourItems = new Set(readDishesOfActiveCategories().map(IFOOD.sourceIdOf));
  const ourCategories = new Set(readActiveCategories().map(({ ifoodCategoryId }) => ifoodCategoryId));
  for (const { id, name, items } of before) {
    for (const item of items) {
      if (!item.productId || ourItems.has(item.id)) continue;
      const isGone = await remove(item.name, () => deleteProduct(item.productId!));
      if (isGone) untie(readTiedDishes().filter((dish) => IFOOD.sourceIdOf(dish) === item.id));
    }
    if (!ourCategories.has(id)) await remove(name, () => deleteCategory(id));
  }
}

/**
 * Sends a delete request to iFood and returns true if it worked. Otherwise, the log names what staff must delete
 * themselves.
 */
async function remove(name: string, ask: () => ReturnType<typeof deleteProduct>): Promise<boolean> {
  await wait(PAUSE_MS);
  try {
    const { ok, status, text } = await ask();
    if (ok || status === 404) return true;
    loggerService.warn('IFood', `O iFood não retirou ${name}: ${status} ${text}`);
  } catch (error) {
    loggerService.warn('IFood', `O iFood não retirou ${name}: ${messageOf(error)}`);
  }
  return false;
}

const readActiveCategories = () =>
  db.select().from(categories).where(eq(categories.active, true)).orderBy(asc(categories.id)).all();

const readDishesOfActiveCategories = (): Product[] =>
  db
    .select(getTableColumns(products))
    .from(products)
    .innerJoin(categories, eq(categories.id, products.categoryId))
    .where(and(isOnTheMenu, eq(categories.active, true)))
    .orderBy(asc(products.categoryId), asc(products.id))
    .all();
