import type { Category, ExtraGroup, ExtraGroupItem, Product } from '@shared/types/records';

import { NINEFOOD } from '../../marketplaces/catalogue/marketplaces';
import { isOffered, type Offer, priceAt } from '../../marketplaces/catalogue/offer';

/** 99Food goes by our own numbers. Groups and options, which have numbers of their own, are told from products. */
const groupId = ({ id }: Pick<ExtraGroup, 'id'>): string => `MG_${id}`;
const optionId = ({ id }: Pick<ExtraGroupItem, 'id'>): string => `SUB_${id}`;

export const availability = (isAvailable: boolean): 1 | 2 => (isAvailable ? 1 : 2);
const cents = (row: Parameters<typeof priceAt>[1]): number => Math.round(priceAt(NINEFOOD, row) * 100);

export const buildItem = ({ product, groups }: Offer, picture: string | undefined) => ({
  app_item_id: String(product.id),
  item_name: product.name,
  short_desc: product.description ?? '',
  ...(picture && { head_img: picture }),
  price: cents(product),
  is_sold_separately: true,
  status: availability(isOffered(product)),
  ...(groups.length > 0 && { app_modifier_group_ids: groups.map(groupId) }),
});

/** An option is an item too, which nobody can order alone. */
export const buildOption = (option: ExtraGroupItem) => ({
  app_item_id: optionId(option),
  item_name: option.name,
  price: cents(option),
  is_sold_separately: false,
  status: availability(option.available),
});

export const buildGroup = (group: ExtraGroup & { items: ExtraGroupItem[] }) => ({
  app_modifier_group_id: groupId(group),
  modifier_group_name: group.name,
  is_required: group.required ? 1 : 2,
  quantity_min_permitted: group.minSelections || 0,
  quantity_max_permitted: group.maxSelections || 1,
  buy_mode: group.maxSelections > 1 ? 1 : 0,
  app_mg_items: group.items.map((option) => ({ app_item_id: optionId(option), price: cents(option) })),
});

/** The whole menu. Dishes of a category that is off go along, and no category lists them. */
export function buildMenu(categories: Category[], offers: Offer[], pictures: Map<Product['id'], string>) {
  const listed = categories.flatMap(({ id, name }) => {
    const dishes = offers.filter(({ product }) => product.categoryId === id);
    const app_item_ids = dishes.map(({ product }) => String(product.id));
    return dishes.length > 0 ? [{ app_category_id: String(id), category_name: name, app_item_ids }] : [];
  });
  const groups = offers.flatMap((offer) => offer.groups);
  const app_category_ids = listed.map(({ app_category_id }) => app_category_id);
  return {
    menus: [{ app_menu_id: '1', menu_name: 'Cardápio Principal', app_category_ids }],
    categories: listed,
    items: [
      ...groups.flatMap(({ items }) => items.map(buildOption)),
      ...offers.map((offer) => buildItem(offer, pictures.get(offer.product.id))),
    ],
    modifier_groups: groups.map(buildGroup),
  };
}
