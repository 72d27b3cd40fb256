import type { NewOrderLine } from '@shared/channels/orders';
import type { OrderFields } from '@shared/schemas/orders';
import { roundToCents } from '@shared/utils/money';
import { amountDue, linesTotal } from '@shared/utils/order-totals';

import { statements } from './statements';

/** The products of an order as they are on our menu now, by id. Deleted products are missing. */
export type MenuProducts = Map<number, { needsPreparation: boolean; price: number }>;

export function findMenuProducts(lines: NewOrderLine[]): MenuProducts {
  const menuProducts: MenuProducts = new Map();
  for (const { productId } of lines) {
    const product = productId && statements().findProduct.get({ id: productId });
    if (product) menuProducts.set(productId, product);
  }
  return menuProducts;
}

/** Removes a line's product id if the product was deleted in the meantime. The line is still sold under its name. */
export const withoutMissingProducts = (lines: NewOrderLine[], menuProducts: MenuProducts): NewOrderLine[] =>
  lines.map((line) => (line.productId && menuProducts.has(line.productId) ? line : { ...line, productId: null }));

/**
 * Replaces the product prices sent by a waiter's phone with our menu's. Options and extras keep the sent prices,
 * because they have no ids.
 */
export const atMenuPrices = (lines: NewOrderLine[], menuProducts: MenuProducts): NewOrderLine[] =>
  lines.map((line) => ({ ...line, unitPrice: menuProducts.get(line.productId ?? 0)?.price ?? line.unitPrice }));

/** Calculates an order's sums from its lines. An order without lines keeps the sums that it was sent with. */
export function sumsOf(
  lines: NewOrderLine[],
  charges: OrderFields,
): Pick<OrderFields, 'subtotal' | 'discount' | 'total'> {
  if (lines.length === 0) return {};
  const subtotal = linesTotal(lines);
  const { deliveryFee = 0, serviceFee = 0 } = charges;
  const due = amountDue(subtotal, { deliveryFee, serviceFee, discount: 0 });
  // The discount can't exceed this order's own amount. Otherwise a large coupon would also reduce the other orders on a
  // table's bill.
  const discount = Math.min(charges.discount ?? 0, due);
  return { subtotal, discount, total: roundToCents(due - discount) };
}

export function writeLines(orderId: number, lines: NewOrderLine[]): void {
  const { insertLine, insertExtra } = statements();
  for (const { extras = [], notes = null, ...line } of lines) {
    const subtotal = roundToCents(line.unitPrice * line.quantity);
    const { id } = insertLine.get({ ...line, orderId, notes, subtotal });
    for (const extra of extras) insertExtra.run({ ...extra, orderItemId: id });
  }
}
