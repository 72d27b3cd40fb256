/*
 * Turns suggested purchases into draft orders, one per supplier. The input is checked by
 * readInput, then each product is matched with its preferred link, the lines are grouped by
 * supplier, and each group is passed to createOrder with its sum. Lookups and inserts share one
 * transaction.
 */
import { db, transaction } from '@main/db';
import { readInput } from '@main/utils/read-input';
import { products } from '@shared/db/schema';
import { type Replenishment, replenishment } from '@shared/schemas/purchasing';
import type { PurchaseOrder } from '@shared/types/records';
import { groupBy } from '@shared/utils/group-by';
import { sumMoney } from '@shared/utils/money';
import { costOf } from '@shared/utils/stock';
import { eq } from 'drizzle-orm';

import { createOrder } from './orders';
import { findPreferredLink } from './product-links';

/** Creates one draft order for each preferred supplier. Products without a preferred supplier are left out. */
export function createSuggestedOrders(suggestions: Replenishment): PurchaseOrder[] {
  // Suggestions with a quantity of zero or less are dropped here, so they can't produce a line or
  // an order.
  const wanted = readInput(replenishment, suggestions).filter(({ quantity }) => quantity > 0);
  return transaction(() => {
    const lines = wanted.flatMap(({ productId, quantity, unitCost }) => {
      const link = findPreferredLink(productId);
      const product = db.select().from(products).where(eq(products.id, productId)).get();
      if (!link || !product) return [];
      const { name: itemName, stockUnit: unit } = product;
      // A link cost of 0 or null falls back to the suggested cost: with a link cost of 0 and a
      // suggestion of 4.5, the line costs 4.5.
      const line = { productId, itemName, unit, quantityOrdered: quantity, unitCost: link.unitCost || unitCost };
      return [{ supplierId: link.supplierId, line }];
    });
    // Sorting by supplier id gives the orders, and the returned list, an order that doesn't depend
    // on the suggestions.
    const bySupplier = [...groupBy(lines, ({ supplierId }) => supplierId)].toSorted(([a], [b]) => a - b);
    return bySupplier.map(([supplierId, group]) => {
      const items = group.map(({ line }) => line);
      const subtotal = sumMoney(items.map((line) => costOf(line.quantityOrdered, line.unitCost)));
      return createOrder({
        supplierId,
        source: 'auto_replenishment',
        subtotal,
        totalCost: subtotal,
        notes: 'Gerado automaticamente via sugestão de reposição inteligente.',
        items,
      });
    });
  });
}
