import { expect, test } from 'vitest';

import { parseJson } from './json';

test('an address that only looks like JSON holds nobody up', () => {
  expect(parseJson(`1234567890123456"${'\\"'.repeat(300_000)}`)).toBeUndefined();
});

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
  ['{"id":57646075230348800', undefined],
])('%s keeps all its digits', (text, value) => {
  expect(parseJson(text)).toEqual(value);
});
