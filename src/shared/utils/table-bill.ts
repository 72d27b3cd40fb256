import type { BillExtra } from '../channels/printer';
import type { OrderItem } from '../types/records';
import { roundToCents } from './money';

type Quantities = Pick<OrderItem, 'quantity' | 'paidQuantity' | 'cancelledQuantity'>;
type PricedUnit = Pick<OrderItem, 'unitPrice'> & { extras?: BillExtra[] };

/** Below this nothing remains: three thirds of a pizza leave a crumb that nobody owes. */
export const CRUMB = 0.01;

/** Quantities have four decimals: enough for every part that a screen offers, and no trace of sums of reals. */
export const roundPart = (quantity: number): number => Math.round(quantity * 10_000) / 10_000;

/** What a guest pays for one unit: its own price and that of the extras chosen for it. */
export function unitPriceWithExtras({ unitPrice, extras = [] }: PricedUnit): number {
  return roundToCents(unitPrice + extras.reduce((sum, extra) => sum + extra.extraPrice * extra.quantity, 0));
}

/** Everywhere the service is charged on what is left after the discount. */
export const serviceFeeOn = (goods: number, { percent, discount }: { percent: number; discount: number }): number =>
  roundToCents((Math.max(0, goods - discount) * percent) / 100);

/** What is neither paid nor taken back. */
export function remainingQuantity({ quantity, paidQuantity, cancelledQuantity }: Quantities): number {
  const remaining = roundPart(quantity - paidQuantity - cancelledQuantity);
  return remaining < CRUMB ? 0 : remaining;
}

/**
 * What it costs to pay or take back that much of a line, in whole cents; all that remains unless it is said. Each part
 * goes on where the last one ended: however a line is divided, its parts come to its price.
 */
export function amountFor(line: Quantities & PricedUnit, quantity = remainingQuantity(line)): number {
  const settled = line.paidQuantity + line.cancelledQuantity;
  return roundToCents(amountUpTo(line, settled + quantity) - amountUpTo(line, settled));
}

function amountUpTo(line: Quantities & PricedUnit, quantity: number): number {
  const units = quantity > line.quantity - CRUMB ? line.quantity : asFraction(quantity);
  return roundToCents(unitPriceWithExtras(line) * units);
}

/** A third arrives as 0.3333, and costs a third all the same. */
function asFraction(quantity: number): number {
  const twelfths = Math.round(quantity * 12) / 12;
  return Math.abs(quantity - twelfths) < 0.002 ? twelfths : quantity;
}
