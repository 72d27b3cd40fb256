import { setTimeout as wait } from 'node:timers/promises';

import { APP_CONFIG } from '@main/config/app.config';
import { messageOf, Refusal } from '@main/utils/errors';
import { HttpLogger, type LoggedRequest } from '@main/utils/http-logger';
import { IFoodLogger } from '@main/utils/ifood-logger';
import { isRecord, parseJson } from '@shared/utils/json';

import { loggerService } from '../logger.service';
import { ifoodClock } from '../marketplaces/deadlines';
import { ensureValidToken, ifood } from './access';

export const IFOOD_BASE_URL = APP_CONFIG.IFOOD_URL;

const LONGEST_ANSWER_MS = 20_000;
const WAITS_MS = [0, 1000, 2000, 4000];

/** A template tag for URL paths. It escapes the ids, so that an id with a slash can't lead to another path. */
export function path(parts: TemplateStringsArray, ...ids: string[]): string {
  if (ids.some((id) => !id || /^\.+$/.test(id))) throw new Refusal('Código do iFood inválido');
  return String.raw({ raw: parts }, ...ids.map(encodeURIComponent));
}

/** Sends a request with a timeout. Without one, a request that hangs would delay all later orders. */
export async function fetchIfood(tag: string, url: string, request: LoggedRequest = {}): Promise<Response> {
  const response = await HttpLogger.fetch(tag, url, { signal: AbortSignal.timeout(LONGEST_ANSWER_MS), ...request });
  ifoodClock.set(response.headers.get('date'));
  return response;
}

/** Retries after network errors, server errors, and a 429 (too many requests). */
export async function fetchWithRetry(
  tag: string,
  url: string,
  options: LoggedRequest = {},
  maxRetries = 4,
): Promise<Response> {
  let failure: unknown = new Error(`Falha após ${maxRetries} tentativas`);
  let askedWait = 0;
  for (let attempt = 0; attempt < maxRetries; attempt++) {
    const pause = askedWait || WAITS_MS[Math.min(attempt, WAITS_MS.length - 1)]!;
    if (attempt > 0) {
      loggerService.warn('IFood', `Tentativa ${attempt + 1}/${maxRetries} para ${url} em ${pause}ms`);
      await wait(pause);
    }
    askedWait = 0;
    try {
      const response = await fetchIfood(tag, url, options);
      if (response.status < 500 && response.status !== 429) return response;
      failure = new Error(`HTTP ${response.status} - ${response.statusText}`);
      if (response.status === 429) askedWait = Math.max(0, Number(response.headers.get('retry-after')) * 1000) || 0;
    } catch (error) {
      failure = error;
      loggerService.warn('IFood', `Erro de rede na tentativa ${attempt + 1}: ${messageOf(error)}`);
    }
  }
  throw failure;
}

export interface IFoodRequest {
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  body?: object;
  /** True if a failed request is retried. Only for requests that do no harm if iFood receives them twice. */
  retry?: boolean;
  /** True for requests that are repeated all the time: they are only logged if they fail. */
  silent?: boolean;
  /** The request's name in ZarnFood's separate log for iFood. Without a name, the request isn't written to that log. */
  type?: string;
}

export interface IFoodAnswer {
  ok: boolean;
  status: number;
  text: string;
}

/** True if a retry is useless, because iFood has refused the request itself. A 401 only means an expired token. */
export const isRejected = ({ status }: IFoodAnswer): boolean =>
  status >= 400 && status < 500 && status !== 401 && status !== 429;

/** Sends a request with the store's token. Rejects if there is no token or no response. */
export async function askIfood(
  path: string,
  { method = 'POST', body, retry, silent, type }: IFoodRequest = {},
): Promise<IFoodAnswer> {
  const token = await ensureValidToken();
  if (!token) throw new Refusal('O iFood não está conectado. Verifique a integração nas configurações.');
  const url = IFOOD_BASE_URL + path;
  const start = Date.now();
  const response = await (retry ? fetchWithRetry : fetchIfood)('IFood', url, {
    method,
    silent,
    headers: { Authorization: `Bearer ${token}`, ...(body && { 'Content-Type': 'application/json' }) },
    body: body && JSON.stringify(body),
  });
  const { ok, status } = response;
  if (status === 401) ifood.markAsExpired(token);
  const text = await response.text();
  if (type) {
    const duration = Date.now() - start;
    IFoodLogger.logInteraction({ type, method, url, status, duration, body, response: text || response.statusText });
  }
  return { ok, status, text };
}

/** Sends a request to iFood. If iFood refuses it, throws an error that tells staff the reason. */
export async function tellIfood(path: string, request: IFoodRequest): Promise<void> {
  const { ok, status, text } = await askIfood(path, request);
  if (!ok) throw new Refusal(refusalText(status, text));
}

function refusalText(status: number, text: string): string {
  if (status >= 500) return 'O iFood está com problemas. Tente de novo em instantes.';
  const answer = parseJson(text);
  const { message, error } = isRecord(answer) ? answer : {};
  const { message: inner, description } = isRecord(error) ? error : {};
  const reason = [message, inner, description, error].find((each) => typeof each === 'string' && each);
  return typeof reason === 'string'
    ? reason
    : `O iFood não aceitou (código ${status}). Atualize a tela; se continuar, faça isto no painel do iFood.`;
}
