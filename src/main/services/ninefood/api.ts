import { setTimeout as wait } from 'node:timers/promises';

import { APP_CONFIG } from '@main/config/app.config';
import { isRefusal, messageOf, Refusal, textFor } from '@main/utils/errors';
import { HttpLogger, type LoggedRequest } from '@main/utils/http-logger';
import { redactText } from '@main/utils/redact';
import { isRecord, type JsonRecord, parseJson } from '@shared/utils/json';

import { loggerService } from '../logger.service';
import { ninefood, UNKNOWN_TOKEN } from './access';

/** Paths that begin with a slash are appended to it. */
export const NINEFOOD_BASE_URL = APP_CONFIG.NINEFOOD_URL;

/** The code of a failure that another try may mend. */
export const UNREACHABLE = 'ninefood_unreachable';
export const NOT_PAIRED = 'ninefood_not_paired';

/** Whoever is asked next would hear no more. */
export const isOutage = (error: unknown): boolean => isRefusal(error, UNREACHABLE) || isRefusal(error, NOT_PAIRED);

const LONGEST_ANSWER_MS = 20_000;
/** 99Food counts calls by the minute. */
const RATE_WINDOW_MS = 61_000;
const TOO_MANY_CALLS = 10_005;

/** Every call to 99Food ends: one that hangs would hold up all that is behind it. */
const fetchNinefood = (
  url: string,
  request: LoggedRequest = {},
  longestAnswerMs = LONGEST_ANSWER_MS,
): Promise<Response> => HttpLogger.fetch('99Food', url, { ...request, signal: AbortSignal.timeout(longestAnswerMs) });

/** Tries again until an answer comes and 99Food has time for us. Whether it agrees is in the answer. */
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

/** 99Food may say no with a status of its own too. Without its number, the page is somebody else's on the way there. */
const isRefusedByNinefood = async (response: Response): Promise<boolean> =>
  response.status >= 400 &&
  response.status < 500 &&
  response.status !== 429 &&
  Boolean((await readAnswer(response.clone()))?.errno);

interface RequestDetails {
  /** Digits, and nothing else: they go into the request as they are. */
  orderId?: string;
  query?: Record<string, string>;
  /** With one, it is a POST. */
  body?: object | FormData;
  /** What is asked again by itself needs but one try. */
  maxRetries?: number;
  /** A whole menu takes long on a slow line, and there. */
  longestAnswerMs?: number;
}

export interface NineFoodAnswer {
  /** 0 is a yes. */
  errno: number;
  errmsg: string;
  data: unknown;
}

/** Undefined when nobody can read it. Where customers' wishes are answered, the members have had other names. */
async function readAnswer(response: Response): Promise<NineFoodAnswer | undefined> {
  const answer = parseJson(await response.text());
  if (!isRecord(answer)) return undefined;
  const { errno = answer.error_no, errmsg = answer.error_msg, data } = answer;
  return typeof errno === 'number' ? { errno, errmsg: String(errmsg ?? ''), data } : undefined;
}

/** What an event says stands beside its `data`, or inside. */
export const eventFields = (event: unknown): JsonRecord =>
  isRecord(event) ? { ...(isRecord(event.data) && event.data), ...event } : {};

/** Asks in the restaurant's name. Fails when there is no token, or no answer that can be read. */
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
  const response = await fetchWithRetryNineFood(url, request, details.maxRetries, details.longestAnswerMs);
  const answer = await readAnswer(response);
  if (!answer) throw new Refusal('O 99Food respondeu algo ilegível.');
  if (UNKNOWN_TOKEN.has(answer.errno)) ninefood.distrust(token);
  return answer;
}

/** Of orders and of customers' wishes. 99Food wants numbers there, and no number of ours holds so many digits. */
const LONG_NUMBERS = /"(order_id|apply_id)":"(\d+)"/g;

/** The token goes along with the rest: in the address, in the form, or first in the JSON. */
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
    // Answers to customers' wishes have carried the token here.
    headers: { auth_token: token, 'Content-Type': 'application/json' },
    body: JSON.stringify({ ...members, ...body }).replace(LONG_NUMBERS, '"$1":$2'),
  };
}

/** For what 99Food should do: its refusal is the reader's to know. */
export async function askOrRefuse(path: string, details?: RequestDetails): Promise<unknown> {
  const answer = await askNinefood(path, details);
  if (answer.errno !== 0) throw refusedBy(answer);
  return answer.data;
}

const describeRefusal = ({ errno, errmsg }: NineFoodAnswer): string => `Erro 99Food: [${errno}] ${errmsg}`;

/** `code` tells a real "no" from one that another try may mend. */
export const refusedBy = (answer: NineFoodAnswer, code?: string): Refusal =>
  new Refusal(describeRefusal(answer), { code: mayTryAgain(answer) ? UNREACHABLE : code });

/** It has no time for us, or doesn't know who asks. */
export const mayTryAgain = ({ errno }: NineFoodAnswer): boolean => errno === TOO_MANY_CALLS || UNKNOWN_TOKEN.has(errno);
