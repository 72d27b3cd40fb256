import { type RefObject, useEffect, useRef } from 'react';

/** Hears the keys that are pressed anywhere in the dialog around `content`, but not in one that lies above it. */
export function useDialogKeys(content: RefObject<HTMLElement | null>, onKey: (event: KeyboardEvent) => void): void {
  const latest = useRef(onKey);
  useEffect(() => {
    latest.current = onKey;
  });

  useEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      const dialog = content.current?.closest('[role=dialog]');
      if (dialog?.contains(event.target as Element)) latest.current(event);
    }
    // On the way down: the dialog keeps the arrows to itself.
    window.addEventListener('keydown', onKeyDown, { capture: true });
    return () => window.removeEventListener('keydown', onKeyDown, { capture: true });
  }, [content]);
}
