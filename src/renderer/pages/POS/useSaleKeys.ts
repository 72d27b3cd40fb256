/*
 * Lets staff search, finish and leave a sale by keyboard, wherever the focus is in the window.
 */
import { isOverlayOpen } from '@renderer/lib/overlays';
import { useEffect, useEffectEvent } from 'react';

interface SaleKeys {
  /** Called when Ctrl+F is pressed. */
  search: () => void;
  /** Called when Ctrl+Enter is pressed. */
  finish: () => void;
  /** Called when Escape is pressed. */
  leave: () => void;
}

export function useSaleKeys(keys: SaleKeys): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const action = actionOf(event);
    // Comes before `preventDefault`, so that other keys, and all keys while an overlay is open,
    // keep their usual effect.
    if (!action || isOverlayOpen()) return;
    event.preventDefault();
    keys[action]();
  });

  useEffect(() => {
    // Capturing runs this before the handlers of focused elements. Removal needs the same
    // `capture` value.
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
