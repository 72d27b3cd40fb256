import { db } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { extraGroupItems, productExtras, products } from '@shared/db/schema';
import { getTableName } from 'drizzle-orm';

type Table = typeof products | typeof extraGroupItems | typeof productExtras;

const keyOf = (table: Table, id: number): string => `${getTableName(table)} ${id}`;

/**
 * Called before anything that changes here is to reach a marketplace: its menu may be recognised long after. What was
 * remembered before stays.
 */
export function rememberPrices(): void {
  const prices = [products, extraGroupItems, productExtras].flatMap((table) =>
    db
      .select({ id: table.id, price: table.price })
      .from(table)
      .all()
      .map(({ id, price }) => [keyOf(table, id), price] as const),
  );
  writeSetting('former_prices', { ...Object.fromEntries(prices), ...readSetting('former_prices') });
}

export function readFormerPrices(): (table: Table, id: number) => number | undefined {
  const prices = readSetting('former_prices');
  return (table, id) => prices[keyOf(table, id)];
}
