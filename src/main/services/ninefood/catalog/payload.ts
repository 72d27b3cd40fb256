import type { Category, ExtraGroup, ExtraGroupItem, Product } from '@shared/types/records';
import { CHANGED } from '@shared/types/values';

import { NINEFOOD } from '../../marketplaces/catalogue/marketplaces';
import { isOffered, type Offer, priceAt } from '../../marketplaces/catalogue/offer';
import type { NineFoodMenu } from './client';
import type { There } from './there';

/** 99Food goes by our own numbers. Groups and options, which have numbers of their own, are told from products. */
const groupId = ({ id }: Pick<ExtraGroup, 'id'>): string => `MG_${id}`;
const optionId = ({ id }: Pick<ExtraGroupItem, 'id'>): string => `SUB_${id}`;

export const availability = (isAvailable: boolean): 1 | 2 => (isAvailable ? 1 : 2);
const cents = (row: Parameters<typeof priceAt>[1]): number => Math.round(priceAt(NINEFOOD, row) * 100);

/**
 * Somebody may go on working on 99Food's own page: what is sent takes along what was made `there`, unless it was `changed`
 * here. Without it, ours takes its place.
 */
export interface Known {
  there?: There;
  changed: number;
}

export function buildItem({ product, groups }: Offer, { there, changed }: Known, picture: string | undefined) {
  const listed = there?.itemOf.get(product.id);
  const ids = [...groups.map(groupId), ...(there?.groupsOnlyThere(product.id, groups) ?? [])];
  return {
    app_item_id: String(product.id),
    item_name: product.name,
    short_desc: product.description ?? '',
    ...(picture && { head_img: picture }),
    price: cents(product),
    is_sold_separately: true,
    status: stateOf(listed, changed & CHANGED.status) ?? availability(isOffered(product)),
    ...(ids.length > 0 && { app_modifier_group_ids: ids }),
  };
}

/** An option is an item too, which nobody can order alone. */
export const buildOption = (option: ExtraGroupItem, { there, changed }: Known) => ({
  app_item_id: optionId(option),
  item_name: option.name,
  price: cents(option),
  is_sold_separately: false,
  status: stateOf(there?.items.get(optionId(option)), changed & CHANGED.rest) ?? availability(option.available),
});

const stateOf = (listed: NineFoodMenu['items'][number] | undefined, isChanged: number): 1 | 2 | undefined =>
  listed && !isChanged ? availability(listed.status !== 2) : undefined;

export const buildGroup = (group: ExtraGroup & { items: ExtraGroupItem[] }, { there }: Pick<Known, 'there'>) => ({
  app_modifier_group_id: groupId(group),
  modifier_group_name: group.name,
  is_required: group.required ? 1 : 2,
  quantity_min_permitted: group.minSelections || 0,
  quantity_max_permitted: group.maxSelections || 1,
  buy_mode: group.maxSelections > 1 ? 1 : 0,
  app_mg_items: [
    ...group.items.map((option) => ({ app_item_id: optionId(option), price: cents(option) })),
    ...(there?.optionsOnlyThere(groupId(group)) ?? []),
  ],
});

/** The whole menu. Dishes of a category that is off go along, and no category lists them. */
export function buildMenu(
  categories: Category[],
  offers: Offer[],
  { there, changes, pictures }: { there?: There; changes: Map<number, number>; pictures: Map<Product['id'], string> },
) {
  const knownOf = ({ product }: Offer): Known => ({ there, changed: changes.get(product.id) ?? 0 });
  const listed = categories.flatMap(({ id, name }) => {
    const dishes = offers.filter(({ product }) => product.categoryId === id);
    const app_item_ids = dishes.map(({ product }) => String(product.id));
    return dishes.length > 0 ? [{ app_category_id: String(id), category_name: name, app_item_ids }] : [];
  });
  const menu = {
    categories: listed,
    items: [
      ...offers.flatMap((offer) =>
        offer.groups.flatMap(({ items }) => items.map((option) => buildOption(option, knownOf(offer)))),
      ),
      ...offers.map((offer) => buildItem(offer, knownOf(offer), pictures.get(offer.product.id))),
    ],
    modifier_groups: offers.flatMap((offer) => offer.groups).map((group) => buildGroup(group, { there })),
  };
  const whole = there ? there.addTo(menu) : menu;
  const app_category_ids = whole.categories.map(({ app_category_id }) => app_category_id);
  return { menus: [{ app_menu_id: '1', menu_name: 'Cardápio Principal', app_category_ids }], ...whole };
}
