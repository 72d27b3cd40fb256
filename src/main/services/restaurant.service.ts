import { db, transaction } from '@main/db';
import { namesColumns, readInput } from '@main/utils/read-input';
import { restaurants } from '@shared/db/schema';
import { type RestaurantChange, restaurantChange } from '@shared/schemas/restaurant';
import type { Restaurant } from '@shared/types/records';
import { eq } from 'drizzle-orm';

import { loggerService } from './logger.service';
import { enqueueWebMenu } from './sync/sync-queue';

/** The restaurant's profile: the one row that every screen reads. */
class RestaurantService {
  get(): Restaurant | undefined {
    return db.select().from(restaurants).limit(1).get();
  }

  update(fields: RestaurantChange): void {
    loggerService.info('Restaurant', 'Atualizando dados do restaurante', fields);
    const profile = readInput(restaurantChange, fields);
    transaction(() => {
      const current = this.get();
      if (!current) db.insert(restaurants).values(profile).run();
      else if (namesColumns(profile)) {
        db.update(restaurants).set(profile).where(eq(restaurants.id, current.id)).run();
      }
      enqueueWebMenu();
    });
  }
}

export const restaurantService = new RestaurantService();
