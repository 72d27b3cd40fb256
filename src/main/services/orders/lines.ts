import type { NewOrderLine } from '@shared/channels/orders';
import type { OrderFields } from '@shared/schemas/orders';
import { roundToCents } from '@shared/utils/money';
import { amountDue, linesTotal } from '@shared/utils/order-totals';

import { statements } from './statements';

/** What the menu says of the products in an order, for those that exist. */
export type MenuProducts = Map<number, { needsPreparation: boolean; price: number }>;

export function findMenuProducts(lines: NewOrderLine[]): MenuProducts {
  const menuProducts: MenuProducts = new Map();
  for (const { productId } of lines) {
    const product = productId && statements().findProduct.get({ id: productId });
    if (product) menuProducts.set(productId, product);
  }
  return menuProducts;
}

/** A product that was deleted while it lay in somebody's cart is still sold, by its name. */
export const withoutMissingProducts = (lines: NewOrderLine[], menuProducts: MenuProducts): NewOrderLine[] =>
  lines.map((line) => (line.productId && menuProducts.has(line.productId) ? line : { ...line, productId: null }));

/** What comes with a dish stays as it was chosen. */
export const atMenuPrices = (lines: NewOrderLine[], menuProducts: MenuProducts): NewOrderLine[] =>
  lines.map((line) => ({ ...line, unitPrice: menuProducts.get(line.productId ?? 0)?.price ?? line.unitPrice }));

/** What an order comes to. One without lines has nothing that its sums could follow from. */
export function sumsOf(
  lines: NewOrderLine[],
  charges: OrderFields,
): Pick<OrderFields, 'subtotal' | 'discount' | 'total'> {
  if (lines.length === 0) return {};
  const subtotal = linesTotal(lines);
  const { deliveryFee = 0, serviceFee = 0 } = charges;
  const due = amountDue(subtotal, { deliveryFee, serviceFee, discount: 0 });
  // A coupon larger than its goods takes nothing off what else a table ordered.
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
