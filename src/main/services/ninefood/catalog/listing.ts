/*
 * Turns the menu fetched from 99Food into the category list that the marketplaces share, and
 * judges whether its ids come from the local database. The conversion first compares ids and names
 * with the stored ones, because that verdict decides which dishes keep a separate 99Food id. It
 * then moves items out of a map of unplaced ones into their categories, and finally finds a
 * category for dishes left over. Options are items too, so groups look them up in the same item
 * list. The database is only read here.
 */
import { db } from '@main/db';
import { categories, extraGroupItems, products } from '@shared/db/schema';
import { plain } from '@shared/utils/search';
import { asc, sql } from 'drizzle-orm';

import type { ListedCategory, ListedGroup, ListedProduct } from '../../marketplaces/catalogue/listed-menu';
import { isOnTheMenu } from '../../menu/on-the-menu';
import type { NineFoodMenu } from './client';

type Item = NineFoodMenu['items'][number];

export const isSameName = (one: string, other: string): boolean => plain(one.trim()) === plain(other.trim());

/** True for ids that ZarnFood gives its dishes, option groups and options, such as "17", "MG_5" and "SUB_8". */
export const hasOurIdFormat = (id: string): boolean => /^(SUB_|MG_)?\d+$/.test(id);

/**
 * Dishes and categories both have plain numbers as ids, so categories get a prefix in the map;
 * otherwise category 5 would overwrite dish 5.
 */
export function wasUploadedFromZarnFood({ items, categories: listed }: NineFoodMenu): boolean {
  const namesThere = new Map([
    ...items.map((item) => [item.app_item_id, item.item_name] as const),
    ...listed.map((category) => [`category ${category.app_category_id}`, category.category_name] as const),
  ]);
  const shared = [
    ...db.select({ id: products.id, name: products.name }).from(products).where(isOnTheMenu).all(),
    ...db
      .select({ id: sql<string>`'SUB_' || ${extraGroupItems.id}`, name: extraGroupItems.name })
      .from(extraGroupItems)
      .all(),
    ...db
      .select({ id: sql<string>`'category ' || ${categories.id}`, name: categories.name })
      .from(categories)
      .all(),
  ].filter(({ id }) => namesThere.has(String(id)));
  // The menu may come from another program that used the same ids for other dishes, so most names must match too.
  const withSameName = shared.filter(({ id, name }) => isSameName(namesThere.get(String(id))!, name));
  // Needs a strict majority: 2 matches of 3 shared ids pass (4 > 3), 1 of 2 fails (2 > 2), and no
  // shared ids gives false.
  return withSameName.length * 2 > shared.length;
}

/**
 * Converts 99Food's menu to the common format for marketplace menus. Set `isReplacing` if it will replace our own menu.
 */
export function toListedMenu(menu: NineFoodMenu, { isReplacing = false } = {}): ListedCategory[] {
  const areNumbersOurs = wasUploadedFromZarnFood(menu);
  const read = (item: Item) => readProduct(item, menu, areNumbersOurs);
  const unplaced = new Map(menu.items.map((item) => [item.app_item_id, item]));
  // Deleting the item as it is taken puts a dish listed in two categories only in the first, and
  // leaves the unlisted items for the step below. Ids without an item are skipped.
  const take = (id: string): ListedProduct[] => {
    const item = unplaced.get(id);
    return item && unplaced.delete(id) ? [read(item)] : [];
  };
  const listed = menu.categories.map(
    ({ app_category_id: sourceId, category_name: name, app_item_ids: ids, status }): ListedCategory => ({
      sourceId,
      name,
      isActive: isReplacing ? status !== 2 : undefined,
      products: ids.flatMap(take),
    }),
  );
  // An item without a category is either an option or a dish. Only dishes have `is_sold_separately: true`.
  const withoutCategory = [...unplaced.values()].filter((item) => item.is_sold_separately === true);
  if (withoutCategory.length > 0) {
    const dishes = withoutCategory.map(read);
    // When merging, leftovers go to the local category with the lowest id; when replacing, to the
    // first one listed.
    const name = (isReplacing ? undefined : firstCategory()) ?? listed[0]?.name ?? 'Geral';
    const category = listed.find((each) => each.name === name);
    if (category) category.products.push(...dishes);
    else listed.push({ name, products: dishes });
  }
  return listed;
}

const firstCategory = (): string | undefined => db.select().from(categories).orderBy(asc(categories.id)).get()?.name;

/**
 * In a menu uploaded from here, "17" leaves `ninefoodItem` undefined; in a foreign menu the same
 * id is kept.
 */
const readProduct = (item: Item, menu: NineFoodMenu, areNumbersOurs: boolean): ListedProduct => ({
  ...readOption(item),
  sourceId: item.app_item_id,
  ninefoodItem: areNumbersOurs && hasOurIdFormat(item.app_item_id) ? undefined : item.app_item_id,
  description: item.short_desc,
  groups: item.app_modifier_group_ids.flatMap((id) => readGroup(id, menu) ?? []),
});

function readGroup(id: string, { modifier_groups: groups, items }: NineFoodMenu): ListedGroup | undefined {
  const group = groups.find((each) => each.app_modifier_group_id === id);
  return (
    group && {
      name: group.modifier_group_name,
      // 99Food lists 0 for a limit that isn't set.
      min: group.quantity_min_permitted || null,
      max: group.quantity_max_permitted || null,
      options: group.app_mg_items.flatMap(({ app_item_id: optionId, price }) => {
        // The price within the group wins over the item's own, even if it is 0.
        const item = items.find((each) => each.app_item_id === optionId);
        return item ? [readOption({ ...item, price: price ?? item.price })] : [];
      }),
    }
  );
}

/**
 * Prices arrive in cents, so 1990 becomes 19.9, and a missing price becomes 0.
 */
const readOption = ({ app_item_id: sourceId, item_name: name, price, status, head_img: picture }: Item) => ({
  sourceId,
  name,
  price: (price ?? 0) / 100,
  isAvailable: status !== 2,
  picture,
});
