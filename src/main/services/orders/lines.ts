import type { NewOrderLine } from '@shared/channels/orders';
import { roundToCents } from '@shared/utils/money';

import { statements } from './statements';

/** Whether the kitchen has to do something for a product, for those that exist. */
export type Preparation = Map<number, boolean>;

export function findPreparation(lines: NewOrderLine[]): Preparation {
  const preparation: Preparation = new Map();
  for (const { productId } of lines) {
    const product = productId && statements().findProduct.get({ id: productId });
    if (product) preparation.set(productId, product.needsPreparation);
  }
  return preparation;
}

/** A product that was deleted while it lay in somebody's cart is still sold, by its name. */
export const withoutMissingProducts = (lines: NewOrderLine[], known: Preparation): NewOrderLine[] =>
  lines.map((line) => (line.productId && known.has(line.productId) ? line : { ...line, productId: null }));

export function writeLines(orderId: number, lines: NewOrderLine[]): void {
  const { insertLine, insertExtra } = statements();
  for (const { extras = [], notes = null, ...line } of lines) {
    const subtotal = roundToCents(line.unitPrice * line.quantity);
    const { id } = insertLine.get({ ...line, orderId, notes, subtotal });
    for (const extra of extras) insertExtra.run({ ...extra, orderItemId: id });
  }
}
