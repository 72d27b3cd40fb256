import { db } from '@main/db';
import { Turns } from '@main/utils/turns';
import { categories } from '@shared/db/schema';
import type { Category } from '@shared/types/records';
import { eq } from 'drizzle-orm';

import { hasDishes } from '../../menu/on-the-menu';
import { createIfoodCategory, fetchCategories, type IFoodCategory, patchCategory } from './client';
import { availability } from './item-payload';

const turns = new Turns();

/**
 * iFood's id of one of our categories: the one that is known, that of the same name there, or that of a new one. One
 * after another, or several products of a new category would each make it.
 */
export function ensureCategory(categoryId: number): Promise<string> {
  return turns.take(async () => {
    const category = readCategory(categoryId)!;
    if (category.ifoodCategoryId) return category.ifoodCategoryId;
    const id =
      findNamesake(category, await fetchCategories())?.id ??
      (await createIfoodCategory(category.name, availability(category.active)));
    remember(categoryId, id);
    return id;
  });
}

/** Gives a category there the name and the state that it has here. Nothing to do for one that is gone. */
export async function syncCategory(categoryId: number): Promise<void> {
  if (!hasDishes(categoryId)) return;
  if (await patchKnown(categoryId)) return;
  // Somebody has deleted it there.
  forgetCategory(categoryId);
  await patchKnown(categoryId);
}

async function patchKnown(categoryId: number): Promise<boolean> {
  const category = readCategory(categoryId);
  if (!category) return true;
  const id = await ensureCategory(categoryId);
  return patchCategory(id, { name: category.name, status: availability(category.active) });
}

/** One that is another category's here would be switched off, and renamed, with that one. */
function findNamesake({ name }: Category, listed: IFoodCategory[]): IFoodCategory | undefined {
  const taken = new Set(
    db
      .select()
      .from(categories)
      .all()
      .map(({ ifoodCategoryId }) => ifoodCategoryId),
  );
  return listed.find(({ id, name: known }) => known.toLowerCase() === name.toLowerCase() && !taken.has(id));
}

export const forgetCategory = (categoryId: number): void => remember(categoryId, null);

const remember = (categoryId: number, ifoodCategoryId: string | null): void =>
  void db.update(categories).set({ ifoodCategoryId }).where(eq(categories.id, categoryId)).run();

const readCategory = (categoryId: number): Category | undefined =>
  db.select().from(categories).where(eq(categories.id, categoryId)).get();
