/*
 * Stores new orders in one transaction, for `createOrder` here and for sales at the counter.
 * `placeOrder` checks the table, the products, the cash session and the stock, then writes the
 * order and its lines and queues its papers. An error at any of these steps undoes the whole
 * order. Notifications are registered with `afterCommit`, so other screens don't hear of an order
 * that was rolled back.
 */
import { afterCommit, transaction } from '@main/db';
import { readSetting } from '@main/db/settings';
import { announce } from '@main/events';
import { cashierService } from '@main/services/cashier.service';
import { loggerService } from '@main/services/logger.service';
import { notificationsService } from '@main/services/notification.service';
import { isRefusal, Refusal } from '@main/utils/errors';
import type { CreateOrderRequest, NewOrderLine } from '@shared/channels/orders';
import type { FinalizeSaleRequest } from '@shared/channels/pos';
import type { OrderFields } from '@shared/schemas/orders';
import type { Order } from '@shared/types/records';
import type { OrderSource } from '@shared/types/values';
import { toSqlUtc } from '@shared/utils/dates';
import { isStatusAdvance } from '@shared/utils/status.utils';

import { printConfirmedOrder } from './auto-print';
import { atMenuPrices, findMenuProducts, type MenuProducts, sumsOf, withoutMissingProducts, writeLines } from './lines';
import { type NewOrder, readLines, readNewOrder, type Sender } from './order-fields';
import { refuseChangedTotal } from './payment';
import { getOrder } from './records';
import { insertOrder, statements } from './statements';
import { holdsStock, moveStock, refuseIfShort } from './stock';

const REGISTER_CLOSED =
  'O controle de fluxo de caixa está ativo e não há uma sessão aberta. Por favor, abra o caixa na tela de controle.';

export function createOrder(request: CreateOrderRequest, sender: Sender = {}): { success: true; orderId: number } {
  // An order that starts as 'new' prints nothing here; its papers are queued when it is confirmed.
  const print = (order: Order) => {
    const isConfirmed = order.status === 'confirmed' || order.status === 'ready';
    if (isConfirmed && !request.silent) printConfirmedOrder(order);
  };
  const { needsDecision } = request;
  return placeOrder(readNewOrder(request.order, sender), readLines(request.items), { sender, needsDecision, print });
}

/**
 * What the callers of `placeOrder` do differently. `print` runs inside the transaction, so it
 * should queue work and not wait for a printer.
 */
interface Placing extends Pick<CreateOrderRequest, 'needsDecision'>, Pick<FinalizeSaleRequest, 'billTotal'> {
  sender?: Sender;
  print: (order: Order) => void;
}

/** Stores a new order. Orders from marketplaces go through `storeIncomingOrder` instead. */
export function placeOrder(
  fields: NewOrder,
  requestedLines: NewOrderLine[],
  { sender, needsDecision, billTotal, print }: Placing,
): { success: true; orderId: number } {
  return transaction(() => {
    refuseMissingTable(fields);
    const menuProducts = findMenuProducts(requestedLines);
    const known = withoutMissingProducts(requestedLines, menuProducts);
    // A sender on the network doesn't set its own prices: its lines take those of the menu.
    const lines = sender?.isOnNetwork ? atMenuPrices(known, menuProducts) : known;
    // An order that needs a decision stays 'new', even with auto-confirmation on or with nothing
    // to prepare.
    const start: FirstStatus = needsDecision ? { status: 'new' } : firstStatus(fields, lines, menuProducts);
    // For a sender on the network, the register is checked as for a counter order, whatever source
    // the request gives.
    const cashSessionId = findCashSession(sender?.isOnNetwork ? 'counter' : fields.source) ?? fields.cashSessionId;
    refuseIfShort(lines);

    // Later spreads win: the calculated sums and the first status replace what the request gave.
    const order = insertOrder({ ...fields, ...sumsOf(lines, fields), ...start, cashSessionId });
    // Compares with the total as stored. A refusal here also removes the order just inserted.
    refuseChangedTotal(billTotal, order.total);
    writeLines(order.id, lines);
    if (order.customerId) statements().countOrder.run({ customerId: order.customerId });
    // Needs the lines, so it comes after `writeLines`.
    if (holdsStock(order.status)) moveStock(order.id, 'decrement');
    tellOfNewOrder(order);
    // This only queues the order's papers, so a printer failure can't undo the order.
    print(order);
    return { success: true, orderId: order.id };
  });
}

