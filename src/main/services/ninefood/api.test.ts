/*
 * Runs `fetchWithRetryNineFood` against a fake `fetch` and a fake timer, so no test sends a
 * request or really waits. `answers` queues the responses, and `waits` collects the pauses between
 * tries.
 */
import { beforeEach, expect, test, vi } from 'vitest';

import { fetchWithRetryNineFood } from './api';

const waits: number[] = [];
// Rounding down to seconds drops the random part of under 500 ms: 3000 + 420 ms counts as 3.
vi.mock('node:timers/promises', () => ({ setTimeout: async (ms: number) => void waits.push(Math.floor(ms / 1000)) }));
beforeEach(() => void waits.splice(0));

/**
 * "busy" is the rate limit, which arrives with HTTP 200 and shows only in `errno`.
 */
const answers = (...statuses: (number | 'busy')[]) =>
  vi.stubGlobal('fetch', async () => {
    const status = statuses.shift()!;
    return status === 'busy' ? Response.json({ errno: 10005 }) : Response.json({ errno: 10001 }, { status });
  });

test.each([
  [[200], [], 10001],
  [['busy', 200], [61], 10001],
  [['busy', 'busy', 'busy'], [61, 61], 10005],
  [[429, 200], [15], 10001],
  [[503, 404, 200], [3, 6], 10001],
  [[400, 400, 400], [3, 6], 10001],
] as const)(
  'ZarnFood repeats a failed request to 99Food at most twice if 99Food responds with %j',
  async (statuses, pauses, errno) => {
    answers(...statuses);
    const response = await fetchWithRetryNineFood('https://99food.example/x');
    expect(await response.json()).toEqual({ errno });
    expect(waits).toEqual(pauses);
  },
);

test('a request to 99Food is given up with an error after 99Food has answered HTTP 503 three times', async () => {
  answers(503, 503, 503);
  await expect(fetchWithRetryNineFood('https://99food.example/x')).rejects.toThrow('HTTP Error 503');
});
