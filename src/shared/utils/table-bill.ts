import type { BillExtra } from '../channels/printer';
import type { OrderItem } from '../types/records';
import { roundToCents } from './money';

type Quantities = Pick<OrderItem, 'quantity' | 'paidQuantity' | 'cancelledQuantity'>;
type PricedUnit = Pick<OrderItem, 'unitPrice'> & { extras?: BillExtra[] };

/**
 * A remaining quantity below this counts as 0. Three guests who each pay 0.3333 of a pizza leave 0.0001, which nobody
 * must pay.
 */
export const NEGLIGIBLE_QUANTITY = 0.01;

/**
 * Rounds a quantity, such as a third of a pizza, to four decimals, because calculations with fractions leave tiny
 * floating-point errors.
 */
export const roundPart = (quantity: number): number => Math.round(quantity * 10_000) / 10_000;

export function unitPriceWithExtras({ unitPrice, extras = [] }: PricedUnit): number {
  return roundToCents(unitPrice + extras.reduce((sum, extra) => sum + extra.extraPrice * extra.quantity, 0));
}

/** The service fee in reais: a percentage of the price of the goods, after the discount. */
export const serviceFeeOn = (goods: number, { percent, discount }: { percent: number; discount: number }): number =>
  roundToCents((Math.max(0, goods - discount) * percent) / 100);

export function remainingQuantity({ quantity, paidQuantity, cancelledQuantity }: Quantities): number {
  const remaining = roundPart(quantity - paidQuantity - cancelledQuantity);
  return remaining < NEGLIGIBLE_QUANTITY ? 0 : remaining;
}

export function amountFor(line: Quantities & PricedUnit, quantity = remainingQuantity(line)): number {
  const settled = line.paidQuantity + line.cancelledQuantity;
  return roundToCents(amountUpTo(line, settled + quantity) - amountUpTo(line, settled));
}

function amountUpTo(line: Quantities & PricedUnit, quantity: number): number {
  const units = quantity > line.quantity - NEGLIGIBLE_QUANTITY ? line.quantity : asFraction(quantity);
  return roundToCents(unitPriceWithExtras(line) * units);
}

/** Turns 0.3333 back into a third, so that a guest pays exactly a third of the price. */
function asFraction(quantity: number): number {
  // Twelfths include halves, thirds, quarters and sixths.
  const twelfths = Math.round(quantity * 12) / 12;
  return Math.abs(quantity - twelfths) < 0.002 ? twelfths : quantity;
}
