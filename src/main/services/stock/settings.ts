import { db, transaction } from '@main/db';
import { parseStored, readSettings, writeRawSetting, writeRequestedSetting } from '@main/db/settings';
import type { StockSettings } from '@shared/channels/stock';
import { settings } from '@shared/db/schema';
import { isSettingKey, type SettingKey } from '@shared/settings';
import { like } from 'drizzle-orm';

import { emitStockUpdated } from './notices';

/** All settings whose keys begin with `stock_`, including those that this version of ZarnFood doesn't know. */
export function getSettings(): StockSettings {
  const stored = db.select().from(settings).where(like(settings.key, 'stock_%')).all();
  const others = stored.map(({ key, value }) => [key, parseStored(value)]);
  return { ...Object.fromEntries(others), ...readSettings('stock') };
}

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
