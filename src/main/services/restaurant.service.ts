import { afterCommit, db } from '@main/db';
import { Refusal } from '@main/utils/errors';
import { restaurants } from '@shared/db/schema';
import type { Restaurant } from '@shared/types/records';
import { type Column, eq, getTableColumns } from 'drizzle-orm';

import { digitalMenuSyncService } from './digital-menu-sync.service';
import { loggerService } from './logger.service';

const { id: _id, ...PROFILE } = getTableColumns(restaurants);

/** The restaurant's profile: the one row that every screen reads. */
class RestaurantService {
  get(): Restaurant | undefined {
    return db.select().from(restaurants).limit(1).get();
  }

  update(fields: Partial<Restaurant>): void {
    loggerService.info('Restaurant', 'Atualizando dados do restaurante', fields);
    const profile = readProfile(fields);
    const current = this.get();
    if (!current) db.insert(restaurants).values(profile).run();
    else if (Object.keys(profile).length > 0) {
      db.update(restaurants).set(profile).where(eq(restaurants.id, current.id)).run();
    }
    afterCommit(() => digitalMenuSyncService.triggerCatalogSync());
  }
}

/** Keeps what the profile has a column for. It may come from a browser on the network, so its values are checked. */
function readProfile(fields: Partial<Restaurant>): Partial<Restaurant> {
  const known = Object.entries(fields ?? {}).filter(([name, value]) => name in PROFILE && value !== undefined);
  for (const [name, value] of known) {
    if (!fits(value, PROFILE[name as keyof typeof PROFILE])) throw new Refusal(`Valor inválido para o campo ${name}`);
  }
  return Object.fromEntries(known);
}

function fits(value: unknown, column: Column): boolean {
  if (value === null) return !column.notNull;
  if (typeof value === 'number') return column.dataType === 'number' && Number.isFinite(value) && value >= 0;
  return typeof value === column.dataType;
}

export const restaurantService = new RestaurantService();
