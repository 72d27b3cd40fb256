import { expect, test } from 'vitest';

import { isStatusAdvance } from './status.utils';

test.each([
  ['new', 'confirmed', true],
  ['new', 'delivered', true], // steps may be skipped
  ['ready', 'delivering', true],
  ['delivering', 'cancelled', true],
  ['preparing', 'confirmed', false],
  ['confirmed', 'confirmed', false],
  ['delivered', 'cancelled', false], // a final status stays
  ['cancelled', 'delivered', false],
  ['cancelled', 'cancelled', false],
  ['new', 'pending', false], // a word from elsewhere never becomes a status
  ['pending', 'ready', false],
  ['pending', 'cancelled', true], // but whatever an order holds, it can be cancelled
  ['new', 'constructor', false],
])('order %s -> %s: %s', (current, next, allowed) => {
  expect(isStatusAdvance(current, next)).toBe(allowed);
});
