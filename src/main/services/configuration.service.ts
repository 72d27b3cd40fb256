import { afterCommit, transaction } from '@main/db';
import { readSetting, readSettings, writeRequestedSetting, writeSetting } from '@main/db/settings';
import { Refusal } from '@main/utils/errors';
import type { Configuration, ConfigurationChanges } from '@shared/channels/ai';

import { announce } from '../events';

/** Other settings hold secrets and the state of services: no screen reads or writes them here. */
const OPEN_TO_SCREENS = /^(ai|zarnzap|global)_/;

/** What the settings screens and the layout's quick switches read as a whole and write key by key. */
class ConfigurationService {
  get(): Configuration {
    return { ...readSettings('ai'), ...readSettings('zarnzap'), ...readSettings('global') };
  }

  update(changes: ConfigurationChanges): void {
    transaction(() => {
      for (const [key, given] of Object.entries(changes) as [keyof Configuration, unknown][]) {
        if (!OPEN_TO_SCREENS.test(key)) throw new Refusal(`Configuração inválida: ${key}`);
        const value = typeof given === 'string' ? given.trim().replace(/^"([^"]*)"$/, '$1') : given;
        changeSetting(key, key === 'global_auto_print' ? receiptPrinting(value) : value);
      }
    });
  }
}

/** Switched off and on again, receipts print for the same orders as before. */
function receiptPrinting(given: unknown): unknown {
  const current = readSetting('global_auto_print');
  if (current !== 'none') writeSetting('last_receipt_printing', current);
  return given === true ? readSetting('last_receipt_printing') : given;
}

/** Keeps what a screen asks for, and lets every other screen know. */
export function changeSetting(key: string, value: unknown): void {
  writeRequestedSetting(key, value);
  afterCommit(() => announce('settings:updated', { key, value }));
}

export const configurationService = new ConfigurationService();
