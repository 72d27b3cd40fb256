import type { Restaurant } from '@shared/types/records';
import { changesOf, withChanges } from '@shared/utils/changes';
import { expect, test } from 'vitest';

import { addRange, byDistance, readDeliveryRules } from './delivery-rules';

const restaurant = { deliveryFee: 8, deliveryRadiusKm: 0 } as Restaurant;

test('if no delivery rules are stored, the default rules contain the restaurant’s current delivery fee', () => {
  expect(readDeliveryRules(null, restaurant)).toMatchObject({
    mode: 'fixed',
    fee: 8,
    maxRadiusKm: 5,
    ranges: [{ maxKm: 3 }, { maxKm: 7 }],
  });
});

test('if the stored delivery rules have no fee, the fee is 0, and all other fields stay as they were', () => {
  const stored = { mode: 'neighborhood' as const, zones: [{ bairro: 'Centro', taxa: 4 }], horario: 'noite' };
  expect(readDeliveryRules(stored, restaurant)).toMatchObject({ ...stored, fee: 0, ranges: [] });
});

/** Adds delivery fees of R$ 1.00 to a stored one of R$ 2.00 for 5 km. Returns the list that is shown after saving. */
function listAfterAdding(...distances: number[]) {
  const stored = { ranges: [{ maxKm: 5, fee: 2 }] };
  const ranges = distances.reduce((list, maxKm) => addRange(list, { maxKm, fee: 1 })!, stored.ranges);
  const saved = withChanges(stored, changesOf(stored, { ranges })).ranges;
  return byDistance(saved).map(({ maxKm, fee }) => [maxKm, fee]);
}

test('delivery fees are listed by distance, not in the order in which they were added', () => {
  expect(listAfterAdding(7, 3)).toEqual([
    [3, 1],
    [5, 2],
    [7, 1],
  ]);
});

test('a new delivery fee replaces the old one for the same distance', () => {
  expect(listAfterAdding(5)).toEqual([[5, 1]]);
});
