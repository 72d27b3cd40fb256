import { db } from '@main/db';
import type { StockCount, StockCountLine } from '@shared/channels/stock';
import { stockCounts } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { sumMoney } from '@shared/utils/money';
import { costOf, countLines, referenceCost, roundQuantity } from '@shared/utils/stock';
import { eq, ne } from 'drizzle-orm';

import { statements } from './statements';

export function toCountLine(product: Product, countedQuantity: number, systemQuantity: number): StockCountLine {
  const divergence = roundQuantity(countedQuantity - systemQuantity);
  const divergenceValue = costOf(divergence, referenceCost(product));
  return {
    productId: product.id,
    countedQuantity,
    systemQuantity: roundQuantity(systemQuantity),
    divergence,
    divergenceValue,
  };
}

export function resultColumns(lines: StockCountLine[]): Partial<StockCount> {
  const divergent = lines.filter(({ divergence }) => divergence !== 0);
  return {
    totalDivergences: divergent.length,
    totalAdjustmentValue: sumMoney(divergent.map(({ divergenceValue }) => divergenceValue)),
    notes: JSON.stringify(lines),
  };
}

export function updateUnapprovedCounts(
  systemQuantityOf: (line: StockCountLine, count: StockCount) => number | undefined,
): void {
  for (const count of db.select().from(stockCounts).where(ne(stockCounts.status, 'approved')).all()) {
    const lines = countLines(count).map((line) => {
      const systemQuantity = systemQuantityOf(line, count);
      const product = systemQuantity === undefined ? undefined : statements().findProduct.get({ id: line.productId });
      return product ? toCountLine(product, line.countedQuantity, systemQuantity!) : line;
    });
    db.update(stockCounts).set(resultColumns(lines)).where(eq(stockCounts.id, count.id)).run();
  }
}
