import type { DeliveryFeeConfig } from '../schemas/delivery-fees';
import type { Outcome } from '../types/outcome';

export interface DigitalMenuChannels {
  /** `active`: the owner hasn't paused it. `connected`: there is a web menu, and it has the restaurant's catalogue. */
  'digitalMenu:getStatus': () => { active: boolean; connected: boolean };
  'digitalMenu:setStatus': (status: { active: boolean }) => Outcome;
  'digitalMenu:getDeliveryConfig': () => DeliveryFeeConfig | null;
  'digitalMenu:saveDeliveryConfig': (config: DeliveryFeeConfig) => Outcome;

  'license:scheduleSupport': (request: { email: string; phone: string; subject: string }) => Outcome;
  'license:updateSlug': (request: { restaurantName: string }) => Outcome<{ slug: string }>;
  /** Where customers find the web menu. In its address stands the slug or, where there is none, the account's id. */
  'license:getSlug': () => { slug: string | null; userId: string | null; address: string | null };
}

export interface DigitalMenuEvents {}
