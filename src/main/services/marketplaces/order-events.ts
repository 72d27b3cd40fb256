import { announce } from '@main/events';
import type { PartnerClock } from '@main/utils/clock';
import { isRefusal, Refusal } from '@main/utils/errors';
import type { IntegrationSettings } from '@shared/schemas/integrations';
import type { Order } from '@shared/types/records';
import type { OrderSource, OrderStatus } from '@shared/types/values';
import { isFinalStatus, isStatusAdvance } from '@shared/utils/status.utils';
import { ZodError } from 'zod';

import type { PayoutConfig } from '../finance/payouts';
import { loggerService } from '../logger.service';
import { notificationsService } from '../notification.service';
import { defineOutboxHandler, addToOutbox } from '../orders/outbox';
import { getOrder } from '../orders/records';
import type { OutletName } from '../outlets';
import { followCancellation } from './cancellation-requests';
import { type Effect, NOT_READY_YET } from './event-pass';
import { type IncomingOrder, storeIncomingOrder } from './intake';
import type { Integration } from './integration';
import { conclude, findByExternalId, followStatus } from './orders';
import { payoutTerms } from './payout-terms';

interface Marketplace {
  name: string;
  source: OutletName;
  /** The marketplace's clock, which may differ from this computer's. It is used to calculate how old an event is. */
  clock: PartnerClock;
  integration: Integration;
  /**
   * Resolves to undefined if the marketplace refuses to send the order, perhaps because it is too new. Rejects if the
   * marketplace doesn't answer.
   */
  fetchOrder: (orderId: string) => Promise<IncomingOrder | undefined>;
  confirmsAutomatically: (settings: IntegrationSettings) => boolean;
  /**
   * Confirms the order and resolves to its status at the marketplace, which is still `new` after a refusal. Rejects if
   * the marketplace gives no clear answer, so that the outbox tries again.
   */
  confirm: (orderId: string) => Promise<OrderStatus>;
  /** Books what the marketplace owes for an order. A second call for the same order changes nothing. */
  payOut: (order: Order, terms: PayoutConfig) => void;
  /** Called when staff have confirmed the order on the marketplace's own page. */
  onConfirmedThere?: (order: Order) => void;
}

const detailsToCome = () => new Refusal('A plataforma ainda não tem os detalhes do pedido', { code: NOT_READY_YET });
const DETAILS_TAKE_MS = 10 * 60_000;
const COOKING_TAKES_MS = 10 * 60_000;
/** An order that can't be read is given up after a day, because the customer no longer waits for it. */
const GIVEN_UP_AFTER_MS = 24 * 60 * 60_000;
/** After this time, staff are told to look for the unreadable order on the marketplace's own page. */
const UNREAD_BEFORE_NOTICE_MS = 60_000;
/** If the automatic confirmation of an order has failed this many times, staff are asked to confirm the order. */
const ATTEMPTS_BEFORE_NOTICE = 4;
const LONGEST_WAIT_MS = 60_000;

const marketplaces = new Map<OrderSource, OrderEvents>();

/** Applies a marketplace's events to its orders in ZarnFood. The caller translates the events to our statuses. */
export class OrderEvents {
  private readonly marketplace: Marketplace;
  private readonly unread = new Map<string, { since: number; isTold: boolean }>();

  constructor(marketplace: Marketplace) {
    this.marketplace = marketplace;
    marketplaces.set(marketplace.source, this);
  }

  isOver(eventTime: Date, laterStatuses: OrderStatus[]): boolean {
    const isCookedByNow = this.marketplace.clock.now() - eventTime.getTime() > COOKING_TAKES_MS;
    return laterStatuses.some(
      (status) => isFinalStatus(status) || (isCookedByNow && isStatusAdvance('preparing', status)),
    );
  }

  async prepareNewOrder(orderId: string, { over, since }: { over: boolean; since: Date }): Promise<Effect> {
    const known = findByExternalId(orderId);
    if (known) return () => over || this.queueConfirmationIfWanted(known);
    try {
      const incoming = await this.fetchOrder(orderId);
      if (!incoming) throw detailsToCome();
      this.unread.delete(orderId);
      return () => {
        const { order } = storeIncomingOrder(incoming, { over });
        if (!over) this.queueConfirmationIfWanted(order);
      };
    } catch (error) {
      const { isTold, since: firstSeen } = this.noteUnread(orderId);
      const isTooOld = Number.isNaN(since.getTime())
        ? performance.now() - firstSeen > DETAILS_TAKE_MS
        : this.marketplace.clock.now() - since.getTime() > GIVEN_UP_AFTER_MS;
      const canGiveUp = isTold && isTooOld && isRefusal(error, NOT_READY_YET);
      if (!canGiveUp) throw error;
      this.unread.delete(orderId);
      return () => {};
    }
  }

