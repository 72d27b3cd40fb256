import type { OutletName } from './outlets';

/**
 * The outlets (such as iFood) that can't be reached at the moment, each with the functions to call as soon as it
 * answers again.
 */
const unreachable = new Map<OutletName, Set<() => void>>();

/**
 * Records whether an outlet can be reached. Call this after regular requests such as polling. If any other request
 * fails, the request itself may be the cause.
 */
export function noteReachable(outlet: OutletName, isReachable: boolean): void {
  const waiting = unreachable.get(outlet);
  if (!isReachable) {
    if (!waiting) unreachable.set(outlet, new Set());
    return;
  }
  unreachable.delete(outlet);
  for (const retry of waiting ?? []) retry();
}

/**
 * Call this after a request to an outlet has failed. If the outlet can't be reached at the moment, `retry` is called as
 * soon as it answers again.
 */
export const retryWhenReachable = (outlet: OutletName, retry: () => void): void =>
  void unreachable.get(outlet)?.add(retry);

/**
 * Makes a regular request to an outlet, such as polling, and records from its result whether the outlet can be reached.
 */
export async function trackReachability<Answer>(outlet: OutletName, request: () => Promise<Answer>): Promise<Answer> {
  try {
    const answer = await request();
    noteReachable(outlet, true);
    return answer;
  } catch (error) {
    noteReachable(outlet, false);
    throw error;
  }
}
