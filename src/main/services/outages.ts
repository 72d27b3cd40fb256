import type { OutletName } from './outlets';

/** The places outside that can't be reached, each with what is to be tried again there at once when it can. */
const away = new Map<OutletName, Set<() => void>>();

/**
 * To be called by whatever speaks to the place all the time: from an error at a single request nobody can tell an outage
 * from a place that can't do this one thing.
 */
export function noteReachable(place: OutletName, isReachable: boolean): void {
  const waiting = away.get(place);
  if (!isReachable) {
    if (!waiting) away.set(place, new Set());
    return;
  }
  away.delete(place);
  for (const tryAgain of waiting ?? []) tryAgain();
}

/** Once, at the first answer after an outage. Where there is none, the place itself said no: that keeps its wait. */
export const whenBack = (place: OutletName, tryAgain: () => void): void => void away.get(place)?.add(tryAgain);

/** Asks what the place is asked all the time. */
export async function keepInTouch<Answer>(place: OutletName, ask: () => Promise<Answer>): Promise<Answer> {
  try {
    const answer = await ask();
    noteReachable(place, true);
    return answer;
  } catch (error) {
    noteReachable(place, false);
    throw error;
  }
}
