import { db, transaction } from '@main/db';
import { parseSetting, writeSetting } from '@main/db/settings';
import type { StockSettings } from '@shared/channels/stock';
import { settings } from '@shared/db/schema';
import { and, gte, lt } from 'drizzle-orm';

import { emitStockUpdated } from './notices';

const DEFAULTS: StockSettings = {
  stock_enabled: false,
  stock_block_negative: false,
  stock_allow_negative: true,
  stock_auto_disable: true,
  stock_auto_enable: true,
  stock_alert_notification: true,
  stock_cost_method: 'weighted_avg',
};

export function getSettings(): StockSettings {
  const stored = db
    .select({ key: settings.key, value: settings.value })
    .from(settings)
    // Every key that begins with "stock_", by the table's own order: each sale asks for them.
    .where(and(gte(settings.key, 'stock_'), lt(settings.key, 'stock`')))
    .all();
  return { ...DEFAULTS, ...Object.fromEntries(stored.map(({ key, value }) => [key, parseSetting(value)])) };
}

/** Keeps the keys that are the stock's and ignores the others. */
export function updateSettings(changes: Partial<StockSettings>): void {
  transaction(() => {
    for (const [key, value] of Object.entries(changes)) {
      if (key.startsWith('stock_')) writeSetting(key, value);
    }
    emitStockUpdated();
  });
}
