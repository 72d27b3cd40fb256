import { Refusal } from '@main/utils/errors';
import { z } from 'zod';

import { cloudAccountService } from '../cloud-account.service';
import { centralServer, hasSuccessStatus } from '../cloud/central-server';
import type { StatusAnswer } from '../outlets';

const NOT_CONNECTED = 'web_menu_not_connected';

const CALL_LIMIT_MS = 10_000;
const INVALID_ANSWER = 'O cardápio digital deu uma resposta inválida. Tente de novo em instantes.';

/** Returns the cloud account's token, which all requests to the web menu need. Throws a refusal if there is none. */
export function requireAccount(): string {
  const token = cloudAccountService.getAiToken();
  if (!token)
    throw new Refusal('O cardápio digital ainda não está conectado. Saia e entre de novo com e-mail e senha.', {
      code: NOT_CONNECTED,
    });
  return token;
}

interface Call<Reply> {
  body: object;
  timeoutMs?: number;
  reply: z.ZodType<Reply>;
  /** The error that staff read if the server's response is invalid and gives no reason. */
  invalidAnswer?: string;
}

/** Sends a request to the central server, which hosts the web menu. Rejects unless the server confirms the request. */
async function ask<Reply>(
  path: string,
  { body, timeoutMs = CALL_LIMIT_MS, reply, invalidAnswer = INVALID_ANSWER }: Call<Reply>,
): Promise<Reply> {
  const answer = await centralServer.post(path, { body, token: requireAccount(), timeoutMs, reply });
  if (answer.kind === 'accepted') return answer.reply;
  // If the schema `reply` accepts `undefined`, the caller needs no data, so a successful HTTP status is enough.
  const withoutData = reply.safeParse(undefined);
  if (withoutData.success && hasSuccessStatus(answer)) return withoutData.data;
  throw new Refusal(
    (answer.kind === 'unanswered' && hasSuccessStatus(answer) ? undefined : answer.error) ?? invalidAnswer,
  );
}

const success = z.object({ success: z.literal(true) });
const text = z.string().nullish().catch(null);
const list = z.array(z.unknown()).nullish().catch(null);

export const sendCatalogue = (catalogue: object, size: number) =>
  ask('/sync/catalog', {
    body: catalogue,
    timeoutMs: 15_000 + size / 50, // slow connections send about 50 bytes per millisecond
    reply: success,
    invalidAnswer: 'Resposta inválida ao sincronizar catálogo',
  });

/** Fetches new orders and table calls. The server sends them again until they are acknowledged. */
export const fetchNews = (body: { email: string; snapshot: object | null }) =>
  ask('/sync/poll', {
    body,
    reply: success.extend({ pendingOrders: list, pendingTableCalls: list, slug: text, versao: text }),
  });

export const acknowledgeOrders = (ids: WebId[]) => tell('/sync/orders/acknowledge', { ids });
export const acknowledgeTableCalls = (ids: WebId[]) => tell('/sync/table-calls/acknowledge', { ids });

/** An id from the server. It is sent back in the same type, number or text, so that the server recognises it. */
export const webId = z.union([z.string().min(1), z.number()]);
export type WebId = z.infer<typeof webId>;

/** Sends a request whose response doesn't matter: any successful HTTP status means that the server has received it. */
const tell = (path: string, body: object) => ask(path, { body, reply: z.unknown() });

export async function sendOrderStatus(orderId: string, status: string): Promise<StatusAnswer> {
  const token = cloudAccountService.getAiToken();
  if (!token) return 'tryAgain';
  const call = { body: { orderId, status }, token, timeoutMs: 5000, reply: z.unknown() };
  const answer = await centralServer.post('/sync/orders/update-status', call);
  if (answer.kind === 'accepted' || hasSuccessStatus(answer)) return 'accepted';
  // HTTP 401 means that the restaurant must sign in again. Other refusals may mean that the status is already set.
  if (answer.kind === 'refused') return answer.status === 401 ? 'tryAgain' : 'refusedOrAlreadySet';
  throw new Refusal(answer.error ?? INVALID_ANSWER);
}
