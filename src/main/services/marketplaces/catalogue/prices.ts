/*
 * Changes the prices of a category or of a list of products by a fixed amount, by a percentage, or
 * back to the general price. Both entry points turn their input into an SQL condition and share
 * one transaction for the update. After it, `onStored` gets the products as they were before the
 * change, and its result goes back to the caller.
 */
import { db, transaction } from '@main/db';
import { readInput } from '@main/utils/read-input';
import { products } from '@shared/db/schema';
import {
  type CategoryPricesChange,
  categoryPricesChange,
  type PriceAdjustment,
  type ProductsPricesChange,
  productsPricesChange,
} from '@shared/schemas/price-adjustment';
import type { Product } from '@shared/types/records';
import { and, eq, inArray, type SQL } from 'drizzle-orm';

import { isOnTheMenu } from '../../menu/on-the-menu';
import { enqueueChanged } from '../../sync/sync-queue';
import type { Marketplace } from './listed-menu';
import { priceAt } from './offer';

const LOWEST_PRICE = 0.01;

export function priceAdjustments<Result>(
  marketplace: Marketplace,
  onStored: (before: Product[], adjustment: PriceAdjustment) => Result,
) {
  const adjustAll = (which: SQL, adjustment: PriceAdjustment): Result =>
    onStored(adjustPrices(which, adjustment, marketplace), adjustment);
  return {
    adjustCategoryPrices: (input: CategoryPricesChange): Result => {
      const { categoryId, ...adjustment } = readInput(categoryPricesChange, input);
      return adjustAll(eq(products.categoryId, categoryId), adjustment);
    },

    adjustProductsPrices: (input: ProductsPricesChange): Result => {
      const { productIds, ...adjustment } = readInput(productsPricesChange, input);
      return adjustAll(inArray(products.id, productIds), adjustment);
    },
  };
}

/**
 * Returns the rows read before the updates, so they still hold the old prices.
 */
function adjustPrices(which: SQL, adjustment: PriceAdjustment, marketplace: Marketplace): Product[] {
  const { platform, priceColumn } = marketplace;
  return transaction(() => {
    const chosen = db.select().from(products).where(and(which, isOnTheMenu)).all();
    for (const product of chosen) {
      // `equalize` clears the marketplace's own price, so that `priceAt` falls back to the general
      // one. An adjustment for this marketplace starts from the price in force there: general 50,
      // own 55, plus 10% stores 60.5 as its own price.
      const change =
        adjustment.adjustmentType === 'equalize'
          ? { [priceColumn]: null }
          : adjustment.target === platform
            ? { [priceColumn]: adjust(priceAt(marketplace, product), adjustment) }
            : { price: adjust(product.price, adjustment) };
      db.update(products)
        .set({ ...change, updatedAt: new Date().toISOString() })
        .where(eq(products.id, product.id))
        .run();
    }
    enqueueChanged(chosen, { urgency: 'now' });
    return chosen;
  });
}

function adjust(price: number, { adjustmentType, value = 0 }: PriceAdjustment): number {
  // Example: 19.99 plus 10% is 21.989 and becomes 21.99. 3 with a fixed -5 would be -2 and becomes
  // 0.01.
  const adjusted = adjustmentType === 'fixed' ? price + value : price * (1 + value / 100);
  return Math.max(LOWEST_PRICE, Math.round(adjusted * 100) / 100);
}
