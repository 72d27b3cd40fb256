import { afterCommit, db, transaction } from '@main/db';
import { announce } from '@main/events';
import { cashierService } from '@main/services/cashier.service';
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import { orders } from '@shared/db/schema';
import { orderPayment, type PayOrderRequest } from '@shared/schemas/orders';
import { toSqlUtc } from '@shared/utils/dates';
import { formatMoney, roundToCents } from '@shared/utils/money';
import { amountDue, goodsAmount, totalMinusPaidOnline } from '@shared/utils/order-totals';
import { paymentMethodCode } from '@shared/utils/payment-methods';
import { eq } from 'drizzle-orm';

import { addToSpending } from './status-changes';

export function refuseChangedTotal(totalOnScreen: number | undefined, total: number, toCollect = total): void {
  if (totalOnScreen === undefined || totalOnScreen === roundToCents(total)) return;
  throw new Refusal(`A conta mudou: agora são ${formatMoney(toCollect)}. Confira com o cliente.`);
}

/** Marks an order as paid. Its status, such as `preparing`, doesn't change. */
export function payOrder(request: PayOrderRequest): void {
  const { id, paymentMethod, discount, serviceFee = 0, billTotal } = readInput(orderPayment, request);
  transaction(() => {
    const order = db.select().from(orders).where(eq(orders.id, id)).get();
    if (!order) throw new Refusal('Pedido não encontrado');
    if (order.status === 'cancelled') throw new Refusal('Pedido cancelado não pode ser pago');
    if (order.paymentStatus === 'paid') throw new Refusal('Este pedido já foi pago');
    refuseChangedTotal(billTotal, order.total, totalMinusPaidOnline(order));

    const goods = goodsAmount(order);
    const fees = { deliveryFee: order.deliveryFee, serviceFee };
    const unpaid = amountDue(goods, { ...fees, discount: order.paidOnline });
    const charges = { ...fees, discount: Math.min(discount ?? order.discount, unpaid) };
    const total = amountDue(goods, charges);
    db.update(orders)
      .set({
        ...charges,
        total,
        paymentStatus: 'paid',
        paymentMethod: paymentMethodCode(paymentMethod || order.paymentMethod || 'cash'),
        // The register that is open now gets the money, even if the order was made in an earlier session.
        cashSessionId: cashierService.ensureOpenSession('counter')?.id ?? null,
        updatedAt: toSqlUtc(new Date()),
      })
      .where(eq(orders.id, id))
      .run();
    if (order.status === 'delivered' && order.customerId) {
      addToSpending(order.customerId, roundToCents(total - order.total));
    }
    afterCommit(() =>
      announce('order:statusChanged', { orderId: order.id, status: 'paid', tableNumber: order.tableNumber }),
    );
  });
}
