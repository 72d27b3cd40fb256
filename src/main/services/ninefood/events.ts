/*
 * Turns the events that the central server queues for 99Food into changes to orders, disputes and
 * the menu. `readEvents` parses the raw queue, and `prepareEvent` picks a handler by the event's
 * name. Preparing and applying are separate: requests to 99Food are awaited first, and the
 * returned effect then makes the changes in one synchronous step. `ninefoodOrders` holds the order
 * logic shared by the handlers, and calls back into `fetchOrder` and `confirm` here. Menu results
 * take their own path, because they belong to an upload and not to an order.
 */
import { readSetting, writeSetting } from '@main/db/settings';
import { MENU_MATCH, type OrderStatus } from '@shared/types/values';
import { isRecord, type JsonRecord, recordsOf } from '@shared/utils/json';
import { isFinalStatus } from '@shared/utils/status.utils';

import { centralServer } from '../cloud/central-server';
import { financialService } from '../financial.service';
import { loggerService } from '../logger.service';
import type { Effect, MarketplaceEvent } from '../marketplaces/event-pass';
import type { IncomingOrder } from '../marketplaces/intake';
import { OrderEvents } from '../marketplaces/order-events';
import { findByExternalId } from '../marketplaces/orders';
import { notificationsService } from '../notification.service';
import { enqueueMenuMatch } from '../sync/sync-queue';
import { ninefood } from './access';
import { askNinefood, mayTryAgain, refusedBy, eventFields, UNREACHABLE } from './api';
import { noteProcessed } from './catalog/processing';
import { openRequest, resolveCancellation } from './disputes';
import { readNinefoodOrder } from './order-reader';

export interface NineFoodEvent extends MarketplaceEvent {
  /**
   * 99Food's name for the event. Several names can mean the same, so compare handlers or look the
   * name up in the maps below.
   */
  type: string;
  payload: JsonRecord;
  /** The details of the event. 99Food sends them in the payload itself or in its `data`. */
  fields: JsonRecord;
  /** When the event happened. An invalid date if the central server doesn't say. */
  createdAt: Date;
}

export const ninefoodOrders = new OrderEvents({
  name: '99Food',
  source: '99food',
  clock: centralServer.clock,
  integration: ninefood,
  fetchOrder,
  // With `confirmMethod` 1, staff confirm orders on 99Food's own tablet.
  confirmsAutomatically: ({ confirmMethod }) => readSetting('global_auto_confirm') && confirmMethod !== 1,
  confirm,
  payOut: (order, terms) => financialService.processNinefoodOnlineOrder(order, terms),
});

/** The names of the event that says whether 99Food has accepted an uploaded menu. It comes minutes after the upload. */
const MENU_RESULTS = ['uploadMenuTaskStatus', 'menuUploadTaskStatus'];
/**
 * Compared after `Number()`, so the text "2" counts as well.
 */
const REFUSED = 2;

/**
 * A handler gets events whose order id consists of digits. `over` is the result of `isOver` for
 * the event's date and the statuses that newer events report.
 */
type Handler = (event: NineFoodEvent & { orderId: string }, over: boolean) => Effect | Promise<Effect>;

/**
 * Creates one map entry for each name that 99Food has for the same event. `meaning` is the order's final status or the
 * event's handler.
 */
const named = <Meaning>(names: string[], meaning: Meaning) => names.map((name) => [name, meaning] as const);

/**
 * Must stay above `HANDLERS`, which reads these keys while the module loads. `follow` can stand
 * further down, because function declarations are hoisted.
 */
const FINAL_STATUSES = new Map<string, OrderStatus>([
  ...named(['orderFinish', 'ORDER_FINISHED', 'orderComplete', 'ORDER_COMPLETED'], 'delivered' as const),
  ...named(['orderCancel', 'ORDER_CANCELLED'], 'cancelled' as const),
]);

