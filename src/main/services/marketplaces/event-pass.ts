import { db, transaction } from '@main/db';
import { steadyNow } from '@main/utils/clock';
import { isRefusal } from '@main/utils/errors';
import { inParallel } from '@main/utils/in-parallel';
import { handledEvents } from '@shared/db/schema';
import { groupBy } from '@shared/utils/group-by';
import { and, eq, lt } from 'drizzle-orm';

import { loggerService } from '../logger.service';
import type { Provider } from './integration';

export interface MarketplaceEvent {
  /** The marketplace's own: by it an event is acknowledged, and known again. */
  id: string;
  orderId: string | null;
}

/** The code of a refusal that says nothing of the connection: the marketplace itself hasn't got everything yet. */
export const NOT_READY_YET = 'marketplace_event_to_come';

/** What is written here when an event is dealt with. It waits for nothing. */
export type Effect = () => void;

export interface Feed<Event extends MarketplaceEvent> {
  provider: Provider;
  /**
   * Reads outside whatever the event needs. Fails when the event must come again. `later` is what came with it and
   * happened to the same order afterwards.
   */
  prepare: (event: Event, later: Event[]) => Effect | Promise<Effect>;
  /** The marketplace stops sending these. */
  acknowledge: (events: Event[]) => Promise<void>;
}

const ORDERS_AT_ONCE = 6;
/** Longer than any marketplace goes on sending an event. */
const REMEMBERED_MS = 7 * 24 * 60 * 60_000;

/**
 * Deals with what a marketplace has sent: each order's events one after another, and those of others beside them, so that
 * none waits for an answer that another needs. What an event changes is kept together with the mark that it was dealt
 * with, so that it changes nothing a second time: not after a lost acknowledgement, nor after a power cut. An event that
 * fails comes again, and those of its order behind it wait for it. Answers whether nothing failed on the way.
 */
export async function handleEvents<Event extends MarketplaceEvent>(
  feed: Feed<Event>,
  events: Event[],
): Promise<boolean> {
  const handled = new Set<Event>();
  let hasSucceeded = true;

  async function handleInTurn(ofOneOrder: Event[]): Promise<void> {
    for (const [index, event] of ofOneOrder.entries()) {
      try {
        await handleOnce(feed, event, ofOneOrder.slice(index + 1));
        handled.add(event);
      } catch (error) {
        if (!isRefusal(error, NOT_READY_YET)) hasSucceeded = false;
        const { id, orderId } = event;
        loggerService.error('Marketplaces', `O evento ${id} do pedido ${orderId} falhou e virá de novo`, error);
        return;
      }
    }
  }
  await inParallel(groupBy(events, ({ id, orderId }) => orderId ?? id).values(), ORDERS_AT_ONCE, handleInTurn);

  if (handled.size > 0) {
    await feed.acknowledge(events.filter((event) => handled.has(event))).catch((error: unknown) => {
      loggerService.warn('Marketplaces', 'Eventos tratados não puderam ser confirmados e virão de novo', error);
    });
    db.delete(handledEvents)
      .where(lt(handledEvents.handledAt, steadyNow() - REMEMBERED_MS))
      .run();
  }
  return hasSucceeded;
}

async function handleOnce<Event extends MarketplaceEvent>(
  feed: Feed<Event>,
  event: Event,
  later: Event[],
): Promise<void> {
  if (isHandled(feed.provider, event)) return;
  const effect = await feed.prepare(event, later);
  transaction(() => {
    effect();
    markAsHandled(feed.provider, event);
  });
}

const isHandled = (provider: Provider, { id }: MarketplaceEvent): boolean =>
  db
    .select({ eventId: handledEvents.eventId })
    .from(handledEvents)
    .where(and(eq(handledEvents.provider, provider), eq(handledEvents.eventId, id)))
    .get() !== undefined;

const markAsHandled = (provider: Provider, { id }: MarketplaceEvent) =>
  db.insert(handledEvents).values({ provider, eventId: id, handledAt: steadyNow() }).run();
