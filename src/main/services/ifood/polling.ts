import { announce } from '@main/events';
import { Refusal } from '@main/utils/errors';
import { IFoodLogger } from '@main/utils/ifood-logger';
import { recordsOf } from '@shared/utils/json';

import { handleEvents } from '../marketplaces/event-pass';
import { Polling } from '../marketplaces/polling';
import { keepInTouch } from '../outages';
import { ensureValidToken, getStatus, ifood } from './access';
import { askIfood, fetchIfood, IFOOD_BASE_URL } from './api';
import { forLog, type IFoodEvent, prepareEvent, readEvents } from './events';

const POLL_EVERY_MS = 30_000;
/** A hiccup is over by the next pass. */
const FAILURES_BEFORE_ALARM = 3;

export const ordersPolling = new Polling({
  what: 'pedidos do iFood',
  everyMs: POLL_EVERY_MS,
  pass: pollOrders,
  onOutcome: tellOfConnection,
});

async function pollOrders(): Promise<boolean | undefined> {
  if (ifood.getSettings().pollingPaused) return undefined;
  const events = await keepInTouch('ifood', pullEvents);
  return handleEvents({ provider: 'ifood', prepare: prepareEvent, acknowledge }, events);
}

async function pullEvents(): Promise<IFoodEvent[]> {
  const token = await ensureValidToken();
  const merchantId = ifood.get()?.merchantId;
  if (!token || !merchantId) throw new Refusal('Integração inativa');
  const url = `${IFOOD_BASE_URL}/order/v1.0/events:polling`;
  const headers = { Authorization: `Bearer ${token}`, 'x-polling-merchants': merchantId };
  const start = Date.now();
  const response = await fetchIfood('IFood', url, { headers, silent: true });
  const { status } = response;
  if (status === 204) return [];
  if (status === 401) ifood.distrust(token);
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

function tellOfConnection(failures: number, since: Date): void {
  if (failures === 0) announce('ifood:pollingSuccess', null);
  if (failures >= FAILURES_BEFORE_ALARM) announce('ifood:connectionError', { since: since.toISOString() });
  if (failures <= 1) announce('ifood:statusChanged', { ...getStatus(), lastPollSuccess: failures === 0 });
}
