import { db } from '@main/db';
import { writeSetting } from '@main/db/settings';
import { namesColumns } from '@main/utils/read-input';
import { categories, products } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { CHANGED } from '@shared/types/values';
import { asc, eq, type SQL } from 'drizzle-orm';

import { clearMenu } from '../../menu/clear-menu';
import { makeCodesUnique } from '../../menu/codes';
import { earlierIdOrNew } from '../../menu/known-ids';
import { placeIn, placeOfNew } from '../../menu/places';
import { unsentParts } from '../../sync/queued-changes';
import { enqueueAt } from '../../sync/sync-queue';
import { type ListedCategory, type ListedProduct, type Marketplace } from './listed-menu';
import { othersThan } from './marketplaces';
import { matchDishes } from './match-dishes';
import { keepPictures } from './pictures';
import { ProductWriter } from './product-writer';

interface ImportOptions {
  from: Marketplace;
  /**
   * True if the marketplace's menu replaces ZarnFood's. False if it is merged into ZarnFood's: then known dishes keep
   * their price and photo.
   */
  replace: boolean;
}

export interface ImportedCounts {
  importedCategories: number;
  importedProducts: number;
}

/**
 * Downloads the photos for an import. This happens before the import, because its transaction can't wait for downloads.
 */
export function fetchPictures(menu: ListedCategory[], { from, replace }: ImportOptions): Promise<Map<string, string>> {
  const known = replace ? new Map<ListedProduct, Product>() : findKnown(menu, from);
  const listed = menu.flatMap((category) => category.products);
  const wanted = [
    ...listed.filter((product) => !known.get(product)?.imagePath),
    ...listed.flatMap(({ groups }) => groups.flatMap(({ options }) => options)),
  ];
  return keepPictures(wanted.flatMap(({ picture }) => picture ?? []));
}

/**
 * Saves a marketplace's menu in ZarnFood's. Known dishes are updated, so that they keep their recipe, stock and sales.
 */
export function importMenu(
  menu: ListedCategory[],
  { from, replace, pictures }: ImportOptions & { pictures: Map<string, string> },
): ImportedCounts {
  const matches = findKnown(menu, from);
  const sourceIds = menu.flatMap((category) => category.products.map(({ sourceId }) => sourceId));
  const writer = new ProductWriter({ from, replace, pictures, idFor: earlierIdOrNew(products, sourceIds) });
  const categoryIdFor = earlierIdOrNew(
    categories,
    menu.map(({ sourceId }) => sourceId),
  );
  const imported = { categories: new Set<number>(), products: new Set<number>() };
  const counts = { importedCategories: 0, importedProducts: 0 };

  for (const [place, category] of menu.entries()) {
    const { id: categoryId, isNew } = saveCategory(category, from, categoryIdFor, replace ? place : undefined);
    imported.categories.add(categoryId);
    if (isNew || replace) counts.importedCategories++;
    for (const [index, listed] of category.products.entries()) {
      const known = matches.get(listed);
      const sortOrder = replace ? index : placeIn(categoryId);
      imported.products.add(writer.save(listed, known, { categoryId, sortOrder }));
      if (!known || replace) counts.importedProducts++;
    }
  }
  if (replace) {
    clearMenu({ products: [...imported.products], categories: [...imported.categories], staysAtMarketplaces: true });
  }
  makeCodesUnique();
  writeSetting('incomplete_dishes', writer.onlyAtIfood);
  return counts;
}

function findKnown(menu: ListedCategory[], from: Marketplace): Map<ListedProduct, Product> {
  const { tied, found } = matchDishes(menu, from, { matchesNamesakesInOrder: true });
  return new Map([...tied, ...found]);
}

function saveCategory(
  { sourceId, name, isActive, ifoodCategoryId }: ListedCategory,
  from: Marketplace,
  idFor: ReturnType<typeof earlierIdOrNew>,
  place?: number,
) {
  const isReplacing = place !== undefined;
  const columns = { active: isActive, ifoodCategoryId, sortOrder: place };
  const find = (sign: SQL) => db.select().from(categories).where(sign).orderBy(asc(categories.id)).get();
  // A category that was renamed in ZarnFood is found by its id at iFood.
  const known =
    find(eq(categories.name, name)) ??
    (ifoodCategoryId ? find(eq(categories.ifoodCategoryId, ifoodCategoryId)) : undefined);
  if (known) {
    // When the menus are merged (`isReplacing` is false), keep our `active` if its latest change hasn't been sent to
    // the marketplace yet.
    const hasUnsentStatus = (unsentParts(from.platform, known.id, 'category') & CHANGED.status) !== 0;
    if (hasUnsentStatus && !isReplacing) columns.active = undefined;
    if (namesColumns(columns)) db.update(categories).set(columns).where(eq(categories.id, known.id)).run();
    if (columns.active !== undefined && columns.active !== known.active) switchElsewhere(known.id, from);
    return { id: known.id, isNew: false };
  }
  const { id } = db
    .insert(categories)
    .values({ ...columns, id: idFor(sourceId), name, sortOrder: place ?? placeOfNew(categories) })
    .returning({ id: categories.id })
    .get();
  return { id, isNew: true };
}

/**
 * Queues the category's new status (on or off sale) for every other marketplace that has at least one of its dishes.
 */
function switchElsewhere(categoryId: number, from: Marketplace): void {
  const dishes = db.select().from(products).where(eq(products.categoryId, categoryId)).all();
  for (const { platform, sourceIdOf, matchedItemOf = sourceIdOf } of othersThan(from))
    if (dishes.some((dish) => matchedItemOf(dish))) enqueueAt(platform, categoryId, 'category', CHANGED.status);
}
