import type { Bill } from '@renderer/components/Orders/PaymentModal';
import { sumMoney } from '@shared/utils/money';
import { goodsAmount, linesToPay, noteFor } from '@shared/utils/order-totals';

import type { ShownOrder } from '../../components/Orders/order-details';

/** What the payment dialog is asked to settle when somebody takes the money for an order. */
export function billOf(order: ShownOrder): Bill {
  const { tableNumber, orderType, paymentMethod, discount, serviceFee, paidOnline } = order;
  return {
    number: tableNumber ?? (orderType === 'delivery' ? 'Entrega' : 'Retirada'),
    // A service fee that the order carries already stays as it is: the dialog proposes none.
    totalAmount: sumMoney([goodsAmount(order), serviceFee]),
    orders: [{ items: linesToPay(order.source, order.items ?? []) }],
    paymentMethod,
    discount,
    paidOnline,
    changeFor: noteFor(order),
    // The money is being handed over now.
    paymentStatus: 'paid',
  };
}
