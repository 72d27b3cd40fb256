import { afterCommit, db, transaction } from '@main/db';
import { parseSetting, writeSetting } from '@main/db/settings';
import { Refusal } from '@main/utils/errors';
import type { Configuration } from '@shared/channels/ai';
import { settings } from '@shared/db/schema';

import { announce } from '../events';

/** Other settings hold secrets and the state of services: no screen reads or writes them here. */
const OPEN_TO_SCREENS = /^(ai|zarnzap|global)_/;

/** What the settings screens and the layout's quick switches read as a whole and write key by key. */
class ConfigurationService {
  get(): Configuration {
    const rows = db.select().from(settings).all();
    return Object.fromEntries(
      rows.filter(({ key }) => OPEN_TO_SCREENS.test(key)).map(({ key, value }) => [key, parseSetting(value)]),
    );
  }

  update(changes: Configuration): void {
    transaction(() => {
      for (const [key, given] of Object.entries(changes) as [keyof Configuration, unknown][]) {
        if (!OPEN_TO_SCREENS.test(key) || given === undefined) throw new Refusal(`Configuração inválida: ${key}`);
        const value = typeof given === 'string' ? given.trim().replace(/^"|"$/g, '') : given;
        writeSetting(key, value);
        afterCommit(() => announce('settings:updated', { key, value }));
      }
    });
  }
}

export const configurationService = new ConfigurationService();
