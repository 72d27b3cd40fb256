import type { NewOrderExtra } from '@shared/channels/orders';

export interface CartLine {
  productId: number | null;
  productName: string;
  /** Without the extras. */
  unitPrice: number;
  quantity: number;
  extras: NewOrderExtra[];
  notes: string;
}

/** One more of the same joins its line. The same options chosen in another order are the same. */
export function addLine(lines: CartLine[], added: CartLine): CartLine[] {
  const same = lines.findIndex((line) => describe(line) === describe(added));
  return same < 0 ? [...lines, added] : changeLine(lines, same, { quantity: lines[same]!.quantity + added.quantity });
}

/** A line of which none is left is gone. */
export const changeLine = (lines: CartLine[], index: number, changes: Partial<CartLine>): CartLine[] =>
  lines.map((line, at) => (at === index ? { ...line, ...changes } : line)).filter(({ quantity }) => quantity > 0);

const describe = ({ productId, extras, notes }: CartLine): string =>
  JSON.stringify([productId, notes, extras.map(({ name, price, quantity }) => `${name}|${price}|${quantity}`).sort()]);
