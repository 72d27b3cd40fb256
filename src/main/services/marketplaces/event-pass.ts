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
  /** The marketplace's id for the event. With it, we acknowledge the event, and recognise it if it is sent again. */
  id: string;
  orderId: string | null;
}

/** The code of the error that is thrown while the marketplace doesn't have an order's data yet. */
export const NOT_READY_YET = 'marketplace_event_to_come';

/** Writes the event's changes to the database. It runs in a transaction, so it must not wait for anything. */
export type Effect = () => void;

export interface Feed<Event extends MarketplaceEvent> {
  provider: Provider;
  prepare: (event: Event, newerEvents: Event[]) => Effect | Promise<Effect>;
  /** Tells the marketplace that the events are handled, so that it doesn't send them again. */
  acknowledge: (events: Event[]) => Promise<void>;
}

const ORDERS_AT_ONCE = 6;
/** How long the ids of handled events are stored. Marketplaces don't repeat events that are older than a week. */
const REMEMBERED_MS = 7 * 24 * 60 * 60_000;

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
        const isOrderNotReady = isRefusal(error, NOT_READY_YET);
        if (!isOrderNotReady) hasSucceeded = false;
        const { id, orderId } = event;
        loggerService.error('Marketplaces', `O evento ${id} do pedido ${orderId} falhou e virá de novo`, error);
        // The order's newer events wait until the marketplace has sent this one again.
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
  newerEvents: Event[],
): Promise<void> {
  if (isHandled(feed.provider, event)) return;
  const effect = await feed.prepare(event, newerEvents);
  transaction(() => {
    effect();
    // Stored together with the event's changes, so that an event that is sent twice is applied only once.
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
