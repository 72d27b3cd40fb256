import { readInput } from '@main/utils/read-input';
import { products } from '@shared/db/schema';
import {
  type CategoryPricesChange,
  categoryPricesChange,
  type ProductsPricesChange,
  productsPricesChange,
} from '@shared/schemas/price-adjustment';
import type { Product } from '@shared/types/records';
import { eq, inArray } from 'drizzle-orm';

import { loggerService } from '../../logger.service';
import { adjustPrices } from '../../marketplaces/catalogue/prices';
import { enqueueSync } from '../../sync/sync-queue';
import { ninefood } from '../access';
import { NINEFOOD } from './payload';
import { uploadMenu } from './upload';

/** The prices are changed here; 99Food gets them with the whole menu, for which nobody waits. */

export function adjustCategoryPrices(input: CategoryPricesChange): void {
  const { categoryId, ...adjustment } = readInput(categoryPricesChange, input);
  publish(adjustPrices(eq(products.categoryId, categoryId), adjustment, NINEFOOD));
}

export function adjustProductsPrices(input: ProductsPricesChange): void {
  const { productIds, ...adjustment } = readInput(productsPricesChange, input);
  publish(adjustPrices(inArray(products.id, productIds), adjustment, NINEFOOD));
}

function publish(changed: Product[]): void {
  if (changed.length === 0 || !ninefood.isActive()) return;
  const ids = changed.map(({ id }) => id);
  uploadMenu().catch((error: unknown) => {
    loggerService.error('99Food', 'Erro ao sincronizar cardápio local com 99Food', error);
    enqueueSync('product', ids, 'upsert');
  });
}
