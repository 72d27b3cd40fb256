import { useCallback, useEffect, useRef } from 'react';

/**
 * Returns a function that tells whether the component is gone. Check it after a request, because staff may have closed
 * the dialog.
 */
export function useIsUnmounted(): () => boolean {
  const unmounted = useRef(false);
  useEffect(() => {
    unmounted.current = false;
    return () => void (unmounted.current = true);
  }, []);
  return useCallback(() => unmounted.current, []);
}
