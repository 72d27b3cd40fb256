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
 * Stores the current price of each dish and option that has no stored price yet. A later comparison of the
 * marketplace's menu with ours then shows which side has changed a price.
 */
export function addFormerPrices(platform: SyncPlatform): void {
  const noted = readSetting('former_prices');
  const prices = { ...readPrices('price'), ...noted[platform] };
  writeSetting('former_prices', { ...noted, [platform]: prices });
}

/**
 * Stores our current prices in place of those stored earlier. With `isNew` (the restaurant's first store at this
 * marketplace), prices that staff have set for this marketplace alone aren't stored. The next comparison of the menus
 * then treats them as new, and doesn't overwrite them with the marketplace's prices.
 */
export function replaceFormerPrices({ platform, priceColumn }: Marketplace, { isNew = false } = {}): void {
  const prices = { ...readPrices('price'), ...(!isNew && readPrices(priceColumn)) };
  writeSetting('former_prices', { ...readSetting('former_prices'), [platform]: prices });
}

/**
 * Returns a function that looks up what a dish or an option cost in ZarnFood when its price was last stored here.
 * `column` selects the general price (the default) or the price for this marketplace alone.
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
  // If staff have changed an option's general price, the marketplace gets the new price, whatever price it lists. Staff
  // couldn't correct a price for one marketplace alone, because no screen shows such prices for options.
  const isChangedOption = table !== products && former !== undefined && former !== general;
  return isChangedOption ? null : ownPrice(listed, general, former);
}
