import { db } from '@main/db';
import type { StockCountLine } from '@shared/channels/stock';
import { stockCounts } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { parseJson, recordsOf } from '@shared/utils/json';
import { sumMoney } from '@shared/utils/money';
import { costOf, referenceCost, roundQuantity } from '@shared/utils/stock';
import { eq, ne } from 'drizzle-orm';

import { statements } from './statements';

export type CountRow = typeof stockCounts.$inferSelect;

/** What was counted, each line against the stock of that moment. */
export const linesOf = ({ notes }: CountRow) => recordsOf(parseJson(notes)) as unknown as StockCountLine[];

export function compare(product: Product, countedQuantity: number, systemQuantity: number): StockCountLine {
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

export function resultOf(lines: StockCountLine[]): Partial<CountRow> {
  const divergent = lines.filter(({ divergence }) => divergence !== 0);
  return {
    totalDivergences: divergent.length,
    totalAdjustmentValue: sumMoney(divergent.map(({ divergenceValue }) => divergenceValue)),
    notes: JSON.stringify(lines),
  };
}

/**
 * The stock was corrected, which counts that aren't approved yet would do a second time. `systemQuantityOf` answers what
 * a line is to be measured against now; undefined where it stays.
 */
export function remeasure(systemQuantityOf: (line: StockCountLine, count: CountRow) => number | undefined): void {
  for (const count of db.select().from(stockCounts).where(ne(stockCounts.status, 'approved')).all()) {
    const lines = linesOf(count).map((line) => {
      const systemQuantity = systemQuantityOf(line, count);
      const product = systemQuantity === undefined ? undefined : statements().findProduct.get({ id: line.productId });
      return product ? compare(product, line.countedQuantity, systemQuantity!) : line;
    });
    db.update(stockCounts).set(resultOf(lines)).where(eq(stockCounts.id, count.id)).run();
  }
}
