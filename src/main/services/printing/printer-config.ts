import { readRawSetting } from '@main/db/settings';
import { Refusal } from '@main/utils/errors';
import type { PrinterConfig } from '@shared/schemas/printer';

import { changeSetting } from '../configuration.service';
import type { Paper } from './escpos';

/**
 * What a printer is used for. In a restaurant with only one printer, the main printer also prints the kitchen tickets.
 */
export type PrinterRole = 'main' | 'kitchen';

const SETTING_KEYS = { main: 'printer_config', kitchen: 'printer_kitchen_config' } as const;

/** The most blank lines before the cut: a typing error in the settings must not use up the whole paper roll. */
const MOST_LINES_TO_SKIP = 100;

/** The stored settings of a printer, or null if it was never set up. Throws if they can't be parsed. */
export function readPrinterConfig(role: PrinterRole): PrinterConfig | null {
  const stored = readRawSetting(SETTING_KEYS[role]);
  const config: unknown = stored === undefined ? null : JSON.parse(stored);
  if (typeof config !== 'object') throw new Refusal('A configuração da impressora está danificada. Chame o suporte.');
  return config;
}

export function changePrinterConfig(role: PrinterRole, changes?: PrinterConfig): void {
  changeSetting(SETTING_KEYS[role], { ...readPrinterConfig(role), ...changes });
}

/** The paper format of a printer. The default is paper of 80 mm, which holds 42 characters in a line. */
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
