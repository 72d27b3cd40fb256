import type { RestaurantChange } from '../schemas/restaurant';
import type { Outcome } from '../types/outcome';
import type { Restaurant } from '../types/records';

export interface RestaurantChannels {
  'restaurant:get': () => Restaurant | undefined;
  /** What is left out keeps its value; with 'changes' also a day of `openingHours`. */
  'restaurant:update': (fields: RestaurantChange, only?: 'changes') => Outcome;
}

export interface RestaurantEvents {
  'restaurant:updated': null;
}
