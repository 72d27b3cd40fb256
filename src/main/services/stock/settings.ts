import { db, transaction } from '@main/db';
import { readSettings, writeRawSetting, writeRequestedSetting } from '@main/db/settings';
import type { StockSettings } from '@shared/channels/stock';
import { settings } from '@shared/db/schema';
import { isSettingKey, type SettingKey } from '@shared/settings';
import { parseJson } from '@shared/utils/json';
import { like } from 'drizzle-orm';

import { emitStockUpdated } from './notices';

/** With what other programs keep under the stock's name. */
export function getSettings(): StockSettings {
  const stored = db.select().from(settings).where(like(settings.key, 'stock_%')).all();
  const others = stored.map(({ key, value }) => [key, readValue(value)]);
  return { ...Object.fromEntries(others), ...readSettings('stock') };
}

/** What isn't JSON is plain text. */
function readValue(stored: string): unknown {
  const value = parseJson(stored);
  return value === undefined ? stored : value;
}

/** Keeps the keys that are the stock's and ignores the others. */
export function updateSettings(changes: Partial<StockSettings>): void {
  transaction(() => {
    for (const [key, value] of Object.entries(changes)) {
      if (!key.startsWith('stock_')) continue;
      if (isSettingKey(key)) writeRequestedSetting(key, value);
      else writeRawSetting(key as SettingKey, JSON.stringify(value ?? null));
    }
    emitStockUpdated();
  });
}
