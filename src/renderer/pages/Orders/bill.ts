import type { Bill } from '@renderer/components/Orders/PaymentModal';
import { sumMoney } from '@shared/utils/money';
import { banknoteFor, goodsAmount, linesToPay } from '@shared/utils/order-totals';

import type { ShownOrder } from '../../components/Orders/order-details';

/** The bill of an order, for the payment dialog. */
export function billOf(order: ShownOrder): Bill {
  const { tableNumber, orderType, paymentMethod, discount, serviceFee, paidOnline } = order;
  return {
    number: tableNumber ?? (orderType === 'delivery' ? 'Entrega' : 'Retirada'),
    // Includes the order's service fee, because the payment dialog doesn't add it.
    totalAmount: sumMoney([goodsAmount(order), serviceFee]),
    orders: [{ items: linesToPay(order.source, order.items ?? []) }],
    paymentMethod,
    discount,
    paidOnline,
    changeFor: banknoteFor(order),
    // Preselect "paid", because the dialog is opened when the customer pays.
    paymentStatus: 'paid',
  };
}
