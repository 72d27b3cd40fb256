import type { Category, ExtraGroup, ExtraGroupItem, Product } from '@shared/types/records';
import { CHANGED, type SyncEntityType } from '@shared/types/values';

import { NINEFOOD } from '../../marketplaces/catalogue/marketplaces';
import { isOffered, type Offer, priceAt } from '../../marketplaces/catalogue/offer';
import { unsentParts } from '../../sync/queued-changes';
import type { There } from './there';

/*
 * Somebody may go on working on 99Food's own page: what is sent takes along what was made `there` and hasn't changed here.
 * Without it, ours takes its place.
 */

/** 99Food goes by our own numbers. Groups and options, which have numbers of their own, are told from products. */
const groupId = ({ id }: Pick<ExtraGroup, 'id'>): string => `MG_${id}`;
export const optionId = ({ id }: Pick<ExtraGroupItem, 'id'>): string => `SUB_${id}`;

export const availability = (isAvailable: boolean): 1 | 2 => (isAvailable ? 1 : 2);
const cents = (row: Parameters<typeof priceAt>[1]): number => Math.round(priceAt(NINEFOOD, row) * 100);

/** What was paused there stays so until it is switched here. */
function stateOf(type: SyncEntityType, id: number, isOnSale: boolean, listed: { status?: unknown } | undefined): 1 | 2 {
  const isPaused = listed?.status === 2 && !(unsentParts('ninefood', id, type) & CHANGED.status);
  return availability(isOnSale && !isPaused);
}

export function buildItem({ product, groups }: Offer, picture: string | undefined, there?: There) {
  const ids = [...groups.map(groupId), ...(there?.groupsOnlyThere(product, groups) ?? [])];
  return {
    app_item_id: String(product.id),
    item_name: product.name,
    short_desc: product.description ?? '',
    ...(picture && { head_img: picture }),
    price: cents(product),
    is_sold_separately: true,
    status: stateOf('product', product.id, isOffered(product), there?.find(product)),
    ...(ids.length > 0 && { app_modifier_group_ids: ids }),
  };
}

/** An option is an item too, which nobody can order alone. */
export const buildOption = (option: ExtraGroupItem, there?: There) => ({
  app_item_id: optionId(option),
  item_name: option.name,
  price: cents(option),
  is_sold_separately: false,
  status: stateOf('extraGroupItem', option.id, option.available, there?.items.get(optionId(option))),
});

export const buildGroup = (group: ExtraGroup & { items: ExtraGroupItem[] }, there?: There) => ({
  app_modifier_group_id: groupId(group),
  modifier_group_name: group.name,
  is_required: group.required ? 1 : 2,
  quantity_min_permitted: group.minSelections || 0,
  quantity_max_permitted: group.maxSelections || 1,
  buy_mode: group.maxSelections > 1 ? 1 : 0,
  app_mg_items: [
    ...group.items.map((option) => ({ app_item_id: optionId(option), price: cents(option) })),
    ...(there?.optionsOnlyThere(groupId(group), group.items) ?? []),
  ],
});

export const buildCategory = ({ id, name, sortOrder, active }: Category, there: There) => ({
  app_category_id: String(id),
  category_name: name,
  sequence: sortOrder,
  status: stateOf('category', id, active, there.findCategory({ id, name })),
});

/** The whole menu. Dishes of a category that is off go along, and no category lists them. */
export function buildMenu(
  categories: Category[],
  offers: Offer[],
  pictures: Map<Product['id'], string>,
  there?: There,
) {
  const listed = categories.flatMap((category) => {
    const { id, name } = category;
    const dishes = offers.filter(({ product }) => product.categoryId === id);
    const app_item_ids = dishes.map(({ product }) => String(product.id));
    const isPaused = there && buildCategory(category, there).status === 2;
    const entry = { app_category_id: String(id), category_name: name, app_item_ids, ...(isPaused && { status: 2 }) };
    return dishes.length > 0 ? [entry] : [];
  });
  const groups = offers.flatMap((offer) => offer.groups);
  const ours = {
    categories: listed,
    items: [
      ...groups.flatMap(({ items }) => items.map((option) => buildOption(option, there))),
      ...offers.map((offer) => buildItem(offer, pictures.get(offer.product.id), there)),
    ],
    modifier_groups: groups.map((group) => buildGroup(group, there)),
  };
  const menu = there ? there.addTo(ours) : ours;
  const app_category_ids = menu.categories.map(({ app_category_id }) => app_category_id);
  return { menus: [{ app_menu_id: '1', menu_name: 'Cardápio Principal', app_category_ids }], ...menu };
}
