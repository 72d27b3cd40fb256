import { afterCommit, db, transaction } from '@main/db';
import { announce } from '@main/events';
import { cashierService } from '@main/services/cashier.service';
import { orderService } from '@main/services/order.service';
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { OrderDetails, OrderLine } from '@shared/channels/orders';
import type { PayItemsRequest } from '@shared/channels/tables';
import { orderItems } from '@shared/db/schema';
import { itemsPayment } from '@shared/schemas/tables';
import type { Order } from '@shared/types/records';
import { amountFor, CRUMB, remainingQuantity } from '@shared/utils/table-bill';
import { eq } from 'drizzle-orm';

import { audit } from './audit';
import { hasOpenBill, requireOpenBill, setTableStatus } from './open-bill';
import { type PaidLine, recordPayment } from './payment-order';
import { settle, updateTotals } from './settlement';

/**
 * Takes the money for some of what a table ordered. It is booked as an order of its own, so that several guests may pay
 * in several ways; the orders keep what is left.
 */
export function payItems(request: PayItemsRequest): { fullyPaid: boolean } {
  const payment = readInput(itemsPayment, request);
  const { tableNumber, requestId, userName } = payment;
  return transaction(() => {
    if (orderService.findRequest(requestId)) return { fullyPaid: !hasOpenBill(tableNumber) };

    const cashSessionId = cashierService.ensureOpenSession('counter')?.id;
    const bill = requireOpenBill(tableNumber);
    const paid = payment.selectedItems.map(({ orderItemId, quantityToPay }) =>
      payLine(findLine(bill, orderItemId), quantityToPay),
    );
    const origin = { cashSessionId, ...peopleOf(bill, paid) };
    const { discount, total } = recordPayment({ ...payment, ...origin }, paid);
    updateTotals(bill, discount);

    const fullyPaid = !hasOpenBill(tableNumber);
    if (fullyPaid) setTableStatus(tableNumber, 'cleaning');
    for (const { line, quantity } of paid) {
      audit('item_paid', {
        tableNumber,
        userName,
        details: `Pago ${quantity}x ${line.productName} da Mesa ${tableNumber}`,
      });
    }
    const received = `R$ ${total.toFixed(2)} recebido via ${payment.paymentMethod}`;
    audit('partial_payment', { tableNumber, userName, details: `Pagamento parcial Mesa ${tableNumber}: ${received}` });
    afterCommit(() => announce('tables:updated', { tableNumber }));
    return { fullyPaid };
  });
}

/** What was paid, transferred or closed meanwhile from somewhere else is on this table's bill no more. */
function findLine(bill: OrderDetails[], orderItemId: number): OrderLine {
  const line = bill.flatMap(({ items }) => items).find(({ id }) => id === orderItemId);
  if (line) return line;
  const stored = db.select().from(orderItems).where(eq(orderItems.id, orderItemId)).get();
  if (!stored) throw new Refusal(`Item ${orderItemId} não encontrado`);
  throw new Refusal(`${stored.productName} não está mais na conta aberta desta mesa. Atualize a tela.`);
}

function payLine(line: OrderLine, requested: number): PaidLine {
  const remaining = remainingQuantity(line);
  if (remaining === 0 || requested > remaining + CRUMB) {
    const quantities = `Quantidade a pagar (${requested}) maior do que a restante (${remaining})`;
    throw new Refusal(`${quantities} para ${line.productName}`);
  }
  const quantity = Math.min(requested, remaining);
  const amount = amountFor(line, quantity);
  settle(line, 'paidQuantity', quantity);
  return { line, quantity, amount };
}

/** Whose sale it was, and who ate: one waiter's and one guest's, where all that is paid is theirs. */
function peopleOf(bill: OrderDetails[], paid: PaidLine[]): Pick<Order, 'waiterId' | 'customerId'> {
  const ordered = bill.filter(({ id }) => paid.some(({ line }) => line.orderId === id));
  const shared = (person: 'waiterId' | 'customerId') => {
    const [first, ...others] = new Set(ordered.map((order) => order[person]));
    return others.length === 0 ? (first ?? null) : null;
  };
  return { waiterId: shared('waiterId'), customerId: shared('customerId') };
}
