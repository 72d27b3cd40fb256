import { db } from '@main/db';
import { Refusal } from '@main/utils/errors';
import { categories } from '@shared/db/schema';
import { asc } from 'drizzle-orm';

import { downloadMenu } from '../../marketplaces/catalogue/download';
import type { ImportedCounts } from '../../marketplaces/catalogue/import';
import type {
  ListedCategory,
  ListedGroup,
  ListedOption,
  ListedProduct,
} from '../../marketplaces/catalogue/listed-menu';
import { NINEFOOD } from '../../marketplaces/catalogue/marketplaces';
import { pairByName } from '../../marketplaces/catalogue/product-writer';
import { recogniseRestored } from '../../marketplaces/catalogue/recognise';
import { findSame } from '../../marketplaces/catalogue/same-dishes';
import { readExtraGroups } from '../../menu/product-options';
import { notificationsService } from '../../notification.service';
import { UNDECIDED } from '../../sync/adapters/adapter';
import { changesFor, settle } from '../../sync/queued-changes';
import { getSettings, ninefood } from '../access';
import { fetchMenu, type NineFoodMenu } from './client';

type Item = NineFoodMenu['items'][number];

/** Brings 99Food's menu here. With `wipeLocal` it takes the place of ours. */
export async function downloadCatalogFromNinefood({
  wipeLocal,
}: { wipeLocal?: boolean } = {}): Promise<ImportedCounts> {
  const replace = wipeLocal === true;
  const readMenu = async () => listMenu(await fetchMenu(), replace);
  const counts = await downloadMenu({ from: NINEFOOD, replace, readMenu });
  // All that is there is here now.
  settle(changesFor('ninefood').filter(({ entityType }) => entityType === 'listing'));
  ninefood.update({ settings: CHOSEN });
  return counts;
}

const CHOSEN = { hasOwnMenu: false, isUndecided: false };

/** Before ours goes there. `isGivenUp`: somebody wants ours in its place, whatever it holds. */
export async function recogniseNinefoodMenu({ isGivenUp = false } = {}): Promise<void> {
  const isNewStore = getSettings().hasOwnMenu;
  const readMenu = async () => {
    const menu = listMenu(await fetchMenu(), false);
    if (!isGivenUp) refuseLosses(menu);
    return menu;
  };
  await recogniseRestored(NINEFOOD, readMenu, { isNewStore });
  if (isNewStore || isGivenUp) ninefood.update({ settings: CHOSEN });
}

const ONLY_THERE = 'O 99Food tem pratos ou opções que não estão aqui';
const WHAT_TO_PRESS = 'Nas configurações do 99Food, use "Baixar Catálogo" ou "Subir Catálogo".';

/** Only people know which of the two menus shall stay. */
function refuseLosses(menu: ListedCategory[]): void {
  const losses = findLosses(menu);
  if (losses.length === 0) return;
  ninefood.update({ settings: { hasOwnMenu: true, isUndecided: true } });
  const lines = [`Até você escolher, nada muda lá. ${WHAT_TO_PRESS}`, ...losses];
  notificationsService.notifyOfMenu(ONLY_THERE, lines, '99Food');
  throw new Refusal(`${ONLY_THERE}. ${WHAT_TO_PRESS}`, { code: UNDECIDED });
}

/** What 99Food would no longer have once our menu is there. */
function findLosses(menu: ListedCategory[]): string[] {
  const { tied, found, unknown, unclear } = findSame(menu, NINEFOOD, { byNumber: true });
  const known = [...tied, ...found];
  const { hasOwnMenu, hadOurs } = getSettings();
  // What went there under a number of ours was deleted here, or has another name by now.
  const isOurs = ({ tie = '' }: ListedOption) => (!hasOwnMenu || hadOurs) && /^(SUB_)?\d+$/.test(tie);
  const hasMore = (groups: ListedGroup[], here: ReturnType<typeof readExtraGroups>) =>
    pairByName(groups, here).some(([{ options }, group]) =>
      pairByName(options, group?.items ?? []).some(([option, item]) => !item && !isOurs(option)),
    );
  const dishes = [...unknown, ...unclear].filter((dish) => !isOurs(dish));
  const changed = known.filter(([{ groups }, { id }]) => hasMore(groups, readExtraGroups(id)));
  return [
    ...dishes.map(({ name }) => `${name}: não foi reconhecido no cardápio daqui.`),
    ...changed.map(([{ name }]) => `${name}: tem opções que não estão aqui.`),
  ];
}

function listMenu(menu: NineFoodMenu, replace: boolean): ListedCategory[] {
  const unplaced = new Map(menu.items.map((item) => [item.app_item_id, item]));
  const take = (id: string): ListedProduct[] => {
    const item = unplaced.get(id);
    return item && unplaced.delete(id) ? [readProduct(item, menu)] : [];
  };
  const listed = menu.categories.map(
    ({ app_category_id: tie, category_name: name, app_item_ids: ids }): ListedCategory => ({
      tie,
      name,
      // Only those on sale are listed. Where the menu is merely added to, one that is off here stays off.
      isActive: replace || undefined,
      products: ids.flatMap(take),
    }),
  );
  // What is left are options, and dishes that nobody has put in a category.
  const homeless = [...unplaced.values()].filter((item) => item.is_sold_separately === true);
  if (homeless.length > 0) {
    const products = homeless.map((item) => readProduct(item, menu));
    const name = (replace ? undefined : firstCategory()) ?? listed[0]?.name ?? 'Geral';
    const home = listed.find((category) => category.name === name);
    if (home) home.products.push(...products);
    else listed.push({ name, products });
  }
  return listed;
}

const firstCategory = (): string | undefined => db.select().from(categories).orderBy(asc(categories.id)).get()?.name;

const readProduct = (item: Item, menu: NineFoodMenu): ListedProduct => ({
  ...readOption(item),
  tie: item.app_item_id,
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
