/*
 * Talks to a gateway server over HTTP and offers the result as a `WhatsAppClient`. After
 * `/session` has given a session number, a loop in the background asks for news and hands each
 * event to the listener, while the returned methods send their own requests. All requests go
 * through `call`, which gives failures a code that callers can check. They share one abort signal:
 * `close()` cancels those that are running, and if that hits the loop's request, the listener
 * still gets `onClose('lost')`.
 */
import { readFile } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';

import { PartnerClock } from '@main/utils/clock';
import { isRefusal, messageOf, Refusal } from '@main/utils/errors';
import { MESSAGE_TYPES } from '@shared/types/values';
import { z } from 'zod';

import { loggerService } from '../logger.service';
import { type ClientListener, type IncomingMessage, NOT_CONNECTED, type WhatsAppClient } from './client';
import { readBytes } from './media';

/**
 * The signal also covers the reading of the answer's body, so a file's download has to finish
 * within this time, too.
 */
const CALL_LIMIT_MS = 15_000;
/**
 * The timeout of a request for new events. It is long, because the server waits up to 10 seconds for an event.
 */
const NEWS_LIMIT_MS = 30_000;

const LOGGED_OUT = 'logged_out';

const incomingMessage = z.object({
  id: z.string(),
  address: z.string(),
  name: z.string().optional(),
  type: z.enum(MESSAGE_TYPES),
  text: z.string(),
  deletes: z.string().optional(),
  /** Describes the file. Its bytes are downloaded from `/files/{id of the message}`. */
  file: z.object({ mimetype: z.string(), name: z.string().optional() }).optional(),
  writtenAt: z.number(),
});
const news = z.object({
  /** The number of the last event in this answer. The next request names it, and gets only newer events. */
  last: z.number(),
  events: z.array(
    z.discriminatedUnion('event', [
      z.object({ event: z.literal('code'), code: z.string() }),
      z.object({ event: z.literal('open') }),
      z.object({ event: z.literal('message'), message: incomingMessage }),
    ]),
  ),
});

/**
 * Connects to the HTTP server at `WHATSAPP_URL` instead of to WhatsApp. The tests use such a server to simulate
 * WhatsApp.
 */
export async function openGateway(url: string, listener: ClientListener): Promise<WhatsAppClient> {
  const isClosed = new AbortController();
  const clock = new PartnerClock();

  async function call(path: string, body?: object, limitMs = CALL_LIMIT_MS): Promise<Response> {
    const signal = AbortSignal.any([isClosed.signal, AbortSignal.timeout(limitMs)]);
    // Without a body, `sent` is undefined and the request is a GET. That is why `/session` and
    // `/logout` pass `{}`.
    const sent = body && {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    };
    const response = await fetch(`${url}${path}`, { ...sent, signal }).catch((error: unknown) => {
      throw new Refusal('O WhatsApp não respondeu. Tente de novo em instantes.', { code: NOT_CONNECTED, cause: error });
    });
    // Must come before the general check: `listen` reports this code as `logged-out`, and other
    // failures as `lost`.
    if (response.status === 401)
      throw new Refusal('O WhatsApp foi desconectado. Conecte de novo em Configurações > WhatsApp.', {
        code: LOGGED_OUT,
      });
    if (!response.ok)
      throw new Refusal('O WhatsApp está fora do ar. Tente de novo em instantes.', { code: NOT_CONNECTED });
    return response;
  }

  // If this fails, `openGateway` itself rejects and the listener hears nothing.
  const { session } = z.object({ session: z.number() }).parse(await (await call('/session', {})).json());

  async function listen(): Promise<void> {
    let last = 0;
    while (!isClosed.signal.aborted) {
      const answer = await call(`/session/${session}/news?after=${last}`, undefined, NEWS_LIMIT_MS);
      // Set before the events are handled, because `withFile` converts `writtenAt` with this
      // clock.
      clock.set(answer.headers.get('date'));
      const told = news.parse(await answer.json());
      for (const entry of told.events) {
        if (entry.event === 'code') listener.onCode(entry.code);
        else if (entry.event === 'open') listener.onOpen();
        else listener.onMessage(withFile(entry.message));
      }
      // Moves on only after the listener has had all events of this answer.
      last = told.last;
      await wait(0);
    }
  }

  const withFile = ({ file, ...message }: z.output<typeof incomingMessage>): IncomingMessage => ({
    ...message,
    writtenAt: clock.toThisComputersTime(new Date(message.writtenAt)).getTime(),
    file: file && {
      ...file,
      // Downloads nothing until `load` is called. The id is encoded because it may contain
      // slashes: "../../secrets" is requested as "..%2F..%2Fsecrets".
      load: async () => readBytes((await call(`/files/${encodeURIComponent(message.id)}`)).body ?? new Blob().stream()),
    },
  });

  listen().catch((error: unknown) => {
    loggerService.info('WhatsAppService', `O gateway encerrou a conexão: ${messageOf(error)}`);
    // An answer that doesn't fit the schema, or an exception from the listener, ends the loop too
    // and counts as `lost`.
    listener.onClose(isRefusal(error, LOGGED_OUT) ? 'logged-out' : 'lost');
  });

  return {
    async send(to, { id, content }) {
      if (typeof content === 'string') {
        await call('/messages', { id, to, text: content });
        return;
      }
      const { path, mimetype, name, caption } = content;
      const base64 = (await readFile(path)).toString('base64');
      await call('/messages', { id, to, text: caption, file: { mimetype, name, base64 } });
    },
    async findAddress(phone) {
      const answer = await (await call(`/numbers/${phone}`)).json();
      return z.object({ address: z.string().nullable() }).parse(answer).address;
    },
    async logOut() {
      await call('/logout', {});
    },
    close: () => isClosed.abort(),
  };
}
