import { z } from 'zod';

import { isRecord, parseJson } from '../utils/json';

const amount = z.number().nonnegative();

/** The delivery fees of the web menu, in reais. Fields that ZarnFood doesn't know are kept. */
export const deliveryFeeConfig = z.looseObject({
  mode: z.enum(['fixed', 'distance', 'neighborhood']),
  fee: amount.optional(),
  maxRadiusKm: amount.optional(),
  /** Orders of at least this amount are delivered free of charge. 0 turns this rule off. */
  freeAboveOrder: amount.optional(),
  /** The fees by distance, the shortest distance first. */
  ranges: z.array(z.looseObject({ maxKm: amount, fee: amount })).optional(),
  zones: z.array(z.looseObject({ bairro: z.string(), taxa: amount })).optional(),
});
export type DeliveryFeeConfig = z.infer<typeof deliveryFeeConfig>;

/**
 * Also reads the formats of earlier versions: the config as JSON text, either on its own or inside an object:
 * `{ value: '{"mode": ...}' }`.
 */
export const storedDeliveryFeeConfig = z.preprocess((stored) => {
  const text = isRecord(stored) && !stored.mode ? stored.value : stored;
  return typeof text === 'string' ? parseJson(text) : stored;
}, deliveryFeeConfig);
