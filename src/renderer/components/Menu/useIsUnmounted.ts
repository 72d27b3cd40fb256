import { useCallback, useEffect, useRef } from 'react';

/**
 * Returns a function that tells if the component was removed from the screen. Call it after a request, because staff
 * may have closed the dialog meanwhile: `if (isUnmounted()) return;`
 */
export function useIsUnmounted(): () => boolean {
  const unmounted = useRef(false);
  useEffect(() => {
    unmounted.current = false;
    return () => void (unmounted.current = true);
  }, []);
  return useCallback(() => unmounted.current, []);
}
