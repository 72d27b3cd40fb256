/*
 * Builds the HTTP API for the waiters' phones as one Hono chain, in which the order of the calls
 * decides what a request passes through. The bridge comes before `limitBody`, so that its own 32
 * MB limit applies instead of the one set here. `/auth` comes before `signedIn`, because a phone
 * gets its token there, while the table, order and call routes come after it. The caller passes in
 * the event stream and the call list, so these routes share both with it.
 */
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import { runForAddress } from '@main/services/auth/guess-guard';
import { SHIFT, signToken } from '@main/services/auth/session-token';
import { cashierService } from '@main/services/cashier.service';
import { isRefusal } from '@main/utils/errors';
import { STAFF_ROLES } from '@shared/types/values';
import type { SignedInWaiter } from '@shared/waiter-api';
import { Hono } from 'hono';

import { bridge } from './bridge';
import type { EventStream } from './event-stream';
import { orderRoutes } from './order-routes';
import { answerFailure, type Env, limitBody, readBody, signedIn } from './requests';
import type { TableCalls } from './table-calls';
import { tableRoutes } from './table-routes';

const LARGEST_BODY = 512 * 1024;

interface Live {
  events: EventStream;
  calls: TableCalls;
}

export const waiterApi = ({ events, calls }: Live): Hono<Env> =>
  new Hono<Env>()
    .onError(answerFailure)
    // Tells the PIN check which IP address is asking. It counts wrong PINs per address, so that one phone can't lock
    // out the others.
    .use((c, next) => runForAddress(c.env.incoming.socket.remoteAddress ?? '', next))
    .route('/', bridge)
    .use(limitBody(LARGEST_BODY))
    .post('/auth', async (c) => {
      const { pin } = await readBody<{ pin: string | number }>(c);
      // `readBody` turns an empty body into `{}`, so a request without a PIN ends here.
      if (!pin) return c.json({ error: 'PIN obrigatório' }, 400);
      try {
        const waiter = await cashierService.verifyPin(String(pin), [...STAFF_ROLES]);
        const answer: SignedInWaiter = { token: await signToken(waiter, SHIFT), waiter };
        return c.json(answer);
      } catch (error) {
        // Other errors go on to `answerFailure`, which logs them.
        if (isRefusal(error)) return c.json({ error: error.message }, 401);
        throw error;
      }
    })
    .get('/events', (c) => {
      // `open` writes the headers and events straight to Node's response, so Hono must not send an
      // answer of its own.
      events.open(c.env);
      return RESPONSE_ALREADY_SENT;
    })
    .use(signedIn)
    .route('/', tableRoutes)
    .route('/', orderRoutes(events))
    .get('/table-calls', (c) => c.json(calls.list()))
    .post('/table-calls/:id/acknowledge', (c) => {
      const id = c.req.param('id');
      calls.acknowledge(id);
      events.broadcast('table:call_acknowledged', { id });
      return c.json({ success: true });
    })
    .all('*', (c) => c.json({ error: 'Rota não encontrada' }, 404));
