import { isOverlayOpen } from '@renderer/lib/overlays';
import { useEffect } from 'react';

/** The longest pause between two digits of the same number, in milliseconds. */
const LONGEST_PAUSE = 1000;

/** Moves the focus to a table's card when staff type the table's number. Enter then opens the table. */
export function useNumberKeys(): void {
  useEffect(() => {
    let typed = '';
    let lastKey = -Infinity;
    function onKeyDown({ key, ctrlKey, altKey, timeStamp, target }: KeyboardEvent) {
      const isElsewhere = (target as Element).closest('input') || isOverlayOpen();
      if (!/^\d$/.test(key) || ctrlKey || altKey || isElsewhere) return;
      typed = timeStamp - lastKey < LONGEST_PAUSE ? typed + key : key;
      lastKey = timeStamp;
      document.querySelector<HTMLElement>(`[data-number="${typed}"]`)?.focus();
    }
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, []);
}
