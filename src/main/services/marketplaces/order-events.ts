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
  /** By which its events are dated. */
  clock: PartnerClock;
  integration: Integration;
  /** Undefined when the marketplace doesn't know the order, or not yet. Fails when that can't be told. */
  fetchOrder: (orderId: string) => Promise<IncomingOrder | undefined>;
  /** Whether new orders are confirmed without anybody's doing. */
  confirmsAutomatically: (settings: IntegrationSettings) => boolean;
  /** Answers how the order then stands there: new when the marketplace said no. Fails when it says neither yes nor no. */
  confirm: (orderId: string) => Promise<OrderStatus>;
  /** Books what the marketplace owes for an order: once, however often it is told. */
  payOut: (order: Order, terms: PayoutConfig) => void;
  /** Somebody confirmed it on the marketplace's own page. */
  onConfirmedThere?: (order: Order) => void;
}

const detailsToCome = () => new Refusal('A plataforma ainda não tem os detalhes do pedido', { code: NOT_READY_YET });
const DETAILS_TAKE_MS = 10 * 60_000;
const COOKING_TAKES_MS = 10 * 60_000;
/** Nobody waits for such an order any more. */
const GIVEN_UP_AFTER_MS = 24 * 60 * 60_000;
/** By then somebody should look at the marketplace's own page. */
const UNREAD_BEFORE_NOTICE_MS = 60_000;
/** After a minute. */
const ATTEMPTS_BEFORE_NOTICE = 4;
const LONGEST_WAIT_MS = 60_000;

const marketplaces = new Map<OrderSource, OrderEvents>();

/** What a marketplace's events do to its orders, whatever it calls them. */
export class OrderEvents {
  private readonly marketplace: Marketplace;
  /** Orders that can't be read, since when, and whether people know of it. */
  private readonly unread = new Map<string, { since: number; isTold: boolean }>();

  constructor(marketplace: Marketplace) {
    this.marketplace = marketplace;
    marketplaces.set(marketplace.source, this);
  }

  /**
   * Whether what happened at `since` asks for nothing any more, as the order came to the `next` statuses afterwards.
   * While this computer was offline it was cooked without it; but some call an order sent as soon as they accept it.
   */
  isOver(since: Date, next: OrderStatus[]): boolean {
    const isOld = this.marketplace.clock.now() - since.getTime() > COOKING_TAKES_MS;
    return next.some((status) => isFinalStatus(status) || (isOld && isStatusAdvance('preparing', status)));
  }

  /** An order that is `over` already is stored for the books: it would be cooked and printed for nobody. */
  async prepareNewOrder(orderId: string, { over, since }: { over: boolean; since: Date }): Promise<Effect> {
    const known = findByExternalId(orderId);
    if (known) return () => over || this.confirmIfWanted(known);
    try {
      const incoming = await this.fetchOrder(orderId);
      if (!incoming) throw detailsToCome();
      this.unread.delete(orderId);
      return () => {
        const { order } = storeIncomingOrder(incoming, { over });
        if (!over) this.confirmIfWanted(order);
      };
    } catch (error) {
      const { isTold, since: firstSeen } = this.noteUnread(orderId);
      const isTooOld = Number.isNaN(since.getTime())
        ? performance.now() - firstSeen > DETAILS_TAKE_MS
        : this.marketplace.clock.now() - since.getTime() > GIVEN_UP_AFTER_MS;
      if (!isTold || !isTooOld || !isRefusal(error, NOT_READY_YET)) throw error;
      this.unread.delete(orderId);
      return () => {};
    }
  }

  /** What happened to an order that the event doesn't name may be told better the next time, or else to people. */
  prepareNameless(eventId: string): Effect {
    const { isTold } = this.noteUnread(eventId, 'sem número');
    if (!isTold) throw new Refusal('O evento não diz de que pedido fala', { code: NOT_READY_YET });
    this.unread.delete(eventId);
    return () => {};
  }

  private noteUnread(id: string, name = id): { since: number; isTold: boolean } {
    const { since, isTold } = this.unread.get(id) ?? { since: performance.now(), isTold: false };
    const isLate = performance.now() - since > UNREAD_BEFORE_NOTICE_MS;
    if (isLate && !isTold) notificationsService.notifyUnreadOrder(this.marketplace.name, name);
    const unread = { since, isTold: isLate };
    this.unread.set(id, unread);
    return unread;
  }

  /** What came of it may be nothing that we can read: that says nothing of the connection. */
  private async fetchOrder(orderId: string): Promise<IncomingOrder | undefined> {
    try {
      return await this.marketplace.fetchOrder(orderId);
    } catch (error) {
      if (!(error instanceof ZodError)) throw error;
      loggerService.warn('Marketplaces', `O pedido ${orderId} não pôde ser lido`, error);
      return undefined;
    }
  }

  /**
   * An order that isn't here yet comes with its first status: the event that should have brought it may be late.
   * `since` is when the marketplace said so.
   */
  async prepareStatus(orderId: string, status: OrderStatus, since: Date): Promise<Effect> {
    const { clock, onConfirmedThere } = this.marketplace;
    const isKnown = findByExternalId(orderId) !== undefined;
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
      // What was paid there is owed now, though the rest may still have to be paid at the door.
      const isPaidOnline = status === 'delivered' && order.paidOnline > 0;
      if (isPaidOnline || order.status === 'delivered') this.bookPayout(order);
    };
  }

  wantsConfirmation({ status }: Order): boolean {
    const { integration, confirmsAutomatically } = this.marketplace;
    return status === 'new' && confirmsAutomatically(integration.getSettings());
  }

  /** The order stays new until the marketplace has said yes: nobody cooks what it won't let us have. */
  private confirmIfWanted(order: Order): void {
    if (!this.wantsConfirmation(order)) return;
    loggerService.info('Marketplaces', `Auto-Confirm ativado para o pedido ${order.externalId}`);
    addToOutbox(order, ['confirmation']);
  }

  async confirm({ id, externalId }: Order): Promise<void> {
    const reached = await this.marketplace.confirm(externalId!);
    if (reached === 'confirmed') followStatus(externalId!, reached);
    else if (reached === 'new') leaveToStaff(id);
    // What else has become of it there comes with its events.
    else announce('orders:updated', null);
  }

  private bookPayout(order: Order): void {
    const { integration, payOut } = this.marketplace;
    const settings = integration.getSettings();
    if (settings.autoLaunchReceivables) payOut(order, payoutTerms(settings));
  }
}

/** Where orders are confirmed by themselves, nobody would look for one that isn't. */
function leaveToStaff(orderId: number): void {
  if (getOrder(orderId)?.status !== 'new') return; // it has moved while the marketplace was asked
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
  // Staff may have decided meanwhile, or the marketplace.
  isStillWanted: (_entry, order) => marketplaces.get(order.source)!.wantsConfirmation(order),
  process: (_entry, order) => marketplaces.get(order.source)!.confirm(order),
  onFailure: ({ attempts, orderId }) => {
    if (attempts === 0) announce('orders:updated', null); // from now on the board shows that it waits
    if (attempts + 1 === ATTEMPTS_BEFORE_NOTICE) leaveToStaff(orderId);
  },
  longestWaitMs: LONGEST_WAIT_MS,
});
