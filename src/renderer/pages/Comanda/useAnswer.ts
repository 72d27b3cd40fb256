import { errorText } from '@renderer/lib/refusals';
import { useCallback, useEffect, useRef, useState } from 'react';
import { create } from 'zustand';

import { type Answer, ask, type Call } from './api';
import { NoConnection, onReturn } from './connection';
import { notify } from './notices';

interface CachedAnswer {
  answer?: unknown;
  /** Why the last request was refused. */
  refusal?: string;
  /** The number of the request that brought the answer. A late answer to an older request must not replace it. */
  requestNumber: number;
}

/** The last answers, by request. A page that is opened again shows its last answer until the new one arrives. */
const useAnswers = create<Partial<Record<string, CachedAnswer>>>()(() => ({}));
let requests = 0;

const reloads = new Set<() => void>();

/** Updates the open page. Call this when an order that was sent in the background has changed the page's data. */
export function reloadShownAnswers(): void {
  for (const reload of reloads) reload();
}

export function useAnswer<C extends Call>(call: C, { of, everyMs }: { of?: number; everyMs?: number } = {}) {
  const key = `${call} ${of}`;
  const cached = useAnswers((answers) => answers[key]);
  const underway = useRef(0);
  const [loading, setLoading] = useState(true);

  const load = useCallback(async () => {
    const requestNumber = ++requests;
    underway.current += 1;
    try {
      const fresh = await ask(call, { of });
      // The answer to an earlier request may arrive last. It must not replace a newer answer.
      if ((useAnswers.getState()[key]?.requestNumber ?? 0) < requestNumber)
        useAnswers.setState({ [key]: { answer: fresh, requestNumber } });
    } catch (error) {
      // A lost connection needs no notice: ConnectionBar shows it on every page.
      if (!(error instanceof NoConnection)) {
        notify.error(error);
        useAnswers.setState((answers) => ({ [key]: { requestNumber, ...answers[key], refusal: errorText(error) } }));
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
    reloads.add(refresh);
    // The timer sends no request while another one is unanswered, or else requests would pile up on a slow network.
    const timer = everyMs && setInterval(() => underway.current === 0 && void reload(), everyMs);
    return () => {
      stop();
      reloads.delete(refresh);
      clearInterval(timer);
    };
  }, [load, reload, everyMs]);

  return { answer: cached?.answer as Answer<C> | undefined, refusal: cached?.refusal, loading, reload };
}
