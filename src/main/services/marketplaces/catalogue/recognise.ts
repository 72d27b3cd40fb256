import { db, transaction } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { categories, extraGroupItems, productExtras, products } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import type { SyncEntityType } from '@shared/types/values';
import { plain } from '@shared/utils/search';
import { eq } from 'drizzle-orm';

import { settleCodes } from '../../menu/codes';
import { parseExternalCode, tieTo } from '../../menu/external-code';
import { type Priced, readExtraGroups, readExtras } from '../../menu/product-options';
import { notificationsService } from '../../notification.service';
import { changesFor, settle } from '../../sync/queued-changes';
import { enqueueMenuFor, enqueueSync } from '../../sync/sync-queue';
import { type PricedTable, priceThere, readFormerPrices } from './former-prices';
import { type ListedCategory, type ListedOption, type ListedProduct, type Marketplace } from './listed-menu';
import { keepPictures } from './pictures';
import { findExtras, pairByName } from './product-writer';
import { findSame } from './same-dishes';

/**
 * A menu that came from elsewhere knows nothing of what a marketplace lists already, nor of the prices there: published
 * as it is, each dish would stand there twice. The same holds of a store that sold there before it was paired. Does
 * nothing where there is neither.
 */
export async function recogniseRestored(
  from: Marketplace,
  readMenu: () => Promise<ListedCategory[]>,
  { isNewStore = false } = {},
): Promise<void> {
  if (waitingFor(from, 'listing').length === 0 && !isNewStore) return;
  const menu = await readMenu();
  const options = menu.flatMap((category) => category.products.flatMap(({ groups }) => groups.flatMap(optionsOf)));
  const pictures = await keepPictures(options.flatMap(({ picture }) => picture ?? []));
  transaction(() => {
    const listing = waitingFor(from, 'listing');
    const wholeMenu = listing.length > 0 ? waitingFor(from, 'all') : [];
    const { unknown, unclear } = recognise(from, menu, { pictures, byNumber: true, sendsPrices: false });
    settle([...listing, ...wholeMenu]);
    if (wholeMenu.length > 0) enqueueMenuFor(from.platform);
    // What was deleted here stays there, off sale, or is about to be.
    const leaving = changesFor(from.platform).filter(({ action }) => action === 'delete');
    const isLeaving = ({ tie }: ListedProduct) =>
      leaving.some(({ entityId, externalCode }) =>
        [String(entityId), parseExternalCode(externalCode).itemId].includes(tie),
      );
    const lines = [
      ...unclear.map(explainUnclear),
      ...unknown
        .filter((dish) => dish.isAvailable && !isLeaving(dish))
        .map(({ name }) => `${name}: não está no cardápio daqui.`),
    ];
    if (lines.length > 0) notificationsService.notifyOfMenu(`O ${from.name} lista pratos não reconhecidos`, lines);
  });
}

export const explainUnclear = ({ name }: { name: string }): string =>
  `${name}: há mais de um com este nome, aqui ou lá. Dê um nome a cada um, ou exclua o repetido.`;

const waitingFor = ({ platform }: Marketplace, what: SyncEntityType) =>
  changesFor(platform).filter(({ entityType }) => entityType === what);

const optionsOf = ({ options }: { options: ListedOption[] }) => options;

/**
 * Ties the dishes here to those that a marketplace lists, and takes over the prices that they have there. Those that
 * somebody has set here for it go there, unless nothing or everything does anyway.
 */
export function recognise(
  from: Marketplace,
  menu: ListedCategory[],
  { pictures = new Map<string, string>(), byNumber = false, sendsPrices = true } = {},
) {
  const deleted = new Set(readSetting('deleted_items'));
  const { tied, found, ...others } = findSame(menu, from, { deleted, byNumber });
  for (const { name, ifoodCategoryId } of menu) {
    if (ifoodCategoryId) db.update(categories).set({ ifoodCategoryId }).where(eq(categories.name, name)).run();
  }
  for (const [{ externalCode }, { id, externalCode: stored }] of [...tied, ...found]) {
    const tie = externalCode && tieTo(stored, parseExternalCode(externalCode));
    if (tie) db.update(products).set({ externalCode: tie }).where(eq(products.id, id)).run();
  }
  settleCodes();
  const formerPrice = readFormerPrices(from.platform);
  for (const [entry, dish] of found) takePrices(from, entry, dish, { pictures, formerPrice });
  // The others stay as they are there, with options that may not be here, until somebody changes them.
  const waiting = waitingFor(from, 'product');
  const changed = found.flatMap(([entry, { id, [from.priceColumn]: price }]) =>
    waiting.some(({ entityId }) => entityId === id) || (price !== null && price !== entry.price) ? id : [],
  );
  if (sendsPrices) enqueueSync('product', changed, 'upsert', 'later');
  const unmatched = [...others.unclear, ...others.unknown].map(({ name }) => plain(name.trim()));
  writeSetting('unmatched_dishes', { ...readSetting('unmatched_dishes'), [from.platform]: unmatched });
  return { ...others, matchedCount: tied.length + found.length };
}

/** Published as it is, it might stand there twice. */
export const isUnclear = ({ platform }: Marketplace, { name }: Product): boolean =>
  readSetting('unmatched_dishes')[platform]?.includes(plain(name.trim())) ?? false;

/** A price that was the same here goes on following the one here, which may have changed since. */
function takePrices(
  { priceColumn, knowsExtras }: Marketplace,
  entry: ListedProduct,
  dish: Product,
  { pictures, formerPrice }: { pictures: Map<string, string>; formerPrice: ReturnType<typeof readFormerPrices> },
): void {
  const columns = (table: PricedTable, there: ListedOption, here: Priced & { id: number }) => {
    const own = here[priceColumn];
    // What somebody has set or emptied here for this marketplace stays.
    const isSet = own !== (formerPrice(table, here.id, priceColumn) ?? null);
    const former = formerPrice(table, here.id);
    return { [priceColumn]: isSet ? own : priceThere(table, there.price, here.price, former) };
  };
  db.update(products)
    .set(columns(products, entry, dish))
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
        .set({ ...columns(table, option, known), imagePath })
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
