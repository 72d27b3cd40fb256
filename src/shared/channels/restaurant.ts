import type { RestaurantChange } from '../schemas/restaurant';
import type { Outcome } from '../types/outcome';
import type { Restaurant } from '../types/records';

export interface RestaurantChannels {
  'restaurant:get': () => Restaurant | undefined;
  /** Missing fields stay as they are. With `only: 'changes'`, `openingHours` contains only the changed days. */
  'restaurant:update': (fields: RestaurantChange, only?: 'changes') => Outcome;
}

export interface RestaurantEvents {
  'restaurant:updated': null;
}
