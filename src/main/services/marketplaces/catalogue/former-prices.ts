import { db } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { extraGroupItems, productExtras, products } from '@shared/db/schema';
import type { SyncPlatform } from '@shared/types/values';
import { getTableName } from 'drizzle-orm';

import type { Marketplace } from './listed-menu';
import { priceUnlessGeneral } from './offer';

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

export function addFormerPrices(platform: SyncPlatform): void {
  const noted = readSetting('former_prices');
  const prices = { ...readPrices('price'), ...noted[platform] };
  writeSetting('former_prices', { ...noted, [platform]: prices });
}

export function setFormerPricesToCurrent({ platform, priceColumn }: Marketplace, { isFirstStore = false } = {}): void {
  const specialPrices = isFirstStore ? {} : readPrices(priceColumn);
  const prices = { ...readPrices('price'), ...specialPrices };
  writeSetting('former_prices', { ...readSetting('former_prices'), [platform]: prices });
}

export function readFormerPrices(platform: SyncPlatform) {
  const prices = readSetting('former_prices')[platform];
  return (table: PricedTable, id: number, column?: PriceColumn): number | undefined =>
    prices?.[keyOf(table, id, column)];
}

export function specialPriceFromListing(
  table: PricedTable,
  { listed, general, former }: { listed: number | null; general: number; former: number | undefined },
): number | null {
  const isOption = table !== products;
  const isChangedInZarnFood = former !== undefined && former !== general;
  if (isOption && isChangedInZarnFood) return null;
  return priceUnlessGeneral(listed, general, former);
}
