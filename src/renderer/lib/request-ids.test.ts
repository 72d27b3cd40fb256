import { expect, test } from 'vitest';

import { requestIds } from './request-ids';

test('a request that is repeated unchanged keeps its id, and a changed request gets a new id', () => {
  const idOf = requestIds();
  const first = idOf({ table: 5, total: 40 });
  expect(idOf({ table: 5, total: 40 })).toBe(first);
  expect(idOf({ table: 5, total: 50 })).not.toBe(first);
});
