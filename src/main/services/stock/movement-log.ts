import { reader } from '@main/db/reader';
import { readInput } from '@main/utils/read-input';
import type { MovementLog } from '@shared/channels/stock';
import { products, stockMovements } from '@shared/db/schema';
import { recordId } from '@shared/schemas/fields';
import { type MovementFilters, movementFilters, type StockPeriod, stockPeriod } from '@shared/schemas/stock';
import type { StockMovement } from '@shared/types/records';
import { and, count, desc, eq, getTableColumns } from 'drizzle-orm';

import { isWithin } from '../finance/period';
import { between } from './period';

/** One bound alone is no period. */
const isBooked = (start: string | undefined, end: string | undefined) =>
  start && end ? isWithin(between(start, end), stockMovements.createdAt) : undefined;

export async function getAllMovements(filters?: MovementFilters): Promise<MovementLog> {
  const { productId, type, createdBy, startDate, endDate, page, limit } = readInput(movementFilters, filters);
  const isListed = and(
    productId ? eq(stockMovements.productId, productId) : undefined,
    type ? eq(stockMovements.type, type) : undefined,
    createdBy ? eq(stockMovements.createdBy, createdBy) : undefined,
    isBooked(startDate, endDate),
  );
  const [movements, [counted]] = await Promise.all([
    reader
      .select({
        ...getTableColumns(stockMovements),
        productName: products.name,
        productUnit: products.stockUnit,
      })
      .from(stockMovements)
      .innerJoin(products, eq(products.id, stockMovements.productId))
      .where(isListed)
      .orderBy(desc(stockMovements.id))
      .limit(limit)
      .offset((page - 1) * limit),
    reader.select({ total: count() }).from(stockMovements).where(isListed),
  ]);
  return { movements, total: counted!.total, page, limit };
}

export async function getProductMovements(productId: number, dateRange?: StockPeriod): Promise<StockMovement[]> {
  const { start, end } = readInput(stockPeriod, dateRange);
  return reader
    .select()
    .from(stockMovements)
    .where(and(eq(stockMovements.productId, readInput(recordId, productId)), isBooked(start, end)))
    .orderBy(desc(stockMovements.id));
}
