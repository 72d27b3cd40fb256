/*
 * All staff may read the restaurant's data, but updates keep the default access, so other devices
 * need an admin for them.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { restaurantService } from '../services/restaurant.service';
import { done } from './attempt';
import { handle } from './register';

export function registerRestaurantHandlers(): void {
  handle(IpcChannel.RESTAURANT_GET, () => restaurantService.get(), 'staff');

  handle(IpcChannel.RESTAURANT_UPDATE, (_window, fields, only) => done(() => restaurantService.update(fields, only)));
}
