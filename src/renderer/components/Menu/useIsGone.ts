import { useCallback, useEffect, useRef } from 'react';

/**
 * Returns a function that tells if the component was removed from the screen. Call it after a request, because staff
 * may have closed the dialog meanwhile: `if (isGone()) return;`
 */
export function useIsGone(): () => boolean {
  const gone = useRef(false);
  useEffect(() => {
    gone.current = false;
    return () => void (gone.current = true);
  }, []);
  return useCallback(() => gone.current, []);
}
