import { db, transaction } from '@main/db';
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { SessionUser } from '@shared/channels/auth';
import type { InventoryProduct, StockCount, StockCountLine } from '@shared/channels/stock';
import { stockCounts } from '@shared/db/schema';
import {
  type CountedProduct,
  countedProducts,
  type NewStockCount,
  newStockCount,
  stockUser,
} from '@shared/schemas/stock';
import { parseJson, recordsOf } from '@shared/utils/json';
import { sumMoney } from '@shared/utils/money';
import { costOf, referenceCost, roundQuantity } from '@shared/utils/stock';
import { desc, eq } from 'drizzle-orm';

import { getInventorySnapshot } from './inventory';
import { adjustStock, findProduct } from './ledger';
import { emitStockUpdated } from './notices';

type CountRow = typeof stockCounts.$inferSelect;

export function listStockCounts(): StockCount[] {
  return db.select().from(stockCounts).orderBy(desc(stockCounts.id)).all().map(withOpenLines);
}

/** One at a time: two would each correct what the other has corrected. */
export function createStockCount(
  count: NewStockCount,
  user?: string,
): { session: StockCount; products: InventoryProduct[] } {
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
    return { session: withOpenLines(session), products };
  });
}

/** Keeps what was counted just now, against the stock of now: what is sold until the end of the count is no divergence. */
export function saveStockCount(countId: number, items: CountedProduct[]): void {
  const counted = readInput(countedProducts, items);
  transaction(() => {
    const lines = linesByProduct(requireOpen(countId));
    for (const item of counted) {
      lines.delete(item.productId);
      if (item.countedQuantity !== null) measure(item, lines);
    }
    change(countId, { notes: JSON.stringify([...lines.values()]) });
  });
}

/** Hands the count over for approval. What was saved keeps its measure; what nobody counted keeps its stock. */
export function submitStockCount(countId: number, items: CountedProduct[] = [], user?: string): void {
  const counted = readInput(countedProducts, items);
  const completedBy = readInput(stockUser, user);
  transaction(() => {
    const lines = linesByProduct(requireOpen(countId));
    for (const item of counted) {
      const saved = lines.get(item.productId);
      if (saved && (item.countedQuantity ?? saved.countedQuantity) === saved.countedQuantity) continue;
      measure(item, lines);
    }
    const divergent = [...lines.values()].filter(({ divergence }) => divergence !== 0);
    change(countId, {
      status: 'completed',
      totalDivergences: divergent.length,
      totalAdjustmentValue: sumMoney(divergent.map(({ divergenceValue }) => divergenceValue)),
      completedBy,
      completedAt: new Date().toISOString(),
      notes: JSON.stringify([...lines.values()]),
    });
    emitStockUpdated();
  });
}

/** Corrects the stock by what was found, whatever was sold since. Products that were deleted meanwhile are left out. */
export function approveStockCount(countId: number, approver: SessionUser | undefined): void {
  if (approver?.role !== 'admin') throw new Refusal('Só um administrador ou gerente pode aprovar o balanço');
  transaction(() => {
    const count = find(countId);
    if (count.status !== 'completed') throw new Refusal('Apenas sessões concluídas podem ser aprovadas');
    for (const { productId, divergence } of linesOf(count)) {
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
    change(countId, { status: 'approved', approvedBy: approver.name, approvedAt: new Date().toISOString() });
    emitStockUpdated();
  });
}

/** A product that is gone isn't counted. */
function measure({ productId, countedQuantity }: CountedProduct, lines: Map<number, StockCountLine>): void {
  const product = findProduct(productId);
  if (!product) return;
  const { stockQuantity: systemQuantity } = product;
  const counted = countedQuantity ?? systemQuantity;
  const divergence = roundQuantity(counted - systemQuantity);
  const divergenceValue = costOf(divergence, referenceCost(product));
  lines.set(productId, { productId, countedQuantity: counted, systemQuantity, divergence, divergenceValue });
}

function find(countId: number): CountRow {
  const count = db.select().from(stockCounts).where(eq(stockCounts.id, countId)).get();
  if (!count) throw new Refusal('Sessão não encontrada');
  return count;
}

function requireOpen(countId: number): CountRow {
  const count = find(countId);
  if (count.status !== 'draft') throw new Refusal('Esta sessão já foi concluída ou cancelada');
  return count;
}

const change = (countId: number, columns: Partial<CountRow>) =>
  db.update(stockCounts).set(columns).where(eq(stockCounts.id, countId)).run();

const linesOf = ({ notes }: CountRow) => recordsOf(parseJson(notes)) as unknown as StockCountLine[];

const linesByProduct = (count: CountRow) => new Map(linesOf(count).map((line) => [line.productId, line]));

function withOpenLines({ notes, ...count }: CountRow): StockCount {
  return { ...count, lines: count.status === 'draft' ? linesOf({ ...count, notes }) : [] };
}
