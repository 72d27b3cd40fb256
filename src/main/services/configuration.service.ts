import { afterCommit, transaction } from '@main/db';
import { readSetting, readSettings, writeRequestedSetting, writeSetting } from '@main/db/settings';
import { Refusal } from '@main/utils/errors';
import type { Configuration, ConfigurationChanges } from '@shared/channels/ai';

import { announce } from '../events';

/** `update` changes only settings with these prefixes. Others may hold secrets or the state of services. */
const OPEN_TO_SCREENS = /^(ai|zarnzap|global)_/;

/**
 * Reads and changes the settings of the AI attendant, of WhatsApp, and of the automatic confirming and printing of
 * orders.
 */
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

function receiptPrinting(given: unknown): unknown {
  const current = readSetting('global_auto_print');
  if (current !== 'none') writeSetting('last_receipt_printing', current);
  return given === true ? readSetting('last_receipt_printing') : given;
}

/** Stores a setting that a screen has changed, and tells all screens. */
export function changeSetting(key: string, value: unknown): void {
  writeRequestedSetting(key, value);
  afterCommit(() => announce('settings:updated', { key, value }));
}

export const configurationService = new ConfigurationService();
