import { isOverlayOpen } from '@renderer/lib/overlays';
import { useEffect } from 'react';

/**
 * Runs actions by keyboard shortcuts with Ctrl. They do nothing while a dialog or a menu is open. For Ctrl+K:
 *
 *     useShortcuts({ k: openSearch });
 */
export function useShortcuts(actions: Record<string, () => void>): void {
  useEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      const action = event.ctrlKey && Object.hasOwn(actions, event.key) ? actions[event.key] : undefined;
      if (!action) return;
      // Suppress the browser's own shortcut, such as Ctrl+N for a new window, even while a dialog is open.
      event.preventDefault();
      if (!isOverlayOpen()) action();
    }
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [actions]);
}
