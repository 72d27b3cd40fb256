import { isOverlayOpen } from '@renderer/lib/overlays';
import { useEffect, useRef } from 'react';

interface SaleKeys {
  /** Ctrl+F */
  search: () => void;
  /** Ctrl+Enter */
  finish: () => void;
  /** Escape */
  leave: () => void;
}

export function useSaleKeys(keys: SaleKeys): void {
  const latest = useRef(keys);
  useEffect(() => {
    latest.current = keys;
  });

  useEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      const action = actionOf(event);
      if (!action || isOverlayOpen()) return;
      event.preventDefault();
      latest.current[action]();
    }
    // On the way down: on the way up the overlay that Escape closes may be gone already.
    window.addEventListener('keydown', onKeyDown, { capture: true });
    return () => window.removeEventListener('keydown', onKeyDown, { capture: true });
  }, []);
}

function actionOf({ key, ctrlKey }: KeyboardEvent): keyof SaleKeys | undefined {
  if (key === 'Escape') return 'leave';
  if (ctrlKey && key === 'Enter') return 'finish';
  if (ctrlKey && key.toLowerCase() === 'f') return 'search';
  return undefined;
}
