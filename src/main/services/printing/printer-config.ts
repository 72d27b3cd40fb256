import { readRawSetting } from '@main/db/settings';
import { Refusal } from '@main/utils/errors';
import type { PrinterConfig } from '@shared/schemas/printer';

import { changeSetting } from '../configuration.service';
import type { Paper } from './escpos';

/** What a printer is for: in a restaurant with one, it is the main one. */
export type PrinterRole = 'main' | 'kitchen';

const SETTING_KEYS = { main: 'printer_config', kitchen: 'printer_kitchen_config' } as const;

/** A roll has some 30 m: a slip of the finger must not run it through. */
const MOST_LINES_TO_SKIP = 100;

/** Null when the printer was never set up. Fails when what is stored can't be read. */
export function readPrinterConfig(role: PrinterRole): PrinterConfig | null {
  const stored = readRawSetting(SETTING_KEYS[role]);
  const config: unknown = stored === undefined ? null : JSON.parse(stored);
  if (typeof config !== 'object') throw new Refusal('A configuração da impressora está ilegível.');
  return config;
}

/** Kept as it comes: whoever prints or connects reads of it what fits. */
export function changePrinterConfig(role: PrinterRole, changes?: PrinterConfig): void {
  changeSetting(SETTING_KEYS[role], { ...readPrinterConfig(role), ...changes });
}

/** Paper that nobody described is 80 mm wide. */
export function readPaper(role: PrinterRole): Paper {
  const { width, linesToSkip } = readConfigOrNothing(role);
  const lines = Number.parseInt(String(linesToSkip), 10);
  return { columns: Number(width) === 58 ? 32 : 42, linesToSkip: lines >= 0 ? Math.min(lines, MOST_LINES_TO_SKIP) : 3 };
}

function readConfigOrNothing(role: PrinterRole): PrinterConfig {
  try {
    return readPrinterConfig(role) ?? {};
  } catch {
    return {};
  }
}
