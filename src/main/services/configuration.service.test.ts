/*
 * Checks that the configuration service guards, cleans and announces settings, with a fresh
 * database for each test. The tests write through `update`, then look at the outcome through
 * `get`, `readSetting` or the recorded announcements.
 */
import { readSetting, writeRawSetting, writeSetting } from '@main/db/settings';
import { recordAnnouncements } from '@tests/support/announcements';
import { freshDatabase } from '@tests/support/database';
import { beforeEach, expect, test } from 'vitest';

import { configurationService } from './configuration.service';

beforeEach(freshDatabase);

test('screens can read the settings of printing and of the AI attendant, but not the cloud account’s token', () => {
  writeSetting('license_data', { token: 'secreto' });
  writeRawSetting('ai_bot_description', 'Texto antigo, sem JSON');
  // The spaces and the surrounding quotes are stripped before the name is stored, so it reads back
  // as plain Zarnita.
  configurationService.update({ global_auto_print: 'delivery', ai_bot_name: ' "Zarnita" ' });

  expect(configurationService.get()).toMatchObject({
    global_auto_print: 'delivery',
    ai_bot_name: 'Zarnita',
    ai_bot_description: 'Texto antigo, sem JSON',
  });
  expect(configurationService.get()).not.toHaveProperty('license_data');
});

test('each changed setting is sent to all screens', () => {
  const announced = recordAnnouncements();
  configurationService.update({ global_auto_print: 'delivery', ai_bot_name: 'Zarnita' });
  expect(announced.map(({ payload }) => payload)).toEqual([
    { key: 'global_auto_print', value: 'delivery' },
    { key: 'ai_bot_name', value: 'Zarnita' },
  ]);
});

test('if receipts are printed only for deliveries, this is still so after printing is switched off and on again', () => {
  // `false` must read back as 'none': only then does the final `true` leave the remembered
  // 'delivery' untouched and bring it back.
  for (const change of ['delivery', false, true] as const) configurationService.update({ global_auto_print: change });
  expect(readSetting('global_auto_print')).toBe('delivery');
});

test('if a screen sends several changed settings and one of them is protected, none is stored', () => {
  const announced = recordAnnouncements();
  // The permitted key comes first, so it is already written when `license_data` is refused. Only
  // the rollback returns it to 'none'.
  const changes = { global_auto_print: 'all', license_data: { token: 'meu' } } as const;
  expect(() => configurationService.update(changes)).toThrow('license_data');
  expect([readSetting('global_auto_print'), readSetting('license_data')]).toEqual(['none', undefined]);
  expect(announced).toEqual([]);
});
