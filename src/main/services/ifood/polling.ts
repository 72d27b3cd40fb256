/*
 * Fetches the store's new events from iFood every 30 seconds and passes them on to be handled and
 * acknowledged. `ordersPolling` runs `pollOrders`, which first makes sure that this computer
 * should be the one fetching. `pullEvents` throws on any failure, so that `trackReachability` can
 * tell an outage from a quiet store.
 */
import { Refusal } from '@main/utils/errors';
import { IFoodLogger } from '@main/utils/ifood-logger';
import { recordsOf } from '@shared/utils/json';

import { handleEvents } from '../marketplaces/event-pass';
import { isServedElsewhere } from '../marketplaces/keeper';
import { Polling } from '../marketplaces/polling';
import { trackReachability } from '../outages';
import { ensureValidToken, getStatus, ifood, store } from './access';
import { askIfood, fetchIfood, IFOOD_BASE_URL } from './api';
import { forLog, type IFoodEvent, prepareEvent, readEvents } from './events';

const POLL_EVERY_MS = 30_000;

export const ordersPolling = new Polling({
  what: 'pedidos do iFood',
  everyMs: POLL_EVERY_MS,
  pass: pollOrders,
  channel: 'ifood',
  getStatus,
});

async function pollOrders(): Promise<boolean | undefined> {
  if (ifood.getSettings().pollingPaused) return undefined;
  // Another computer has the store, so polling stops altogether, whereas a pause above merely
  // skips the pass.
  if (ifood.isElsewhere) {
    ordersPolling.stop();
    return undefined;
  }
  const events = await trackReachability('ifood', pullEvents);
  // Asked just before handling, and not when there are no events, which spares a request in quiet
  // passes. If the store has moved, the events are neither handled nor acknowledged here.
  if (events.length > 0 && (await isServedElsewhere(store))) return true;
  return handleEvents({ provider: 'ifood', prepare: prepareEvent, acknowledge }, events);
}

async function pullEvents(): Promise<IFoodEvent[]> {
  // Comes before the store is read, because a failed renewal can remove the row.
  const token = await ensureValidToken();
  const merchantId = ifood.get()?.merchantId;
  if (!token || !merchantId) throw new Refusal('Integração inativa');
  const url = `${IFOOD_BASE_URL}/order/v1.0/events:polling`;
  const headers = { Authorization: `Bearer ${token}`, 'x-polling-merchants': merchantId };
  const start = Date.now();
  const response = await fetchIfood('IFood', url, { headers, silent: true });
  const { status } = response;
  // A 204 has no body, so parsing it as JSON would throw.
  if (status === 204) return [];
  // This pass still fails below, but the next one gets a new token instead of sending the refused
  // one again.
  if (status === 401) ifood.markAsExpired(token);
  if (!response.ok) throw new Error(`HTTP ${status}`);
  const received = recordsOf(await response.json());
  if (received.length > 0) {
    const exchange = { type: 'POLLING_EVENTS', method: 'GET', url, status, duration: Date.now() - start };
    IFoodLogger.logInteraction({ ...exchange, body: { headers }, response: received.map(forLog) });
  }
  return readEvents(received);
}

async function acknowledge(events: IFoodEvent[]): Promise<void> {
  const { ok, status } = await askIfood('/order/v1.0/events/acknowledgment', {
    type: 'EVENTS_ACKNOWLEDGE',
    body: events.map(({ id }) => ({ id })),
  });
  if (!ok) throw new Error(`HTTP ${status}`);
}
