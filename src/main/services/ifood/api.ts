import { setTimeout as wait } from 'node:timers/promises';

import { APP_CONFIG } from '@main/config/app.config';
import { messageOf } from '@main/utils/errors';
import { HttpLogger, type LoggedRequest } from '@main/utils/http-logger';

import { loggerService } from '../logger.service';

/** Paths that begin with a slash are appended to it. */
export const IFOOD_BASE_URL = APP_CONFIG.IFOOD_URL;

const LONGEST_ANSWER_MS = 20_000;
const WAITS_MS = [0, 1000, 2000, 4000];

/** Every call to iFood ends: one that hangs would hold up all orders behind it. */
export const fetchIfood = (tag: string, url: string, request: LoggedRequest = {}): Promise<Response> =>
  HttpLogger.fetch(tag, url, { signal: AbortSignal.timeout(LONGEST_ANSWER_MS), ...request });

/** Tries again where another try may help. What iFood has decided (a 400, 401, 404...) comes back at once. */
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
