import { reader } from '@main/db/reader';
import { slicesOf } from '@main/db/slices';
import { readInput } from '@main/utils/read-input';
import type { ListedMovement, MovementLog } from '@shared/channels/stock';
import { products, stockMovements } from '@shared/db/schema';
import { recordId } from '@shared/schemas/fields';
import { type MovementFilters, movementFilters, type StockPeriod, stockPeriod } from '@shared/schemas/stock';
import type { StockMovement } from '@shared/types/records';
import { and, count, desc, eq, getTableColumns, type SQL } from 'drizzle-orm';
import type { z } from 'zod';

import { isWithin } from '../finance/period';
import { between } from './period';

const isBookedBetween = (start: string | undefined, end: string | undefined) =>
  start && end ? isWithin(between(start, end), stockMovements.createdAt) : undefined;

const isListed = ({ productId, type, createdBy, startDate, endDate }: z.output<typeof movementFilters>) =>
  and(
    productId ? eq(stockMovements.productId, productId) : undefined,
    type ? eq(stockMovements.type, type) : undefined,
    createdBy ? eq(stockMovements.createdBy, createdBy) : undefined,
    isBookedBetween(startDate, endDate),
  );

const readMovements = (condition: SQL | undefined) =>
  reader
    .select({
      ...getTableColumns(stockMovements),
      productName: products.name,
      productUnit: products.stockUnit,
    })
    .from(stockMovements)
    .innerJoin(products, eq(products.id, stockMovements.productId))
    .where(condition)
    .orderBy(desc(stockMovements.id));

export async function getAllMovements(filters?: MovementFilters): Promise<MovementLog> {
  const request = readInput(movementFilters, filters);
  const { page, limit } = request;
  const [movements, [counted]] = await Promise.all([
    readMovements(isListed(request))
      .limit(limit)
      .offset((page - 1) * limit),
    reader.select({ total: count() }).from(stockMovements).where(isListed(request)),
  ]);
  return { movements, total: counted!.total, page, limit };
}

/**
 * Yields the movements that match the filters, one slice at a time, because years of movements are too many for one
 * query.
 */
export async function* walkMovements(filters?: MovementFilters): AsyncGenerator<ListedMovement[]> {
  const passes = isListed(readInput(movementFilters, filters));
  for (const slice of await slicesOf(stockMovements, passes, 'newest')) yield await readMovements(slice);
}

export async function getProductMovements(productId: number, dateRange?: StockPeriod): Promise<StockMovement[]> {
  const { start, end } = readInput(stockPeriod, dateRange);
  return reader
    .select()
    .from(stockMovements)
    .where(and(eq(stockMovements.productId, readInput(recordId, productId)), isBookedBetween(start, end)))
    .orderBy(desc(stockMovements.id));
}
