import { useCallback, useEffect, useRef, useState } from 'react';

/**
 * Returns whether `action` is still pending, and a function that runs it. While it is pending, further calls are
 * ignored, so a double tap can't submit twice.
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
    // Rejections are left unhandled on purpose: the error tracker reports every unhandled rejection.
    void result.finally(() => {
      running.current = false;
      setPending(false);
    });
  }, []);

  return [pending, run];
}
