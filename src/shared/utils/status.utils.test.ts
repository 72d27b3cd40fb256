import { expect, test } from 'vitest';

import { isStatusAdvance } from './status.utils';

test.each([
  ['new', 'confirmed', true],
  ['new', 'delivered', true], // an order may skip statuses
  ['ready', 'delivering', true],
  ['delivering', 'cancelled', true],
  ['preparing', 'confirmed', false],
  ['confirmed', 'confirmed', false],
  ['delivered', 'cancelled', false], // a finished order keeps its status
  ['cancelled', 'delivered', false],
  ['cancelled', 'cancelled', false],
  ['new', 'pending', false], // an unknown word never becomes an order's status
  ['pending', 'ready', false],
  ['pending', 'cancelled', true], // an order with an unknown status can still be cancelled
  ['new', 'constructor', false],
])('an order may change from "%s" to "%s": %s', (current, next, allowed) => {
  expect(isStatusAdvance(current, next)).toBe(allowed);
});
