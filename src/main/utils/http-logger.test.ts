import { readFileSync } from 'node:fs';

import { expect, test } from 'vitest';

import { dayLogFile } from '../services/logging/log-files';
import { HttpLogger, type LoggedRequest } from './http-logger';

const URL = 'https://loja.example/events';

/** Sends a request, and returns its response and what was logged. */
async function call(answer: () => Response, request?: LoggedRequest) {
  const before = readFileSync(dayLogFile, 'utf8').length;
  const response = await HttpLogger.fetch('IFood', URL, request, async () => answer()).catch((error: Error) => error);
  const lines = readFileSync(dayLogFile, 'utf8').slice(before).split('\n').slice(0, -1);
  return { response, entries: lines.map((line) => JSON.parse(line) as Record<string, unknown>) };
}

test('an HTTP request and its response are logged without secrets, and the caller can still read the response', async () => {
  const { response, entries } = await call(() => Response.json({ id: 5, accessToken: 'abc' }));
  expect(entries.map(({ type, msg }) => [type, msg])).toEqual([
    ['HTTP_REQUEST', `HTTP GET ${URL}`],
    ['HTTP_RESPONSE', `HTTP GET ${URL} -> 200`],
    ['HTTP_RESPONSE_BODY', '{"id":5,"accessToken":"[REDACTED]"}'],
  ]);
  expect(await (response as Response).json()).toEqual({ id: 5, accessToken: 'abc' });
});

test('with the option `silent`, an HTTP request is logged only if it fails', async () => {
  const quiet = await call(() => new Response(null, { status: 204 }), { silent: true });
  expect(quiet.entries).toEqual([]);
  const refused = await call(() => new Response(null, { status: 401 }), { silent: true });
  expect(refused.entries).toMatchObject([{ type: 'HTTP_RESPONSE', status: 401 }]);
});

test('if an HTTP request gets no response, the cause is logged and the original error is thrown', async () => {
  const failure = new TypeError('fetch failed', { cause: new Error('ECONNREFUSED') });
  const { response, entries } = await call(() => {
    throw failure;
  });
  expect(response).toBe(failure);
  expect(entries.at(-1)).toMatchObject({ type: 'HTTP_ERROR', status: 0, error: { message: 'fetch failed' } });
  expect(JSON.stringify(entries.at(-1))).toContain('ECONNREFUSED');
});
