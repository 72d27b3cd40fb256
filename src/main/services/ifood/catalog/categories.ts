import { db } from '@main/db';
import { Refusal, statusText } from '@main/utils/errors';
import { categories, products } from '@shared/db/schema';
import type { Category, Product } from '@shared/types/records';
import { CHANGED } from '@shared/types/values';
import { eq } from 'drizzle-orm';

import { IFOOD } from '../../marketplaces/catalogue/marketplaces';
import { isOffered } from '../../marketplaces/catalogue/offer';
import { hasDishes } from '../../menu/on-the-menu';
import { enqueueAt } from '../../sync/sync-queue';
import {
  availability,
  createIfoodCategory,
  fetchCategories,
  type IFoodCategory,
  patchCategory,
  refusedBy,
  requireStore,
} from './client';
import { IfoodMenuCache } from './menu-cache';

/** Returns the id of our category at iFood. If iFood doesn't have the category yet, it is created there. */
export async function ensureCategory(categoryId: number, menuCache: IfoodMenuCache): Promise<string> {
  const category = readCategory(categoryId)!;
  await requireStore('Falha ao obter token iFood.', 'Merchant ID não encontrado.');
  const state = availability(category.active);
  const listed = findListed(category, await menuCache.read());
  if (listed && listed.id === category.ifoodCategoryId) return listed.id;
  const id = listed?.id ?? (await createIfoodCategory(category.name, state));
  storeIfoodId(categoryId, id);
  if (!listed) menuCache.forget();
  else if (listed.status !== state) enqueueAt('ifood', categoryId, 'category', CHANGED.status);
  return id;
}

export async function syncCategory(
  categoryId: number,
  changed: number = CHANGED.all,
  menuCache = new IfoodMenuCache(),
): Promise<void> {
  const category = readCategory(categoryId);
  if (!category || !changed || untieIfEmpty(category)) return;
  await requireStore('Token iFood indisponível', 'Merchant ID indisponível');
  const { name, active } = category;
  const menu = await menuCache.read();
  const listed = findListed(category, menu);
  if (changed & CHANGED.status)
    queueDishesListedInOtherCategories(
      categoryId,
      menu.filter((each) => each !== listed),
    );
  if (!listed) return; // the category is created at iFood together with its first dish
  storeIfoodId(categoryId, listed.id);
  const news = {
    ...(changed & CHANGED.rest && { name }),
    ...(changed & CHANGED.status && { status: availability(active) }),
  };
  const answer = await patchCategory(listed.id, news);
  if (!answer.ok) throw refusedBy(answer, 'Falha ao atualizar categoria');
}

function queueDishesListedInOtherCategories(categoryId: number, others: IFoodCategory[]): void {
  const items = new Set(others.flatMap((category) => category.items.map(({ id }) => id)));
  for (const dish of db.select().from(products).where(eq(products.categoryId, categoryId)).all())
    if (items.has(IFOOD.sourceIdOf(dish))) enqueueAt('ifood', dish.id, 'product', CHANGED.status);
}

export const isCategoryOn = ({ categoryId }: Product): boolean => readCategory(categoryId)!.active;

export function isOnSaleIn(product: Product, ifoodCategoryId: string | undefined): boolean {
  if (!isOffered(product)) return false;
  if (isCategoryOn(product)) return true;
  const ownCategoryId = readCategory(product.categoryId)!.ifoodCategoryId;
  // iFood hides the dish together with its category, so the dish itself can stay on sale.
  return !ifoodCategoryId || ifoodCategoryId === ownCategoryId;
}

function untieIfEmpty({ id }: Category): boolean {
  if (hasDishes(id)) return false;
  storeIfoodId(id, null);
  return true;
}

/** Puts a category on or off sale at iFood. Returns false if the category has no dishes or iFood doesn't list it. */
export async function switchCategory(category: Category): Promise<boolean> {
  if (untieIfEmpty(category)) return false;
  const found = findListed(category, await fetchCategories());
  if (!found) return false;
  const answer = await patchCategory(found.id, { status: availability(category.active) }, false).finally(() => {
    // Staff may have switched again during this request, and the two requests may arrive in the wrong order. So queue
    // the newest status.
    if (readCategory(category.id)?.active !== category.active) {
      enqueueAt('ifood', category.id, 'category', CHANGED.status);
    }
  });
  if (!answer.ok) throw new Refusal(`Erro ao atualizar status da categoria no iFood: ${statusText(answer.status)}`);
  return true;
}

/** Finds our category in iFood's menu by its stored id, or else by its name. */
function findListed({ name, ifoodCategoryId }: Category, listed: IFoodCategory[]): IFoodCategory | undefined {
  // The ids of iFood's categories that already belong to one of ZarnFood's. These categories aren't matched by name.
  const taken = new Set(
    db
      .select()
      .from(categories)
      .all()
      .map(({ ifoodCategoryId }) => ifoodCategoryId),
  );
  const isNamesake = (other: IFoodCategory) => other.name.toLowerCase() === name.toLowerCase() && !taken.has(other.id);
  return listed.find(({ id }) => id === ifoodCategoryId) ?? listed.find(isNamesake);
}

const storeIfoodId = (categoryId: number, ifoodCategoryId: string | null): void =>
  void db.update(categories).set({ ifoodCategoryId }).where(eq(categories.id, categoryId)).run();

const readCategory = (categoryId: number): Category | undefined =>
  db.select().from(categories).where(eq(categories.id, categoryId)).get();
