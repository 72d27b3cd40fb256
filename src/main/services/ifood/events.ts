/*
 * Turns iFood's raw events into a uniform, sorted list and works out what each one does to the
 * local order. Preparing an event is asynchronous and may ask iFood for details, while the result
 * is an effect that the caller runs later. New orders and status changes go through the shared
 * order logic in `ifoodOrders`, a failed cancellation has its own path, and a table of handlers
 * covers the other known codes. The status tables use long codes, so events have to pass through
 * `readEvents` first.
 */
import { readSetting } from '@main/db/settings';
import { Refusal } from '@main/utils/errors';
import { REDACTED } from '@main/utils/redact';
import type { Order } from '@shared/types/records';
import type { OrderStatus } from '@shared/types/values';
import { isRecord, type JsonRecord, parseJson, recordsOf } from '@shared/utils/json';
import { isFinalStatus } from '@shared/utils/status.utils';

import { financialService } from '../financial.service';
import { loggerService } from '../logger.service';
import { markCancellationRequest, undoCancellation } from '../marketplaces/cancellation-requests';
import { ifoodClock } from '../marketplaces/deadlines';
import { type Effect, type MarketplaceEvent, NOT_READY_YET } from '../marketplaces/event-pass';
import type { IncomingOrder } from '../marketplaces/intake';
import { OrderEvents } from '../marketplaces/order-events';
import { changeOrder, findByExternalId } from '../marketplaces/orders';
import { notificationsService } from '../notification.service';
import { wantsReceipt } from '../orders/auto-print';
import { ifood } from './access';
import { askIfood, isRejected, path } from './api';
import { handleHandshakeDisputeEvent, handleHandshakeSettlementEvent } from './disputes';
import { confirmOrder, readStatus } from './order-actions';
import { readIfoodOrder } from './order-reader';

export interface IFoodEvent extends MarketplaceEvent {
  /** What has happened, such as PLACED. iFood's short codes, such as PLC, are converted to this form. */
  code: string;
  /**
   * An empty object if the event has none, so handlers can read fields without a check.
   */
  metadata: JsonRecord;
  /**
   * An invalid date if iFood's value can't be parsed. The sorting in `readEvents` allows for that.
   */
  createdAt: Date;
}

/**
 * Supplies the iFood-specific parts of the order handling shared by the marketplaces. `fetchOrder`
 * and `tellOfPrint` can be used here before their place in the file because function declarations
 * are hoisted.
 */
export const ifoodOrders = new OrderEvents({
  name: 'iFood',
  source: 'ifood',
  clock: ifoodClock,
  integration: ifood,
  fetchOrder,
  // Either the program-wide setting or the integration's own is enough. The global one is read at
  // each call, so a change applies without a restart.
  confirmsAutomatically: ({ autoConfirm }) => readSetting('global_auto_confirm') || autoConfirm === true,
  confirm: confirmOrder,
  payOut: (order, terms) => financialService.processIFoodOnlineOrder(order, terms),
  onConfirmedThere: tellOfPrint,
});

/**
 * A handler gets an order id that is never null, because `prepareEvent` has sorted out events
 * without an order.
 */
type Handler = (event: { orderId: string; metadata: JsonRecord }) => void;

/** The events that report an order's status, and our name for that status. */
const STATUSES = new Map<string, OrderStatus>([
  ['CONFIRMED', 'confirmed'],
  ['READY_TO_PICKUP', 'ready'],
  ['DISPATCHED', 'delivering'],
  ['CONCLUDED', 'delivered'],
  ['CANCELLED', 'cancelled'],
]);

/**
 * These handlers run as effects and don't wait for iFood. CANCELLATION_REQUEST_FAILED isn't
 * listed, because it may have to ask iFood for the order's status beforehand.
 */
const HANDLERS = new Map<string, Handler>([
  ['CANCELLATION_REQUESTED', noteCancellationRequest],
  ['DELIVERY_PICKUP_CODE_REQUESTED', keepHandOverCode],
  ['DELIVERY_DROP_CODE_REQUESTED', keepHandOverCode],
  ['HANDSHAKE_DISPUTE', ({ metadata, orderId }) => handleHandshakeDisputeEvent(metadata, orderId)],
  ['HANDSHAKE_SETTLEMENT', ({ metadata, orderId }) => handleHandshakeSettlementEvent(metadata, orderId)],
  ['DELIVERY_ADDRESS_CHANGE_REQUESTED', tellOfAddress],
  ['DELIVERY_ADDRESS_CHANGE_USER_CONFIRMED', tellOfAddress],
  ['DELIVERY_ADDRESS_CHANGE_ACCEPTED', tellOfAddress],
  ['DELIVERY_ADDRESS_CHANGE_DENIED', tellOfAddress],
]);

