import { db } from '@main/db';
import { readSetting } from '@main/db/settings';
import { products } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import type { SyncEntityType } from '@shared/types/values';

import type { ListedCategory, ListedProduct } from '../../marketplaces/catalogue/listed-menu';
import { NINEFOOD } from '../../marketplaces/catalogue/marketplaces';
import { matchDishes } from '../../marketplaces/catalogue/match-dishes';
import { isOnTheMenu } from '../../menu/on-the-menu';
import type { NineFoodMenu } from './client';
import { hasOurIdFormat, wasUploadedFromZarnFood, isSameName, toListedMenu } from './listing';
import { isProcessingMenu } from './processing';

type Category = NineFoodMenu['categories'][number];
type Item = NineFoodMenu['items'][number];
type Group = NineFoodMenu['modifier_groups'][number];

interface UploadedMenu {
  categories: Pick<Category, 'app_category_id' | 'category_name' | 'app_item_ids'>[];
  items: (Pick<Item, 'app_item_id'> & { app_modifier_group_ids?: string[] })[];
  modifier_groups: Pick<Group, 'app_modifier_group_id' | 'app_mg_items'>[];
}

/** Connects 99Food's dishes with ZarnFood's. Dishes created on 99Food's own page are found by their names. */
export class MatchedMenu {
  /** True if our menu was uploaded to this store: an item id such as "17" then means our dish 17. */
  readonly wasUploadedFromZarnFood: boolean;
  /** 99Food's items by their ids: dishes and options. */
  readonly items: ReadonlyMap<string, Item>;
  /**
   * 99Food's menu, converted to the format that we use for every marketplace. Dishes that were uploaded from ZarnFood
   * and later deleted in ZarnFood are left out.
   */
  readonly listed: ListedCategory[];
  /** Each dish that is on both menus: as 99Food lists it, and our own. */
  readonly matched: [ListedProduct, Product][];
  /** The dishes at 99Food that aren't matched with any of ZarnFood's, including those that were deleted in ZarnFood. */
  readonly unmatched: ListedProduct[];
  readonly partialReadError: Error | undefined;
  /** Our dishes' numbers by the ids that the dishes had at 99Food before ZarnFood uploaded its menu. */
  readonly formerItems: ReadonlyMap<string, number>;
  private readonly menu: NineFoodMenu;
  private readonly itemsByDish: ReadonlyMap<number, Item>;
  /** Our dishes' former ids at 99Food, by the dishes' numbers. Contains only ids that 99Food's menu still has. */
  private readonly formerIds: ReadonlyMap<number, string>;

  constructor(menu: NineFoodMenu & { partialReadError?: Error }) {
    this.menu = menu;
    this.partialReadError = menu.partialReadError;
    this.wasUploadedFromZarnFood = wasUploadedFromZarnFood(menu);
    const ourDishes = db.select({ id: products.id }).from(products).where(isOnTheMenu).all();
    const ourNumbers = new Set(ourDishes.map(({ id }) => id));
    this.items = new Map(menu.items.map((item) => [item.app_item_id, item]));
    // Before our upload, 99Food's item "17" may have been another dish. Once 99Food has processed the upload, the item is
    // our dish 17, even if staff have renamed most dishes since.
    const isOurId = (id: string) => hasOurIdFormat(id) && (this.wasUploadedFromZarnFood || !isProcessingMenu());
    this.formerItems = new Map(Object.entries(readSetting('former_99food_items')).filter(([id]) => !isOurId(id)));
    // An uploaded dish that was deleted in ZarnFood is left out, so that it isn't matched with a newer dish of the same
    // name.
    const isDeletedHere = ({ sourceId }: ListedProduct) => {
      const number = this.ourNumberOf(sourceId);
      return number !== undefined && !ourNumbers.has(number);
    };
    const listed = toListedMenu(menu);
    this.listed = listed.map((category) => ({
      ...category,
      products: category.products.filter((dish) => !isDeletedHere(dish)),
    }));
    const deleted = new Set(readSetting('deleted_items'));
    const listedFormerItems = [...this.formerItems].filter(([id]) => this.items.has(id));
    this.formerIds = new Map(listedFormerItems.map(([id, number]) => [number, id]));
    const matchedItemOf = (dish: Product) => this.findFormerId(dish.id) ?? NINEFOOD.matchedItemOf!(dish);
    const source = { ...NINEFOOD, matchedItemOf };
    const { tied, found, unknown, unclear } = matchDishes(this.listed, source, { codesMayBeOurIds: true, deleted });
    this.matched = [...tied, ...found];
    const deletedHere = listed.flatMap((category) => category.products.filter(isDeletedHere));
    this.unmatched = [...unknown, ...unclear, ...deletedHere];
    this.itemsByDish = new Map(this.matched.map(([{ sourceId }, { id }]) => [id, this.items.get(sourceId)!]));
  }

  /** Finds an entry by its id at 99Food. `type` is needed, because a category and a dish may have the same id. */
  findById = (type: SyncEntityType, id: string): Category | Item | undefined =>
    type === 'category' ? this.menu.categories.find((each) => each.app_category_id === id) : this.items.get(id);

  /** The number of our dish that 99Food lists under this id. Undefined for a dish that staff created at 99Food. */
  ourNumberOf(id: string): number | undefined {
    return this.wasUploadedFromZarnFood && hasOurIdFormat(id) ? Number(id) : this.formerItems.get(id);
  }

  /** The id under which 99Food still lists our dish. Undefined once 99Food lists the dish under our own id. */
  findFormerId(dishId: number): string | undefined {
    const isListedByNumber = this.wasUploadedFromZarnFood && this.items.has(String(dishId));
    return isListedByNumber ? undefined : this.formerIds.get(dishId);
  }

