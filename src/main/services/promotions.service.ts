import { transaction } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { Refusal } from '@main/utils/errors';
import { coupon, type DigitalMenuCoupon, type DigitalMenuNotice, promotionNotice } from '@shared/schemas/promotions';
import { z } from 'zod';

import { enqueueWebMenu } from './sync/sync-queue';

/** The web menu's coupons and what it tells its customers. Each list is kept as a whole. */
class PromotionsService {
  getCoupons(): DigitalMenuCoupon[] {
    return readSetting('digital_menu_coupons') as DigitalMenuCoupon[];
  }

  saveCoupons(coupons: unknown): void {
    save('digital_menu_coupons', coupon, coupons, 'Cupons inválidos: confira os valores informados');
  }

  getNotices(): DigitalMenuNotice[] {
    return readSetting('digital_menu_notifications') as DigitalMenuNotice[];
  }

  saveNotices(notices: unknown): void {
    save('digital_menu_notifications', promotionNotice, notices, 'Notificações inválidas: confira o que foi informado');
  }
}

function save(
  key: 'digital_menu_coupons' | 'digital_menu_notifications',
  entry: z.ZodType,
  given: unknown,
  refusal: string,
): void {
  const list = z.array(entry).safeParse(given);
  if (!list.success) throw new Refusal(refusal);
  transaction(() => {
    writeSetting(key, list.data);
    enqueueWebMenu();
  });
}

export const promotionsService = new PromotionsService();