/** iFood's long code for each short one, because some events have only the short code. */
const LONG_CODES = new Map<string, string>([
  ['PLC', 'PLACED'],
  ['CFM', 'CONFIRMED'],
  ['RTP', 'READY_TO_PICKUP'],
  ['DSP', 'DISPATCHED'],
  ['CON', 'CONCLUDED'],
  ['CAN', 'CANCELLED'],
  ['CAR', 'CANCELLATION_REQUESTED'],
  ['CARF', 'CANCELLATION_REQUEST_FAILED'],
  ['DPCR', 'DELIVERY_PICKUP_CODE_REQUESTED'],
  ['DDCR', 'DELIVERY_DROP_CODE_REQUESTED'],
  ['HSD', 'HANDSHAKE_DISPUTE'],
  ['HSS', 'HANDSHAKE_SETTLEMENT'],
  ['DAR', 'DELIVERY_ADDRESS_CHANGE_REQUESTED'],
  ['DAU', 'DELIVERY_ADDRESS_CHANGE_USER_CONFIRMED'],
  ['DAA', 'DELIVERY_ADDRESS_CHANGE_ACCEPTED'],
  ['DAD', 'DELIVERY_ADDRESS_CHANGE_DENIED'],
]);

/** Parses iFood's events, which may arrive in any order, and sorts them: new orders first, then the rest by date. */
export function readEvents(answer: unknown): IFoodEvent[] {
  const events = recordsOf(answer).flatMap((event): IFoodEvent[] => {
    // The first filled field wins. "PLC" becomes "PLACED", while a code that is not in the table
    // stays as it is.
    const code = String(event.fullCode || event.code || event.eventType || '');
    // An event without an id is dropped.
    if (!event.id) return [];
    return [
      {
        id: String(event.id),
        orderId: event.orderId ? String(event.orderId) : null,
        code: LONG_CODES.get(code) ?? code,
        metadata: isRecord(event.metadata) ? event.metadata : {},
        createdAt: new Date(String(event.createdAt)),
      },
    ];
  });
  // If only `other` is PLACED, the first difference is 1 and `other` moves ahead. If both or
  // neither are, it is 0 and the dates decide. An invalid date makes the difference NaN, which the
  // final 0 replaces, so such a pair counts as equal.
  return events.toSorted(
    (one, other) =>
      Number(other.code === 'PLACED') - Number(one.code === 'PLACED') ||
      one.createdAt.getTime() - other.createdAt.getTime() ||
      0,
  );
}

/** Removes the hand-over code from an event before it is logged, because anyone with that code can get the food. */
export const forLog = <Event extends { metadata?: unknown }>(event: Event): Event =>
  isRecord(event.metadata) && event.metadata.code
    ? { ...event, metadata: { ...event.metadata, code: REDACTED } }
    : event;

/**
 * Order matters in this function: events without an order leave first, then new orders, statuses
 * and failed cancellations are dealt with, and the handler table comes last. A code that none of
 * them knows is logged and gives an effect that does nothing.
 */
export async function prepareEvent(event: IFoodEvent, newerEvents: IFoodEvent[]): Promise<Effect> {
  const { code, orderId } = event;
  loggerService.info('IFood', `Evento recebido: ${code}`, forLog(event));
  if (!orderId) return () => {};
  // Keeps only the newer events that report a status. DISPATCHED followed by HANDSHAKE_DISPUTE
  // gives just "delivering".
  const next = newerEvents.flatMap((each) => STATUSES.get(each.code) ?? []);
  const over = ifoodOrders.isOver(event.createdAt, next);
  if (code === 'PLACED') return ifoodOrders.prepareNewOrder(orderId, { over, since: event.createdAt });
  const status = STATUSES.get(code);
  // An outdated intermediate step is skipped, but a final status is processed even then, since it
  // decides how the order ended.
  if (status && over && !isFinalStatus(status)) return () => {};
  if (status) return ifoodOrders.prepareStatus(orderId, status, event.createdAt);
  if (code === 'CANCELLATION_REQUEST_FAILED') return prepareFailedCancellation({ ...event, orderId });
  const handler = HANDLERS.get(code);
  return () => handler?.({ ...event, orderId });
}

/** Resolves to undefined if iFood refuses to send the order's details. */
async function fetchOrder(orderId: string): Promise<IncomingOrder | undefined> {
  const answer = await askIfood(path`/order/v1.0/orders/${orderId}`, { method: 'GET', type: 'ORDER_DETAILS' });
  // This check must come before the next one. A refusal gives undefined, whereas any other failure
  // throws and so isn't mistaken for a refusal.
  if (isRejected(answer)) return undefined;
  if (!answer.ok) throw new Error(`HTTP ${answer.status} ${answer.text}`);
  return readIfoodOrder(orderId, parseJson(answer.text));
}

function tellOfPrint({ id, orderType, externalId }: Order): void {
  // The notice speaks of a printed receipt, so it is left out for order types that get none.
  if (!wantsReceipt(orderType)) return;
  notificationsService.notifyOfPlatform({
    type: 'order_printed',
    title: 'Cupom enviado à impressora',
    message: `Pedido #${id} foi confirmado no iFood`,
    data: { id: externalId! },
    sound: null,
  });
}

