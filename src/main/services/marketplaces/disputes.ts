/*
 * Stores customers' disputes about marketplace orders with a history of entries, and carries their
 * outcome over to the order, the cashier, the payout and the customer's spending. A request opens
 * a dispute, later events move it on, and the restaurant's answer can cancel the order or lower
 * its total. The stored deadlines follow the marketplace's clock and are converted as disputes are
 * handed out. Changes that belong together share a transaction, and the announcement waits for its
 * commit.
 */
import { afterCommit, db, transaction } from '@main/db';
import { announce } from '@main/events';
import { onClockCorrected } from '@main/utils/clock';
import type { Dispute, DisputeCounts, DisputeDetails, DisputeEvent } from '@shared/channels/disputes';
import { orderDisputeEvents, orderDisputes, orders } from '@shared/db/schema';
import { DISPUTE_STATUSES } from '@shared/types/values';
import { stageOf } from '@shared/utils/disputes';
import { roundToCents } from '@shared/utils/money';
import { and, desc, eq, inArray, type SQL } from 'drizzle-orm';

import { cashierService } from '../cashier.service';
import { lowerPayout } from '../finance/payouts';
import { notificationsService } from '../notification.service';
import { addToSpending } from '../orders/status-changes';
import { followCancellation, clearCancellationRequest, markCancellationRequest } from './cancellation-requests';
import { withLocalDeadline } from './deadlines';
import { changeOrder, findByExternalId } from './orders';

type Entry = Pick<DisputeEvent, 'source' | 'status'> & { message?: string | null; metadata?: unknown };

/** A customer's complaint about an order, or a wish to change it, as read from a marketplace's event. */
export interface DisputeRequest {
  externalDisputeId: string;
  /**
   * The marketplace's id of the order, which is matched with `orders.externalId` and not with our
   * own `orders.id`.
   */
  orderId: string;
  action: string;
  message: string;
  /** Further columns of the dispute, as they are stored: lists are JSON texts. */
  fields: Partial<Pick<Dispute, 'alternatives' | 'metadata' | 'timeoutAction' | 'expiresAt'>>;
  source: DisputeEvent['source'];
  /** The event's whole content, for the dispute's history. */
  received: unknown;
  title: string;
}

/**
 * Of all actions, these alone mark a cancellation request on the order. An answer to any other
 * dispute changes only the dispute and its history.
 */
const CANCELLATIONS = ['CANCELLATION', 'PARTIAL_CANCELLATION'];

export function openDispute(request: DisputeRequest): void {
  const { externalDisputeId, orderId, action, message, fields, source, received, title } = request;
  transaction(() => {
    const entry = { source, status: 'PENDING', message, metadata: received } as const;
    const known = findDispute(externalDisputeId);
    // The final status stays, because `fields` can't hold one. Only the details and the missing
    // PENDING entry are added, without a notice to staff.
    if (known && endedBeforeOpening(known)) return moveDispute(known.id, { ...fields, action, message }, entry);
    if (CANCELLATIONS.includes(action)) markCancellationRequest(orderId, message, externalDisputeId);
    const opened = { ...fields, message, status: 'PENDING', acknowledged: false } as const;
    // If the dispute is already stored, it becomes pending and unread again, with the new message,
    // but keeps its first `orderId` and `action`.
    const { id } = db
      .insert(orderDisputes)
      .values({ ...opened, externalDisputeId, orderId, action })
      .onConflictDoUpdate({
        target: orderDisputes.externalDisputeId,
        set: { ...opened, updatedAt: new Date().toISOString() },
      })
      .returning({ id: orderDisputes.id })
      .get();
    addDisputeEvent(id, entry);
    notificationsService.notifyDispute(title, `Pedido #${orderId.slice(0, 8)}: ${message}`, {
      orderId,
      disputeId: externalDisputeId,
    });
    afterCommit(announceDisputes);
  });
}

