import { db, transaction } from '@main/db';
import { parseSetting, readSetting, writeSetting } from '@main/db/settings';
import { Refusal } from '@main/utils/errors';
import { restaurants } from '@shared/db/schema';
import type { DeliveryFeeConfig } from '@shared/types/delivery-fees';
import { z } from 'zod';

const RULES = 'digital_menu_delivery_config';

const amount = z.number().nonnegative();

/** Whatever else the web menu knows about is kept with it. */
const deliveryFeeConfig = z.looseObject({
  mode: z.enum(['fixed', 'distance', 'neighborhood']),
  fee: amount.optional(),
  maxRadiusKm: amount.optional(),
  freeAboveOrder: amount.optional(),
  ranges: z.array(z.looseObject({ maxKm: amount, fee: amount })).optional(),
  zones: z.array(z.looseObject({ bairro: z.string(), taxa: amount })).optional(),
});

/** By what rules the web menu charges for delivery. */
class DeliveryFeesService {
  getConfig(): DeliveryFeeConfig | null {
    return deliveryFeeConfig.safeParse(unwrap(readSetting(RULES))).data ?? null;
  }

  /** The counter charges the restaurant's own fee: a fixed one is the same in both places. */
  saveConfig(given: unknown): void {
    const parsed = deliveryFeeConfig.safeParse(given);
    if (!parsed.success) throw new Refusal('Regras de entrega inválidas: confira os valores informados');
    const { mode, fee, maxRadiusKm } = parsed.data;
    transaction(() => {
      writeSetting(RULES, parsed.data);
      const own = { deliveryFee: mode === 'fixed' ? fee : undefined, deliveryRadiusKm: maxRadiusKm };
      if (own.deliveryFee !== undefined || own.deliveryRadiusKm !== undefined) db.update(restaurants).set(own).run();
    });
  }
}

/** Older versions stored the rules as a text within the JSON, or as such a text under `value`. */
function unwrap(stored: unknown): unknown {
  if (typeof stored === 'string') return parseSetting(stored);
  const { mode, value } = (stored ?? {}) as { mode?: unknown; value?: unknown };
  return !mode && typeof value === 'string' ? parseSetting(value) : stored;
}

export const deliveryFeesService = new DeliveryFeesService();
