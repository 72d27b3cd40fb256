import { toast } from '@renderer/ui';
import type { DeliveryFeeConfig } from '@shared/schemas/delivery-fees';
import type { Restaurant } from '@shared/types/records';

export interface DeliveryRules extends Required<DeliveryFeeConfig> {
  pickupEnabled: boolean;
}

export type DistanceRange = DeliveryRules['ranges'][number];

export type Zone = DeliveryRules['zones'][number];

/** The district in the input fields for a new one. Staff may not have finished typing. */
export interface TypedZone {
  name: string;
  fee: number | null;
}
export const NO_ZONE: TypedZone = { name: '', fee: null };

/** The distance range in the input fields for a new one. */
export interface TypedRange {
  maxKm: number | null;
  fee: number | null;
}
export const NO_RANGE: TypedRange = { maxKm: null, fee: null };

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

/**
 * Adds a distance range with its fee. It replaces an existing range with the same maximum distance. If the distance is
 * missing, shows an error and returns nothing.
 */
export function addRange(ranges: DistanceRange[], { maxKm, fee }: TypedRange): DistanceRange[] | undefined {
  if (maxKm && maxKm > 0) return [...ranges.filter((range) => range.maxKm !== maxKm), { maxKm, fee: fee ?? 0 }];
  toast.error('Informe um limite em km válido (maior que 0)');
  return undefined;
}

export const byDistance = (ranges: DistanceRange[]): DistanceRange[] => [...ranges].sort((a, b) => a.maxKm - b.maxKm);

/**
 * Adds a district with its fee. It replaces an existing district with the same name. If the name is missing, shows an
 * error and returns nothing.
 */
export function addZone(zones: Zone[], { name, fee }: TypedZone): Zone[] | undefined {
  const bairro = name.trim();
  if (bairro) return [...zones.filter((zone) => !isSameZone(zone, bairro)), { bairro, taxa: fee ?? 0 }];
  toast.error('Informe o nome do bairro');
  return undefined;
}

/**
 * Adds the district or distance range that staff have typed, even if they haven't pressed "Adicionar". If it is
 * incomplete, shows an error and returns nothing.
 */
export function addTyped<Row, Typed extends TypedZone | TypedRange>(
  rows: Row[],
  typed: Typed,
  add: (rows: Row[], typed: Typed) => Row[] | undefined,
  missingFee: string,
): Row[] | undefined {
  const hasPlace = 'name' in typed ? typed.name.trim() !== '' : typed.maxKm !== null;
  if (!hasPlace && typed.fee === null) return rows;
  if (hasPlace && typed.fee === null) {
    toast.error(missingFee); // without a fee, these deliveries would be free
    return undefined;
  }
  return add(rows, typed);
}

export const isSameZone = ({ bairro }: Zone, other: string): boolean =>
  bairro.trim().toLowerCase() === other.trim().toLowerCase();
