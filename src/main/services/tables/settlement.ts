/*
 * Keeps a bill's unpaid orders in step with what was paid or returned. `settle` changes one line,
 * and `updateUnpaidTotals` must run afterwards, because it derives subtotals, discounts and
 * closing from the lines' remaining quantities.
 */
import { db } from '@main/db';
import { orderService } from '@main/services/order.service';
import { addToSpending } from '@main/services/orders/status-changes';
import type { OrderDetails, OrderLine } from '@shared/channels/orders';
import { orderItems, orders } from '@shared/db/schema';
import { toSqlUtc } from '@shared/utils/dates';
import { roundToCents, sumMoney } from '@shared/utils/money';
import { amountDue } from '@shared/utils/order-totals';
import { amountFor, remainingQuantity, roundPart } from '@shared/utils/table-bill';
import { eq } from 'drizzle-orm';

export function settle(line: OrderLine, kind: 'paidQuantity' | 'cancelledQuantity', quantity: number): void {
  // The object is changed together with the row, since callers go on calculating with the loaded
  // bill.
  line[kind] = roundPart(line[kind] + quantity);
  db.update(orderItems)
    .set({ [kind]: line[kind] })
    .where(eq(orderItems.id, line.id))
    .run();
}

export function updateUnpaidTotals(bill: OrderDetails[], discountUsed = 0): void {
  const discounts = shareUnusedDiscount(bill, discountUsed);
  for (const [index, order] of bill.entries()) {
    const isSettled = order.items.every((line) => remainingQuantity(line) === 0);
    const subtotal = openAmount(order);
    const discount = discounts[index]!;
    // A settled order is set to 0 directly, because its own service fee could otherwise remain
    // due.
    const total = isSettled ? 0 : amountDue(subtotal, { ...order, discount });
    db.update(orders)
      .set({ subtotal, discount, total, updatedAt: toSqlUtc(new Date()), ...(isSettled && CLOSED) })
      .where(eq(orders.id, order.id))
      .run();
    // A delivered order's old total is already part of the customer's spending, so only the difference is added.
    if (order.customerId && order.status === 'delivered') addToSpending(order.customerId, total - order.total);
    if (isSettled) conclude(order);
  }
}

/**
 * The money is booked on the separate payment orders, so a settled order keeps no method or fee.
 */
const CLOSED = { paymentStatus: 'paid', paymentMethod: null, serviceFee: 0 } as const;

const openAmount = ({ items }: OrderDetails): number => sumMoney(items.map((line) => amountFor(line)));

function shareUnusedDiscount(bill: OrderDetails[], used: number): number[] {
  let left = Math.max(0, sumMoney(bill.map(({ discount }) => discount)) - used);
  const take = (most: number): number => {
    const taken = Math.min(left, most);
    left = roundToCents(left - taken);
    return taken;
  };
  // Each order first keeps its own discount up to its open amount; the next pass hands the rest to
  // orders with room. With discounts 10 and 0, open amounts 4 and 20, and 2 used, 8 is left: the
  // first keeps 4 and the second takes the other 4.
  const kept = bill.map((order) => take(Math.min(order.discount, openAmount(order))));
  return bill.map((order, index) => roundToCents(kept[index]! + take(openAmount(order) - kept[index]!)));
}

function conclude({ id, items }: OrderDetails): void {
  // One paid part is enough to count the order as delivered; if everything was returned, it is
  // cancelled.
  if (items.some(({ paidQuantity }) => paidQuantity > 0)) orderService.updateStatus(id, 'delivered');
  else db.update(orders).set({ status: 'cancelled' }).where(eq(orders.id, id)).run();
}
