import { afterCommit, db } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { announce } from '@main/events';
import { categories, extraGroupItems, productExtras, products } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { CHANGED } from '@shared/types/values';
import { plain } from '@shared/utils/search';
import { eq, inArray } from 'drizzle-orm';

import { settleCodes } from '../../menu/codes';
import { parseExternalCode, tieTo } from '../../menu/external-code';
import { isOnTheMenu } from '../../menu/on-the-menu';
import { type Priced, readExtraGroups, readExtras } from '../../menu/product-options';
import { changedOf, listingFor, settlePrice } from '../../sync/queued-changes';
import { enqueueAt, enqueueMenuFor, sellsAt } from '../../sync/sync-queue';
import { type PricedTable, priceThere, readFormerPrices } from './former-prices';
import { type ListedCategory, type ListedOption, type ListedProduct, type Marketplace } from './listed-menu';
import { othersThan } from './marketplaces';
import { matchDishes } from './match-dishes';
import { isOffered, priceAt, readOffer } from './offer';
import { bringPictures } from './pictures';
import { findExtrasGroup, pairByName } from './product-writer';

export const explainUnclear = ({ name }: { name: string }): string =>
  `${name}: há mais de um com este nome, aqui ou lá. Dê um nome a cada um, ou exclua o repetido.`;

/**
 * Ties the dishes here to those that a marketplace lists. They take over the prices that they have there, and the text and
 * the pictures that they lack here. For `changed`, see `enqueueListing`.
 */
export function matchMenus(
  from: Marketplace,
  menu: ListedCategory[],
  { byNumber, changed = CHANGED.price }: { byNumber?: boolean; changed?: number } = {},
) {
  const deleted = new Set(readSetting('deleted_items'));
  const { tied, found, ...others } = matchDishes(menu, from, { deleted, byNumber });
  const dishes = db.select({ id: products.categoryId }).from(products).where(isOnTheMenu);
  for (const { id, name } of db.select().from(categories).where(inArray(categories.id, dishes)).all()) {
    const same = menu.find((category) => plain(category.name.trim()) === plain(name.trim()));
    if (same?.ifoodCategoryId)
      db.update(categories).set({ ifoodCategoryId: same.ifoodCategoryId }).where(eq(categories.id, id)).run();
  }
  const isNews = ([, dish]: (typeof tied)[number]) => changed & CHANGED.status || !from.tieOf(dish);
  const news = [...tied.filter(isNews), ...found];
  for (const pair of [...tied, ...found]) tieDish(pair);
  settleCodes();
  const formerPrice = readFormerPrices(from.platform);
  // With the options among what changed, it isn't known of any dish which ones are only there.
  if (from.platform === 'ifood') noteIncomplete(from, changed & CHANGED.options ? [...tied, ...found] : news);
  for (const pair of news) takeOver(from, pair, { formerPrice, changed });
  for (const [entry, { id }] of news) {
    const dish = readOffer(id)!.product;
    if (priceAt(from, dish) === entry.price) settlePrice(from.platform, id);
    else if (from.platform === 'ifood' && dish.ifoodPrice !== null) enqueueAt('ifood', id, 'product', CHANGED.price);
  }
  enqueueSoldOut(from, news);
  if (news.length > 0) {
    enqueueMenuFor('digital_menu');
    afterCommit(() => announce('menu:updated', null));
  }
  afterCommit(() => void bringPictures());
  return { ...others, matchedCount: tied.length + found.length };
}

/** What is sold out here goes off sale there, too, though that be long before the store was paired. */
export function enqueueSoldOut(from: Marketplace, pairs: [ListedProduct, Product][]): void {
  const { platform } = from;
  for (const pair of pairs) {
    const [{ isAvailable }, { id }] = pair;
    const dish = readOffer(id)?.product;
    if (isAvailable && dish && !isOffered(dish)) enqueueAt(platform, id, 'product', CHANGED.status);
    const soldOut = pairOptions(from, pair).filter(
      ({ option, known }) => option.isAvailable && known?.available === false,
    );
    if (platform === 'ifood' && soldOut.length > 0) enqueueAt(platform, id, 'product', CHANGED.soldOut);
    if (platform === 'ninefood')
      for (const { known } of soldOut) enqueueAt(platform, known!.id, 'extraGroupItem', CHANGED.status);
  }
  for (const { id } of db.select().from(categories).where(eq(categories.active, false)).all())
    enqueueAt(platform, id, 'category', CHANGED.status);
}

