import { useCallback, useEffect, useRef, useState } from 'react';

/**
 * Runs an action and knows whether it still works: true until the promise that it returned settles. A second press in
 * that time does nothing, so nobody pays twice by tapping twice.
 */
export function usePending<Args extends unknown[]>(
  action: ((...args: Args) => unknown) | undefined,
): [pending: boolean, run: (...args: Args) => void] {
  const [pending, setPending] = useState(false);
  const running = useRef(false);
  const latest = useRef(action);
  useEffect(() => {
    latest.current = action;
  });

  const run = useCallback((...args: Args) => {
    if (running.current) return;
    const result = latest.current?.(...args);
    if (!(result instanceof Promise)) return;
    running.current = true;
    setPending(true);
    // A rejection is left unhandled on purpose: the error tracker hears of it.
    void result.finally(() => {
      running.current = false;
      setPending(false);
    });
  }, []);

  return [pending, run];
}