/** True if the event that ended the dispute arrived before the one that opened it. Staff needn't answer then. */
const endedBeforeOpening = (dispute: Dispute): boolean =>
  stageOf(dispute) !== 'restaurant' && !eventsOf(dispute.id).some(({ status }) => status === 'PENDING');

/** Changes fields of a dispute, and adds an entry to its history that says who did it. */
export function moveDispute(id: number, fields: Partial<Dispute>, entry: Entry): void {
  transaction(() => {
    updateDispute(id, fields);
    addDisputeEvent(id, entry);
  });
}

function updateDispute(id: number, fields: Partial<Dispute>): void {
  db.update(orderDisputes)
    .set({ ...fields, updatedAt: new Date().toISOString() })
    .where(eq(orderDisputes.id, id))
    .run();
  afterCommit(announceDisputes);
}

interface Answer extends Omit<Entry, 'source'> {
  agrees: boolean;
  /** The amount in reais that the customer gets back if only a part of the order is cancelled. */
  refund?: number;
}

/**
 * Stores the restaurant's answer to a dispute and applies it to the order. Call this only after the marketplace has
 * accepted the answer.
 */
export function recordAnswer(dispute: Dispute, { agrees, refund = 0, ...entry }: Answer): void {
  transaction(() => {
    // The new status must be stored first, because `refreshCancellationRequest` reads the table
    // again to see which disputes still wait for the restaurant.
    moveDispute(dispute.id, { status: entry.status, acknowledged: true }, { ...entry, source: 'MERCHANT' });
    if (!CANCELLATIONS.includes(dispute.action)) return;
    if (agrees && dispute.action === 'CANCELLATION') return followCancellation(dispute.orderId, 'customer');
    // `dispute` still holds the status from before the answer. With the new one, the refund could
    // be taken for one that is already booked.
    if (agrees) applyPartialRefund(dispute, refund);
    refreshCancellationRequest(dispute.orderId);
  });
}

/**
 * An order can have several such disputes. If one of two is answered, the order's request shows
 * the message of the other; it is cleared once none is open. With several open, the newest counts.
 */
function refreshCancellationRequest(orderId: string): void {
  const isOfOrder = and(eq(orderDisputes.orderId, orderId), inArray(orderDisputes.action, CANCELLATIONS));
  const open = listDisputes(isOfOrder!).find((dispute) => stageOf(dispute) === 'restaurant');
  if (open) markCancellationRequest(orderId, open.message ?? '', open.externalDisputeId);
  else clearCancellationRequest(orderId);
}

/**
 * A dispute that already had one of these statuses may have had its refund booked, so it is
 * skipped, lest the amount be deducted twice.
 */
const REFUND_MAY_BE_BOOKED: Dispute['status'][] = ['ACCEPTED_BY_MERCHANT', 'ACCEPTED', 'EXPIRED'];

/**
 * Needs the dispute as it was before its status changed. Nothing happens without a positive refund
 * or a stored order.
 */
export function applyPartialRefund(disputeBefore: Dispute, refund: number): void {
  const { action, status: previousStatus, orderId, externalDisputeId } = disputeBefore;
  if (refund <= 0 || action !== 'PARTIAL_CANCELLATION' || REFUND_MAY_BE_BOOKED.includes(previousStatus)) return;
  const order = findByExternalId(orderId);
  if (!order) return;
  // The total can't fall below zero. With a total of 50, a refund of 12.50 leaves 37.50, while one
  // of 60 leaves 0 and books only 50.
  const total = Math.max(0, roundToCents(order.total - refund));
  cashierService.bookRefund(order.id, roundToCents(order.total - total), externalDisputeId);
  changeOrder(orderId, { total });
  lowerPayout(order.id, total);
  // `order` was read before the change, so the difference is negative: 37.50 - 50 takes 12.50 off
  // the customer's spending.
  if (order.status === 'delivered' && order.customerId) addToSpending(order.customerId, total - order.total);
}

