import { useCallback, useEffect, useRef } from 'react';

/** For answers that come after their dialog was closed: `if (isGone()) return;` */
export function useIsGone(): () => boolean {
  const gone = useRef(false);
  useEffect(() => {
    gone.current = false;
    return () => void (gone.current = true);
  }, []);
  return useCallback(() => gone.current, []);
}
