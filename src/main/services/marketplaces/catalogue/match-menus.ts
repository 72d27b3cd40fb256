import { afterCommit, db } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { announce } from '@main/events';
import { categories, extraGroupItems, productExtras, products } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { CHANGED, MENU_MATCH } from '@shared/types/values';
import { plain } from '@shared/utils/search';
import { eq, inArray } from 'drizzle-orm';

import { makeCodesUnique } from '../../menu/codes';
import { parseExternalCode, withIfoodIds } from '../../menu/external-code';
import { isOnTheMenu } from '../../menu/on-the-menu';
import { type Priced, readExtraGroups, readExtras } from '../../menu/product-options';
import { unsentParts, findQueuedMatch, removeQueuedPrice } from '../../sync/queued-changes';
import { enqueueAt, enqueueMenuFor, getsMenuChanges } from '../../sync/sync-queue';
import { type PricedTable, specialPriceFromListing, readFormerPrices } from './former-prices';
import { type ListedCategory, type ListedOption, type ListedProduct, type Marketplace } from './listed-menu';
import { othersThan } from './marketplaces';
import { matchDishes } from './match-dishes';
import { isOffered, priceAt, readOffer } from './offer';
import { bringPictures } from './pictures';
import { findGroupOfUngroupedExtras, pairByName } from './product-writer';

/*
 * Finds out which dish on a marketplace's menu is which dish in ZarnFood. Example: a "Calabresa" costs 55 at iFood, and
 * 50 in ZarnFood. `matchMenus` recognises it by its name, and each menu keeps its price.
 */

type Pair = [ListedProduct, Product];

interface MatchOptions {
  codesMayBeOurIds?: boolean;
  /** True if the marketplace's menu doesn't overwrite prices that staff have set for this marketplace only. */
  keepsSetPrices?: boolean;
  isOurMenuOlder?: boolean;
  notesAllOptions?: boolean;
}

export const readListingRequest = (changed: number): MatchOptions => ({
  keepsSetPrices: (changed & MENU_MATCH.keepsSetPrices) !== 0,
  isOurMenuOlder: (changed & MENU_MATCH.isOurMenuOlder) !== 0,
  notesAllOptions: (changed & MENU_MATCH.notesAllOptions) !== 0,
});

/** Finds our dish for each item of a marketplace's menu, and stores the item's id with the dish. */
export function matchMenus(
  from: Marketplace,
  menu: ListedCategory[],
  { codesMayBeOurIds, keepsSetPrices = true, isOurMenuOlder = false, notesAllOptions = false }: MatchOptions = {},
) {
  const deleted = new Set(readSetting('deleted_items'));
  const { tied, found, ...others } = matchDishes(menu, from, { deleted, codesMayBeOurIds });
  const matched = [...tied, ...found];
  tieCategories(menu);
  for (const pair of matched) tieDish(pair);
  makeCodesUnique();

  const getsOurChanges = ([, dish]: Pair) => from.sourceIdOf(dish) !== '';
  const updated = [...tied.filter((pair) => isOurMenuOlder || !getsOurChanges(pair)), ...found];
  if (from.platform === 'ifood') noteOptionsOnlyAtIfood(from, notesAllOptions ? matched : updated);
  const formerPrice = readFormerPrices(from.platform);
  for (const pair of updated) takeOver(from, pair, { formerPrice, keepsSetPrices, isOurMenuOlder });
  for (const pair of updated) settleOrSendPrice(from, pair);
  enqueueSoldOut(from, updated);

  if (updated.length > 0) {
    enqueueMenuFor('digital_menu');
    afterCommit(() => announce('menu:updated', null));
  }
  afterCommit(() => void bringPictures());
  return { ...others, matchedCount: matched.length };
}

export const explainUnclear = ({ name }: { name: string }): string =>
  `${name}: há mais de um produto com este nome. Renomeie ou exclua o repetido, no ZarnFood ou na plataforma.`;

/** Stores the ids of iFood's categories with our categories of the same name. */
function tieCategories(menu: ListedCategory[]): void {
  const withDishes = db.select({ id: products.categoryId }).from(products).where(isOnTheMenu);
  for (const { id, name } of db.select().from(categories).where(inArray(categories.id, withDishes)).all()) {
    const namesake = menu.find((category) => plain(category.name.trim()) === plain(name.trim()));
    if (namesake?.ifoodCategoryId)
      db.update(categories).set({ ifoodCategoryId: namesake.ifoodCategoryId }).where(eq(categories.id, id)).run();
  }
}

/** Stores the id of the marketplace's item with our dish. From now on they belong together, even if one is renamed. */
export function tieDish([{ externalCode, ninefoodItem }, { id, externalCode: stored }]: Pair): void {
  const code = externalCode && withIfoodIds(stored, parseExternalCode(externalCode));
  if (code || ninefoodItem)
    db.update(products).set({ externalCode: code, ninefoodItem }).where(eq(products.id, id)).run();
}

function settleOrSendPrice(from: Marketplace, [{ price }, { id }]: Pair): void {
  const { product } = readOffer(id)!;
  if (priceAt(from, product) === price) removeQueuedPrice(from.platform, id);
  else if (from.platform === 'ifood' && product.ifoodPrice !== null) enqueueAt('ifood', id, 'product', CHANGED.price);
}

