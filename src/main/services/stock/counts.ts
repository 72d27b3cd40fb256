import { db, transaction } from '@main/db';
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { SessionUser } from '@shared/channels/auth';
import type { ProductToCount, StockCount, StockCountLine } from '@shared/channels/stock';
import { stockCounts } from '@shared/db/schema';
import {
  type CountedProduct,
  countedProducts,
  type NewStockCount,
  newStockCount,
  stockUser,
} from '@shared/schemas/stock';
import { countLines } from '@shared/utils/stock';
import { desc, eq, getTableColumns, sql } from 'drizzle-orm';

import { resultColumns, toCountLine, updateUnapprovedCounts } from './count-lines';
import { getInventorySnapshot } from './inventory';
import { adjustStock, findProduct } from './ledger';
import { emitStockUpdated } from './notices';

export function listStockCounts(linesOnlyOf?: 'open'): StockCount[] {
  const openLines = sql<string | null>`iif(${stockCounts.status} = 'draft', ${stockCounts.notes}, NULL)`;
  return db
    .select({ ...getTableColumns(stockCounts), ...(linesOnlyOf === 'open' && { notes: openLines }) })
    .from(stockCounts)
    .orderBy(desc(stockCounts.id))
    .all();
}

export function createStockCount(
  count: NewStockCount,
  user?: string,
): { session: StockCount; products: ProductToCount[] } {
  const { name, categoryId } = readInput(newStockCount, count);
  const startedBy = readInput(stockUser, user) || 'Sistema';
  return transaction(() => {
    const open = db.select().from(stockCounts).where(eq(stockCounts.status, 'draft')).get();
    if (open) throw new Refusal(`Já existe uma sessão de contagem ativa: "${open.name}"`);
    const products = getInventorySnapshot(categoryId);
    const session = db
      .insert(stockCounts)
      .values({ name, categoryId, totalProducts: products.length, startedBy, startedAt: new Date().toISOString() })
      .returning()
      .get();
    return {
      session,
      products: products.map((product) => ({ ...product, countedQuantity: product.stockQuantity, divergence: 0 })),
    };
  });
}

/**
 * Saves the counted quantities. Each difference from the stock is calculated now, because later sales would distort it.
 */
export function saveStockCount(countId: number, items: CountedProduct[]): void {
  const counted = readInput(countedProducts, items);
  transaction(() => {
    const lines = linesByProduct(requireOpen(countId));
    for (const { productId, countedQuantity } of counted) {
      lines.delete(productId);
      if (countedQuantity !== null) addLine(productId, countedQuantity, lines);
    }
    changeCount(countId, { notes: JSON.stringify([...lines.values()]) });
  });
}

export function submitStockCount(countId: number, items: CountedProduct[] = [], user?: string): void {
  const counted = readInput(countedProducts, items);
  const completedBy = readInput(stockUser, user);
  transaction(() => {
    const lines = linesByProduct(requireOpen(countId));
    for (const { productId, countedQuantity } of counted) {
      // Skip quantities that are already saved. Comparing them with the stock again would be wrong, because goods may
      // have been sold since.
      if (countedQuantity === null || countedQuantity === lines.get(productId)?.countedQuantity) continue;
      addLine(productId, countedQuantity, lines);
    }
    changeCount(countId, {
      ...resultColumns([...lines.values()]),
      status: 'completed',
      completedBy,
      completedAt: new Date().toISOString(),
    });
    emitStockUpdated();
  });
}

/** Adds the count's differences to the present stock, so that sales since the count stay deducted. */
export function approveStockCount(countId: number, approver: SessionUser | undefined): void {
  if (approver?.role !== 'admin') throw new Refusal('Só um administrador ou gerente pode aprovar o balanço');
  transaction(() => {
    const count = findCount(countId);
    if (count.status !== 'completed') throw new Refusal('Apenas sessões concluídas podem ser aprovadas');
    for (const { productId, divergence } of countLines(count)) {
      if (divergence === 0 || !findProduct(productId)) continue;
      adjustStock({
        productId,
        quantity: divergence,
        type: 'count_adjustment',
        stockCountId: countId,
        reason: `Ajuste de Balanço - Sessão "${count.name}"`,
        createdBy: count.completedBy || approver.name,
      });
    }
    updateExpectedStockInOtherCounts(count);
    changeCount(countId, { status: 'approved', approvedBy: approver.name, approvedAt: new Date().toISOString() });
    emitStockUpdated();
  });
}

function updateExpectedStockInOtherCounts(count: StockCount): void {
  const corrected = linesByProduct(count);
  updateUnapprovedCounts(({ productId, countedQuantity, systemQuantity }, { id }) => {
    const found = corrected.get(productId);
    if (!found || id === count.id) return undefined;
    const correctedStock = systemQuantity + found.divergence;
    const isOlderCount = id < count.id;
    return isOlderCount ? countedQuantity : correctedStock;
  });
}

function addLine(productId: number, countedQuantity: number, lines: Map<number, StockCountLine>): void {
  const product = findProduct(productId);
  if (product) lines.set(productId, toCountLine(product, countedQuantity, product.stockQuantity));
}

function findCount(countId: number): StockCount {
  const count = db.select().from(stockCounts).where(eq(stockCounts.id, countId)).get();
  if (!count) throw new Refusal('Sessão não encontrada');
  return count;
}

function requireOpen(countId: number): StockCount {
  const count = findCount(countId);
  if (count.status !== 'draft') throw new Refusal('Esta sessão já foi concluída ou cancelada');
  return count;
}

const changeCount = (countId: number, columns: Partial<StockCount>) =>
  db.update(stockCounts).set(columns).where(eq(stockCounts.id, countId)).run();

const linesByProduct = (count: StockCount) => new Map(countLines(count).map((line) => [line.productId, line]));
