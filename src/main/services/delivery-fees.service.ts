import { db, transaction } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { Refusal } from '@main/utils/errors';
import { restaurants } from '@shared/db/schema';
import { type DeliveryFeeConfig, deliveryFeeConfig } from '@shared/schemas/delivery-fees';

import { enqueueWebMenu } from './sync/sync-queue';

const RULES = 'digital_menu_delivery_config';

/** By what rules the web menu charges for delivery. */
class DeliveryFeesService {
  getConfig(): DeliveryFeeConfig | null {
    return readSetting(RULES) ?? null;
  }

  /** The counter charges the restaurant's own fee: a fixed one is the same in both places. */
  saveConfig(given: unknown): void {
    const parsed = deliveryFeeConfig.safeParse(given);
    if (!parsed.success) throw new Refusal('Regras de entrega inválidas: confira os valores informados');
    const { mode, fee, maxRadiusKm } = parsed.data;
    transaction(() => {
      writeSetting(RULES, parsed.data);
      const own = { deliveryFee: mode === 'fixed' ? fee : undefined, deliveryRadiusKm: maxRadiusKm };
      enqueueWebMenu();
      if (own.deliveryFee !== undefined || own.deliveryRadiusKm !== undefined) db.update(restaurants).set(own).run();
    });
  }
}

export const deliveryFeesService = new DeliveryFeesService();