/** From now on, the dish here is the one there, whatever either is called. */
export function tieDish([{ externalCode, ninefoodItem }, { id, externalCode: stored }]: [
  ListedProduct,
  Product,
]): void {
  const code = externalCode && tieTo(stored, parseExternalCode(externalCode));
  if (code || ninefoodItem)
    db.update(products).set({ externalCode: code, ninefoodItem }).where(eq(products.id, id)).run();
}

/** A price that was the same here goes on following the one here, which may have changed since. */
function takeOver(
  from: Marketplace,
  pair: [ListedProduct, Product],
  { formerPrice, changed }: { formerPrice: ReturnType<typeof readFormerPrices>; changed: number },
): void {
  const { platform, priceColumn } = from;
  const [entry, dish] = pair;
  const isOlder = (changed & CHANGED.status) !== 0;
  // What has changed here since is newer again.
  const ahead = isOlder ? changedOf(platform, dish.id) : 0;
  const isKnownElsewhere =
    isOlder &&
    othersThan(from).some(
      ({ platform: other, tieOf, itemOf = tieOf }) => itemOf(dish) && sellsAt(other) && !listingFor(other),
    );
  const columns = (table: PricedTable, there: ListedOption, here: Stored, news: number) => {
    const own = here[priceColumn];
    // What somebody has set or emptied here for this marketplace stays.
    const isSet = changed & CHANGED.price && own !== (formerPrice(table, here.id, priceColumn) ?? null);
    const former = isOlder ? undefined : formerPrice(table, here.id);
    // One that is kept off the marketplaces is off there whether or not the counter sells it.
    const takesState = isOlder && !(news & CHANGED.status) && here.integrationsAvailable !== false;
    // What another marketplace sells is only paused there. None but iFood knows loose extras.
    const isSoldElsewhere = isKnownElsewhere && table !== productExtras && here.available;
    return {
      [priceColumn]: isSet || news & CHANGED.price ? own : priceThere(table, there.price, here.price, former),
      // What is sold out there doesn't wait for pictures: until they have come, they are shown from there.
      imagePath: here.imagePath || there.picture || null,
      ...(takesState && { available: there.isAvailable || isSoldElsewhere }),
    };
  };
  db.update(products)
    .set({ ...columns(products, entry, dish, ahead), description: dish.description || entry.description })
    .where(eq(products.id, dish.id))
    .run();
  const aheadInOptions = ahead & (CHANGED.options | CHANGED.switched) ? CHANGED.all : 0;
  for (const { table, option, known } of pairOptions(from, pair)) {
    if (!known) continue;
    db.update(table)
      .set(columns(table, option, known, aheadInOptions))
      .where(eq(table.id, known.id))
      .run();
  }
}

/** What only iFood has stays there when its dish is sent whole. */
function noteIncomplete(from: Marketplace, pairs: [ListedProduct, Product][]): void {
  const dishes = pairs.map((pair) => {
    const onlyThere = pairOptions(from, pair).filter(({ known }) => !known);
    return [pair[1].id, Object.fromEntries(onlyThere.map(({ option, group }) => [option.tie, group]))];
  });
  writeSetting('incomplete_dishes', { ...readSetting('incomplete_dishes'), ...Object.fromEntries(dishes) });
}

/** Each option there with its counterpart here, if any, and the group here that it belongs to. */
function pairOptions({ knowsExtras }: Marketplace, [entry, dish]: [ListedProduct, Product]) {
  const groups = readExtraGroups(dish.id);
  const extras = knowsExtras ? findExtrasGroup(entry.groups, groups) : undefined;
  const listed = entry.groups.filter((group) => group !== extras);
  const choices = [
    ...pairByName(listed, groups).map(([{ options }, group]) => ({ table: extraGroupItems, options, group })),
    { table: productExtras, options: extras?.options ?? [], group: { id: null, items: readExtras(dish.id) } },
  ];
  return choices.flatMap(({ table, options, group }) =>
    pairByName<ListedOption, Stored>(options, group?.items ?? []).map(([option, known]) => ({
      table,
      option,
      known,
      group: group?.id ?? null,
    })),
  );
}

type Stored = Priced & {
  id: number;
  name: string;
  imagePath: string | null;
  available: boolean;
  integrationsAvailable?: boolean;
};