/** Throws if an order is for a table that doesn't exist: no screen would ever show its bill. */
function refuseMissingTable({ orderType, tableNumber }: OrderFields): void {
  // An order for a table without a number is looked up with null and refused as 'sem número'.
  if (orderType !== 'table' || statements().findTable.get({ number: tableNumber ?? null })) return;
  throw new Refusal(`Mesa não encontrada: ${tableNumber ?? 'sem número'}`);
}

type FirstStatus = Required<Pick<OrderFields, 'status'>> & Pick<OrderFields, 'confirmedAt' | 'readyAt'>;

/**
 * Chooses the status in order: 'ready' if nothing needs the kitchen, then 'confirmed' by
 * auto-confirmation, else the status given. Two drinks with `needsPreparation` false become
 * 'ready' at once, with the same time for confirmation and readiness.
 */
function firstStatus(
  { status = 'new', confirmedAt }: OrderFields,
  lines: NewOrderLine[],
  menuProducts: MenuProducts,
): FirstStatus {
  const now = toSqlUtc(new Date());
  const autoConfirm = readSetting('global_auto_confirm');
  const log = (message: string) => loggerService.info('ORDER_SERVICE', message);
  log(`Auto-confirm: ${autoConfirm}, Status recebido: ${status}`);

  // Only an explicit `false` skips the kitchen. A line without a product, or whose product isn't
  // in the map, counts as needing preparation.
  const needsKitchen = lines.some(
    ({ productId }) => !productId || menuProducts.get(productId)?.needsPreparation !== false,
  );
  // `some` is false for an empty list, so without the length check an order with no lines would
  // become 'ready'.
  if (lines.length > 0 && !needsKitchen && isStatusAdvance(status, 'ready')) {
    log('Pedido enviado direto para PRONTO pois todos os itens não exigem preparo.');
    return { status: 'ready', confirmedAt: now, readyAt: now };
  }
  if (status === 'new' && autoConfirm) {
    log('Auto-confirmação aplicada: confirmed');
    return { status: 'confirmed', confirmedAt: now };
  }
  // Keeps a confirmation time that the caller supplied.
  return status === 'confirmed' ? { status, confirmedAt: confirmedAt ?? now } : { status };
}

/**
 * Only a closed register stops the order. After other errors it is stored with the session id from
 * its fields, if there is one.
 */
function findCashSession(source: OrderSource): number | undefined {
  try {
    return cashierService.ensureOpenSession(source)?.id;
  } catch (error) {
    if (isRefusal(error, 'register_closed')) throw new Refusal(REGISTER_CLOSED, { cause: error });
    loggerService.error('OrderService', 'Erro ao vincular caixa', error);
    return undefined;
  }
}

/** Each step is an `afterCommit` of its own, so that the others still run if one fails. */
function tellOfNewOrder(order: Order): void {
  const { id: orderId, status, waiterId, tableNumber, orderType } = order;
  // Reads the order again after the commit, so the notification includes lines written after
  // `order` was returned.
  afterCommit(() => notificationsService.notifyNewOrder(getOrder(orderId)!));
  // An order that starts as 'ready' skips the usual status change, so it is announced here.
  if (status === 'ready') {
    afterCommit(() => announce('order:statusChanged', { orderId, status, waiterId, tableNumber }));
    if (orderType === 'table') afterCommit(() => announce('tables:updated', { tableNumber: tableNumber ?? undefined }));
  }
}
