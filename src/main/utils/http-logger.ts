import { readJson } from '@shared/utils/json';

import { loggerService } from '../services/logger.service';

export interface LoggedRequest extends Omit<RequestInit, 'headers'> {
  headers?: Record<string, string>;
  /** True for requests that are repeated all the time: only their unusual responses are logged. */
  silent?: boolean;
}

const ORDINARY = [200, 202, 204];

export const HttpLogger = {
  /**
   * Sends a request and returns its response. The log reads a copy of the body, so the caller can still read the body.
   */
  async fetch(
    module: string,
    url: string,
    { silent = false, ...request }: LoggedRequest = {},
    fetch: typeof globalThis.fetch = globalThis.fetch,
  ): Promise<Response> {
    const method = request.method ?? 'GET';
    const start = Date.now();
    if (!silent) loggerService.logHttpRequest(module, method, url, request.headers, request.body);

    let response: Response;
    try {
      response = await fetch(url, request);
    } catch (error) {
      loggerService.logHttpError(module, method, url, 0, error, Date.now() - start);
      throw error;
    }

    const duration = Date.now() - start;
    if (silent && ORDINARY.includes(response.status)) return response;
    const headers = Object.fromEntries(response.headers);
    const body = await readCopy(response);
    loggerService.logHttpResponse(module, method, url, response.status, headers, body, duration);
    return response;
  },

  logDataReceived(module: string, source: string, data: unknown): void {
    loggerService.logDataReceived(module, source, data);
  },
};

async function readCopy(response: Response): Promise<unknown> {
  try {
    const text = await response.clone().text();
    const isJson = response.headers.get('content-type')?.includes('application/json');
    return isJson ? readJson(text || 'null') : text;
  } catch {
    return null;
  }
}
