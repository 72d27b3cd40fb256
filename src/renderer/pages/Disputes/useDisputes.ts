import { useIpc } from '@renderer/lib/ipc';
import { useIfoodStore } from '@renderer/stores/ifood-store';
import { useCallback, useEffect, useState } from 'react';

/** The list is also reloaded at an interval, because a browser on another device gets no events from ZarnFood. */
const REFRESH_EVERY_MS = 30_000;

/** Loads the disputes of iFood and 99Food, newest first, and keeps them up to date. */
export function useDisputes() {
  const { on } = useIpc();
  const { disputes, fetchDisputes } = useIfoodStore();
  const [outcome, setOutcome] = useState<'read' | 'failed'>();

  const refresh = useCallback(async () => setOutcome((await fetchDisputes()) ? 'read' : 'failed'), [fetchDisputes]);

  useEffect(() => {
    const reload = () => void refresh();
    reload();
    const stop = on('disputes:updated', reload);
    const timer = setInterval(reload, REFRESH_EVERY_MS);
    return () => {
      stop();
      clearInterval(timer);
    };
  }, [on, refresh]);

  return { disputes, refresh, isLoading: outcome === undefined, hasFailed: outcome === 'failed' };
}
