import { db } from '@main/db';
import { reader } from '@main/db/reader';
import type { ReplenishmentSuggestion, StockChannels } from '@shared/channels/stock';
import { products, productSuppliers, stockMovements, suppliers } from '@shared/db/schema';
import type { StockPeriod } from '@shared/schemas/stock';
import type { Product } from '@shared/types/records';
import { roundQuantity } from '@shared/utils/stock';
import { and, asc, desc, eq, not } from 'drizzle-orm';

import { isWithin } from '../finance/period';
import { consumedQuantity, isConsumption } from './consumption';
import { isMadeToOrder } from './made-to-order';
import { analysedPeriod } from './period';

/** For how many days the present stock and the suggested purchase should last together. */
const COVERED_DAYS = 15;
/** The stock to aim for if a product has neither a minimum nor a maximum. */
const TARGET_WITHOUT_LIMITS = 10;

type Need = Pick<ReplenishmentSuggestion, 'suggestedQuantity' | 'maxStock' | 'avgDailySales'>;

export async function getReplenishmentSuggestions({
  mode,
  ...period
}: Parameters<StockChannels['stock:replenishment']>[0]): Promise<ReplenishmentSuggestion[]> {
  const needOf = mode === 'minimo' ? needByMinimum : await needBySales(period);
  const sources = readPreferredSuppliers();
  return db
    .select()
    .from(products)
    .where(and(eq(products.manageStock, true), not(isMadeToOrder)))
    .orderBy(asc(products.id))
    .all()
    .flatMap((product) => {
      const need = needOf(product);
      if (!need) return [];
      const source = sources.get(product.id);
      return {
        productId: product.id,
        productName: product.name,
        currentStock: product.stockQuantity,
        stockUnit: product.stockUnit,
        minStock: product.minStockThreshold,
        ...need,
        preferredSupplier: source?.supplier ?? null,
        unitCost: source?.unitCost || product.costPrice,
      };
    });
}

function needByMinimum({ stockQuantity, minStockThreshold, maxStockThreshold }: Product): Need | undefined {
  if (stockQuantity > minStockThreshold) return undefined;
  const target = maxStockThreshold || 2 * minStockThreshold || TARGET_WITHOUT_LIMITS;
  return { maxStock: maxStockThreshold, suggestedQuantity: Math.max(0, roundQuantity(target - stockQuantity)) };
}

async function needBySales(request: StockPeriod): Promise<(product: Product) => Need | undefined> {
  const { days, ...period } = analysedPeriod(request);
  const used = await reader
    .select({ productId: stockMovements.productId, quantity: consumedQuantity })
    .from(stockMovements)
    .where(and(isWithin(period, stockMovements.createdAt), isConsumption))
    .groupBy(stockMovements.productId);
  const quantities = new Map(used.map(({ productId, quantity }) => [productId, quantity]));
  return ({ id, stockQuantity }) => {
    const avgDailySales = (quantities.get(id) ?? 0) / days;
    const missing = roundQuantity(avgDailySales * COVERED_DAYS - stockQuantity);
    return missing > 0 ? { avgDailySales, suggestedQuantity: Math.ceil(missing) } : undefined;
  };
}

const readPreferredSuppliers = () =>
  new Map(
    db
      .select({ productId: productSuppliers.productId, unitCost: productSuppliers.unitCost, supplier: suppliers })
      .from(productSuppliers)
      .innerJoin(suppliers, eq(suppliers.id, productSuppliers.supplierId))
      .where(eq(productSuppliers.isPreferred, true))
      .orderBy(desc(productSuppliers.id))
      .all()
      .map((source) => [source.productId, source]),
  );
