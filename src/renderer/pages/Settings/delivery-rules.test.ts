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

test('the form shows stored delivery rules as they are, without adding default fees or dropping unknown fields', () => {
  const stored = { mode: 'neighborhood' as const, zones: [{ bairro: 'Centro', taxa: 4 }], horario: 'noite' };
  expect(readDeliveryRules(stored, restaurant)).toMatchObject({ ...stored, fee: 0, ranges: [] });
});

test('delivery fees are listed by distance, and a new fee replaces the old one for the same distance', () => {
  const stored = { ranges: [{ maxKm: 5, fee: 2 }] };
  const ranges = [7, 3, 5].reduce((list, maxKm) => addRange(list, { maxKm, fee: 1 }), stored.ranges);
  const shown = withChanges(stored, changesOf(stored, { ranges })).ranges;
  expect(byDistance(shown).map(({ maxKm, fee }) => [maxKm, fee])).toEqual([
    [3, 1],
    [5, 1],
    [7, 1],
  ]);
});
