/*
 * Checks how settings travel between their stored text and their typed value. `writeRawSetting`
 * puts in text that `writeSetting` wouldn't produce, and `readRawSetting` shows the text that it
 * does produce. Each test starts with a fresh database.
 */
import { freshDatabase } from '@tests/support/database';
import { beforeEach, expect, test } from 'vitest';

import { readRawSetting, readSetting, writeRawSetting, writeRequestedSetting, writeSetting } from './settings';

beforeEach(freshDatabase);

// `parseStored` makes a text of '"true"' and a boolean of 'true', and both must be read as true.
// '{torn' isn't JSON, yet reading it must not throw.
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
] as const)(
  'readSetting() converts the stored text, or returns the default if the text is invalid: %s with text %s gives %j',
  (key, stored, value) => {
    writeRawSetting(key, stored);
    expect(readSetting(key)).toEqual(value);
  },
);

test('a setting that was never stored has its default', () => {
  expect([readSetting('stock_allow_negative'), readSetting('printer_mode')]).toEqual([true, 'single']);
});

test('a setting is stored as JSON by default', () => {
  writeSetting('ai_bot_name', 'Rita');
  expect(readRawSetting('ai_bot_name')).toBe('"Rita"');
});

test('a setting that is declared as plain text is stored without quotes', () => {
  writeSetting('printer_mode', 'dual');
  expect(readRawSetting('printer_mode')).toBe('dual');
});

// `toString` is inherited by every JavaScript object, so a check that also looks at inherited
// properties would take it for a known key.
test.each([
  ['jwt_secret', 'meu'],
  ['global_auto_confirm', 'talvez'],
  ['global_auto_confirm', undefined],
  ['toString', 'x'],
])('a request from the user interface can’t store a protected, unknown or invalid setting: %s = %j', (key, value) => {
  expect(() => writeRequestedSetting(key, value)).toThrow(`Configuração inválida: ${key}`);
});
