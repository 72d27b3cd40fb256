import { db } from '@main/db';
import type { NewOrderLine } from '@shared/channels/orders';
import { orderItemExtras, orderItems, products } from '@shared/db/schema';
import { roundToCents } from '@shared/utils/money';
import { inArray } from 'drizzle-orm';

/** Whether the kitchen has to do something for a product, for those that exist. */
export type Preparation = Map<number, boolean>;

export function findPreparation(lines: NewOrderLine[]): Preparation {
  const ids = lines.flatMap(({ productId }) => productId ?? []);
  const found = db
    .select({ id: products.id, needsPreparation: products.needsPreparation })
    .from(products)
    .where(inArray(products.id, ids))
    .all();
  return new Map(found.map(({ id, needsPreparation }) => [id, needsPreparation]));
}

/** A product that was deleted while it lay in somebody's cart is still sold, by its name. */
export const withoutMissingProducts = (lines: NewOrderLine[], known: Preparation): NewOrderLine[] =>
  lines.map((line) => (line.productId && known.has(line.productId) ? line : { ...line, productId: null }));

export function writeLines(orderId: number, lines: NewOrderLine[]): void {
  for (const { productId, productName, unitPrice, quantity, notes, extras = [] } of lines) {
    const subtotal = roundToCents(unitPrice * quantity);
    const { id } = db
      .insert(orderItems)
      .values({ orderId, productId, productName, unitPrice, quantity, subtotal, notes })
      .returning({ id: orderItems.id })
      .get();
    if (extras.length === 0) continue;
    db.insert(orderItemExtras)
      .values(
        extras.map(({ name, price, quantity: each }) => ({
          orderItemId: id,
          extraName: name,
          extraPrice: price,
          quantity: each,
        })),
      )
      .run();
  }
}
