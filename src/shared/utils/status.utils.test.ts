import { expect, test } from 'vitest';

import { isStatusAdvance } from './status.utils';

test.each([
  ['new', 'confirmed', 'allowed'],
  ['new', 'delivered', 'allowed'], // an order may skip statuses
  ['ready', 'delivering', 'allowed'],
  ['delivering', 'cancelled', 'allowed'],
  ['preparing', 'confirmed', 'refused'],
  ['confirmed', 'confirmed', 'refused'],
  ['delivered', 'cancelled', 'refused'], // a finished order keeps its status
  ['cancelled', 'delivered', 'refused'],
  ['cancelled', 'cancelled', 'refused'],
  ['new', 'pending', 'refused'], // an unknown word never becomes an order's status
  ['pending', 'ready', 'refused'],
  ['pending', 'cancelled', 'allowed'], // an order with an unknown status can still be cancelled
  ['new', 'constructor', 'refused'],
])(
  'an order’s status can only move forward, and a finished order keeps its status: "%s" to "%s" is %s',
  (current, next, result) => {
    expect(isStatusAdvance(current, next) ? 'allowed' : 'refused').toBe(result);
  },
);
