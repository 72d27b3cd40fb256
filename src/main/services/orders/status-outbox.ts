import { notificationsService } from '@main/services/notification.service';
import { type OutletName, outletOf } from '@main/services/outlets';
import { passedSince } from '@main/utils/clock';
import { Refusal } from '@main/utils/errors';
import type { Order } from '@shared/types/records';
import { ORDER_STATUSES, type OrderStatus, type OutboxKind } from '@shared/types/values';
import { isStatusAdvance } from '@shared/utils/status.utils';

import { getsStatusMessages, sendStatusMessage } from './customer-messages';
import { defineOutboxHandler, removeFromOutbox, markStarted, addToOutbox, type OutboxEntry } from './outbox';

const STATUS_STANDS_FOR_MS = 24 * 60 * 60_000;
const MESSAGE_STANDS_FOR_MS = 30 * 60_000;
const LONGEST_WAIT_MS = 10 * 60_000;
/** After this many failures, staff are asked to change the status on the marketplace's own page. */
const ATTEMPTS_BEFORE_NOTICE = 4;

/** Queues one message for the marketplace or web menu that the order came from, and one for the customer. */
export function queueStatusMessages(
  order: Order,
  status: OrderStatus,
  { skipOutlet, skipCustomer }: { skipOutlet: boolean; skipCustomer: boolean },
): void {
  const kinds: OutboxKind[] = [];
  if (!skipOutlet && order.externalId && outletOf(order.source)?.pushStatus) kinds.push('status');
  if (!skipCustomer && getsStatusMessages(order)) kinds.push('message');
  addToOutbox({ id: order.id, status }, kinds);
}

/** Removes the status `reached` and all earlier ones from the outbox, because the marketplace already knows them. */
export const dropKnownStatuses = (orderId: number, reached: OrderStatus): void =>
  removeFromOutbox(
    orderId,
    'status',
    ORDER_STATUSES.filter((status) => !isStatusAdvance(reached, status)),
  );

const queueOf = ({ kind, orderId }: OutboxEntry): string => `${kind} ${orderId}`;
const age = ({ notedAt }: OutboxEntry): number => passedSince(notedAt);
/** After an order was cancelled, only the cancellation itself is still sent. */
const isWanted = (entry: OutboxEntry, order: Order): boolean =>
  order.status !== 'cancelled' || entry.status === 'cancelled';

defineOutboxHandler('status', {
  queueOf,
  outletFor: ({ source }) => source as OutletName,
  isStillWanted: isWanted,
  process: async (entry, order) => {
    if (age(entry) > STATUS_STANDS_FOR_MS) return notificationsService.notifyUnsentStatus(order.id);
    const { status, attempts, startedAt: earlierAttemptAt } = entry;
    markStarted(entry, Date.now());
    const answer = (await outletOf(order.source)?.pushStatus?.(order, status)) ?? 'accepted';
    // If the status was sent before, the answer 'refusedOrAlreadySet' probably means that it has already arrived.
    if (answer === 'accepted' || (answer === 'refusedOrAlreadySet' && earlierAttemptAt)) return;
    markStarted(entry, earlierAttemptAt);
    if (answer === 'tryAgain' || attempts + 1 < ATTEMPTS_BEFORE_NOTICE)
      throw new Refusal(`A plataforma não aceitou "${status}"`);
    notificationsService.notifyUnsentStatus(order.id);
  },
  onFailure: ({ attempts, orderId }) => {
    if (attempts + 1 === ATTEMPTS_BEFORE_NOTICE) notificationsService.notifyUnsentStatus(orderId);
  },
  longestWaitMs: LONGEST_WAIT_MS,
});

defineOutboxHandler('message', {
  queueOf,
  outletFor: () => 'whatsapp',
  isStillWanted: (entry, order) => age(entry) <= MESSAGE_STANDS_FOR_MS && isWanted(entry, order),
  process: ({ status }, order) => sendStatusMessage(order, status),
  longestWaitMs: LONGEST_WAIT_MS,
});
