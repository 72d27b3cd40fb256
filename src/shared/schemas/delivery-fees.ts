import { z } from 'zod';

import { isRecord, parseJson } from '../utils/json';

const amount = z.number().nonnegative();

/**
 * How the web menu charges for delivery: one fee, by distance in bands, or by neighbourhood. Amounts are reais.
 * Whatever else the web menu knows about is kept with it.
 */
export const deliveryFeeConfig = z.looseObject({
  mode: z.enum(['fixed', 'distance', 'neighborhood']),
  fee: amount.optional(),
  maxRadiusKm: amount.optional(),
  /** 0 never gives free delivery. */
  freeAboveOrder: amount.optional(),
  /** In ascending order of `maxKm`. */
  ranges: z.array(z.looseObject({ maxKm: amount, fee: amount })).optional(),
  zones: z.array(z.looseObject({ bairro: z.string(), taxa: amount })).optional(),
});
export type DeliveryFeeConfig = z.infer<typeof deliveryFeeConfig>;

/** Older versions stored the rules as a text within the JSON, or as such a text under `value`. */
export const storedDeliveryFeeConfig = z.preprocess((stored) => {
  const text = isRecord(stored) && !stored.mode ? stored.value : stored;
  return typeof text === 'string' ? parseJson(text) : stored;
}, deliveryFeeConfig);
