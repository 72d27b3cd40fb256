import type { DeliveryFeeConfig } from '@shared/schemas/delivery-fees';
import type { Restaurant } from '@shared/types/records';

export interface DeliveryRules extends Required<DeliveryFeeConfig> {
  pickupEnabled: boolean;
}

export type DistanceRange = DeliveryRules['ranges'][number];

export const DEFAULT_RADIUS_KM = 5;

/**
 * Returns the stored delivery rules. If there are none, returns default rules with the restaurant's current delivery
 * fee.
 */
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

/** Adds a distance range with its fee. It replaces an existing range with the same maximum distance. */
export const addRange = (ranges: DistanceRange[], range: DistanceRange): DistanceRange[] => [
  ...ranges.filter(({ maxKm }) => maxKm !== range.maxKm),
  range,
];

export const byDistance = (ranges: DistanceRange[]): DistanceRange[] => [...ranges].sort((a, b) => a.maxKm - b.maxKm);
