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

/** iFood's id of one of our categories: the one that is known, that of the same name there, or that of a new one. */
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

/** Gives a category there the name and the state that it has here. It comes there with its first dish. */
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
    switchDishesInOtherCategories(
      categoryId,
      menu.filter((each) => each !== listed),
    );
  if (!listed) return;
  storeIfoodId(categoryId, listed.id);
  const news = {
    ...(changed & CHANGED.rest && { name }),
    ...(changed & CHANGED.status && { status: availability(active) }),
  };
  const answer = await patchCategory(listed.id, news);
  if (!answer.ok) throw refusedBy(answer, 'Falha ao atualizar categoria');
}

/** iFood may have them in a category that somebody has made there, and that sells on. */
function switchDishesInOtherCategories(categoryId: number, others: IFoodCategory[]): void {
  const items = new Set(others.flatMap((category) => category.items.map(({ id }) => id)));
  for (const dish of db.select().from(products).where(eq(products.categoryId, categoryId)).all())
    if (items.has(IFOOD.tieOf(dish))) enqueueAt('ifood', dish.id, 'product', CHANGED.status);
}

export const isCategoryOn = ({ categoryId }: Product): boolean => readCategory(categoryId)!.active;

/** Whether a dish is to be on sale that stands there in this category: only our own is off there with ours. */
export const isOnSaleIn = (product: Product, ifoodCategoryId: string | undefined): boolean =>
  isOffered(product) &&
  (isCategoryOn(product) || !ifoodCategoryId || readCategory(product.categoryId)!.ifoodCategoryId === ifoodCategoryId);

/** One without dishes is none there: what goes by its name, or once was it, may hold dishes of another one. */
function untieIfEmpty({ id }: Category): boolean {
  if (hasDishes(id)) return false;
  storeIfoodId(id, null);
  return true;
}

/** Puts a category on or off sale there, for whoever waits for it. False where iFood lists none of this name. */
export async function switchCategory(category: Category): Promise<boolean> {
  if (untieIfEmpty(category)) return false;
  const found = findListed(category, await fetchCategories());
  if (!found) return false;
  const answer = await patchCategory(found.id, { status: availability(category.active) }, false).finally(() => {
    // Switched again meanwhile, it may have been there as it is now, and this have undone it.
    if (readCategory(category.id)?.active !== category.active) {
      enqueueAt('ifood', category.id, 'category', CHANGED.status);
    }
  });
  if (!answer.ok) throw new Refusal(`Erro ao atualizar status da categoria no iFood: ${statusText(answer.status)}`);
  return true;
}

/**
 * By its name where it has another id there: another store was paired, or somebody has made it anew. One that is another
 * category's here would be switched off, and renamed, with that one.
 */
function findListed({ name, ifoodCategoryId }: Category, listed: IFoodCategory[]): IFoodCategory | undefined {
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
