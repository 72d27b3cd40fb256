import type { Category, ExtraGroup, ExtraGroupItem, Product } from '@shared/types/records';
import { CHANGED, type SyncEntityType } from '@shared/types/values';

import { NINEFOOD } from '../../marketplaces/catalogue/marketplaces';
import { isOffered, type Offer, priceAt } from '../../marketplaces/catalogue/offer';
import { unsentParts } from '../../sync/queued-changes';
import type { MatchedMenu } from './matched-menu';

/** 99Food stores our option groups and options under these ids. The prefix keeps option 5 apart from dish 5. */
const groupId = ({ id }: Pick<ExtraGroup, 'id'>): string => `MG_${id}`;
export const optionId = ({ id }: Pick<ExtraGroupItem, 'id'>): string => `SUB_${id}`;

export const availability = (isAvailable: boolean): 1 | 2 => (isAvailable ? 1 : 2);
const cents = (row: Parameters<typeof priceAt>[1]): number => Math.round(priceAt(NINEFOOD, row) * 100);

/**
 * Returns the sale status to send to 99Food. Entries that staff paused there stay paused until their status is changed
 * in ZarnFood.
 */
function statusOf(
  type: SyncEntityType,
  id: number,
  isOnSale: boolean,
  listedEntry: { status?: unknown } | undefined,
  matchedMenu: MatchedMenu | undefined,
): 1 | 2 | undefined {
  const isSwitchedHere = (unsentParts('ninefood', id, type) & CHANGED.status) !== 0;
  // If 99Food's menu couldn't be fully read, this entry may be paused there without our knowing. Then send no status,
  // to leave it as it is.
  if (isOnSale && !isSwitchedHere && !listedEntry && matchedMenu?.partialReadError) return undefined;
  const isPaused = listedEntry?.status === 2 && !isSwitchedHere;
  return availability(isOnSale && !isPaused);
}

export function buildItem({ product, groups }: Offer, photo: string | undefined, matchedMenu?: MatchedMenu) {
  const groupIds = matchedMenu?.partialReadError
    ? [] // 99Food then keeps the dish's groups, also those that staff have added on 99Food's own page
    : [...groups.map(groupId), ...(matchedMenu?.groupsAddedAtNinefood(product, groups) ?? [])];
  return {
    app_item_id: String(product.id),
    item_name: product.name,
    short_desc: product.description ?? '',
    ...(photo && { head_img: photo }),
    price: cents(product),
    is_sold_separately: true,
    status: statusOf('product', product.id, isOffered(product), matchedMenu?.findItem(product), matchedMenu),
    ...(groupIds.length > 0 && { app_modifier_group_ids: groupIds }),
  };
}

/** 99Food stores an option as an item that can't be ordered alone. */
export const buildOption = (option: ExtraGroupItem, matchedMenu?: MatchedMenu) => ({
  app_item_id: optionId(option),
  item_name: option.name,
  price: cents(option),
  is_sold_separately: false,
  status: statusOf(
    'extraGroupItem',
    option.id,
    option.available,
    matchedMenu?.items.get(optionId(option)),
    matchedMenu,
  ),
});

export const buildGroup = (group: ExtraGroup & { items: ExtraGroupItem[] }, matchedMenu?: MatchedMenu) => ({
  app_modifier_group_id: groupId(group),
  modifier_group_name: group.name,
  is_required: group.required ? 1 : 2,
  quantity_min_permitted: group.minSelections || 0,
  quantity_max_permitted: group.maxSelections || 1,
  buy_mode: group.maxSelections > 1 ? 1 : 0,
  app_mg_items: [
    ...group.items.map((option) => ({ app_item_id: optionId(option), price: cents(option) })),
    ...(matchedMenu?.optionsAddedAtNinefood(groupId(group), group.items) ?? []),
  ],
});

export const buildCategory = ({ id, name, sortOrder, active }: Category, matchedMenu: MatchedMenu) => ({
  app_category_id: String(id),
  category_name: name,
  sequence: sortOrder,
  status: statusOf('category', id, active, matchedMenu.findCategory({ id, name }), matchedMenu),
});

/** Builds the menu to upload to 99Food. Dishes whose category is inactive in ZarnFood are sent without a category. */
export function buildMenu(
  activeCategories: Category[],
  offers: Offer[],
  photos: Map<Product['id'], string>,
  matchedMenu?: MatchedMenu,
) {
  const categories = activeCategories.flatMap((category) => {
    const { id, name } = category;
    const dishes = offers.filter(({ product }) => product.categoryId === id);
    if (dishes.length === 0) return [];
    const app_item_ids = dishes.map(({ product }) => String(product.id));
    const isPaused = matchedMenu && buildCategory(category, matchedMenu).status === 2;
    return [{ app_category_id: String(id), category_name: name, app_item_ids, ...(isPaused && { status: 2 }) }];
  });
  const groups = offers.flatMap((offer) => offer.groups);
  const ourMenu = {
    categories,
    items: [
      ...groups.flatMap(({ items }) => items.map((option) => buildOption(option, matchedMenu))),
      ...offers.map((offer) => buildItem(offer, photos.get(offer.product.id), matchedMenu)),
    ],
    modifier_groups: groups.map((group) => buildGroup(group, matchedMenu)),
  };
  const menu = matchedMenu ? matchedMenu.extend(ourMenu) : ourMenu;
  const app_category_ids = menu.categories.map(({ app_category_id }) => app_category_id);
  return { menus: [{ app_menu_id: '1', menu_name: 'Cardápio Principal', app_category_ids }], ...menu };
}
