import { freshDatabase } from '@tests/support/database';
import { beforeEach, expect, test } from 'vitest';

import { readRawSetting, readSetting, writeRawSetting, writeRequestedSetting, writeSetting } from './settings';

beforeEach(freshDatabase);

test.each([
  ['global_auto_confirm', '"true"', true],
  ['global_auto_confirm', 'true', true],
  ['global_auto_confirm', '"false"', false],
  ['global_auto_print', 'true', 'all'], // stored by an older version's switch
  ['global_auto_print', 'delivery', 'delivery'],
  ['global_auto_print', '"às vezes"', 'none'],
  ['global_delivery_print_copies', '"2"', 2],
  ['global_delivery_print_copies', '0', 1],
  ['cash_blind_mode', 'false', false],
  ['printer_mode', 'dual', 'dual'],
  ['saved_email', '12345', '12345'],
  ['cloud_unsent_changes', '{torn', {}],
  ['license_data', '{torn', undefined],
] as const)('the setting %s, stored as %s, is read as %j', (key, stored, value) => {
  writeRawSetting(key, stored);
  expect(readSetting(key)).toEqual(value);
});

test('a setting that was never stored has its default', () => {
  expect([readSetting('stock_allow_negative'), readSetting('printer_mode')]).toEqual([true, 'single']);
});

test('the printer mode is stored as plain text, and the name of the AI attendant as JSON', () => {
  writeSetting('printer_mode', 'dual');
  writeSetting('ai_bot_name', 'Zarnita');
  expect([readRawSetting('printer_mode'), readRawSetting('ai_bot_name')]).toEqual(['dual', '"Zarnita"']);
});

test.each([
  ['jwt_secret', 'meu'],
  ['global_auto_confirm', 'talvez'],
  ['global_auto_confirm', undefined],
  ['toString', 'x'],
])('a request to set the setting %s to %j is refused', (key, value) => {
  expect(() => writeRequestedSetting(key, value)).toThrow(`Configuração inválida: ${key}`);
});
