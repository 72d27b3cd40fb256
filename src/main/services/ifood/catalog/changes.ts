import { db } from '@main/db';
import { readInput } from '@main/utils/read-input';
import { categories, products } from '@shared/db/schema';
import { categoryStatus, productsStatus } from '@shared/schemas/menu';
import type { PriceAdjustment } from '@shared/schemas/price-adjustment';
import type { Outcome } from '@shared/types/outcome';
import type { Product } from '@shared/types/records';
import type { SyncEntityType } from '@shared/types/values';
import { and, eq, inArray, type SQL } from 'drizzle-orm';

import { loggerService } from '../../logger.service';
import { isExchanging } from '../../marketplaces/catalogue/exchange';
import { IFOOD } from '../../marketplaces/catalogue/marketplaces';
import { priceAdjustments } from '../../marketplaces/catalogue/prices';
import { menuService } from '../../menu.service';
import { isOnTheMenu } from '../../menu/on-the-menu';
import { changesFor, settle } from '../../sync/queued-changes';
import { ensureValidToken, getIntegration, ifood } from '../access';
import { type BatchAnswer, batchUpdatePrices, batchUpdateStatus } from './batches';
import { switchCategory } from './categories';
import { availability } from './item-payload';

/** Changes of many dishes at once: made here first, then at iFood in one go, whose answer is waited for. */

export async function updateCategoryStatus(input: { categoryId: number; active: boolean }): Promise<void> {
  const { categoryId, active } = readInput(categoryStatus, input);
  menuService.updateCategoryStatus({ categoryId, active });
  const category = db.select().from(categories).where(eq(categories.id, categoryId)).get()!;
  const { name } = category;
  log(`Categoria ${name} e seus produtos atualizados localmente para active = ${active}`);
  const dishes = readDishes(eq(products.categoryId, categoryId));
  await aheadOfTheQueue(async (settleTaken) => {
    if (!(await ensureValidToken()) || !getIntegration()?.merchantId?.trim()) return;
    if (!(await switchCategory(category))) {
      loggerService.warn('IFood', `Categoria ${name} não encontrada no iFood para atualizar status.`);
      return;
    }
    settleTaken('category', [categoryId]);
    const listed = dishes.filter(IFOOD.tieOf);
    if (listed.length === 0) return;
    log(`Atualizando em lote ${listed.length} itens da categoria para status = ${availability(active)}.`);
    settleTaken('product', idsOf((await batchUpdateStatus(listed)).taken));
  });
}

export function adjustProductsStatus(input: { productIds: number[]; active: boolean }): Promise<Outcome> {
  const { productIds, active } = readInput(productsStatus, input);
  menuService.adjustProductsStatus({ productIds, active });
  log(`Disponibilidade de ${productIds.length} produtos atualizada localmente para active = ${active}`);
  return push(inArray(products.id, productIds), batchUpdateStatus);
}

export const { adjustCategoryPrices, adjustProductsPrices } = priceAdjustments(IFOOD, pushPrices);

function pushPrices(which: SQL, { target, adjustmentType }: PriceAdjustment): Promise<Outcome> {
  const count = readDishes(which).length;
  log(`Preços reajustados localmente para ${count} produtos. Alvo: ${target || 'general'}, Tipo: ${adjustmentType}`);
  return push(which, batchUpdatePrices);
}

async function push(which: SQL, batch: (dishes: Product[]) => Promise<BatchAnswer>): Promise<Outcome> {
  // Whoever has left iFood has nobody there to tell.
  if (ifood.isGivenUp()) return { success: true };
  const dishes = readDishes(which);
  return aheadOfTheQueue(async (settleTaken) => {
    const { taken, ...answer } = await batch(dishes);
    settleTaken('product', idsOf(taken));
    return answer;
  });
}

/**
 * Sends what was changed just now, without a wait between. What iFood doesn't take stays in the queue, as does what had
 * been waiting there with another change, or what an upload of the menu may still send as it was before.
 */
function aheadOfTheQueue<Result>(
  send: (settleTaken: (type: SyncEntityType, taken: number[]) => void) => Promise<Result>,
): Promise<Result> {
  const ours = isExchanging('ifood') ? [] : changesFor('ifood').filter(({ version }) => version === 1);
  return send((type, taken) =>
    settle(ours.filter(({ entityType, entityId }) => entityType === type && taken.includes(entityId))),
  );
}

const readDishes = (which: SQL): Product[] => db.select().from(products).where(and(which, isOnTheMenu)).all();

const idsOf = (dishes: Product[]): number[] => dishes.map(({ id }) => id);

const log = (text: string): void => loggerService.info('IFood', text);
