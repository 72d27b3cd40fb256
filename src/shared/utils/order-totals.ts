import type { NewOrderLine } from '../channels/orders';
import type { BillExtra } from '../channels/printer';
import type { Order, OrderItem } from '../types/records';
import { roundToCents, sumMoney } from './money';
import { amountFor, remainingQuantity } from './table-bill';

type PricedLine = Pick<NewOrderLine, 'unitPrice' | 'quantity' | 'extras'>;
type StoredLine = Pick<OrderItem, 'unitPrice' | 'quantity' | 'paidQuantity' | 'cancelledQuantity' | 'subtotal'> & {
  extras?: BillExtra[];
};
type Charges = Pick<Order, 'deliveryFee' | 'serviceFee' | 'discount'>;

/** Extras are chosen for one unit: two pizzas with double cheese have four. */
export function lineTotal({ unitPrice, quantity, extras = [] }: PricedLine): number {
  const extrasPrice = extras.reduce((sum, extra) => sum + extra.price * extra.quantity, 0);
  return roundToCents((unitPrice + extrasPrice) * quantity);
}

/** What of an order is still to be paid for: guests at a table pay part of it, and send some back. */
export const linesToPay = <Line extends StoredLine>(source: string, lines: Line[]): (Line & { amount: number })[] =>
  lines
    .map((line) => ({
      ...line,
      quantity: remainingQuantity(line),
      // A marketplace's amount holds the extras already.
      amount: isMarketplace(source) ? line.subtotal : amountFor(line),
    }))
    .filter(({ quantity }) => quantity > 0);

export const linesTotal = (lines: PricedLine[]): number => sumMoney(lines.map(lineTotal));

/** A discount above the sum doesn't owe the customer money. */
export const amountDue = (goods: number, { deliveryFee, serviceFee, discount }: Charges): number =>
  Math.max(0, roundToCents(goods + deliveryFee + serviceFee - discount));

/**
 * What an order's goods come to before its fees and discount. A marketplace's total also holds fees and benefits of the
 * platform's own, so there it is worked out from the total, which is what the customer owes.
 */
export function goodsAmount(order: Charges & Pick<Order, 'source' | 'subtotal' | 'total'>): number {
  if (!isMarketplace(order.source)) return order.subtotal;
  return roundToCents(order.total + order.discount - order.deliveryFee - order.serviceFee);
}

export const isMarketplace = (source: string): boolean => source === 'ifood' || source === '99food';

/** What is still to be taken for it here. */
export const amountToCollect = ({ total, paidOnline }: Pick<Order, 'total' | 'paidOnline'>): number =>
  Math.max(0, roundToCents(total - paidOnline));

/** The note that an order's customer will hand over; none where the money comes in another way. */
export const noteFor = ({
  paymentMethod,
  changeFor: note,
}: Pick<Order, 'paymentMethod' | 'changeFor'>): number | null =>
  /dinheiro|cash/i.test(paymentMethod ?? '') ? note || null : null;

/** The change for the note that the customer hands over. */
export const changeFor = (received: number, due: number): number => Math.max(0, roundToCents(received - due));