  findItem = ({ id }: Pick<Product, 'id'>): Item | undefined => this.itemsByDish.get(id);

  /**
   * Returns 99Food's counterpart of one of our categories: the one with the same id, else the same name, else one whose
   * dishes are all in our category.
   */
  findCategory({ id, name }: Pick<ListedCategory, 'name'> & { id: number }): Category | undefined {
    const dishes = new Set(
      this.matched.flatMap(([{ sourceId }, { categoryId }]) => (categoryId === id ? sourceId : [])),
    );
    const { categories } = this.menu;
    return (
      categories.find(({ app_category_id: listed }) => this.wasUploadedFromZarnFood && listed === String(id)) ??
      categories.find(({ category_name: listed }) => isSameName(listed, name)) ??
      categories.find(({ app_item_ids: ids }) => ids.length > 0 && ids.every((each) => dishes.has(each)))
    );
  }

  /** Finds the id of a dish's option at 99Food by the option's name. */
  findOptionId({ productId, name }: { productId: number; name: string }): string | undefined {
    const groupIds = this.findItem({ id: productId })?.app_modifier_group_ids ?? [];
    const groups = this.menu.modifier_groups.filter(({ app_modifier_group_id: id }) => groupIds.includes(id));
    const ids = groups.flatMap(({ app_mg_items: options }) => options.map(({ app_item_id: id }) => id));
    return ids.find((id) => isSameName(this.items.get(id)?.item_name ?? '', name));
  }

  /** Returns the ids of the option groups that staff have added to our dish on 99Food's own page. */
  groupsAddedAtNinefood(dish: Pick<Product, 'id'>, ourGroups: { name: string }[]): string[] {
    if (!this.wasUploadedFromZarnFood) return [];
    const ids = this.findItem(dish)?.app_modifier_group_ids ?? [];
    const isAdded = ({ app_modifier_group_id: id, modifier_group_name: name }: Group) =>
      !hasOurIdFormat(id) && ids.includes(id) && !ourGroups.some((group) => group.name === name);
    return this.menu.modifier_groups.filter(isAdded).map(({ app_modifier_group_id: id }) => id);
  }

  /** Returns the options that staff have added to our option group on 99Food's own page. */
  optionsAddedAtNinefood(groupId: string, ourOptions: { name: string }[]): Group['app_mg_items'] {
    const group = this.menu.modifier_groups.find(({ app_modifier_group_id: id }) => id === groupId);
    // Throw if the group may be in a part of 99Food's menu that couldn't be read. Otherwise, sending our group would
    // delete the options that staff have added.
    if (!group && this.partialReadError) throw this.partialReadError;
    const isAdded = ({ app_item_id: id }: Group['app_mg_items'][number]) =>
      !hasOurIdFormat(id) && !ourOptions.some(({ name }) => name === this.items.get(id)?.item_name);
    return group?.app_mg_items.filter(isAdded) ?? [];
  }

  /**
   * Completes the menu to upload with the dishes that staff created on 99Food's own page. Otherwise, the upload would
   * delete them there.
   */
  extend(ourMenu: UploadedMenu) {
    const added = this.unmatched.filter(({ sourceId: id }) => !hasOurIdFormat(id) && !this.formerItems.has(id));
    const addedItems = new Map(added.map(({ sourceId }) => [sourceId, this.items.get(sourceId)!]));
    const items = [...ourMenu.items, ...addedItems.values()];

    const groupIds = new Set(items.flatMap(({ app_modifier_group_ids: ids = [] }) => ids));
    for (const { app_modifier_group_id: id } of ourMenu.modifier_groups) groupIds.delete(id);
    const addedGroups = this.menu.modifier_groups.filter(({ app_modifier_group_id: id }) => groupIds.has(id));
    const groups = [...ourMenu.modifier_groups, ...addedGroups.map(complete)];

    const optionIds = new Set(
      groups.flatMap(({ app_mg_items: options }) => options.map((option) => option.app_item_id)),
    );
    for (const { app_item_id: id } of items) optionIds.delete(id);
    const addedOptions = this.menu.items.filter(({ app_item_id: id }) => optionIds.has(id));
    return {
      categories: this.placeInCategories([...addedItems.keys()], ourMenu.categories),
      items: [...addedOptions, ...items],
      modifier_groups: groups,
    };
  }

  private placeInCategories(itemIds: string[], ourCategories: UploadedMenu['categories']) {
    const unplaced = new Set(itemIds);
    const takeUnplaced = ({ app_item_ids: ids }: Pick<Category, 'app_item_ids'>) =>
      ids.filter((id) => unplaced.delete(id));
    const placed = ourCategories.map((category) => {
      const isSame = ({ app_category_id: id, category_name: name }: Category) =>
        id === category.app_category_id || name === category.category_name;
      const added = this.menu.categories.filter(isSame).flatMap(takeUnplaced);
      return { ...category, app_item_ids: [...category.app_item_ids, ...added] };
    });
    for (const [position, category] of this.menu.categories.entries()) {
      const added = takeUnplaced(category);
      if (added.length > 0) placed.splice(position, 0, { ...category, app_item_ids: added });
    }
    return placed;
  }
}

/** Adds two fields that 99Food requires in an upload, but leaves out when it lists a group. */
const complete = (group: Group) => ({
  is_required: group.quantity_min_permitted ? 1 : 2, // 1 is yes, 2 is no
  buy_mode: (group.quantity_max_permitted ?? 1) > 1 ? 1 : 0, // 1 lets customers choose several options
  ...group,
});