const HANDLERS = new Map<string, Handler>([
  ...named<Handler>(['new_order', 'ORDER_CREATED', 'orderNew', '1'], ({ orderId, createdAt }, over) =>
    ninefoodOrders.prepareNewOrder(orderId, { over, since: createdAt }),
  ),
  ...named<Handler>(['ORDER_STATUS_CHANGED', 'order_status', ...FINAL_STATUSES.keys()], follow),
  ...named<Handler>(
    ['orderCancelApply', 'cancel_request', 'CANCELLATION_REQUESTED'],
    (event) => () => openRequest('cancel', event),
  ),
  ...named<Handler>(
    ['orderRefundApply', 'REFUND_APPLY', 'refund_request'],
    (event) => () => openRequest('refund', event),
  ),
]);

/**
 * Compares functions, not names: `named` gives one function object to all its names, so
 * "ORDER_CREATED" and "1" count as new orders too. An unknown type has no handler and doesn't
 * match.
 */
const isNewOrder = ({ type }: NineFoodEvent): boolean => HANDLERS.get(type) === HANDLERS.get('new_order');

/**
 * Parses 99Food's queued events. New orders come first, because the queue may hold an order's later events before the
 * order itself.
 */
export function readEvents(queue: unknown): NineFoodEvent[] {
  const events = recordsOf(queue).flatMap((event): NineFoodEvent[] => {
    const payload = isRecord(event.payload) ? event.payload : {};
    const fields = eventFields(payload);
    // An entry without an id is left out. A missing type is kept as the text "undefined", which
    // has no handler.
    if (!event.id) return [];
    return [
      {
        id: String(event.id),
        orderId: orderIdOf(event, fields),
        type: String(event.eventType),
        payload,
        fields,
        createdAt: new Date(String(event.createdAt)),
      },
    ];
  });
  // The sort is stable, so events of the same kind keep their order: cancel A, new A, new B
  // becomes new A, new B, cancel A.
  return events.toSorted((one, other) => Number(isNewOrder(other)) - Number(isNewOrder(one)));
}

/**
 * Takes the first id that isn't empty: beside the payload, then in the fields, then in
 * `order_info`. Gives null if that value is neither text nor a number.
 */
function orderIdOf({ orderId }: JsonRecord, { order_id: inside, order_info: info }: JsonRecord): string | null {
  const id = [orderId, inside, isRecord(info) && info.order_id].find(Boolean);
  return typeof id === 'string' || typeof id === 'number' ? String(id) : null;
}

export function prepareEvent(event: NineFoodEvent, newerEvents: NineFoodEvent[]): Effect | Promise<Effect> {
  const { type, orderId, payload, createdAt } = event;
  loggerService.info('99Food', `Processando evento 99Food: ${type} (Pedido ID: ${orderId})`);
  const handler = HANDLERS.get(type);
  if (handler && orderId && /^\d+$/.test(orderId)) {
    // Events that say nothing about a status add nothing here. A new order followed by
    // `orderFinish` gives ["delivered"].
    const next = newerEvents.flatMap((each) => statusOf(each) ?? []);
    return handler({ ...event, orderId }, ninefoodOrders.isOver(createdAt, next));
  }
  // The type is known, but the order id is absent or has characters other than digits, so no
  // handler can work with it.
  if (handler) {
    loggerService.warn('99Food', `Evento ${event.id} (${type}) sem um pedido válido`, payload);
    return ninefoodOrders.prepareWithoutOrderId(event.id);
  }
  if (MENU_RESULTS.includes(type)) return () => handleMenuResult(event);
  loggerService.debug('99Food', `Evento não tratado explicitamente: ${type}`, payload);
  return () => {};
}

const STATUSES = new Map<number, OrderStatus>([
  [2, 'confirmed'],
  [3, 'ready'],
  [4, 'delivered'],
  [5, 'cancelled'],
]);