  prepareWithoutOrderId(eventId: string): Effect {
    const { isTold } = this.noteUnread(eventId, 'sem número');
    // This error leaves the event unacknowledged, so the marketplace sends it again, perhaps with the order's id.
    if (!isTold) throw new Refusal('O evento não diz de que pedido fala', { code: NOT_READY_YET });
    this.unread.delete(eventId);
    return () => {}; // staff have been notified, so there is nothing left to do
  }

  private noteUnread(id: string, name = id): { since: number; isTold: boolean } {
    const { since, isTold } = this.unread.get(id) ?? { since: performance.now(), isTold: false };
    const isLate = performance.now() - since > UNREAD_BEFORE_NOTICE_MS;
    if (isLate && !isTold) notificationsService.notifyUnreadOrder(this.marketplace.name, name);
    const unread = { since, isTold: isLate };
    this.unread.set(id, unread);
    return unread;
  }

  /** Resolves to undefined if the order's details can't be parsed. An error would count as a connection problem. */
  private async fetchOrder(orderId: string): Promise<IncomingOrder | undefined> {
    try {
      return await this.marketplace.fetchOrder(orderId);
    } catch (error) {
      if (!(error instanceof ZodError)) throw error;
      loggerService.warn('Marketplaces', `O pedido ${orderId} não pôde ser lido`, error);
      return undefined;
    }
  }

  async prepareStatus(orderId: string, status: OrderStatus, since: Date): Promise<Effect> {
    const { clock, onConfirmedThere } = this.marketplace;
    const isKnown = findByExternalId(orderId) !== undefined;
    // The event that announces a new order may arrive last, so an unknown order is fetched here.
    const missing = isKnown ? undefined : await this.fetchOrder(orderId);
    const isFresh = clock.now() - since.getTime() < DETAILS_TAKE_MS;
    if (!isKnown && !missing && isFresh) throw detailsToCome();
    return () => {
      if (missing) storeIncomingOrder(missing, { over: isFinalStatus(status) });
      if (status === 'cancelled') return followCancellation(orderId, 'platform');
      const hasMoved = status === 'delivered' ? conclude(orderId) : followStatus(orderId, status);
      const order = findByExternalId(orderId);
      if (status === 'confirmed' && hasMoved) onConfirmedThere?.(order!);
      if (!order || order.status === 'cancelled') return;
      const isPaidOnline = status === 'delivered' && order.paidOnline > 0;
      if (isPaidOnline || order.status === 'delivered') this.bookPayout(order);
    };
  }

  wantsConfirmation({ status }: Order): boolean {
    const { integration, confirmsAutomatically } = this.marketplace;
    return status === 'new' && confirmsAutomatically(integration.getSettings());
  }

  private queueConfirmationIfWanted(order: Order): void {
    if (!this.wantsConfirmation(order)) return;
    loggerService.info('Marketplaces', `Auto-Confirm ativado para o pedido ${order.externalId}`);
    addToOutbox(order, ['confirmation']);
  }

  async confirm({ id, externalId }: Order): Promise<void> {
    const reached = await this.marketplace.confirm(externalId!);
    if (reached === 'confirmed') followStatus(externalId!, reached);
    else if (reached === 'new') leaveToStaff(id);
    else announce('orders:updated', null);
  }

  private bookPayout(order: Order): void {
    const { integration, payOut } = this.marketplace;
    const settings = integration.getSettings();
    if (settings.autoLaunchReceivables) payOut(order, payoutTerms(settings));
  }
}

/** Asks staff to confirm an order themselves, because the automatic confirmation has failed. */
function leaveToStaff(orderId: number): void {
  if (getOrder(orderId)?.status !== 'new') return; // its status has changed while we waited for the marketplace
  announce('orders:updated', null);
  notificationsService.notifyOrderToCheck(
    orderId,
    `Confirme o pedido #${orderId}`,
    'A plataforma ainda não aceitou a confirmação automática. O pedido espera em "Novo".',
  );
}

defineOutboxHandler('confirmation', {
  queueOf: ({ kind, orderId }) => `${kind} ${orderId}`,
  outletFor: ({ source }) => source as OutletName,
  // Staff or the marketplace may have confirmed or cancelled the order meanwhile.
  isStillWanted: (_entry, order) => marketplaces.get(order.source)!.wantsConfirmation(order),
  process: (_entry, order) => marketplaces.get(order.source)!.confirm(order),
  onFailure: ({ attempts, orderId }) => {
    // Reloads the board: after the first failure, it shows the order in "Novo", so that staff can confirm it.
    if (attempts === 0) announce('orders:updated', null);
    if (attempts + 1 === ATTEMPTS_BEFORE_NOTICE) leaveToStaff(orderId);
  },
  longestWaitMs: LONGEST_WAIT_MS,
});
