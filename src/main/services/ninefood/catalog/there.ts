import { db } from '@main/db';
import { readSetting } from '@main/db/settings';
import { products } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import type { SyncEntityType } from '@shared/types/values';

import type { ListedCategory, ListedProduct } from '../../marketplaces/catalogue/listed-menu';
import { NINEFOOD } from '../../marketplaces/catalogue/marketplaces';
import { matchDishes } from '../../marketplaces/catalogue/match-dishes';
import { MenuCache } from '../../marketplaces/catalogue/menu-cache';
import { isOnTheMenu } from '../../menu/on-the-menu';
import { fetchReadableMenu, type NineFoodMenu } from './client';
import { isMadeHere, isOurId, isSameName, listMenu } from './listing';

type Category = NineFoodMenu['categories'][number];
type Item = NineFoodMenu['items'][number];
type Group = NineFoodMenu['modifier_groups'][number];

/** What is sent as a whole, ours or with what is only there. */
interface Menu {
  categories: Pick<Category, 'app_category_id' | 'category_name' | 'app_item_ids'>[];
  items: (Pick<Item, 'app_item_id'> & { app_modifier_group_ids?: string[] })[];
  modifier_groups: Pick<Group, 'app_modifier_group_id' | 'app_mg_items'>[];
}

/** 99Food's menu as it is now, beside ours: with the item that each dish of ours is there, and with what is only there. */
export class There {
  readonly items: ReadonlyMap<string, Item>;
  readonly listed: ListedCategory[];
  readonly isOurs: boolean;
  readonly known: [ListedProduct, Product][];
  /** Those that no dish here is. */
  readonly others: ListedProduct[];
  /** Why a part of the menu is missing here. */
  readonly problem: Error | undefined;
  private readonly menu: NineFoodMenu;
  private readonly itemOf: ReadonlyMap<number, Item>;

  constructor(menu: NineFoodMenu & { problem?: Error }) {
    this.menu = menu;
    this.problem = menu.problem;
    this.isOurs = isMadeHere(menu);
    const numbers = db.select({ id: products.id }).from(products).where(isOnTheMenu).all();
    const dishes = new Set(numbers.map(({ id }) => String(id)));
    // What goes by a number that no dish has any more is no dish that was made later.
    const isLeft = ({ tie }: ListedProduct) => this.isOurs && isOurId(tie) && !dishes.has(tie);
    const listed = listMenu(menu, false);
    this.listed = listed.map((category) => ({
      ...category,
      products: category.products.filter((dish) => !isLeft(dish)),
    }));
    const deleted = new Set(readSetting('deleted_items'));
    const { tied, found, unknown, unclear } = matchDishes(this.listed, NINEFOOD, { byNumber: true, deleted });
    this.known = [...tied, ...found];
    this.others = [...unknown, ...unclear, ...listed.flatMap((category) => category.products.filter(isLeft))];
    this.items = new Map(menu.items.map((item) => [item.app_item_id, item]));
    this.itemOf = new Map(this.known.map(([{ tie }, { id }]) => [id, this.items.get(tie)!]));
  }

  /** A category may have a dish's number. */
  get = (type: SyncEntityType, id: string): Category | Item | undefined =>
    type === 'category' ? this.menu.categories.find((each) => each.app_category_id === id) : this.items.get(id);

  find = ({ id }: Pick<Product, 'id'>): Item | undefined => this.itemOf.get(id);

  /** By its number, or else by its name or its dishes, where it has none but ours. */
  findCategory({ id, name }: Pick<ListedCategory, 'name'> & { id: number }): Category | undefined {
    const dishes = new Set(this.known.flatMap(([{ tie }, { categoryId }]) => (categoryId === id ? tie : [])));
    const { categories } = this.menu;
    return (
      categories.find(({ app_category_id: listed }) => this.isOurs && listed === String(id)) ??
      categories.find(({ category_name: listed }) => isSameName(listed, name)) ??
      categories.find(({ app_item_ids: ids }) => ids.length > 0 && ids.every((each) => dishes.has(each)))
    );
  }

