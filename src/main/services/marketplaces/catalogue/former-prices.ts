import { db } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { extraGroupItems, productExtras, products } from '@shared/db/schema';
import type { SyncPlatform } from '@shared/types/values';
import { getTableName } from 'drizzle-orm';

import type { Marketplace } from './listed-menu';
import { ownPrice } from './offer';

export type PricedTable = typeof products | typeof extraGroupItems | typeof productExtras;

type PriceColumn = 'price' | Marketplace['priceColumn'];

const keyOf = (table: PricedTable, id: number, column: PriceColumn = 'price'): string =>
  `${getTableName(table)} ${id}${column === 'price' ? '' : ' own'}`;

const readPrices = (column: PriceColumn): Record<string, number> =>
  Object.fromEntries(
    [products, extraGroupItems, productExtras].flatMap((table) =>
      db
        .select({ id: table.id, price: table[column] })
        .from(table)
        .all()
        .flatMap(({ id, price }) => (price === null ? [] : [[keyOf(table, id, column), price] as const])),
    ),
  );

/**
 * Stores today's prices in the setting `former_prices`. A price that is stored there already stays. The marketplace may
 * still list a dish at such an older price when its menu is matched with ours, long after the price changed in
 * ZarnFood.
 */
export function addFormerPrices(platform: SyncPlatform): void {
  const noted = readSetting('former_prices');
  const prices = { ...readPrices('price'), ...noted[platform] };
  writeSetting('former_prices', { ...noted, [platform]: prices });
}

/**
 * Stores today's prices in the setting `former_prices` and forgets the older ones, as the marketplace has today's. The
 * prices for this marketplace alone are stored too, to see later which ones staff have changed. `isNew` is true for the
 * restaurant's first store at the marketplace: these prices are then left out, so that all of them count as changed by
 * staff.
 */
export function replaceFormerPrices({ platform, priceColumn }: Marketplace, { isNew = false } = {}): void {
  const prices = { ...readPrices('price'), ...(!isNew && readPrices(priceColumn)) };
  writeSetting('former_prices', { ...readSetting('former_prices'), [platform]: prices });
}

/**
 * Answers a function that looks up a former price: the general one, or with `column` that for this marketplace alone.
 */
export function readFormerPrices(platform: SyncPlatform) {
  const prices = readSetting('former_prices')[platform];
  return (table: PricedTable, id: number, column?: PriceColumn): number | undefined =>
    prices?.[keyOf(table, id, column)];
}

/**
 * Chooses the price to store for one marketplace alone, given the price in its menu. Null means that the marketplace
 * has our general price, and gets each later change of it.
 *
 * Example: a dish cost 50, and costs 55 now. If it is listed at 55 or still at 50, the marketplace has our general
 * price: null. If it is listed at 58, it has a price of its own there: 58.
 */
export function priceFromListing(
  table: PricedTable,
  { listed, general, former }: { listed: number | null; general: number; former: number | undefined },
): number | null {
  // No screen shows what an option costs at one marketplace. Once staff change its price, the new one counts
  // everywhere.
  const isChangedOption = table !== products && former !== undefined && former !== general;
  return isChangedOption ? null : ownPrice(listed, general, former);
}
