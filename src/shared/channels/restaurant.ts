import type { Outcome } from '../types/outcome';
import type { Restaurant } from '../types/records';

export interface RestaurantChannels {
  'restaurant:get': () => Restaurant | undefined;
  /** What is left out keeps its value. */
  'restaurant:update': (fields: Partial<Restaurant>) => Outcome;
}

export interface RestaurantEvents {}
