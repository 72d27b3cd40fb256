import { useCallback, useEffect, useRef } from 'react';

/** Call the returned function after a request, because staff may have closed the dialog meanwhile. */
export function useIsUnmounted(): () => boolean {
  const unmounted = useRef(false);
  useEffect(() => {
    unmounted.current = false;
    return () => void (unmounted.current = true);
  }, []);
  return useCallback(() => unmounted.current, []);
}