  /** One of a dish's options, by its name. */
  findOption({ productId, name }: { productId: number; name: string }): string | undefined {
    const groupIds = this.find({ id: productId })?.app_modifier_group_ids ?? [];
    const groups = this.menu.modifier_groups.filter(({ app_modifier_group_id: id }) => groupIds.includes(id));
    const ids = groups.flatMap(({ app_mg_items: options }) => options.map(({ app_item_id: id }) => id));
    return ids.find((id) => isSameName(this.items.get(id)?.item_name ?? '', name));
  }

  /** Those that somebody has given to one of our dishes there. A store's own menu was brought here with its groups. */
  groupsOnlyThere(dish: Pick<Product, 'id'>, groups: { name: string }[]): string[] {
    const ids = (this.isOurs && this.find(dish)?.app_modifier_group_ids) || [];
    const isOnlyThere = ({ app_modifier_group_id: id, modifier_group_name: name }: Group) =>
      !isOurId(id) && ids.includes(id) && !groups.some((group) => group.name === name);
    return this.menu.modifier_groups.filter(isOnlyThere).map(({ app_modifier_group_id: id }) => id);
  }

  /** The same for the options of one of our groups. */
  optionsOnlyThere(groupId: string, options: { name: string }[]): Group['app_mg_items'] {
    const group = this.menu.modifier_groups.find(({ app_modifier_group_id: id }) => id === groupId);
    const isOnlyThere = ({ app_item_id: id }: Group['app_mg_items'][number]) =>
      !isOurId(id) && !options.some(({ name }) => name === this.items.get(id)?.item_name);
    return group?.app_mg_items.filter(isOnlyThere) ?? [];
  }

  /** Our whole menu, with the dishes that are only there and all that hangs on them. */
  addTo(ours: Menu) {
    const onlyThere = this.others.filter(({ tie }) => !isOurId(tie));
    const dishes = new Map(onlyThere.map(({ tie }) => [tie, this.items.get(tie)!]));
    const homeless = new Set(dishes.keys());
    const take = ({ app_item_ids: ids }: Pick<Category, 'app_item_ids'>) => ids.filter((id) => homeless.delete(id));
    const listed = ours.categories.map((category) => {
      const isSame = ({ app_category_id: id, category_name: name }: Category) =>
        id === category.app_category_id || name === category.category_name;
      return {
        ...category,
        app_item_ids: [...category.app_item_ids, ...this.menu.categories.filter(isSame).flatMap(take)],
      };
    });
    for (const [place, category] of this.menu.categories.entries()) {
      const left = take(category);
      if (left.length > 0) listed.splice(place, 0, { ...category, app_item_ids: left });
    }

    const items = [...ours.items, ...dishes.values()];
    const groupIds = new Set(items.flatMap(({ app_modifier_group_ids: ids = [] }) => ids));
    for (const { app_modifier_group_id: id } of ours.modifier_groups) groupIds.delete(id);
    const isMissing = ({ app_modifier_group_id: id }: Group) => groupIds.has(id);
    const groups = [...ours.modifier_groups, ...this.menu.modifier_groups.filter(isMissing).map(complete)];

    const optionIds = new Set(
      groups.flatMap(({ app_mg_items: options }) => options.map((option) => option.app_item_id)),
    );
    for (const { app_item_id: id } of items) optionIds.delete(id);
    return {
      categories: listed,
      items: [...this.menu.items.filter(({ app_item_id: id }) => optionIds.has(id)), ...items],
      modifier_groups: groups,
    };
  }
}

/** Looks there once for several changes in a row. */
export class Look extends MenuCache<There> {
  constructor() {
    super(async () => new There(await fetchReadableMenu()));
  }

  /** Fails unless all of the menu can be read. */
  async readWhole(): Promise<There> {
    const there = await this.read();
    if (there.problem) throw there.problem;
    return there;
  }

  async noteStatus(type: SyncEntityType, id: string, status: 1 | 2): Promise<void> {
    const switched = (await this.latest)?.get(type, id);
    if (switched) switched.status = status;
  }
}

/** 99Food takes a group with more than it lists of it. */
const complete = (group: Group) => ({
  is_required: group.quantity_min_permitted ? 1 : 2,
  buy_mode: (group.quantity_max_permitted ?? 1) > 1 ? 1 : 0,
  ...group,
});
