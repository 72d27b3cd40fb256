import type { NewOrderExtra } from '@shared/channels/orders';
import { contentOf } from '@shared/utils/order-lines';

export interface CartLine {
  productId: number | null;
  productName: string;
  /** The price of one unit, without its extras. */
  unitPrice: number;
  quantity: number;
  extras: NewOrderExtra[];
  notes: string;
}

/** Adds a line to the cart. If the cart already has an equal line, only the quantity of that line is raised. */
export function addLine(lines: CartLine[], added: CartLine): CartLine[] {
  const same = lines.findIndex((line) => contentOf(line) === contentOf(added));
  return same < 0 ? [...lines, added] : changeLine(lines, same, { quantity: lines[same]!.quantity + added.quantity });
}

export const changeLine = (lines: CartLine[], index: number, changes: Partial<CartLine>): CartLine[] =>
  lines.map((line, at) => (at === index ? { ...line, ...changes } : line)).filter(({ quantity }) => quantity > 0);
