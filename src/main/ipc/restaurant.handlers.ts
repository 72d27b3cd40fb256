import { IpcChannel } from '@shared/types/ipc.types';

import { restaurantService } from '../services/restaurant.service';
import { handle } from './register';

export function registerRestaurantHandlers(): void {
  handle(IpcChannel.RESTAURANT_GET, () => restaurantService.get(), 'staff');

  handle(IpcChannel.RESTAURANT_UPDATE, (_window, fields, only) => {
    restaurantService.update(fields, only);
    return { success: true as const };
  });
}
