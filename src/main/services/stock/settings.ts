import { transaction } from '@main/db';
import { parseSetting, writeSetting } from '@main/db/settings';
import type { StockSettings } from '@shared/channels/stock';

import { emitStockUpdated } from './notices';
import { statements } from './statements';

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
  const stored = statements().readSettings.all();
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
