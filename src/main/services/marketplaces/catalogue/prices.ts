import { db, transaction } from '@main/db';
import { products } from '@shared/db/schema';
import type { PriceAdjustment } from '@shared/schemas/price-adjustment';
import type { Product } from '@shared/types/records';
import { and, eq, type SQL } from 'drizzle-orm';

import { isOnTheMenu } from '../../menu/on-the-menu';
import { enqueueSync } from '../../sync/sync-queue';
import type { Marketplace } from './listed-menu';
import { priceAt } from './offer';

const LOWEST_PRICE = 0.01;

/** Changes what products cost, here or at one marketplace, which its own service tells. Answers them as they are now. */
export function adjustPrices(which: SQL, adjustment: PriceAdjustment, marketplace: Marketplace): Product[] {
  const { platform, priceColumn } = marketplace;
  return transaction(() => {
    const chosen = db.select().from(products).where(and(which, isOnTheMenu)).all();
    const changed = chosen.map((product) => {
      const change =
        adjustment.adjustmentType === 'equalize'
          ? { [priceColumn]: null }
          : adjustment.target === platform
            ? { [priceColumn]: adjust(priceAt(marketplace, product), adjustment) }
            : { price: adjust(product.price, adjustment) };
      return db
        .update(products)
        .set({ ...change, updatedAt: new Date().toISOString() })
        .where(eq(products.id, product.id))
        .returning()
        .get();
    });
    const ids = changed.map(({ id }) => id);
    enqueueSync('product', ids, 'upsert', { except: platform });
    return changed;
  });
}

function adjust(price: number, { adjustmentType, value = 0 }: PriceAdjustment): number {
  const adjusted = adjustmentType === 'fixed' ? price + value : price * (1 + value / 100);
  // Exactly as calculated: half a cent that the number holds as a little less goes down.
  return Math.max(LOWEST_PRICE, Math.round(adjusted * 100) / 100);
}
