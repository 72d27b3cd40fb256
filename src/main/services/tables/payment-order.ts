/*
 * Books a payment as new orders that are already paid and delivered, next to the bill's own
 * orders. The paid lines are grouped by the waiter and customer of the order they came from, and
 * each group becomes one order with its part of the fee and discount. The caller gets the summed
 * discount and total of these orders and uses them to check the payment and reduce the bill's
 * discount.
 */
import { db } from '@main/db';
import { addToSpending } from '@main/services/orders/status-changes';
import type { OrderLine } from '@shared/channels/orders';
import { orderItems, orders } from '@shared/db/schema';
import type { Order } from '@shared/types/records';
import { toSqlUtc } from '@shared/utils/dates';
import { groupBy } from '@shared/utils/group-by';
import { roundToCents, sumMoney } from '@shared/utils/money';
import { amountDue } from '@shared/utils/order-totals';
import { unitPriceWithExtras } from '@shared/utils/table-bill';

export interface PaidLine {
  line: OrderLine;
  quantity: number;
  amount: number;
}

interface Payment {
  tableNumber: number;
  paymentMethod: string;
  discount: number;
  serviceFee: number;
  cashSessionId: number | undefined;
  requestId?: string | null;
  paymentId?: number;
}

export function recordPayment(payment: Payment, bill: Order[], paid: PaidLine[]): Pick<Order, 'discount' | 'total'> {
  const orderOf = ({ line }: PaidLine) => bill.find(({ id }) => id === line.orderId)!;
  // Waiter and customer form the key together, so lines from two orders share a booking only if
  // both match.
  const shares = groupBy(paid, (each) => {
    const { waiterId, customerId } = orderOf(each);
    return `${waiterId} ${customerId}`;
  });
  let goodsLeft = sumMoney(paid.map(({ amount }) => amount));
  let feeLeft = payment.serviceFee;
  // The discount can't exceed goods plus fee, so a payment of 20 with a discount of 500 uses 20.
  let discountLeft = Math.min(payment.discount, sumMoney([goodsLeft, feeLeft]));
  let paymentId: number | undefined;
  // Without paid lines there is still one empty group, so a payment that holds only a fee gets
  // stored too.
  const booked = (paid.length > 0 ? [...shares.values()] : [[]]).map((lines, index) => {
    const subtotal = sumMoney(lines.map(({ amount }) => amount));
    // Each group takes its part of what is left, not of the whole, so the last one gets the exact
    // remainder. For goods of 20 and 10 with a fee of 1.00, the first takes 0.67 and the second 10
    // / 10 of the remaining 0.33.
    const part = goodsLeft > 0 ? subtotal / goodsLeft : 1;
    const serviceFee = roundToCents(feeLeft * part);
    const discount = roundToCents(discountLeft * part);
    goodsLeft = roundToCents(goodsLeft - subtotal);
    feeLeft = roundToCents(feeLeft - serviceFee);
    discountLeft = roundToCents(discountLeft - discount);
    const { waiterId, customerId } = lines[0] ? orderOf(lines[0]) : { waiterId: null, customerId: null };
    // Only the first order carries the request's id, so one request is tied to one order.
    const requestId = index === 0 ? payment.requestId : null;
    const share = { ...payment, requestId, paymentId, serviceFee, discount, subtotal, waiterId, customerId };
    const order = storeAsPaidOrder(share, lines);
    // The first order is stored without a `paymentId`; later ones point to its id, which ties the
    // group together.
    paymentId ??= order.id;
    return order;
  });
  return {
    discount: sumMoney(booked.map(({ discount }) => discount)),
    total: sumMoney(booked.map(({ total }) => total)),
  };
}

type Share = Payment & Pick<Order, 'subtotal' | 'waiterId' | 'customerId'>;

function storeAsPaidOrder({ tableNumber, subtotal, discount, serviceFee, ...share }: Share, paid: PaidLine[]): Order {
  const now = toSqlUtc(new Date());
  const order = db
    .insert(orders)
    .values({
      tableNumber,
      subtotal,
      discount,
      serviceFee,
      paymentMethod: share.paymentMethod,
      cashSessionId: share.cashSessionId,
      waiterId: share.waiterId,
      customerId: share.customerId,
      requestId: share.requestId,
      paymentId: share.paymentId,
      source: 'counter',
      orderType: 'table',
      isBillPayment: true,
      paymentStatus: 'paid',
      status: 'delivered',
      total: amountDue(subtotal, { deliveryFee: 0, serviceFee, discount }),
      notes: `Pagamento parcial Mesa ${tableNumber}`,
      confirmedAt: now,
      deliveredAt: now,
    })
    .returning()
    .get();
  if (order.customerId) addToSpending(order.customerId, order.total);
  for (const { line, quantity, amount } of paid) {
    const { productId, productName } = line;
    // The extras are included in the price because the new item row doesn't list them.
    const unitPrice = unitPriceWithExtras(line);
    db.insert(orderItems)
      .values({ orderId: order.id, productId, productName, unitPrice, quantity, subtotal: amount })
      .run();
  }
  return order;
}
