import { db } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { extraGroupItems, productExtras, products } from '@shared/db/schema';
import type { SyncPlatform } from '@shared/types/values';
import { getTableName } from 'drizzle-orm';

import { ownPrice } from './offer';

export type PricedTable = typeof products | typeof extraGroupItems | typeof productExtras;

const keyOf = (table: PricedTable, id: number): string => `${getTableName(table)} ${id}`;

/**
 * Called before anything that changes here is to reach a marketplace: its menu may be recognised long after. What was
 * remembered before stays.
 */
export function rememberPrices(platform: SyncPlatform): void {
  const prices = [products, extraGroupItems, productExtras].flatMap((table) =>
    db
      .select({ id: table.id, price: table.price })
      .from(table)
      .all()
      .map(({ id, price }) => [keyOf(table, id), price] as const),
  );
  const remembered = readSetting('former_prices');
  writeSetting('former_prices', {
    ...remembered,
    [platform]: { ...Object.fromEntries(prices), ...remembered[platform] },
  });
}

/** Its menu is another store's from now on. */
export const forgetPrices = (platform: SyncPlatform): void =>
  writeSetting('former_prices', { ...readSetting('former_prices'), [platform]: {} });

export function readFormerPrices(platform: SyncPlatform): (table: PricedTable, id: number) => number | undefined {
  const prices = readSetting('former_prices')[platform];
  return (table, id) => prices?.[keyOf(table, id)];
}

/**
 * What a row costs at a marketplace, where it isn't what it costs here. One that was the same goes on following ours,
 * which may have changed since. An option that somebody has given a new price since costs that everywhere.
 */
export function priceThere(table: PricedTable, there: number | null, here: number, former?: number): number | null {
  const isNew = table !== products && former !== undefined && former !== here;
  return isNew ? null : ownPrice(there, here, former);
}