/** Marks the dispute's result as read by staff. */
export function acknowledgeDispute(id: number, entry?: Entry): void {
  transaction(() => {
    const dispute = db.select().from(orderDisputes).where(eq(orderDisputes.id, id)).get();
    // A second call changes nothing, so `entry` isn't added to the history twice.
    if (!dispute || dispute.acknowledged) return;
    updateDispute(id, { acknowledged: true });
    if (entry) addDisputeEvent(id, entry);
  });
}

/**
 * The returned `expiresAt` is in this computer's time. Don't write it back, or the next read would
 * convert it again.
 */
export function findDispute(externalDisputeId: string): Dispute | undefined {
  const dispute = db.select().from(orderDisputes).where(eq(orderDisputes.externalDisputeId, externalDisputeId)).get();
  return dispute && withLocalDeadline(dispute);
}

/** Returns the disputes with their orders, newest first. */
export function listDisputes(condition: SQL): Dispute[] {
  const disputes = db
    .select()
    .from(orderDisputes)
    .where(condition)
    .orderBy(desc(orderDisputes.createdAt), desc(orderDisputes.id))
    .all();
  // One query fetches the orders of all these disputes. A dispute whose order isn't stored is
  // still listed, with `order` undefined.
  const found = db
    .select()
    .from(orders)
    .where(inArray(orders.externalId, db.select({ id: orderDisputes.orderId }).from(orderDisputes).where(condition)))
    .all();
  const orderOf = new Map(found.map((order) => [order.externalId, order]));
  return disputes.map((dispute) => ({ ...withLocalDeadline(dispute), order: orderOf.get(dispute.orderId) }));
}

export function getDispute(id: number): DisputeDetails | null {
  const dispute = db.select().from(orderDisputes).where(eq(orderDisputes.id, id)).get();
  return dispute
    ? { ...withLocalDeadline(dispute), order: findByExternalId(dispute.orderId), events: eventsOf(id) }
    : null;
}

/**
 * Newest first; the id decides between entries written in the same millisecond.
 */
const eventsOf = (disputeId: number): DisputeEvent[] =>
  db
    .select()
    .from(orderDisputeEvents)
    .where(eq(orderDisputeEvents.disputeId, disputeId))
    .orderBy(desc(orderDisputeEvents.createdAt), desc(orderDisputeEvents.id))
    .all();

export function countDisputes(condition: SQL): DisputeCounts {
  // Taken once, so that all disputes are judged at the same moment. Their deadlines are converted
  // below to the same clock.
  const now = new Date();
  const { status, expiresAt, acknowledged } = orderDisputes;
  const disputes = db
    .select({ status, expiresAt, acknowledged })
    .from(orderDisputes)
    .where(and(condition))
    .all()
    .map(withLocalDeadline);
  const pending = disputes.filter((dispute) => stageOf(dispute, now) === 'restaurant');
  // A dispute with an unknown status may still go on, so it isn't counted as a result to read.
  const isUnread = ({ acknowledged, status: reached }: (typeof disputes)[number]) =>
    !acknowledged && DISPUTE_STATUSES.includes(reached);
  // The two counts don't overlap: an unread dispute that still waits for the restaurant counts
  // only as pending.
  return {
    pending: pending.length,
    resolvedUnread: disputes.filter((dispute) => isUnread(dispute) && !pending.includes(dispute)).length,
  };
}

/**
 * An empty message is stored as null. Metadata that is left out becomes null too, but an explicit
 * null becomes the JSON text "null".
 */
function addDisputeEvent(disputeId: number, { source, status, message, metadata }: Entry): void {
  db.insert(orderDisputeEvents)
    .values({
      disputeId,
      source,
      status,
      message: message || null,
      metadata: metadata === undefined ? null : JSON.stringify(metadata),
      createdAt: new Date().toISOString(),
    })
    .run();
}

const announceDisputes = () => announce('disputes:updated', null);
// A corrected clock shifts the converted deadlines although no row changes, so listeners must be
// told to read them again.
onClockCorrected(announceDisputes);
