import type { DeliveryFeeConfig } from '../schemas/delivery-fees';
import type { DigitalMenuCoupon, DigitalMenuNotice } from '../schemas/promotions';
import type { Outcome } from '../types/outcome';
import type { Changes } from '../utils/changes';

export interface DigitalMenuChannels {
  /** `active` is false while the web menu is paused. `connected` tells whether its server answered the last request. */
  'digitalMenu:getStatus': () => { active: boolean; hasAccount: boolean; connected: boolean };
  'digitalMenu:setStatus': (status: { active: boolean }) => Outcome;
  'digitalMenu:getCoupons': () => DigitalMenuCoupon[];
  'digitalMenu:saveCoupons': (coupons: Changes<DigitalMenuCoupon[]>, only?: 'changes') => Outcome;
  'digitalMenu:getNotifications': () => DigitalMenuNotice[];
  'digitalMenu:saveNotifications': (notices: Changes<DigitalMenuNotice[]>, only?: 'changes') => Outcome;
  'digitalMenu:getDeliveryConfig': () => DeliveryFeeConfig | null;
  'digitalMenu:saveDeliveryConfig': (rules: Changes<DeliveryFeeConfig>, only?: 'changes') => Outcome;

  'license:scheduleSupport': (request: { email: string; phone: string; subject: string }) => Outcome;
  'license:updateSlug': (request: { restaurantName: string }) => Outcome<{ slug: string }>;
  /** `address` is the web menu's URL for customers. All three fields are null without a cloud account. */
  'license:getSlug': () => { slug: string | null; userId: string | null; address: string | null };
}

export interface DigitalMenuEvents {}
