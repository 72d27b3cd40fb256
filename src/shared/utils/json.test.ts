/*
 * Checks how `parseJson` treats broken JSON and integers beyond JavaScript's safe range.
 */
import { expect, test } from 'vitest';

import { parseJson } from './json';

test('parseJson returns undefined for invalid JSON, and does so quickly even if the text is very long', () => {
  expect(parseJson('{"id":57646075230348800')).toBeUndefined();
  // The text after the digits never closes, so a search for tokens would start again at each of
  // the 300,000 quotes.
  expect(parseJson(`1234567890123456"${'\\"'.repeat(300_000)}`)).toBeUndefined();
});

// 9007199254740991 is the largest safe integer, so it stays a number despite its 16 digits.
test.each([
  [
    '{"id":5764607523034880001,"next":[-5764607523034880002]}',
    { id: '5764607523034880001', next: ['-5764607523034880002'] },
  ],
  [
    '{"text":"id:5764607523034880001 \\"5764607523034880001","id":9007199254740991}',
    { text: 'id:5764607523034880001 "5764607523034880001', id: 9007199254740991 },
  ],
  ['[0.1234567890123456, 1e3]', [0.1234567890123456, 1000]],
])('parseJson returns an integer as a string only if it is too long for a JavaScript number: %s', (text, value) => {
  expect(parseJson(text)).toEqual(value);
});
