import { Refusal } from '@main/utils/errors';
import { z } from 'zod';

import { cloudAccountService } from '../cloud-account.service';
import { centralServer, wasReceived } from '../cloud/central-server';
import type { StatusAnswer } from '../outlets';

/** The code of a refusal that only signing in to the cloud account ends. */
const NOT_CONNECTED = 'web_menu_not_connected';

const CALL_LIMIT_MS = 10_000;
const INVALID_ANSWER = 'O servidor do cardápio digital deu uma resposta inválida';

/** Admits whatever is asked of the web menu. */
export function requireAccount(): string {
  const token = cloudAccountService.getAiToken();
  if (!token) throw new Refusal('O cardápio digital ainda não está conectado', { code: NOT_CONNECTED });
  return token;
}

interface Call<Reply> {
  body: object;
  timeoutMs?: number;
  reply: z.ZodType<Reply>;
  /** What to say of an answer that says neither yes nor why not. */
  invalidAnswer?: string;
}

/** The central server hosts the web menu. Fails unless it says that it did what was asked. */
async function ask<Reply>(
  path: string,
  { body, timeoutMs = CALL_LIMIT_MS, reply, invalidAnswer = INVALID_ANSWER }: Call<Reply>,
): Promise<Reply> {
  const answer = await centralServer.post(path, { body, token: requireAccount(), timeoutMs, reply });
  if (answer.kind === 'accepted') return answer.reply;
  const unread = reply.safeParse(undefined);
  if (unread.success && wasReceived(answer)) return unread.data;
  throw new Refusal((answer.kind === 'unanswered' && wasReceived(answer) ? undefined : answer.error) ?? invalidAnswer);
}

const success = z.object({ success: z.literal(true) });
const text = z.string().nullish().catch(null);
const list = z.array(z.unknown()).nullish().catch(null);

/** Slow lines send some 50 bytes in a millisecond, and the menu carries its pictures. */
export const sendCatalogue = (catalogue: object, size: number) =>
  ask('/sync/catalog', {
    body: catalogue,
    timeoutMs: 15_000 + size / 50,
    reply: success,
    invalidAnswer: 'Resposta inválida ao sincronizar catálogo',
  });

/** What waits for the restaurant there, until it is acknowledged. */
export const fetchNews = (body: { email: string; snapshot: object | null }) =>
  ask('/sync/poll', {
    body,
    reply: success.extend({ pendingOrders: list, pendingTableCalls: list, slug: text, versao: text }),
  });

export const acknowledgeOrders = (ids: WebId[]) => tell('/sync/orders/acknowledge', { ids });
export const acknowledgeTableCalls = (ids: WebId[]) => tell('/sync/table-calls/acknowledge', { ids });

/** As the server gave it: it knows its own again. */
export const webId = z.union([z.string().min(1), z.number()]);
export type WebId = z.infer<typeof webId>;

/** Whatever a good answer says, if anything, the server has heard. */
const tell = (path: string, body: object) => ask(path, { body, reply: z.unknown() });

export async function sendOrderStatus(orderId: string, status: string): Promise<StatusAnswer> {
  const token = cloudAccountService.getAiToken();
  if (!token) return 'later';
  const call = { body: { orderId, status }, token, timeoutMs: 5000, reply: z.unknown() };
  const answer = await centralServer.post('/sync/orders/update-status', call);
  if (answer.kind === 'accepted' || wasReceived(answer)) return 'taken';
  // An expired sign-in says nothing of what was asked.
  if (answer.kind === 'refused') return answer.status === 401 ? 'later' : 'declined';
  throw new Refusal(answer.error ?? INVALID_ANSWER);
}
