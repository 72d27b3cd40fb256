import { steadyNow } from '@main/utils/clock';
import type { ExtraGroup } from '@shared/types/records';
import { plain } from '@shared/utils/search';

import type { ListedProduct } from '../../marketplaces/catalogue/listed-menu';
import { NINEFOOD } from '../../marketplaces/catalogue/marketplaces';
import { findSame } from '../../marketplaces/catalogue/same-dishes';
import { fetchMenu, type NineFoodMenu } from './client';
import { listMenu } from './listing';

/** Whatever goes by another id was made on 99Food's own page. */
export const isOurId = (id: string): boolean => /^(SUB_|MG_)?\d+$/.test(id);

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
  /** By the dishes' numbers here. */
  readonly itemOf: ReadonlyMap<number, Item>;
  /** Those that no dish here is. */
  private readonly others: ListedProduct[];
  private readonly menu: NineFoodMenu;
  /** The menu there was made here. */
  readonly isOurs: boolean;

  constructor(menu: NineFoodMenu) {
    const { tied, found, unknown, unclear, isOurs } = findSame(listMenu(menu, false), NINEFOOD, { byNumber: true });
    this.menu = menu;
    this.isOurs = isOurs;
    this.others = [...unknown, ...unclear];
    this.items = new Map(menu.items.map((item) => [item.app_item_id, item]));
    this.itemOf = new Map([...tied, ...found].map(([{ tie }, { id }]) => [id, this.items.get(tie)!]));
  }

  /** One that was deleted here still has its number there, or is the only one left of its `name`. */
  idOfDish(productId: number, name: string | null): string | undefined {
    const known = this.itemOf.get(productId)?.app_item_id;
    if (known || (this.isOurs && this.items.has(String(productId)))) return known ?? String(productId);
    const [found, ...more] = this.others.filter((dish) => plain(dish.name.trim()) === plain(name?.trim() ?? ''));
    return more.length === 0 ? found?.tie : undefined;
  }

  idOfCategory(name: string): string | undefined {
    return this.menu.categories.find(({ category_name: listed }) => plain(listed.trim()) === plain(name.trim()))
      ?.app_category_id;
  }

  /** Those that somebody has given to one of our dishes there. A store's own menu was brought here with its groups. */
  groupsOnlyThere(productId: number, groups: Pick<ExtraGroup, 'name'>[]): string[] {
    const ids = (this.isOurs && this.itemOf.get(productId)?.app_modifier_group_ids) || [];
    const isOnlyThere = ({ app_modifier_group_id: id, modifier_group_name: name }: Group) =>
      !isOurId(id) && ids.includes(id) && !groups.some((group) => group.name === name);
    return this.menu.modifier_groups.filter(isOnlyThere).map(({ app_modifier_group_id: id }) => id);
  }

  /** The same for the options of one of our groups. */
  optionsOnlyThere(groupId: string): Group['app_mg_items'] {
    const group = this.menu.modifier_groups.find(({ app_modifier_group_id: id }) => id === groupId);
    return group?.app_mg_items.filter(({ app_item_id: id }) => !isOurId(id)) ?? [];
  }

  /** Our whole menu, with the dishes that are only there and all that hangs on them. */
  addTo(ours: Menu) {
    const known = new Set(this.itemOf.values());
    const placed = new Set(this.menu.categories.flatMap(({ app_item_ids: ids }) => ids));
    const dishes = new Map(
      this.menu.items
        .filter(
          ({ app_item_id: id, is_sold_separately: isDish }) => !isOurId(id) && (isDish === true || placed.has(id)),
        )
        .filter((item) => !known.has(item))
        .map((item) => [item.app_item_id, item]),
    );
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
    const others = this.menu.categories.map((category) => ({ ...category, app_item_ids: take(category) }));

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
      categories: [...listed, ...others.filter(({ app_item_ids: ids }) => ids.length > 0)],
      items: [...this.menu.items.filter(({ app_item_id: id }) => optionIds.has(id)), ...items],
      modifier_groups: groups,
    };
  }
}

/** Somebody may be at work there, too. */
const FRESH_MS = 5000;

/** Looks there once for several changes in a row. */
export class Look {
  private there: Promise<There> | undefined;
  private readAt = 0;

  read(): Promise<There> {
    if (!this.there || steadyNow() - this.readAt > FRESH_MS) {
      this.readAt = steadyNow();
      this.there = fetchMenu().then((menu) => new There(menu));
    }
    return this.there;
  }

  /** What was read is no longer so. */
  forget(): void {
    this.there = undefined;
  }
}

/** 99Food takes a group with more than it lists of it. */
const complete = (group: Group) => ({
  is_required: group.quantity_min_permitted ? 1 : 2,
  buy_mode: (group.quantity_max_permitted ?? 1) > 1 ? 1 : 0,
  ...group,
});
