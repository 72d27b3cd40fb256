import { IpcChannel } from '@shared/types/ipc.types';
import { expect, test, vi } from 'vitest';

import { ipcClient } from './ipc';

vi.stubGlobal('window', {});
vi.stubGlobal('localStorage', { getItem: () => 'the-token' });

const answerWith = (body: string | null, status: number) =>
  vi.stubGlobal(
    'fetch',
    vi.fn(async () => new Response(body, { status })),
  );

test.each([
  ['{"id":1}', 200, { id: 1 }],
  ['null', 200, null],
  ['', 200, undefined], // the handler returns nothing
  [null, 204, undefined],
])(
  'in a browser, a successful request returns the JSON value from the response: %j with the status %d gives %j',
  async (body, status, value) => {
    answerWith(body, status);
    await expect(ipcClient.invoke(IpcChannel.RESTAURANT_GET)).resolves.toEqual(value);
  },
);

test.each([
  ['{"error":"Não autorizado"}', 401, 'Não autorizado'],
  ['<html>Bad Gateway</html>', 502, 'IPC Web Fallback falhou'],
])(
  'a failed request in a browser throws an error that fits the server’s answer: %j with the status %d gives "%s"',
  async (body, status, message) => {
    answerWith(body, status);
    await expect(ipcClient.invoke(IpcChannel.RESTAURANT_GET)).rejects.toThrow(message);
  },
);

test('a browser sends its session token with each request', async () => {
  answerWith('null', 200);
  await ipcClient.invoke('auth:checkOnboard');
  expect(vi.mocked(fetch).mock.lastCall?.[1]).toMatchObject({
    headers: { Authorization: 'Bearer the-token' },
    body: '{"channel":"auth:checkOnboard","args":[]}',
  });
});

test('a browser waits minutes for a slow response, but gives up as soon as the hub no longer answers /status', async () => {
  vi.useFakeTimers();
  let isSilent = false;
  const fetchAs = (address: string, { signal }: RequestInit) =>
    new Promise((resolve, reject) => {
      if (address === '/status' && isSilent) reject(new Error('timeout'));
      else if (address === '/status') resolve(new Response('{}'));
      else signal!.addEventListener('abort', () => reject(new Error('aborted')));
    });
  vi.stubGlobal('fetch', vi.fn(fetchAs));
  const failed = vi.fn<(error: unknown) => void>();
  ipcClient.invoke(IpcChannel.RESTAURANT_GET).catch(failed);
  await vi.advanceTimersByTimeAsync(300_000);
  expect(failed).not.toHaveBeenCalled();
  isSilent = true;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(String(failed.mock.lastCall?.[0])).toContain('Sem conexão com o sistema');
  // No timer may be left running, not even the timeout of the last request to /status.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});
