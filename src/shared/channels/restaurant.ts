import type { RestaurantChange } from '../schemas/restaurant';
import type { Outcome } from '../types/outcome';
import type { Restaurant } from '../types/records';

export interface RestaurantChannels {
  'restaurant:get': () => Restaurant | undefined;
  /**
   * Changes the restaurant's data. Fields that are left out stay as they are. `openingHours` contains the whole week.
   * With `only: 'changes'`, it contains only the days that have changed.
   */
  'restaurant:update': (fields: RestaurantChange, only?: 'changes') => Outcome;
}

export interface RestaurantEvents {
  'restaurant:updated': null;
}
