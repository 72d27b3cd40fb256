import { afterCommit, db, transaction } from '@main/db';
import { readSetting } from '@main/db/settings';
import { announce } from '@main/events';
import { cashierService } from '@main/services/cashier.service';
import { loggerService } from '@main/services/logger.service';
import { notificationsService } from '@main/services/notification.service';
import { messageOf } from '@main/utils/errors';
import type { CreateOrderRequest, NewOrderLine, OrderFields } from '@shared/channels/orders';
import { customers, orders } from '@shared/db/schema';
import type { OrderSource } from '@shared/types/values';
import { toSqlUtc } from '@shared/utils/dates';
import { isStatusAdvance } from '@shared/utils/status.utils';
import { eq, sql } from 'drizzle-orm';

import { printAutomatically, wantsReceiptOnConfirmation } from './auto-print';
import { findPreparation, type Preparation, withoutMissingProducts, writeLines } from './lines';
import { readLines, readOrderFields } from './order-fields';
import { getOrder } from './records';
import { holdsStock, moveStock, refuseIfShort } from './stock';

const REGISTER_CLOSED =
  'O controle de fluxo de caixa está ativo e não há uma sessão aberta. Por favor, abra o caixa na tela de controle.';

/**
 * The one way in which an order of ours is born. All of it is kept or nothing; the screens, the printers and the
 * customer hear of it afterwards, and none of them can undo it.
 */
export function createOrder(request: CreateOrderRequest): { success: true; orderId: number } {
  const fields = readOrderFields(request.order);
  const requestedLines = readLines(request.items);

  const orderId = transaction(() => {
    const preparation = findPreparation(requestedLines);
    const lines = withoutMissingProducts(requestedLines, preparation);
    const start = firstStatus(fields, lines, preparation);
    const cashSessionId = findCashSession(fields.source) ?? fields.cashSessionId;
    refuseIfShort(lines);

    const { id } = db
      .insert(orders)
      .values({ ...fields, ...start, cashSessionId })
      .returning({ id: orders.id })
      .get();
    writeLines(id, lines);
    if (fields.customerId) countOrder(fields.customerId);
    if (holdsStock(start.status)) moveStock(id, 'decrement');
    afterCommit(() => tellOfNewOrder(id, request.silent === true));
    return id;
  });
  return { success: true, orderId };
}

type FirstStatus = Required<Pick<OrderFields, 'status'>> & Pick<OrderFields, 'confirmedAt' | 'readyAt'>;

/** Waiting for nobody, a sale is confirmed by itself; with nothing to prepare, it is ready at once. */
function firstStatus({ status = 'new' }: OrderFields, lines: NewOrderLine[], preparation: Preparation): FirstStatus {
  const now = toSqlUtc(new Date());
  const needsKitchen = lines.some(({ productId }) => !productId || preparation.get(productId) !== false);
  if (lines.length > 0 && !needsKitchen && isStatusAdvance(status, 'ready')) {
    return { status: 'ready', confirmedAt: now, readyAt: now };
  }
  if (status === 'new' && readSetting('global_auto_confirm') === true) return { status: 'confirmed', confirmedAt: now };
  return { status };
}

function findCashSession(source: OrderSource): number | undefined {
  try {
    return cashierService.ensureOpenSession(source)?.id;
  } catch (error) {
    if (messageOf(error) === 'CAIXA_FECHADO') throw new Error(REGISTER_CLOSED, { cause: error });
    loggerService.error('OrderService', 'Erro ao vincular caixa', error);
    return undefined;
  }
}

const countOrder = (customerId: number) =>
  db
    .update(customers)
    .set({ totalOrders: sql`${customers.totalOrders} + 1` })
    .where(eq(customers.id, customerId))
    .run();

function tellOfNewOrder(orderId: number, silent: boolean): void {
  const order = getOrder(orderId);
  if (!order) return;
  const { status, waiterId, tableNumber } = order;
  // Each waits for its own turn: a notice that fails doesn't keep the ticket from the kitchen.
  afterCommit(() => notificationsService.notifyNewOrder(order));
  if (status === 'ready') {
    announce('order:statusChanged', { orderId, status, waiterId, tableNumber });
    if (order.orderType === 'table') announce('tables:updated', { tableNumber: tableNumber ?? undefined });
  }
  if (status === 'confirmed' && !silent) {
    afterCommit(() => printAutomatically(order, { receipt: wantsReceiptOnConfirmation(order) }));
  }
}
