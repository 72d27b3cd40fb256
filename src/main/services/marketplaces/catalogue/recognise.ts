import { afterCommit, db } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { announce } from '@main/events';
import { categories, extraGroupItems, productExtras, products } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { CHANGED } from '@shared/types/values';
import { and, eq, inArray } from 'drizzle-orm';

import { settleCodes } from '../../menu/codes';
import { parseExternalCode, tieTo } from '../../menu/external-code';
import { isOnTheMenu } from '../../menu/on-the-menu';
import { type Priced, readExtraGroups, readExtras } from '../../menu/product-options';
import { settlePrice } from '../../sync/queued-changes';
import { enqueueAt, enqueueMenuFor, enqueueSwitchedOptions } from '../../sync/sync-queue';
import { type PricedTable, priceThere, readFormerPrices } from './former-prices';
import { type ListedCategory, type ListedOption, type ListedProduct, type Marketplace } from './listed-menu';
import { isOffered, priceAt, readOffer } from './offer';
import { bringPictures } from './pictures';
import { findExtras, pairByName } from './product-writer';
import { findSame } from './same-dishes';

export const explainUnclear = ({ name }: { name: string }): string =>
  `${name}: há mais de um com este nome, aqui ou lá. Dê um nome a cada um, ou exclua o repetido.`;

/**
 * Ties the dishes here to those that a marketplace lists. They take over the prices that they have there, and the text and
 * the pictures that they lack here. For `changed`, see `enqueueListing`.
 */
export function recognise(
  from: Marketplace,
  menu: ListedCategory[],
  { byNumber, changed = CHANGED.price }: { byNumber?: boolean; changed?: number } = {},
) {
  const deleted = new Set(readSetting('deleted_items'));
  const { tied, found, ...others } = findSame(menu, from, { deleted, byNumber });
  const inUse = db.select({ id: products.categoryId }).from(products).where(isOnTheMenu);
  for (const { name, ifoodCategoryId } of menu) {
    const isSame = and(eq(categories.name, name), inArray(categories.id, inUse));
    if (ifoodCategoryId) db.update(categories).set({ ifoodCategoryId }).where(isSame).run();
  }
  const isNews = ([, dish]: (typeof tied)[number]) => changed & CHANGED.status || !from.tieOf(dish);
  const news = [...tied.filter(isNews), ...found];
  for (const pair of [...tied, ...found]) tie(pair);
  settleCodes();
  const formerPrice = readFormerPrices(from.platform);
  const onlyThere = news.flatMap((pair) => takeOver(from, pair, { formerPrice, changed }));
  if (from.platform === 'ifood') writeSetting('incomplete_dishes', [...readSetting('incomplete_dishes'), ...onlyThere]);
  for (const [entry, { id }] of news) {
    const dish = readOffer(id)!.product;
    if (priceAt(from, dish) === entry.price) settlePrice(from.platform, id);
    else if (from.platform === 'ifood' && dish.ifoodPrice !== null) enqueueAt('ifood', id, 'product', CHANGED.price);
  }
  if (!(changed & CHANGED.status)) tellOfSoldOut(from, news);
  if (news.length > 0) {
    enqueueMenuFor('digital_menu');
    afterCommit(() => announce('menu:updated', null));
  }
  afterCommit(() => void bringPictures());
  return { ...others, matchedCount: tied.length + found.length };
}

/** What is sold out here goes off sale there, too, though that be long before the store was paired. */
export function tellOfSoldOut({ platform }: Marketplace, pairs: [ListedProduct, Product][]): void {
  for (const [{ isAvailable }, { id }] of pairs) {
    const dish = readOffer(id)?.product;
    if (isAvailable && dish && !isOffered(dish)) enqueueAt(platform, id, 'product', CHANGED.status);
    const options = readExtraGroups(id).flatMap(({ items }) => items);
    if (platform === 'ninefood')
      enqueueSwitchedOptions(options.flatMap((option) => (option.available ? [] : option.id)));
  }
  for (const { id } of db.select().from(categories).where(eq(categories.active, false)).all())
    enqueueAt(platform, id, 'category', CHANGED.status);
}

/** From now on, the dish here is the one there, whatever either is called. */
export function tie([{ externalCode, ninefoodItem }, { id, externalCode: stored }]: [ListedProduct, Product]): void {
  const code = externalCode && tieTo(stored, parseExternalCode(externalCode));
  if (code || ninefoodItem)
    db.update(products).set({ externalCode: code, ninefoodItem }).where(eq(products.id, id)).run();
}

/**
 * A price that was the same here goes on following the one here, which may have changed since. Answers the options that
 * are only there.
 */
function takeOver(
  { priceColumn, knowsExtras }: Marketplace,
  [entry, dish]: [ListedProduct, Product],
  { formerPrice, changed }: { formerPrice: ReturnType<typeof readFormerPrices>; changed: number },
): string[] {
  const isOlder = (changed & CHANGED.status) !== 0;
  const columns = (table: PricedTable, there: ListedOption, here: Stored) => {
    const own = here[priceColumn];
    // What somebody has set or emptied here for this marketplace stays.
    const isSet = changed & CHANGED.price && own !== (formerPrice(table, here.id, priceColumn) ?? null);
    const former = isOlder ? undefined : formerPrice(table, here.id);
    return {
      [priceColumn]: isSet ? own : priceThere(table, there.price, here.price, former),
      // What is sold out there doesn't wait for pictures: until they have come, they are shown from there.
      imagePath: here.imagePath || there.picture || null,
      // One that is kept off the marketplaces is off there whether or not the counter sells it.
      ...(isOlder && here.integrationsAvailable !== false && { available: there.isAvailable }),
    };
  };
  db.update(products)
    .set({ ...columns(products, entry, dish), description: dish.description || entry.description })
    .where(eq(products.id, dish.id))
    .run();

  const groups = readExtraGroups(dish.id);
  const extras = knowsExtras ? findExtras(entry.groups, groups) : undefined;
  const listed = entry.groups.filter((group) => group !== extras);
  const choices = [
    ...pairByName(listed, groups).map(
      ([{ options }, known]) => [extraGroupItems, options, known?.items ?? []] as const,
    ),
    [productExtras, extras?.options ?? [], readExtras(dish.id)] as const,
  ];
  return choices.flatMap(([table, there, here]) =>
    pairByName<ListedOption, Stored>(there, here).flatMap(([option, known]) => {
      if (!known) return option.tie ?? [];
      db.update(table)
        .set(columns(table, option, known))
        .where(eq(table.id, known.id))
        .run();
      return [];
    }),
  );
}

type Stored = Priced & { id: number; name: string; imagePath: string | null; integrationsAvailable?: boolean };
