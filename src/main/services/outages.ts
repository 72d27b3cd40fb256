import type { OutletName } from './outlets';

/** The places outside that can't be reached, each with what is to be tried again there at once when it can. */
const unreachable = new Map<OutletName, Set<() => void>>();

/**
 * To be called by whatever speaks to the place all the time: from an error at a single request nobody can tell an outage
 * from a place that can't do this one thing.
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

/** Once, at the first answer after an outage. Where there is none, the place itself said no: that keeps its wait. */
export const retryWhenReachable = (outlet: OutletName, retry: () => void): void =>
  void unreachable.get(outlet)?.add(retry);

/** Asks what the place is asked all the time. */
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
