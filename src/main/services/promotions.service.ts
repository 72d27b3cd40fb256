/*
 * Reads and saves the web menu's coupons and notices, which are kept as two settings. Both save
 * methods end in `save`, which checks the whole list before it writes anything and then queues an
 * update of the menu. With `changes`, the given entries are first merged into the stored list;
 * without it, the given list replaces the stored one.
 */
import { transaction } from '@main/db';
import { readSetting } from '@main/db/settings';
import { Refusal } from '@main/utils/errors';
import { coupon, type DigitalMenuCoupon, type DigitalMenuNotice, promotionNotice } from '@shared/schemas/promotions';
import { type Changes, withEntries } from '@shared/utils/changes';
import { type JsonRecord, recordsOf } from '@shared/utils/json';
import { z } from 'zod';

import { changeSetting } from './configuration.service';
import { enqueueMenuFor } from './sync/sync-queue';

/** The web menu's coupons, and the notices that it shows to customers. */
class PromotionsService {
  getCoupons(): DigitalMenuCoupon[] {
    return readSetting('digital_menu_coupons') as DigitalMenuCoupon[];
  }

  saveCoupons(coupons: Changes<DigitalMenuCoupon[]>, only?: 'changes'): void {
    const refusal = 'Cupons inválidos: confira os valores informados';
    const list = only ? withThem(this.getCoupons(), coupons) : coupons;
    save('digital_menu_coupons', coupon, list, refusal);
  }

  getNotices(): DigitalMenuNotice[] {
    return readSetting('digital_menu_notifications') as DigitalMenuNotice[];
  }

  saveNotices(notices: Changes<DigitalMenuNotice[]>, only?: 'changes'): void {
    const refusal = 'Notificações inválidas: confira o que foi informado';
    // Merging can put a new notice anywhere in the list, so it is sorted again. A complete list
    // keeps the order it came in.
    const list = only ? newestFirst(withThem(this.getNotices(), notices)) : notices;
    save('digital_menu_notifications', promotionNotice, list, refusal);
  }
}

const withThem = (stored: object[], changes: object[]) => withEntries(recordsOf(stored), recordsOf(changes));

/**
 * The dates are compared as text, which matches their order in time as long as they share a format
 * such as 2026-01-31.
 */
const newestFirst = (notices: JsonRecord[]) =>
  notices.toSorted((a, b) => String(b.createdAt).localeCompare(String(a.createdAt)));

function save(
  key: 'digital_menu_coupons' | 'digital_menu_notifications',
  entry: z.ZodType,
  given: unknown,
  refusal: string,
): void {
  const list = z.array(entry).safeParse(given);
  // One invalid entry refuses the whole list, and the stored one stays unchanged.
  if (!list.success) throw new Refusal(refusal);
  // One transaction covers both steps, so that the changed setting and the queued menu update
  // belong together.
  transaction(() => {
    changeSetting(key, list.data);
    enqueueMenuFor('digital_menu');
  });
}

export const promotionsService = new PromotionsService();
