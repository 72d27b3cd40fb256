import type { DeliveryFeeConfig } from '../schemas/delivery-fees';
import type { Outcome } from '../types/outcome';

export interface DigitalMenuChannels {
  'digitalMenu:getStatus': () => { active: boolean };
  'digitalMenu:setStatus': (status: { active: boolean }) => Outcome;
  'digitalMenu:getDeliveryConfig': () => DeliveryFeeConfig | null;
  'digitalMenu:saveDeliveryConfig': (config: DeliveryFeeConfig) => Outcome;

  'license:scheduleSupport': (request: { email: string; phone: string; subject: string }) => Outcome;
  'license:updateSlug': (request: { restaurantName: string }) => Outcome<{ slug: string }>;
  /** What stands for the restaurant in its web menu's address: the slug or, where there is none, the account's id. */
  'license:getSlug': () => { slug: string | null; userId: string | null };
}

export interface DigitalMenuEvents {}
