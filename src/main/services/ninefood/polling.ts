/*
 * Fetches 99Food's events every ten seconds and hands them to the shared event handling. A pass
 * pulls the queue from the central server, stops if another computer serves the store, and
 * otherwise lets `handleEvents` prepare the events and acknowledge them through the function given
 * here. Acknowledging is a separate call, so reading the queue doesn't by itself confirm anything.
 */
import { Refusal } from '@main/utils/errors';
import { z } from 'zod';

import { replyOrRefuse, centralServer, hasSuccessStatus } from '../cloud/central-server';
import { getServerToken } from '../marketplaces/cloud-token';
import { handleEvents } from '../marketplaces/event-pass';
import { isServedElsewhere } from '../marketplaces/keeper';
import { Polling } from '../marketplaces/polling';
import { trackReachability } from '../outages';
import { getStatus, ninefood, store } from './access';
import { type NineFoodEvent, prepareEvent, readEvents } from './events';

const POLL_EVERY_MS = 10_000;
const CALL_LIMIT_MS = 15_000;
const NOT_READ = 'Os eventos da 99Food não puderam ser lidos';
const NOT_ACKNOWLEDGED = 'O servidor central não retirou os eventos da 99Food da fila';

/**
 * Fetches 99Food's events from the central server, which stores them for us: 99Food can't reach this computer itself.
 */
export const ordersPolling = new Polling({
  what: 'pedidos da 99Food',
  everyMs: POLL_EVERY_MS,
  pass: pollOrders,
  channel: '99food',
  getStatus,
});

/**
 * `events` stays unchecked at this point, because `readEvents` interprets the list.
 */
const queue = z.object({ success: z.literal(true), events: z.unknown() });

async function pollOrders(): Promise<boolean> {
  // Only the fetch is tracked for outages. Errors in handling the events lie outside this call.
  const events = await trackReachability('99food', pullEvents);
  // Asks about other computers only when there is something to handle. The events are then left
  // unacknowledged, because this computer hasn't dealt with them.
  if (events.length > 0 && (await isServedElsewhere(store))) return true;
  return handleEvents({ provider: 'ninefood', prepare: prepareEvent, acknowledge }, events);
}

async function pullEvents(): Promise<NineFoodEvent[]> {
  // The order matters: for an inactive store, the token isn't checked at all.
  if (!ninefood.isActive() || !(await ninefood.ensureValidToken())) throw new Refusal('Integração inativa');
  const call = { token: getServerToken(), timeoutMs: CALL_LIMIT_MS, reply: queue };
  const { events } = replyOrRefuse(await centralServer.call('GET', '/api/99food/events', call), NOT_READ);
  return readEvents(events);
}

/**
 * Confirms events by their ids alone, in one call for the whole batch.
 */
async function acknowledge(events: NineFoodEvent[]): Promise<void> {
  const answer = await centralServer.post('/api/99food/events/ack', {
    body: { eventIds: events.map(({ id }) => id) },
    token: getServerToken(),
    timeoutMs: CALL_LIMIT_MS,
    reply: z.unknown(),
  });
  // The reply's body may be anything, so success is judged by the status. Throwing keeps a failed
  // acknowledgement from passing as a success.
  if (!hasSuccessStatus(answer)) throw new Refusal(NOT_ACKNOWLEDGED);
}
