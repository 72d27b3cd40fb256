import { isOverlayOpen } from '@renderer/lib/overlays';
import { useEffect } from 'react';

/** Answers Ctrl with a letter, wherever the focus is, unless something lies over the page: `useShortcuts({ k: openSearch })` */
export function useShortcuts(actions: Record<string, () => void>): void {
  useEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      const action = event.ctrlKey && Object.hasOwn(actions, event.key) ? actions[event.key] : undefined;
      if (!action) return;
      // Ignored or not, the browser must not open a window of its own.
      event.preventDefault();
      if (!isOverlayOpen()) action();
    }
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [actions]);
}
