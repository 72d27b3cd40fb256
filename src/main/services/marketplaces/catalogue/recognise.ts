import { db, transaction } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { categories, extraGroupItems, productExtras, products } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { SYNC_PLATFORMS, type SyncPlatform } from '@shared/types/values';
import { groupBy } from '@shared/utils/group-by';
import { plain } from '@shared/utils/search';
import { eq } from 'drizzle-orm';

import { getDisplayExternalCode, ownCode, parseExternalCode, tieTo } from '../../menu/external-code';
import { readExtraGroups, readExtras } from '../../menu/product-options';
import { notificationsService } from '../../notification.service';
import { changesFor, settle } from '../../sync/queued-changes';
import { enqueueMenu, enqueueSync } from '../../sync/sync-queue';
import {
  type ListedCategory,
  type ListedOption,
  type ListedProduct,
  type Marketplace,
  readDishes,
} from './listed-menu';
import { keepPictures } from './pictures';
import { findExtras, pairByName } from './product-writer';

interface Recognised {
  matchedCount: number;
  /** Listed there, and no dish here. */
  unknown: ListedProduct[];
  /** Listed there, and several dishes here may be meant. */
  unclear: ListedProduct[];
}

/**
 * A menu that came from elsewhere knows nothing of what a marketplace lists already, nor of the prices there: published
 * as it is, each dish would stand there twice. Does nothing where no such menu has come.
 */
export async function recogniseRestored(from: Marketplace, readMenu: () => Promise<ListedCategory[]>): Promise<void> {
  if (asked(from.platform).length === 0) return;
  const menu = await readMenu();
  const options = menu.flatMap((category) => category.products.flatMap(({ groups }) => groups.flatMap(optionsOf)));
  const pictures = await keepPictures(options.flatMap(({ picture }) => picture ?? []));
  transaction(() => {
    const { unknown, unclear } = recognise(from, menu, pictures);
    settle(asked(from.platform));
    if (!SYNC_PLATFORMS.some((platform) => asked(platform).length > 0)) writeSetting('restored_prices', {});
    enqueueMenu(from.platform);
    const lines = [
      ...unclear.map(({ name }) => `${name}: há mais de um com este nome. Dê a cada um o seu.`),
      ...unknown.map(({ name }) => `${name}: não está no cardápio daqui.`),
    ];
    if (lines.length > 0) notificationsService.notifyOfMenu(`O ${from.name} lista pratos não reconhecidos`, lines);
  });
}

const asked = (platform: SyncPlatform) => changesFor(platform).filter(({ entityType }) => entityType === 'listing');

const optionsOf = ({ options }: { options: ListedOption[] }) => options;

