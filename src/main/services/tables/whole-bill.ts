import { afterCommit, db, transaction } from '@main/db';
import { announce } from '@main/events';
import { loggerService } from '@main/services/logger.service';
import { orderService } from '@main/services/order.service';
import { refuseChangedTotal } from '@main/services/orders/payment';
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { CloseBillRequest, SplitBillRequest } from '@shared/channels/tables';
import { orders } from '@shared/db/schema';
import { billClosing, billMove, billOrders, billSplit } from '@shared/schemas/tables';
import type { Order } from '@shared/types/records';
import { toSqlUtc } from '@shared/utils/dates';
import { roundToCents, sumMoney } from '@shared/utils/money';
import { remainingQuantity } from '@shared/utils/table-bill';
import { and, inArray, ne } from 'drizzle-orm';

import { payItems } from './item-payment';
import {
  concludeTable,
  findTable,
  hasOpenBill,
  onOpenBill,
  openOrdersOf,
  requireOpenBill,
  setTableStatus,
} from './open-bill';

/** Records one payment for a table's whole bill: all its orders are marked as paid and delivered. */
export function closeBill(request: CloseBillRequest): { totalPaid: number; orderCount: number } {
  const { tableNumber, paymentMethod, serviceFee, billTotal, ...payment } = readInput(billClosing, request);
  return transaction(() => {
    const bill = requireOpenBill(tableNumber);
    const total = sumMoney(bill.map((order) => order.total));
    refuseChangedTotal(billTotal, total);
    const due = sumMoney([total, serviceFee]);
    const discount = Math.min(payment.discount, due);

    // The newest order gets the service fee. The discount is used up order by order, beginning with the newest.
    let left = discount;
    for (const [index, order] of bill.entries()) {
      const fee = index === 0 ? serviceFee : 0;
      const taken = Math.min(left, sumMoney([order.total, fee]));
      left = sumMoney([left, -taken]);
      orderService.payOrder({
        id: order.id,
        paymentMethod,
        discount: sumMoney([discountUsed(order), taken]),
        serviceFee: sumMoney([order.serviceFee, fee]),
      });
      orderService.updateStatus(order.id, 'delivered');
    }
    const [first, ...others] = bill.map(({ id }) => id);
    db.update(orders).set({ paymentId: first }).where(inArray(orders.id, others)).run();
    concludeTable(tableNumber);

    const totalPaid = sumMoney([due, -discount]);
    afterCommit(() => {
      announce('tables:updated', { tableNumber });
      const details = `Total: R$ ${totalPaid.toFixed(2)}, Pagamento: ${paymentMethod}`;
      loggerService.info('Tables', `Conta fechada: Mesa ${tableNumber}, ${details}`);
    });
    return { totalPaid, orderCount: bill.length };
  });
}

/** The part of an order's discount that the order really uses: a coupon may be worth more than the order. */
const discountUsed = ({ subtotal, deliveryFee, serviceFee, discount }: Order): number =>
  Math.min(discount, sumMoney([subtotal, deliveryFee, serviceFee]));

/** Records a payment for each guest, who pays an equal part of every item. The last guest also pays the odd cents. */
export function splitBill(request: SplitBillRequest): { grandTotal: number; splitAmount: number; splitCount: number } {
  const { tableNumber, splitCount, payments } = readInput(billSplit, request);
  return transaction(() => {
    const grandTotal = sumMoney(requireOpenBill(tableNumber).map(({ total }) => total));
    for (let guest = 0; guest < splitCount && hasOpenBill(tableNumber); guest++) {
      payShare(tableNumber, splitCount - guest, (payments[guest] ?? payments[0])?.method ?? 'cash');
    }
    const splitAmount = roundToCents(grandTotal / splitCount);
    loggerService.info('Tables', `Conta dividida: Mesa ${tableNumber}, ${splitCount}x R$ ${splitAmount.toFixed(2)}`);
    return { grandTotal, splitAmount, splitCount };
  });
}

function payShare(tableNumber: number, guestsLeft: number, paymentMethod: string): void {
  const bill = openOrdersOf(tableNumber);
  const open = bill.flatMap(({ items }) => items).filter((line) => remainingQuantity(line) > 0);
  payItems({
    tableNumber,
    paymentMethod,
    selectedItems: open.map((line) => ({
      orderItemId: line.id,
      quantityToPay: remainingQuantity(line) / guestsLeft,
    })),
    discount: sumMoney(bill.map(({ discount }) => discount)) / guestsLeft,
  });
}

/** Moves a table's bill to another table. If the other table already has a bill, the two bills become one. */
export function transferBill(request: { fromTableNumber: number; toTableNumber: number }): void {
  const { fromTableNumber, toTableNumber } = readInput(billMove, request);
  transaction(() => {
    if (!findTable(toTableNumber)) throw new Refusal('Mesa não encontrada');
    const moved = requireOpenBill(fromTableNumber).map(({ id }) => id);
    db.update(orders)
      .set({ tableNumber: toTableNumber, updatedAt: toSqlUtc(new Date()) })
      .where(inArray(orders.id, moved))
      .run();
    setTableStatus(fromTableNumber, 'available');
    setTableStatus(toTableNumber, 'occupied');
    afterCommit(() => {
      loggerService.info('Tables', `Transferência: Mesa ${fromTableNumber} → Mesa ${toTableNumber}`);
      announce('tables:updated', {});
      // The kitchen's screens show the table's number on each order, so they must load these orders again.
      for (const orderId of moved) announce('order:statusChanged', { orderId });
    });
  });
}

export const findMovedBill = (tableNumber: number, bill: number[] | undefined): number | undefined =>
  db
    .select({ movedTo: orders.tableNumber })
    .from(orders)
    .where(and(inArray(orders.id, readInput(billOrders, bill)), ne(orders.tableNumber, tableNumber), onOpenBill))
    .get()?.movedTo ?? undefined;
