import { messageOf } from '@main/utils/errors';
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
import { menuService } from '../../menu.service';
import { enqueueSync } from '../../sync/sync-queue';
import { ifood } from '../access';
import { batchUpdatePrices, batchUpdateStatus } from './batches';
import { findCategory } from './categories';
import { patchCategory } from './client';
import { availability, IFOOD } from './item-payload';

/** Changes of many products at once: made here first, then at iFood, whose answer is waited for. */

export async function updateCategoryStatus(change: { categoryId: number; active: boolean }): Promise<void> {
  const switched = menuService.updateCategoryStatus(change, IFOOD.platform);
  if (!ifood.isActive()) return;
  await orQueue('category', [change.categoryId], async () => {
    const categoryId = await findCategory(change.categoryId);
    if (categoryId) await patchCategory(categoryId, { status: availability(change.active) });
  });
  try {
    await pushProducts(switched, batchUpdateStatus);
  } catch (error) {
    loggerService.warn('IFood', `Os produtos da categoria ficam para depois: ${messageOf(error)}`);
  }
}

export async function adjustProductsStatus(change: { productIds: number[]; active: boolean }): Promise<void> {
  await pushProducts(menuService.adjustProductsStatus(change, IFOOD.platform), batchUpdateStatus);
}

export async function adjustCategoryPrices(input: CategoryPricesChange): Promise<void> {
  const { categoryId, ...adjustment } = readInput(categoryPricesChange, input);
  const changed = adjustPrices(eq(products.categoryId, categoryId), adjustment, IFOOD);
  await pushProducts(changed, batchUpdatePrices);
}

export async function adjustProductsPrices(input: ProductsPricesChange): Promise<void> {
  const { productIds, ...adjustment } = readInput(productsPricesChange, input);
  const changed = adjustPrices(inArray(products.id, productIds), adjustment, IFOOD);
  await pushProducts(changed, batchUpdatePrices);
}

const pushProducts = (changed: Product[], push: (changed: Product[]) => Promise<void>): Promise<void> =>
  orQueue(
    'product',
    changed.map(({ id }) => id),
    () => push(changed),
  );

/** iFood may be out of reach just now: the queue brings it the change later. */
async function orQueue(entityType: 'category' | 'product', ids: number[], push: () => Promise<void>): Promise<void> {
  try {
    await push();
  } catch (error) {
    enqueueSync(entityType, ids, 'upsert');
    throw error;
  }
}
