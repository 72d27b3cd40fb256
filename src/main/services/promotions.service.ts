import { transaction } from '@main/db';
import { readSetting } from '@main/db/settings';
import { Refusal } from '@main/utils/errors';
import { coupon, type DigitalMenuCoupon, type DigitalMenuNotice, promotionNotice } from '@shared/schemas/promotions';
import { type EntryChange, withEntries } from '@shared/utils/changes';
import { type JsonRecord, recordsOf } from '@shared/utils/json';
import { z } from 'zod';

import { changeSetting } from './configuration.service';
import { enqueueMenuFor } from './sync/sync-queue';

/** The web menu's coupons and what it tells its customers. Both lists change by entry. */
class PromotionsService {
  getCoupons(): DigitalMenuCoupon[] {
    return readSetting('digital_menu_coupons') as DigitalMenuCoupon[];
  }

  saveCoupons(changes: EntryChange<DigitalMenuCoupon>[]): void {
    save('digital_menu_coupons', coupon, changes, 'Cupons inválidos: confira os valores informados');
  }

  getNotices(): DigitalMenuNotice[] {
    return readSetting('digital_menu_notifications') as DigitalMenuNotice[];
  }

  saveNotices(changes: EntryChange<DigitalMenuNotice>[]): void {
    const refusal = 'Notificações inválidas: confira o que foi informado';
    save('digital_menu_notifications', promotionNotice, changes, refusal);
  }
}

/** Customers read the latest first. */
const newestFirst = (notices: JsonRecord[]) =>
  notices.toSorted((a, b) => String(b.createdAt).localeCompare(String(a.createdAt)));

function save(
  key: 'digital_menu_coupons' | 'digital_menu_notifications',
  entry: z.ZodType,
  changes: unknown,
  refusal: string,
): void {
  if (!Array.isArray(changes)) throw new Refusal(refusal);
  transaction(() => {
    const changed = withEntries(recordsOf(readSetting(key)), recordsOf(changes));
    const list = z.array(entry).safeParse(key === 'digital_menu_notifications' ? newestFirst(changed) : changed);
    if (!list.success) throw new Refusal(refusal);
    changeSetting(key, list.data);
    enqueueMenuFor('digital_menu');
  });
}

export const promotionsService = new PromotionsService();