function noteCancellationRequest({ orderId, metadata }: Parameters<Handler>[0]): void {
  // A request for an order that is already cancelled here needs no decision from staff. An order
  // that isn't stored passes this check.
  if (findByExternalId(orderId)?.status === 'cancelled') return;
  const reason = String(metadata.details || metadata.reason || 'Solicitado pelo iFood/Cliente');
  markCancellationRequest(orderId, reason);
  notificationsService.notifyOfPlatform({
    type: 'cancellation_request',
    title: 'Cliente pede cancelamento',
    message: `Pedido #${orderId.slice(0, 8)}: ${reason}`,
    data: { id: orderId, reason },
    sound: 'cancel_order.wav',
  });
}

async function prepareFailedCancellation(event: IFoodEvent & { orderId: string }): Promise<Effect> {
  const { orderId, createdAt } = event;
  const order = findByExternalId(orderId);
  // If the order isn't cancelled here, there is nothing to restore and only the notice remains.
  if (order?.status !== 'cancelled') return () => tellOfFailedCancellation(event);
  // `lastStepOf` is the fallback for a status at iFood that `readStatus` doesn't know. An error
  // from iFood gives undefined instead, and the order then stays cancelled for now.
  const reached = await readStatus(orderId, lastStepOf(order));
  if (!reached) throw new Refusal('O iFood não diz como está o pedido', { code: NOT_READY_YET });
  const follow = await ifoodOrders.prepareStatus(orderId, reached, createdAt);
  // The cancellation has to be undone before `follow` applies iFood's status to the order. The
  // notice comes last because it needs the restored order.
  return () => {
    const restored = undoCancellation(orderId, reached);
    follow();
    tellOfFailedCancellation(event, restored);
  };
}

/**
 * Returns the order's status before it was cancelled, found by the times stored with it. No time is stored for
 * "preparing", so such an order counts as "confirmed".
 */
function lastStepOf({ deliveredAt, deliveringAt, readyAt, confirmedAt }: Order): OrderStatus {
  // Checked from the last step back to the first, because earlier times stay stored. An order with
  // `confirmedAt` and `readyAt` is "ready", not "confirmed".
  if (deliveredAt) return 'delivered';
  if (deliveringAt) return 'delivering';
  if (readyAt) return 'ready';
  return confirmedAt ? 'confirmed' : 'new';
}

function tellOfFailedCancellation({ orderId, metadata }: Parameters<Handler>[0], restored?: Order): void {
  const reason = metadata.CANCELLATION_REQUEST_FAILED_REASON;
  const isToldByDispute = reason === 'PARTNER_REFUND_PROPOSAL' || reason === 'DISPUTE_STARTED';
  // For these two reasons the staff learn of it through the dispute. If the order was restored,
  // they are told all the same, because the kitchen has to resume work.
  if (isToldByDispute && !restored) return;
  loggerService.warn('IFood', `Falha na solicitação de cancelamento para o pedido ${orderId}`, { reason });
  const standsAgain = restored ? `O pedido #${restored.id} continua valendo: avise a cozinha. ` : '';
  notificationsService.notifyOfPlatform({
    type: 'error',
    title: 'Erro no Cancelamento',
    message: `${standsAgain}A solicitação de cancelamento para o pedido #${orderId.slice(0, 8)} falhou.`,
    data: { orderId },
    sound: 'error',
  });
}

function keepHandOverCode({ orderId, metadata }: Parameters<Handler>[0]): void {
  const code = metadata.code ? String(metadata.code) : null;
  const type = metadata.handshakeValidationType ? String(metadata.handshakeValidationType) : null;
  // Events for pick-up and for delivery write the same two fields. A missing value is stored as
  // null, so nothing remains from an earlier event.
  changeOrder(orderId, { pickupCode: code, handshakeValidationType: type });
  const id8 = orderId.slice(0, 8);
  // A known code is shown to staff. Without one, they are told to expect it from the customer only
  // if the validation type is "CODE", and otherwise no notice appears.
  if (code) {
    const message = `Pedido #${id8}: O código é ${code}`;
    notificationsService.notifyOfPlatform({
      type: 'info',
      title: 'Código de Confirmação iFood',
      message,
      data: { orderId },
      sound: null,
    });
  } else if (type === 'CODE') {
    notificationsService.notifyOfPlatform({
      type: 'warning',
      title: 'Aguardando Código iFood',
      message: `O cliente deve informar o código para o pedido #${id8}`,
      data: { orderId },
      sound: null,
    });
  }
}

/**
 * Serves all four address events with the same text, so the notice doesn't say whether the change
 * was requested, accepted or denied.
 */
function tellOfAddress({ orderId }: Parameters<Handler>[0]): void {
  notificationsService.notifyOfPlatform({
    type: 'info',
    title: 'Mudança de Endereço',
    message: `Pedido #${orderId.slice(0, 8)}: Atualização de endereço recebida.`,
    data: { orderId },
    sound: null,
  });
}
