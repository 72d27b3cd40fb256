import { errorText } from '@renderer/lib/refusals';
import { useCallback, useEffect, useRef, useState } from 'react';
import { create } from 'zustand';

import { type Answer, ask, type Call } from './api';
import { NoConnection, onReturn } from './connection';
import { notify } from './notices';

interface Held {
  answer?: unknown;
  /** Why the last request was refused. */
  refusal?: string;
  /** The number of the request that brought the answer: newer requests have higher numbers. */
  turn: number;
}

/** The last answers, by request. A page that is opened again shows its last answer until the new one arrives. */
const useAnswers = create<Partial<Record<string, Held>>>()(() => ({}));
let turns = 0;

const shown = new Set<() => void>();

/** Loads the answers on the screen again, after an order that was sent in the background has changed them. */
export function askAgain(): void {
  for (const reload of shown) reload();
}

/**
 * Loads what a page shows: when the page opens, when the connection is back, when the phone's screen is turned on, and
 * every `everyMs` milliseconds.
 */
export function useAnswer<C extends Call>(call: C, { of, everyMs }: { of?: number; everyMs?: number } = {}) {
  const key = `${call} ${of}`;
  const held = useAnswers((answers) => answers[key]);
  const underway = useRef(0);
  const [loading, setLoading] = useState(true);

  const load = useCallback(async () => {
    const turn = ++turns;
    underway.current += 1;
    try {
      const fresh = await ask(call, { of });
      // A slow answer never replaces a newer one.
      if ((useAnswers.getState()[key]?.turn ?? 0) < turn) useAnswers.setState({ [key]: { answer: fresh, turn } });
    } catch (error) {
      // A lost connection needs no notice: ConnectionBar shows it on every page.
      if (!(error instanceof NoConnection)) {
        notify.error(error);
        useAnswers.setState((answers) => ({ [key]: { turn, ...answers[key], refusal: errorText(error) } }));
      }
    } finally {
      underway.current -= 1;
      setLoading(underway.current > 0);
    }
  }, [call, of, key]);
  const reload = useCallback(() => {
    setLoading(true);
    return load();
  }, [load]);

  useEffect(() => {
    void load();
    const refresh = () => void reload();
    const stop = onReturn(refresh);
    shown.add(refresh);
    // While a request is unanswered, no new one is sent: on a slow network they would pile up.
    const timer = everyMs && setInterval(() => underway.current === 0 && void reload(), everyMs);
    return () => {
      stop();
      shown.delete(refresh);
      clearInterval(timer);
    };
  }, [load, reload, everyMs]);

  return { answer: held?.answer as Answer<C> | undefined, refusal: held?.refusal, loading, reload };
}
