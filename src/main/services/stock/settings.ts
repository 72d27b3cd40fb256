import { transaction } from '@main/db';
import { readSettings, writeRequestedSetting } from '@main/db/settings';
import type { StockSettings } from '@shared/channels/stock';

import { emitStockUpdated } from './notices';

export const getSettings = (): StockSettings => readSettings('stock');

/** Keeps the keys that are the stock's and ignores the others. */
export function updateSettings(changes: Partial<StockSettings>): void {
  transaction(() => {
    for (const [key, value] of Object.entries(changes)) {
      if (key.startsWith('stock_')) writeRequestedSetting(key, value);
    }
    emitStockUpdated();
  });
}
