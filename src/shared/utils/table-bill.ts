import type { BillExtra } from '../channels/printer';
import type { OrderItem } from '../types/records';
import { roundToCents } from './money';

/** What a guest pays for one unit: its own price and that of the extras chosen for it. */
export function unitPriceWithExtras({ unitPrice, extras = [] }: { unitPrice: number; extras?: BillExtra[] }): number {
  return roundToCents(unitPrice + extras.reduce((sum, extra) => sum + extra.extraPrice * extra.quantity, 0));
}

/** What is neither paid nor taken back. Three thirds of a pizza leave a crumb that nobody owes. */
export function remainingQuantity({
  quantity,
  paidQuantity,
  cancelledQuantity,
}: Pick<OrderItem, 'quantity' | 'paidQuantity' | 'cancelledQuantity'>): number {
  const remaining = quantity - paidQuantity - cancelledQuantity;
  return remaining < 0.01 ? 0 : remaining;
}
