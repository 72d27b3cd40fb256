import { setTimeout as wait } from 'node:timers/promises';

import { APP_CONFIG } from '@main/config/app.config';
import { isRefusal, messageOf, Refusal, textFor } from '@main/utils/errors';
import { HttpLogger, type LoggedRequest } from '@main/utils/http-logger';
import { redactText } from '@main/utils/redact';
import { isRecord, type JsonRecord, parseJson } from '@shared/utils/json';

import { loggerService } from '../logger.service';
import { ninefood, UNKNOWN_TOKEN } from './access';

export const NINEFOOD_BASE_URL = APP_CONFIG.NINEFOOD_URL;

/** The error code of temporary failures, such as a lost connection. The request can be retried later. */
export const UNREACHABLE = 'ninefood_unreachable';
export const NOT_PAIRED = 'ninefood_not_paired';

/**
 * True if a request failed because 99Food can't be reached or no store is paired. Any other request would fail, too.
 */
export const isOutage = (error: unknown): boolean => isRefusal(error, UNREACHABLE) || isRefusal(error, NOT_PAIRED);

const LONGEST_ANSWER_MS = 20_000;
const RATE_WINDOW_MS = 61_000;
const TOO_MANY_CALLS = 10_005;

const fetchNinefood = (
  url: string,
  request: LoggedRequest = {},
  longestAnswerMs = LONGEST_ANSWER_MS,
): Promise<Response> => HttpLogger.fetch('99Food', url, { ...request, signal: AbortSignal.timeout(longestAnswerMs) });

export async function fetchWithRetryNineFood(
  url: string,
  request: LoggedRequest = {},
  maxRetries = 3,
  longestAnswerMs?: number,
): Promise<Response> {
  let lastStatus = 0;
  for (let attempt = 1; ; attempt++) {
    let pause = RATE_WINDOW_MS;
    let reason = `Rate Limit [${TOO_MANY_CALLS}]`;
    try {
      const response = await fetchNinefood(url, request, longestAnswerMs);
      lastStatus = response.status;
      const isLast = attempt === maxRetries;
      if (!response.ok && !(isLast && (await isRefusedByNinefood(response))))
        throw new Refusal(`HTTP Error ${lastStatus}: o 99Food está com problemas. Tente de novo em instantes.`);
      if (isLast || (await readAnswer(response.clone()))?.errno !== TOO_MANY_CALLS) return response;
    } catch (error) {
      if (attempt === maxRetries) throw new Refusal(textFor(error), { code: UNREACHABLE, cause: error });
      pause = lastStatus === 429 ? 15_000 * attempt : 3000 * 2 ** (attempt - 1) + Math.random() * 500;
      reason = messageOf(error);
    }
    const tried = `Tentativa ${attempt}/${maxRetries}`;
    loggerService.warn('99Food', `${redactText(url)}: ${reason}. Retentando em ${Math.round(pause)}ms... (${tried})`);
    await wait(pause);
  }
}

/**
 * True if 99Food itself has refused the request. Status 429 only asks to wait, and a proxy's error page has no `errno`.
 */
const isRefusedByNinefood = async (response: Response): Promise<boolean> =>
  response.status >= 400 &&
  response.status < 500 &&
  response.status !== 429 &&
  Boolean((await readAnswer(response.clone()))?.errno);

interface RequestDetails {
  orderId?: string;
  query?: Record<string, string>;
  /** Makes the request a POST. Without a body, it is a GET. */
  body?: object | FormData;
  /** Use 1 if the caller itself sends the request again later, or if 99Food mustn't receive it twice. */
  maxTries?: number;
  /** The timeout of each try. Uploading a whole menu needs a longer one. */
  longestAnswerMs?: number;
}

export interface NineFoodAnswer {
  /** 0 if 99Food has accepted the request, otherwise the number of the error. */
  errno: number;
  errmsg: string;
  data: unknown;
}

/** Resolves to undefined if the response isn't from 99Food, but for example from a proxy. */
async function readAnswer(response: Response): Promise<NineFoodAnswer | undefined> {
  const answer = parseJson(await response.text());
  if (!isRecord(answer)) return undefined;
  // Responses about cancellations and refunds may call these fields `error_no` and `error_msg`.
  const { errno = answer.error_no, errmsg = answer.error_msg, data } = answer;
  return typeof errno === 'number' ? { errno, errmsg: String(errmsg ?? ''), data } : undefined;
}

/** Returns an event's fields. Some events have them in `data`, others at the top level. */
export const eventFields = (event: unknown): JsonRecord =>
  isRecord(event) ? { ...(isRecord(event.data) && event.data), ...event } : {};

/** Sends a request with the store's token. Resolves even if 99Food refuses the request: check the `errno`. */
export async function askNinefood(path: string, details: RequestDetails = {}): Promise<NineFoodAnswer> {
  if (details.orderId !== undefined && !/^\d+$/.test(details.orderId)) {
    throw new Refusal('Código do pedido 99Food inválido');
  }
  const token = await ninefood.ensureValidToken();
  if (!token) {
    const code = ninefood.isActive() ? UNREACHABLE : NOT_PAIRED;
    throw new Refusal('Integração inativa ou token inválido', { code });
  }
  const { url, ...request } = requestFor(path, token, details);
  const response = await fetchWithRetryNineFood(url, request, details.maxTries, details.longestAnswerMs);
  const answer = await readAnswer(response);
  if (!answer) throw new Refusal('O 99Food deu uma resposta inválida. Tente de novo em instantes.');
  if (UNKNOWN_TOKEN.has(answer.errno)) ninefood.markAsExpired(token);
  return answer;
}

/**
 * Finds the ids in the finished JSON, to remove their quotes. 99Food needs numbers, but JavaScript would round such
 * long ones.
 */
const LONG_NUMBERS = /"(order_id|apply_id)":"(\d+)"/g;

function requestFor(
  path: string,
  token: string,
  { orderId, query, body }: RequestDetails,
): LoggedRequest & { url: string } {
  const url = NINEFOOD_BASE_URL + path;
  const members = { auth_token: token, ...(orderId && { order_id: orderId }) };
  if (!body) return { url: `${url}?${new URLSearchParams({ ...members, ...query })}` };
  if (body instanceof FormData) {
    body.set('auth_token', token);
    return { url, method: 'POST', body };
  }
  return {
    url,
    method: 'POST',
    headers: { auth_token: token, 'Content-Type': 'application/json' },
    body: JSON.stringify({ ...members, ...body }).replace(LONG_NUMBERS, '"$1":$2'),
  };
}

/** Like `askNinefood`, but rejects if 99Food refuses the request. Resolves to the `data` of the response. */
export async function askOrRefuse(path: string, details?: RequestDetails): Promise<unknown> {
  const answer = await askNinefood(path, details);
  if (answer.errno !== 0) throw refusedBy(answer);
  return answer.data;
}

const describeRefusal = ({ errno, errmsg }: NineFoodAnswer): string => `Erro 99Food: [${errno}] ${errmsg}`;

/** Creates the error for a request that 99Food hasn't accepted. If a retry may succeed, its code is `UNREACHABLE`. */
export const refusedBy = (answer: NineFoodAnswer, code?: string): Refusal =>
  new Refusal(describeRefusal(answer), { code: mayTryAgain(answer) ? UNREACHABLE : code });

/** True if the same request may succeed later: 99Food got too many requests, or our token has expired. */
export const mayTryAgain = ({ errno }: NineFoodAnswer): boolean => errno === TOO_MANY_CALLS || UNKNOWN_TOKEN.has(errno);
