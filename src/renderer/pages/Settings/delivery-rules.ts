import type { DeliveryFeeConfig } from '@shared/schemas/delivery-fees';
import type { Restaurant } from '@shared/types/records';

/** The fees of all three modes are kept together, so that trying another mode loses none. */
export interface DeliveryRules extends Required<DeliveryFeeConfig> {
  /** Whether customers may fetch their orders themselves. */
  pickupEnabled: boolean;
}

export type DistanceRange = DeliveryRules['ranges'][number];

export const DEFAULT_RADIUS_KM = 5;

/** The stored rules or, where there are none, some that charge what the restaurant charged so far. */
export function readDeliveryRules(stored: DeliveryFeeConfig | null, restaurant: Restaurant): DeliveryRules {
  const empty = {
    pickupEnabled: true,
    fee: 0,
    maxRadiusKm: DEFAULT_RADIUS_KM,
    freeAboveOrder: 0,
    ranges: [],
    zones: [],
  };
  if (stored) return { ...empty, ...stored };
  return {
    ...empty,
    mode: 'fixed',
    fee: restaurant.deliveryFee,
    maxRadiusKm: restaurant.deliveryRadiusKm || DEFAULT_RADIUS_KM,
    ranges: [
      { maxKm: 3, fee: 5 },
      { maxKm: 7, fee: 10 },
    ],
  };
}

/** A bound has one fee: the newer one. */
export const addRange = (ranges: DistanceRange[], range: DistanceRange): DistanceRange[] => [
  ...ranges.filter(({ maxKm }) => maxKm !== range.maxKm),
  range,
];

/** The nearest first, also while the new ones aren't saved. */
export const byDistance = (ranges: DistanceRange[]): DistanceRange[] => [...ranges].sort((a, b) => a.maxKm - b.maxKm);
