/*
 * Reads and saves the restaurant's profile, and tells the rest of the program about changes.
 * `update` validates the input, then compares it with the stored row and writes it in one
 * transaction, which also covers the setting and the queued menu update. The event goes out only
 * after the commit, so listeners don't hear of a change that was rolled back.
 */
import { afterCommit, db, transaction } from '@main/db';
import { writeSetting } from '@main/db/settings';
import { announce } from '@main/events';
import { namesColumns, readInput } from '@main/utils/read-input';
import { restaurants } from '@shared/db/schema';
import { type RestaurantChange, restaurantChange } from '@shared/schemas/restaurant';
import type { Restaurant } from '@shared/types/records';
import { withChanges } from '@shared/utils/changes';
import { parseJson } from '@shared/utils/json';
import { eq } from 'drizzle-orm';

import { loggerService } from './logger.service';
import { enqueueMenuFor } from './sync/sync-queue';

/** The restaurant's profile: name, address, opening hours, fees. It is a single row. */
class RestaurantService {
  get(): Restaurant | undefined {
    return db.select().from(restaurants).limit(1).get();
  }

  /**
   * Creates the row if there is none yet. With `only`, the opening hours are merged day by day
   * into the stored ones. Without it, they are replaced as a whole.
   */
  update(fields: RestaurantChange, only?: 'changes'): void {
    loggerService.info('Restaurant', 'Atualizando dados do restaurante', fields);
    const profile = readInput(restaurantChange, fields);
    transaction(() => {
      const current = this.get();
      if (!current) db.insert(restaurants).values(profile).run();
      else if (namesColumns(profile)) {
        if (only && profile.openingHours) {
          profile.openingHours = withDays(current.openingHours, profile.openingHours);
        }
        db.update(restaurants).set(profile).where(eq(restaurants.id, current.id)).run();
      }
      // The time is stored only when `aiEnabled` goes from off to on. Saving it again while it is
      // on keeps the earlier time, which is why `current` has to be read before the update.
      if (profile.aiEnabled && !current?.aiEnabled) writeSetting('attendant_on_since', Date.now());
      enqueueMenuFor('digital_menu');
      afterCommit(() => announce('restaurant:updated', null));
    });
  }
}

/**
 * Changes only the edited days of the stored opening hours, so that edits of other days in another window aren't lost.
 */
const withDays = (stored: string, changed: string): string =>
  JSON.stringify(withChanges(parseJson(stored) ?? {}, parseJson(changed) as object));

export const restaurantService = new RestaurantService();
