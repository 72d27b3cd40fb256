import { db } from '@main/db';
import { products } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { eq } from 'drizzle-orm';

import { IFOOD } from '../../marketplaces/catalogue/marketplaces';
import { ownCode } from '../../menu/external-code';
import { isOnTheMenu } from '../../menu/on-the-menu';

/**
 * Returns the dishes that have a stored iFood item id. The item itself may have been deleted on iFood's page since.
 */
export const readTiedDishes = (): Product[] =>
  db.select().from(products).where(isOnTheMenu).all().filter(IFOOD.sourceIdOf);

/** Removes the stored ids of iFood's items, so that sending these dishes again creates new items. */
export function untie(dishes: Product[]): void {
  for (const { id, externalCode } of dishes) {
    db.update(products)
      .set({ externalCode: ownCode(externalCode) ?? null })
      .where(eq(products.id, id))
      .run();
  }
}
