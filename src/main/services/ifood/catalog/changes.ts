/*
 * Applies staff's changes of status and price to ZarnFood's own menu first, and then passes them
 * on to iFood. The dishes are read from the database again after the local write, so the batches
 * get rows with the new values. A category's status goes out ahead of that of its dishes, while
 * changes to chosen products go straight to a batch.
 */
import { db } from '@main/db';
import { readInput } from '@main/utils/read-input';
import { categories, products } from '@shared/db/schema';
import { categoryStatus, productsStatus } from '@shared/schemas/menu';
import type { PriceAdjustment } from '@shared/schemas/price-adjustment';
import type { Outcome } from '@shared/types/outcome';
import type { Product } from '@shared/types/records';
import { and, eq, inArray, type SQL } from 'drizzle-orm';

import { loggerService } from '../../logger.service';
import { IFOOD } from '../../marketplaces/catalogue/marketplaces';
import { priceAt } from '../../marketplaces/catalogue/offer';
import { priceAdjustments } from '../../marketplaces/catalogue/prices';
import { menuService } from '../../menu.service';
import { isOnTheMenu } from '../../menu/on-the-menu';
import { ensureValidToken, getIntegration, ifood } from '../access';
import { batchUpdatePrices, batchUpdateStatus } from './batches';
import { switchCategory } from './categories';
import { availability } from './client';

export async function updateCategoryStatus(input: { categoryId: number; active: boolean }): Promise<void> {
  const { categoryId, active } = readInput(categoryStatus, input);
  menuService.updateCategoryStatus({ categoryId, active });
  // Read after the local write, because `switchCategory` sends the `active` of this row and later
  // compares it with the stored one.
  const category = db.select().from(categories).where(eq(categories.id, categoryId)).get()!;
  const { name } = category;
  log(`Categoria ${name} e seus produtos atualizados localmente para active = ${active}`);
  // Without a valid token or a merchant id, the local change stands and the call ends without an
  // error.
  if (!(await ensureValidToken()) || !getIntegration()?.merchantId?.trim()) return;
  // False also stands for a category without dishes. In that case, as when iFood refuses the
  // change and this throws, no dish status is sent.
  if (!(await switchCategory(category))) {
    loggerService.warn('IFood', `Categoria ${name} não encontrada no iFood para atualizar status.`);
    return;
  }
  // Dishes without an id at iFood are left out.
  const listed = readDishes(eq(products.categoryId, categoryId)).filter(IFOOD.sourceIdOf);
  if (listed.length === 0) return;
  log(`Atualizando em lote ${listed.length} itens da categoria para status = ${availability(active)}.`);
  await batchUpdateStatus(listed);
}

export function adjustProductsStatus(input: { productIds: number[]; active: boolean }): Promise<Outcome> {
  const { productIds, active } = readInput(productsStatus, input);
  menuService.adjustProductsStatus({ productIds, active });
  log(`Disponibilidade de ${productIds.length} produtos atualizada localmente para active = ${active}`);
  return push(inArray(products.id, productIds), batchUpdateStatus);
}

/**
 * `pushPrices` must stay a hoisted function declaration, since this line uses it while the module
 * loads.
 */
export const { adjustCategoryPrices, adjustProductsPrices } = priceAdjustments(IFOOD, pushPrices);

/** Sends iFood only the prices that have changed, because sending an unchanged price would end the dish's discount. */
function pushPrices(before: Product[], { target, adjustmentType }: PriceAdjustment): Promise<Outcome> {
  const count = before.length;
  log(`Preços reajustados localmente para ${count} produtos. Alvo: ${target || 'general'}, Tipo: ${adjustmentType}`);
  // `before` holds the dishes as they were before the adjustment. If a dish cost 20 at iFood and
  // now costs 22, it is sent; if it still costs 20, `isChanged` drops it.
  const former = new Map(before.map((dish) => [dish.id, priceAt(IFOOD, dish)]));
  const isChanged = (dish: Product) => priceAt(IFOOD, dish) !== former.get(dish.id);
  return push(inArray(products.id, [...former.keys()]), (dishes) => batchUpdatePrices(dishes.filter(isChanged)));
}

/** Reads the dishes as they are now and sends them as one batch. Nothing is sent once staff have disconnected iFood. */
const push = async (which: SQL, batch: (dishes: Product[]) => Promise<Outcome>): Promise<Outcome> =>
  ifood.isGivenUp() ? { success: true } : batch(readDishes(which));

const readDishes = (which: SQL): Product[] => db.select().from(products).where(and(which, isOnTheMenu)).all();

const log = (text: string): void => loggerService.info('IFood', text);
