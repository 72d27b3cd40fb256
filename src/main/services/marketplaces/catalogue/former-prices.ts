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
 * Called before anything that changes here is to reach a marketplace: its menu may be recognised long after. What was
 * remembered before stays.
 */
export function addFormerPrices(platform: SyncPlatform): void {
  const remembered = readSetting('former_prices');
  const prices = { ...readPrices('price'), ...remembered[platform] };
  writeSetting('former_prices', { ...remembered, [platform]: prices });
}

/**
 * Called while its menu and ours say the same: met again, it is known by what it asks now. With its own prices, to tell
 * them from those that somebody sets here meanwhile, or has set here before where it is new.
 */
export function replaceFormerPrices({ platform, priceColumn }: Marketplace, { isNew = false } = {}): void {
  const prices = { ...readPrices('price'), ...(!isNew && readPrices(priceColumn)) };
  writeSetting('former_prices', { ...readSetting('former_prices'), [platform]: prices });
}

export function readFormerPrices(platform: SyncPlatform) {
  const prices = readSetting('former_prices')[platform];
  return (table: PricedTable, id: number, column?: PriceColumn): number | undefined =>
    prices?.[keyOf(table, id, column)];
}

/**
 * What a row costs at a marketplace, where it isn't what it costs here. One that was the same goes on following ours,
 * which may have changed since. An option that somebody has given a new price since costs that everywhere.
 */
export function priceThere(table: PricedTable, there: number | null, here: number, former?: number): number | null {
  const isNew = table !== products && former !== undefined && former !== here;
  return isNew ? null : ownPrice(there, here, former);
}
