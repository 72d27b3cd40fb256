import { transaction } from '@main/db';
import { readSetting } from '@main/db/settings';
import { Refusal } from '@main/utils/errors';
import { type DeliveryFeeConfig, deliveryFeeConfig } from '@shared/schemas/delivery-fees';
import { type Changes, withChanges } from '@shared/utils/changes';
import { isRecord } from '@shared/utils/json';

import { changeSetting } from './configuration.service';
import { restaurantService } from './restaurant.service';

const RULES = 'digital_menu_delivery_config';

/** Reads and stores the rules by which the web menu calculates the delivery fee. */
class DeliveryFeesService {
  getConfig(): DeliveryFeeConfig | null {
    return readSetting(RULES) ?? null;
  }

  saveConfig(rules: Changes<DeliveryFeeConfig>, only?: 'changes'): void {
    transaction(() => this.replaceConfig(only && isRecord(rules) ? withChanges(this.getConfig() ?? {}, rules) : rules));
  }

  /**
   * Replaces the delivery rules. The fixed fee and the radius are also copied to the restaurant's data, where the
   * counter's screen reads the fee.
   */
  replaceConfig(given: unknown): void {
    const parsed = deliveryFeeConfig.safeParse(given);
    if (!parsed.success) throw new Refusal('Regras de entrega inválidas: confira os valores informados');
    const { mode, fee, maxRadiusKm, ranges } = parsed.data;
    const rules = ranges ? { ...parsed.data, ranges: ranges.toSorted((a, b) => a.maxKm - b.maxKm) } : parsed.data;
    transaction(() => {
      changeSetting(RULES, rules);
      restaurantService.update({ deliveryFee: mode === 'fixed' ? fee : undefined, deliveryRadiusKm: maxRadiusKm });
    });
  }
}

export const deliveryFeesService = new DeliveryFeesService();
