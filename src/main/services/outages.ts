import type { OutletName } from './outlets';

/**
 * The outlets (such as iFood) that can't be reached at the moment, each with the functions to call as soon as it
 * answers again.
 */
const unreachable = new Map<OutletName, Set<() => void>>();

/**
 * Records whether an outlet (such as iFood) can be reached. If it answers again, the functions that wait for it are
 * called.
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
 * Calls `retry` when an unreachable service, such as a marketplace, answers again. If the service is reachable now,
 * `retry` is never called.
 */
export const retryWhenReachable = (outlet: OutletName, retry: () => void): void =>
  void unreachable.get(outlet)?.add(retry);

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
