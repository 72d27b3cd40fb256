import type { MouseEvent } from 'react';

/** For so long a press may still be meant for the card that was there before. */
const SETTLING_MS = 700;

/** To be called for a card that takes the place of another one. */
export function markAsMoved(card: HTMLElement): void {
  card.dataset.movedAt = String(performance.now());
}

/**
 * Whether a press fell on a card that has only just slid under the finger: it was meant for the one before, or is an
 * impatient second tap, and would move somebody else's order. A key always means the card that has the focus.
 */
function isMisplaced({ target, detail }: MouseEvent): boolean {
  const movedAt = (target as Element).closest<HTMLElement>('[data-moved-at]')?.dataset.movedAt;
  return movedAt !== undefined && detail > 0 && performance.now() - Number(movedAt) < SETTLING_MS;
}

/** For the list's `onClickCapture`. */
export function stopMisplaced(event: MouseEvent): void {
  if (isMisplaced(event)) event.stopPropagation();
}
