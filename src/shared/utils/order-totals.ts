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

/** Extras count for each unit: two pizzas with double cheese have four portions of cheese. */
export function lineTotal({ unitPrice, quantity, extras = [] }: PricedLine): number {
  const extrasPrice = extras.reduce((sum, extra) => sum + extra.price * extra.quantity, 0);
  return roundToCents((unitPrice + extrasPrice) * quantity);
}

export const linesToPay = <Line extends StoredLine>(source: string, lines: Line[]): (Line & { amount: number })[] =>
  lines
    .map((line) => ({
      ...line,
      quantity: remainingQuantity(line),
      // The stored subtotal of a marketplace's item includes the extras. For our own orders, `amountFor` adds them.
      amount: isMarketplace(source) ? line.subtotal : amountFor(line),
    }))
    .filter(({ quantity }) => quantity > 0);

export const linesTotal = (lines: PricedLine[]): number => sumMoney(lines.map(lineTotal));

export const amountDue = (goods: number, { deliveryFee, serviceFee, discount }: Charges): number =>
  Math.max(0, roundToCents(goods + deliveryFee + serviceFee - discount));

/**
 * Returns the price of the goods, without refunded ones. At marketplaces, it is calculated from the order's total,
 * because a partial refund doesn't lower the subtotal.
 */
export function goodsAmount(order: Charges & Pick<Order, 'source' | 'subtotal' | 'total'>): number {
  if (!isMarketplace(order.source)) return order.subtotal;
  return roundToCents(order.total + order.discount - order.deliveryFee - order.serviceFee);
}

export const isMarketplace = (source: string): boolean => source === 'ifood' || source === '99food';

export const totalMinusPaidOnline = ({ total, paidOnline }: Pick<Order, 'total' | 'paidOnline'>): number =>
  Math.max(0, roundToCents(total - paidOnline));

/** The banknote that the customer will pay with, in reais. Null if they don't pay cash or need no change. */
export const banknoteFor = ({
  paymentMethod,
  changeFor: note,
}: Pick<Order, 'paymentMethod' | 'changeFor'>): number | null =>
  /dinheiro|cash/i.test(paymentMethod ?? '') ? note || null : null;

export const changeToGive = (received: number, due: number): number => Math.max(0, roundToCents(received - due));
