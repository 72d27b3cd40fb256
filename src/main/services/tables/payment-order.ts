import { db } from '@main/db';
import { addToSpending } from '@main/services/orders/status-changes';
import type { OrderLine } from '@shared/channels/orders';
import { orderItems, orders } from '@shared/db/schema';
import type { Order } from '@shared/types/records';
import { toSqlUtc } from '@shared/utils/dates';
import { sumMoney } from '@shared/utils/money';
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
  waiterId: number | null;
  customerId: number | null;
  requestId?: string | null;
}

/** Books money as an order of its own. Nothing is cooked, printed or taken from the shelf for it. */
export function recordPayment(payment: Payment, paid: PaidLine[]): Order {
  const subtotal = sumMoney(paid.map(({ amount }) => amount));
  const discount = Math.min(payment.discount, sumMoney([subtotal, payment.serviceFee]));
  const now = toSqlUtc(new Date());
  const order = db
    .insert(orders)
    .values({
      tableNumber: payment.tableNumber,
      paymentMethod: payment.paymentMethod,
      serviceFee: payment.serviceFee,
      cashSessionId: payment.cashSessionId,
      waiterId: payment.waiterId,
      customerId: payment.customerId,
      requestId: payment.requestId,
      source: 'counter',
      orderType: 'table',
      isBillPayment: true,
      paymentStatus: 'paid',
      status: 'delivered',
      subtotal,
      discount,
      total: amountDue(subtotal, { deliveryFee: 0, serviceFee: payment.serviceFee, discount }),
      notes: `Pagamento parcial Mesa ${payment.tableNumber}`,
      confirmedAt: now,
      deliveredAt: now,
    })
    .returning()
    .get();
  if (order.customerId) addToSpending(order.customerId, order.total);
  for (const { line, quantity, amount } of paid) {
    const { productId, productName } = line;
    const unitPrice = unitPriceWithExtras(line);
    db.insert(orderItems)
      .values({ orderId: order.id, productId, productName, unitPrice, quantity, subtotal: amount })
      .run();
  }
  return order;
}
