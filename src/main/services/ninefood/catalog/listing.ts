import { db } from '@main/db';
import { categories, extraGroupItems, products } from '@shared/db/schema';
import { plain } from '@shared/utils/search';
import { asc, sql } from 'drizzle-orm';

import type { ListedCategory, ListedGroup, ListedProduct } from '../../marketplaces/catalogue/listed-menu';
import { isOnTheMenu } from '../../menu/on-the-menu';
import type { NineFoodMenu } from './client';

type Item = NineFoodMenu['items'][number];

export const isSameName = (one: string, other: string): boolean => plain(one.trim()) === plain(other.trim());

/** Whatever goes by another id was made on 99Food's own page. */
export const isOurId = (id: string): boolean => /^(SUB_|MG_)?\d+$/.test(id);

/** Our numbers stand there for what they stand for here: most of it has the same name. */
export function isMadeHere({ items, categories: listed }: NineFoodMenu): boolean {
  const names = new Map([
    ...items.map((item) => [item.app_item_id, item.item_name] as const),
    ...listed.map((category) => [`category ${category.app_category_id}`, category.category_name] as const),
  ]);
  const ours = [
    ...db.select({ id: products.id, name: products.name }).from(products).where(isOnTheMenu).all(),
    ...db
      .select({ id: sql<string>`'SUB_' || ${extraGroupItems.id}`, name: extraGroupItems.name })
      .from(extraGroupItems)
      .all(),
    ...db
      .select({ id: sql<string>`'category ' || ${categories.id}`, name: categories.name })
      .from(categories)
      .all(),
  ].filter(({ id }) => names.has(String(id)));
  return ours.filter(({ id, name }) => isSameName(names.get(String(id))!, name)).length * 2 > ours.length;
}

/** 99Food's menu, as every marketplace's is read here. `replace`: it is to take the place of ours. */
export function listMenu(menu: NineFoodMenu, replace: boolean): ListedCategory[] {
  const isOurs = isMadeHere(menu);
  const read = (item: Item) => readProduct(item, menu, isOurs);
  const unplaced = new Map(menu.items.map((item) => [item.app_item_id, item]));
  const take = (id: string): ListedProduct[] => {
    const item = unplaced.get(id);
    return item && unplaced.delete(id) ? [read(item)] : [];
  };
  const listed = menu.categories.map(
    ({ app_category_id: tie, category_name: name, app_item_ids: ids, status }): ListedCategory => ({
      tie,
      name,
      // Where the menu is merely added to, one that is off here stays off.
      isActive: replace ? status !== 2 : undefined,
      products: ids.flatMap(take),
    }),
  );
  // What is left are options, and dishes that nobody has put in a category.
  const homeless = [...unplaced.values()].filter((item) => item.is_sold_separately === true);
  if (homeless.length > 0) {
    const products = homeless.map(read);
    const name = (replace ? undefined : firstCategory()) ?? listed[0]?.name ?? 'Geral';
    const home = listed.find((category) => category.name === name);
    if (home) home.products.push(...products);
    else listed.push({ name, products });
  }
  return listed;
}

const firstCategory = (): string | undefined => db.select().from(categories).orderBy(asc(categories.id)).get()?.name;

const readProduct = (item: Item, menu: NineFoodMenu, isOurs: boolean): ListedProduct => ({
  ...readOption(item),
  tie: item.app_item_id,
  // What goes by a number of ours is that dish, or was.
  ninefoodItem: isOurs && isOurId(item.app_item_id) ? undefined : item.app_item_id,
  description: item.short_desc,
  groups: item.app_modifier_group_ids.flatMap((id) => readGroup(id, menu) ?? []),
});

function readGroup(id: string, { modifier_groups: groups, items }: NineFoodMenu): ListedGroup | undefined {
  const group = groups.find((each) => each.app_modifier_group_id === id);
  return (
    group && {
      name: group.modifier_group_name,
      // 0 says nothing of the limits.
      min: group.quantity_min_permitted || null,
      max: group.quantity_max_permitted || null,
      options: group.app_mg_items.flatMap(({ app_item_id: optionId, price }) => {
        const item = items.find((each) => each.app_item_id === optionId);
        return item ? [readOption({ ...item, price: price ?? item.price })] : [];
      }),
    }
  );
}

const readOption = ({ app_item_id: tie, item_name: name, price, status, head_img: picture }: Item) => ({
  tie,
  name,
  price: (price ?? 0) / 100,
  isAvailable: status !== 2,
  picture,
});
