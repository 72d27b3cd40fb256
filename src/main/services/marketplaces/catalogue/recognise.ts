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
      ...unclear.map(explainUnclear),
      // What was deleted here stays there, off sale.
      ...unknown.filter(({ isAvailable }) => isAvailable).map(({ name }) => `${name}: não está no cardápio daqui.`),
    ];
    if (lines.length > 0) notificationsService.notifyOfMenu(`O ${from.name} lista pratos não reconhecidos`, lines);
  });
}

export const explainUnclear = ({ name }: { name: string }): string =>
  `${name}: há mais de um com este nome, aqui ou lá. Dê um nome a cada um, ou exclua o repetido.`;

const asked = (platform: SyncPlatform) => changesFor(platform).filter(({ entityType }) => entityType === 'listing');

const optionsOf = ({ options }: { options: ListedOption[] }) => options;

/** Ties the dishes here to those that a marketplace lists, and takes over the prices that they have there. */
export function recognise(from: Marketplace, menu: ListedCategory[], pictures = new Map<string, string>()) {
  const { tied, found, ...others } = findSame(menu);
  for (const { name, ifoodCategoryId } of menu) {
    if (ifoodCategoryId) db.update(categories).set({ ifoodCategoryId }).where(eq(categories.name, name)).run();
  }
  for (const [{ externalCode }, { id, externalCode: stored }] of [...tied, ...found]) {
    const tie = externalCode && tieTo(stored, parseExternalCode(externalCode));
    if (tie) db.update(products).set({ externalCode: tie }).where(eq(products.id, id)).run();
  }
  for (const [entry, dish] of found) takePrices(from, entry, dish, pictures);
  // The others stay as they are there, with options that may not be here, until somebody changes them.
  const waiting = changesFor(from.platform).filter(({ entityType }) => entityType === 'product');
  const changed = found.flatMap(([entry, { id, [from.priceColumn]: price }]) =>
    waiting.some(({ entityId }) => entityId === id) || (price !== null && price !== entry.price) ? id : [],
  );
  enqueueSync('product', changed, 'upsert', 'later');
  const unmatched = [...others.unclear, ...others.unknown].map(({ name }) => plain(name.trim()));
  writeSetting('unmatched_dishes', { ...readSetting('unmatched_dishes'), [from.platform]: unmatched });
  return { ...others, matchedCount: tied.length + found.length };
}

/** Published as it is, it might stand there twice. */
export const isUnclear = ({ platform }: Marketplace, { name }: Product): boolean =>
  readSetting('unmatched_dishes')[platform]?.includes(plain(name.trim())) ?? false;

/**
 * Beside the dishes that are `tied` already, those that are `found` by the surest sign that only they share. Of what is
 * left there, nothing here has the name of an `unknown` one, and several may be an `unclear` one.
 */
function findSame(menu: ListedCategory[]) {
  let listed = menu.flatMap((category) =>
    category.products.map((product) => ({ product, signs: signsOf(product, category.name) })),
  );
  let free = readDishes().map(({ product, category }) => ({ product, signs: signsHere(product, category) }));
  const match = (sign: (signs: Signs) => string) => {
    const [there, here] = [groupBy(listed, ({ signs }) => sign(signs)), groupBy(free, ({ signs }) => sign(signs))];
    const pairs = [...there].flatMap(([key, entries]): [ListedProduct, Product][] => {
      const dishes = here.get(key) ?? [];
      return key && entries.length === 1 && dishes.length === 1 ? [[entries[0]!.product, dishes[0]!.product]] : [];
    });
    const taken = new Set<unknown>(pairs.flat());
    listed = listed.filter(({ product }) => !taken.has(product));
    free = free.filter(({ product }) => !taken.has(product));
    return pairs;
  };

  const tied = match(({ item }) => item);
  const deleted = new Set(readSetting('deleted_items'));
  listed = listed.filter(({ signs }) => !deleted.has(signs.item));
  const found = match(({ code, name }) => JSON.stringify([code, name]));
  // A former till's numbers say nothing of ours: they are ours where most of them have the right name.
  const codes = new Set(free.map(({ signs }) => signs.code));
  const strangers = listed.filter(({ signs }) => codes.has(signs.code));
  if (found.length > strangers.length) found.push(...match(({ code }) => code));
  found.push(
    ...match(({ category, name }) => JSON.stringify([category, name])),
    ...match(({ name }) => name),
    ...match(({ name, price }) => JSON.stringify([name, price])),
  );

  const names = new Set(free.map(({ signs }) => signs.name));
  const left = (isUnclearOne: boolean) =>
    listed.filter(({ signs }) => names.has(signs.name) === isUnclearOne).map(({ product }) => product);
  return { tied, found, unknown: left(false), unclear: left(true) };
}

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

type Priced = Pick<Product, 'price' | 'ifoodPrice' | 'ninefoodPrice'>;

/** A price that was the same here goes on following the one here, which may have changed since the menu came. */
function takePrices(
  { priceColumn, knowsExtras }: Marketplace,
  entry: ListedProduct,
  dish: Product,
  pictures: Map<string, string>,
): void {
  // One that somebody has set here for this marketplace stays.
  const columns = (there: ListedOption, here: Priced, price = here.price) => ({
    [priceColumn]: here[priceColumn] ?? (there.price === price ? null : there.price),
  });
  db.update(products)
    .set(columns(entry, dish, readSetting('restored_prices')[dish.id]))
    .where(eq(products.id, dish.id))
    .run();

  const takeOptions = (
    table: typeof extraGroupItems | typeof productExtras,
    there: ListedOption[],
    here: (Priced & { id: number; name: string; imagePath: string | null })[],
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
