/*
 * Takes payment for chosen items, or parts of them, of a table's open bill. Inside one
 * transaction, each requested quantity is checked and marked as paid on its line, `recordPayment`
 * stores the money as separate paid orders, and `updateUnpaidTotals` recalculates what the bill
 * still owes. The steps share the `bill` objects loaded at the start, and `settle` changes these
 * in memory as well as in the database, so their order matters.
 */
import { afterCommit, db, transaction } from '@main/db';
import { announce } from '@main/events';
import { cashierService } from '@main/services/cashier.service';
import { orderService } from '@main/services/order.service';
import { refuseChangedTotal } from '@main/services/orders/payment';
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { OrderDetails, OrderLine } from '@shared/channels/orders';
import type { PayItemsRequest } from '@shared/channels/tables';
import { orderItems } from '@shared/db/schema';
import { itemsPayment } from '@shared/schemas/tables';
import { formatMoney, sumMoney } from '@shared/utils/money';
import { amountFor, NEGLIGIBLE_QUANTITY, remainingQuantity } from '@shared/utils/table-bill';
import { eq } from 'drizzle-orm';

import { audit } from './audit';
import { concludeTable, hasOpenBill, requireOpenBill } from './open-bill';
import { type PaidLine, recordPayment } from './payment-order';
import { settle, updateUnpaidTotals } from './settlement';

/**
 * Takes a guest's payment for some items of a table's bill. The payment is stored apart from the bill, because each
 * guest may use another payment method.
 */
export function payItems(request: PayItemsRequest): { fullyPaid: boolean } {
  const payment = readInput(itemsPayment, request);
  const { tableNumber, requestId, userName } = payment;
  return transaction(() => {
    // A repeated request takes no money again. Its answer comes from the bill as it is now, not
    // from a stored reply.
    if (orderService.findRequest(requestId)) return { fullyPaid: !hasOpenBill(tableNumber) };

    const cashSessionId = cashierService.ensureOpenSession('counter')?.id;
    const bill = requireOpenBill(tableNumber);
    refuseOtherDiscount(payment.billDiscount, bill);
    // `findLine` returns the line objects of `bill` itself, so the quantities that `payLine`
    // raises are already visible to `updateUnpaidTotals`.
    const paid = payment.selectedItems.map(({ orderItemId, quantityToPay }) =>
      payLine(findLine(bill, orderItemId), quantityToPay),
    );
    const { discount, total } = recordPayment({ ...payment, cashSessionId }, bill, paid);
    // The total is known only once the payment is recorded. A refusal here leaves the transaction
    // by throwing, so the writes above are undone.
    refuseChangedTotal(payment.total, total);
    updateUnpaidTotals(bill, discount);

    // Must follow `updateUnpaidTotals`, which closes the orders that have nothing left to pay.
    // Checked earlier, the last payment would still find an open bill.
    const fullyPaid = !hasOpenBill(tableNumber);
    if (fullyPaid) concludeTable(tableNumber);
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

/**
 * Refuses the payment if the bill's discount is no longer the one on the cashier's screen, because another guest's
 * payment may have used it.
 */
function refuseOtherDiscount(shown: number | undefined, bill: OrderDetails[]): void {
  const discount = sumMoney(bill.map((order) => order.discount));
  // A request that doesn't state the discount it saw skips the comparison.
  if (shown === undefined || shown === discount) return;
  throw new Refusal(`O desconto da conta mudou: agora são ${formatMoney(discount)}. Atualize a tela.`);
}

/** Finds an item on the table's open bill. Throws if it isn't there any more, because the bill was paid or moved. */
function findLine(bill: OrderDetails[], orderItemId: number): OrderLine {
  const line = bill.flatMap(({ items }) => items).find(({ id }) => id === orderItemId);
  if (line) return line;
  // This lookup only chooses the message: an unknown id, or an item that exists but isn't on this
  // bill.
  const stored = db.select().from(orderItems).where(eq(orderItems.id, orderItemId)).get();
  if (!stored) throw new Refusal(`Item ${orderItemId} não encontrado`);
  throw new Refusal(`${stored.productName} não está mais na conta aberta desta mesa. Atualize a tela.`);
}

function payLine(line: OrderLine, requested: number): PaidLine {
  const remaining = remainingQuantity(line);
  // A tiny excess from dividing quantities is tolerated and cut to the remainder below. The test
  // for zero is separate, because otherwise a tiny request would pass on a line with nothing left.
  if (remaining === 0 || requested > remaining + NEGLIGIBLE_QUANTITY) {
    const quantities = `Quantidade a pagar (${requested}) maior do que a restante (${remaining})`;
    throw new Refusal(`${quantities} para ${line.productName}`);
  }
  const quantity = Math.min(requested, remaining);
  // Calculated before `settle`, which changes the paid quantity on the same line object.
  const amount = amountFor(line, quantity);
  settle(line, 'paidQuantity', quantity);
  return { line, quantity, amount };
}