/**
 * A final name decides by itself. Otherwise the code in `status` counts, or `biz_status` if
 * `status` is absent, zero or not a number: "order_status" with status "3" gives "ready". Codes
 * outside the map give undefined, and so do requests and new orders, whatever their fields hold.
 */
const statusOf = ({ type, fields }: NineFoodEvent): OrderStatus | undefined =>
  FINAL_STATUSES.get(type) ??
  (HANDLERS.get(type) === follow ? STATUSES.get(Number(fields.status) || Number(fields.biz_status)) : undefined);

/**
 * If the event is over, steps such as "confirmed" are skipped, but a final status is still
 * applied.
 */
function follow(event: Parameters<Handler>[0], over: boolean): ReturnType<Handler> {
  const reached = statusOf(event);
  return reached && (!over || isFinalStatus(reached)) ? moveTo(reached, event) : () => {};
}

async function moveTo(status: OrderStatus, event: Parameters<Handler>[0]): Promise<Effect> {
  const { orderId, createdAt, payload } = event;
  const move = await ninefoodOrders.prepareStatus(orderId, status, createdAt);
  // The order is moved first, so the lookup at the end sees the result of that move. Staff are
  // told about a cancellation here if there is still no such order.
  return () => {
    move();
    if (status !== 'cancelled') return;
    resolveCancellation(orderId, payload);
    if (!findByExternalId(orderId)) notifyOfUnknownOrder(orderId);
  };
}

/** Resolves to undefined if 99Food doesn't have the order's details (yet). Rejects if 99Food can't be reached. */
async function fetchOrder(orderId: string): Promise<IncomingOrder | undefined> {
  // Makes a single try. After a failure, a later poll asks again.
  const answer = await askNinefood('/v1/order/order/detail', { orderId, maxTries: 1 });
  if (answer.errno === 0) return readNinefoodOrder(orderId, answer.data);
  const refusal = refusedBy(answer);
  if (refusal.code === UNREACHABLE) throw refusal;
  loggerService.warn('99Food', `Pedido ${orderId}: ${refusal.message}`);
  return undefined;
}

/**
 * Rejects while another try may help. A lasting refusal gives "new" instead of an error.
 */
async function confirm(orderId: string): Promise<OrderStatus> {
  const answer = await askNinefood('/v1/order/order/confirm', { orderId, body: {}, maxTries: 1 });
  if (mayTryAgain(answer)) throw refusedBy(answer);
  return answer.errno === 0 ? 'confirmed' : 'new';
}

function handleMenuResult({ payload, fields }: NineFoodEvent): void {
  // `status` falls back to `task_status`, so `task` must be read first. If both are absent,
  // "unknown" becomes NaN and doesn't count as a refusal.
  const { task_status: task = 'unknown', status = task, message } = fields;
  loggerService.info('99Food', `Status do processamento de cardápio recebido: ${String(status)}`, payload);
  // Done before the check below, so that the upload's task is noted as processed whether 99Food
  // accepted or refused the menu.
  noteProcessed(String(fields.taskID));
  if (Number(status) !== REFUSED) return;
  // 99Food has refused our menu and keeps its old one, so the ids that we noted as former are still in use.
  writeSetting('former_99food_items', {});
  enqueueMenuMatch('ninefood', MENU_MATCH.keepsSetPrices);
  const answer = `O 99Food respondeu: "${String(message ?? '')}".`;
  const advice = 'Confira se há mais de 20 categorias e use "Subir Catálogo" de novo.';
  notificationsService.notifyOfMenu('Cardápio recusado pelo 99Food', [answer, advice], '99Food');
}

function notifyOfUnknownOrder(orderId: string): void {
  notificationsService.notifyOfPlatform({
    type: 'order_cancelled',
    title: 'Pedido Cancelado',
    message: `O pedido 99Food ID: ${orderId} foi cancelado.`,
    data: { id: orderId, displayId: orderId.slice(0, 8), source: '99food', cancelledBy: 'platform' },
    sound: 'cancel_order.wav',
  });
}
