import { Refusal } from '@main/utils/errors';
import { z } from 'zod';

import { cloudAccountService } from '../cloud-account.service';
import { centralServer, hasHeard } from '../cloud/central-server';
import { DECLINED } from '../outlets';

/** The code of a refusal that only signing in to the cloud account ends. */
const NOT_CONNECTED = 'web_menu_not_connected';

const CALL_LIMIT_MS = 10_000;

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
}

/** The central server hosts the web menu. Fails unless it says that it did what was asked. */
async function ask<Reply>(path: string, { body, timeoutMs = CALL_LIMIT_MS, reply }: Call<Reply>): Promise<Reply> {
  const answer = await centralServer.post(path, { body, token: requireAccount(), timeoutMs, reply });
  if (answer.kind === 'accepted') return answer.reply;
  const unread = reply.safeParse(undefined);
  if (unread.success && hasHeard(answer)) return unread.data;
  // An expired sign-in says nothing of what was asked.
  const isDeclined = answer.kind === 'refused' && answer.status !== 401;
  throw new Refusal(answer.error ?? 'O servidor do cardápio digital deu uma resposta inválida', {
    code: isDeclined ? DECLINED : undefined,
  });
}

const success = z.object({ success: z.literal(true) });
const text = z.string().nullish().catch(null);
const list = z.array(z.unknown()).nullish().catch(null);

/** Slow lines send some 50 bytes in a millisecond, and the menu carries its pictures. */
export const sendCatalogue = (catalogue: object, size: number) =>
  ask('/sync/catalog', { body: catalogue, timeoutMs: 15_000 + size / 50, reply: success });

/** What waits for the restaurant there, until it is acknowledged. */
export const fetchNews = (body: { email: string; snapshot: object | null }) =>
  ask('/sync/poll', {
    body,
    reply: success.extend({ pendingOrders: list, pendingTableCalls: list, slug: text, versao: text }),
  });

export const acknowledgeOrders = (ids: WebId[]) => tell('/sync/orders/acknowledge', { ids });
export const acknowledgeTableCalls = (ids: WebId[]) => tell('/sync/table-calls/acknowledge', { ids });
export const sendOrderStatus = (orderId: string, status: string) =>
  tell('/sync/orders/update-status', { orderId, status }, 5000);

/** As the server gave it: it knows its own again. */
export const webId = z.union([z.string().min(1), z.number()]);
export type WebId = z.infer<typeof webId>;

/** Whatever a good answer says, if anything, the server has heard. */
const tell = (path: string, body: object, timeoutMs?: number) => ask(path, { body, timeoutMs, reply: z.unknown() });
