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
 * Notes today's prices where none were noted before. Called before price changes wait for a marketplace: its menu may
 * be matched with ours long after the prices changed here, and still have the old ones.
 */
export function addFormerPrices(platform: SyncPlatform): void {
  const noted = readSetting('former_prices');
  const prices = { ...readPrices('price'), ...noted[platform] };
  writeSetting('former_prices', { ...noted, [platform]: prices });
}

/**
 * Notes today's prices in place of the old ones, because the marketplace's menu and ours agree now. The prices that are
 * set here for this marketplace alone are noted too: one that differs later was changed by staff. With `isNew`, the
 * restaurant's first store at the marketplace, none of these are noted, so that all of them count as changed by staff.
 */
export function replaceFormerPrices({ platform, priceColumn }: Marketplace, { isNew = false } = {}): void {
  const prices = { ...readPrices('price'), ...(!isNew && readPrices(priceColumn)) };
  writeSetting('former_prices', { ...readSetting('former_prices'), [platform]: prices });
}

/**
 * Answers a function that looks up a noted price: the general one, or with `column` the one for this marketplace alone.
 */
export function readFormerPrices(platform: SyncPlatform) {
  const prices = readSetting('former_prices')[platform];
  return (table: PricedTable, id: number, column?: PriceColumn): number | undefined =>
    prices?.[keyOf(table, id, column)];
}

/**
 * Which price to store for a marketplace alone, after its menu was read: the listed one, or null if the marketplace
 * only has our general price.
 *
 * Example: a dish cost 50, and costs 55 now. Listed at 55 or still at 50, it has our price: null. Listed at 58, it has
 * a price of its own: 58.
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