/**
 * Queues the dishes, options and categories that are off sale in ZarnFood, so that the marketplace stops selling them.
 */
export function enqueueSoldOut(from: Marketplace, pairs: Pair[]): void {
  const { platform } = from;
  for (const pair of pairs) {
    const [{ isAvailable }, { id }] = pair;
    const dish = readOffer(id)?.product;
    if (isAvailable && dish && !isOffered(dish)) enqueueAt(platform, id, 'product', CHANGED.status);
    const soldOut = pairOptions(from, pair).filter(
      ({ option, known }) => option.isAvailable && known?.available === false,
    );
    if (platform === 'ifood' && soldOut.length > 0) enqueueAt(platform, id, 'product', CHANGED.optionsOffSale);
    if (platform === 'ninefood')
      for (const { known } of soldOut) enqueueAt(platform, known!.id, 'extraGroupItem', CHANGED.status);
  }
  for (const { id } of db.select().from(categories).where(eq(categories.active, false)).all())
    enqueueAt(platform, id, 'category', CHANGED.status);
}

interface TakeOverRules {
  formerPrice: ReturnType<typeof readFormerPrices>;
  keepsSetPrices: boolean;
  isOurMenuOlder: boolean;
}

function takeOver(from: Marketplace, pair: Pair, { formerPrice, keepsSetPrices, isOurMenuOlder }: TakeOverRules): void {
  const { platform, priceColumn } = from;
  const [listedDish, dish] = pair;
  const unsent = isOurMenuOlder ? unsentParts(platform, dish.id) : 0;
  const isAnyOptionUnsent = (unsent & (CHANGED.options | CHANGED.switched)) !== 0;
  const unsentOfEachOption = isAnyOptionUnsent ? CHANGED.price | CHANGED.status : 0;
  const isSoldElsewhere = isOurMenuOlder && isKnownElsewhere(from, dish);

  const choosePrice = (table: PricedTable, listed: ListedOption, row: Stored, isUnsent: boolean) => {
    const storedPrice = row[priceColumn];
    const isSetByStaff = keepsSetPrices && storedPrice !== (formerPrice(table, row.id, priceColumn) ?? null);
    if (isSetByStaff || isUnsent) return storedPrice;
    const former = isOurMenuOlder ? undefined : formerPrice(table, row.id);
    return specialPriceFromListing(table, { listed: listed.price, general: row.price, former });
  };
  /**
   * Returns whether a dish or option is now on sale in ZarnFood. The marketplace's menu decides only if ZarnFood's is
   * older; otherwise returns undefined.
   */
  const chooseAvailable = (table: PricedTable, listed: ListedOption, row: Stored, isUnsent: boolean) => {
    // A dish that staff keep off the marketplaces is off sale there. That must not take it off sale at the counter.
    const isKeptOffMarketplaces = row.integrationsAvailable === false;
    if (!isOurMenuOlder || isUnsent || isKeptOffMarketplaces) return undefined;
    const isOnlyAtIfood = table === productExtras;
    const isOnAnotherMenu = isSoldElsewhere && !isOnlyAtIfood;
    const isOnlyPaused = row.available && isOnAnotherMenu;
    return listed.isAvailable || isOnlyPaused;
  };
  const columnsFor = (table: PricedTable, listed: ListedOption, row: Stored, unsentOfRow: number) => ({
    [priceColumn]: choosePrice(table, listed, row, (unsentOfRow & CHANGED.price) !== 0),
    available: chooseAvailable(table, listed, row, (unsentOfRow & CHANGED.status) !== 0),
    // A photo is shown from the marketplace's URL until `bringPictures` has downloaded it.
    imagePath: row.imagePath || listed.picture || null,
  });

  const description = dish.description || listedDish.description;
  db.update(products)
    .set({ ...columnsFor(products, listedDish, dish, unsent), description })
    .where(eq(products.id, dish.id))
    .run();
  for (const { table, option, known } of pairOptions(from, pair)) {
    if (!known) continue;
    db.update(table)
      .set(columnsFor(table, option, known, unsentOfEachOption))
      .where(eq(table.id, known.id))
      .run();
  }
}

const isKnownElsewhere = (from: Marketplace, dish: Product): boolean =>
  othersThan(from).some(
    ({ platform, sourceIdOf, matchedItemOf = sourceIdOf }) =>
      matchedItemOf(dish) !== '' && getsMenuChanges(platform) && !findQueuedMatch(platform),
  );

/**
 * Stores which options exist only on iFood's menu (`from` is always iFood). Updates sent to iFood include them, because
 * it deletes options that an update leaves out.
 */
function noteOptionsOnlyAtIfood(from: Marketplace, pairs: Pair[]): void {
  const dishes = pairs.map((pair) => {
    const onlyAtIfood = pairOptions(from, pair).filter(({ known }) => !known);
    return [pair[1].id, Object.fromEntries(onlyAtIfood.map(({ option, group }) => [option.sourceId, group]))];
  });
  writeSetting('incomplete_dishes', { ...readSetting('incomplete_dishes'), ...Object.fromEntries(dishes) });
}

function pairOptions({ listsUngroupedExtras }: Marketplace, [entry, dish]: Pair) {
  const groups = readExtraGroups(dish.id);
  const extras = listsUngroupedExtras ? findGroupOfUngroupedExtras(entry.groups, groups) : undefined;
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