/** Ties the dishes here to those that a marketplace lists, and takes over the prices that they have there. */
export function recognise(from: Marketplace, menu: ListedCategory[], pictures = new Map<string, string>()): Recognised {
  let listed = menu.flatMap((category) =>
    category.products.map((product) => ({ product, signs: signsOf(product, category.name) })),
  );
  let free = readDishes().map(({ product, category }) => ({ product, signs: signsHere(product, category) }));
  const matches = new Map<ListedProduct, Product>();
  const match = (sign: (signs: Signs) => string) => {
    const [there, here] = [groupBy(listed, ({ signs }) => sign(signs)), groupBy(free, ({ signs }) => sign(signs))];
    for (const [key, [entry, ...others]] of there) {
      const [dish, ...more] = here.get(key) ?? [];
      if (key && entry && dish && others.length + more.length === 0) matches.set(entry.product, dish.product);
    }
    const taken = new Set(matches.values());
    listed = listed.filter(({ product }) => !matches.has(product));
    free = free.filter(({ product }) => !taken.has(product));
  };

  match(({ item }) => item);
  const tied = new Set(matches.values());
  match(({ code, name }) => JSON.stringify([code, name]));
  // A former till's numbers say nothing of ours: they are ours where most of them have the right name.
  const numbers = new Set(free.map(({ signs }) => signs.code));
  const strangers = listed.filter(({ signs }) => numbers.has(signs.code));
  if (matches.size - tied.size > strangers.length) match(({ code }) => code);
  match(({ category, name }) => JSON.stringify([category, name]));
  match(({ name }) => name);
  match(({ name, price }) => JSON.stringify([name, price]));

  for (const { name, ifoodCategoryId } of menu) {
    if (ifoodCategoryId) db.update(categories).set({ ifoodCategoryId }).where(eq(categories.name, name)).run();
  }
  for (const [entry, dish] of matches) {
    if (entry.externalCode) {
      const externalCode = tieTo(dish.externalCode, parseExternalCode(entry.externalCode));
      db.update(products).set({ externalCode }).where(eq(products.id, dish.id)).run();
    }
    if (!tied.has(dish)) takePrices(from, entry, dish, pictures);
  }
  const newlyTied = [...matches.values()].filter((dish) => !tied.has(dish)).map(({ id }) => id);
  enqueueSync('product', newlyTied, 'upsert', 'later');
  const names = new Set(free.map(({ signs }) => signs.name));
  const isUnclear = ({ signs }: (typeof listed)[number]) => names.has(signs.name);
  const unclear = listed.filter(isUnclear);
  const unclearNames = unclear.map(({ signs }) => signs.name);
  writeSetting('unclear_dishes', { ...readSetting('unclear_dishes'), [from.platform]: unclearNames });
  return {
    matchedCount: matches.size,
    unknown: listed.filter((entry) => !isUnclear(entry)).map(({ product }) => product),
    unclear: unclear.map(({ product }) => product),
  };
}

/** Published as it is, it might stand there twice. */
export const isUnclear = ({ platform }: Marketplace, { name }: Product): boolean =>
  readSetting('unclear_dishes')[platform]?.includes(plain(name.trim())) ?? false;

type Signs = ReturnType<typeof signsOf>;

const signsOf = ({ tie, name, price, externalCode = '' }: ListedProduct, category: string) => ({
  item: parseExternalCode(externalCode).itemId,
  code: getDisplayExternalCode(externalCode) ?? tie,
  name: plain(name.trim()),
  category: plain(category.trim()),
  price,
});

const signsHere = (product: Product, category: string): Signs => ({
  ...signsOf({ ...product, tie: String(product.id), isAvailable: true, groups: [], externalCode: '' }, category),
  item: parseExternalCode(product.externalCode).itemId,
  code: ownCode(product.externalCode) ?? String(product.id),
});

/** A price that was the same here goes on following the one here, which may have changed since the menu came. */
function takePrices(
  { priceColumn, knowsExtras }: Marketplace,
  entry: ListedProduct,
  dish: Product,
  pictures: Map<string, string>,
): void {
  const columns = (there: ListedOption, here: { price: number }) => ({
    [priceColumn]: there.price === here.price ? null : there.price,
  });
  const price = readSetting('restored_prices')[dish.id] ?? dish.price;
  db.update(products).set(columns(entry, { price })).where(eq(products.id, dish.id)).run();

  const takeOptions = (
    table: typeof extraGroupItems | typeof productExtras,
    there: ListedOption[],
    here: { id: number; name: string; price: number; imagePath: string | null }[],
  ) => {
    for (const [option, known] of pairByName(there, here)) {
      if (!known) continue;
      const imagePath = known.imagePath ?? pictures.get(option.picture ?? '');
      db.update(table)
        .set({ ...columns(option, known), imagePath })
        .where(eq(table.id, known.id))
        .run();
    }
  };
  const groups = readExtraGroups(dish.id);
  const extras = knowsExtras ? findExtras(entry.groups, groups) : undefined;
  for (const [group, known] of pairByName(
    entry.groups.filter((each) => each !== extras),
    groups,
  )) {
    if (known) takeOptions(extraGroupItems, group.options, known.items);
  }
  if (extras) takeOptions(productExtras, extras.options, readExtras(dish.id));
}
